/*
 * Formats UTF-16 text in the manner of printf, with its own rules for signs, zeros and fractions.
 * Formatter walks through the format once, copies plain text, and for a '%' reads the flags, width
 * and precision before convert takes the argument. Numbers are printed as narrow text, then
 * widened and padded by write. The finished text is copied to the destination at the end.
 */
#include "kiv/host/wide_text.h"

#include "system/text.h"

namespace
{

struct Field
{
    bool blank = false, alternate = false, plus = false, left = false, zeros = false;
    int width = 0, precision = 6;
};

std::string printed(const char* format, auto... values)
{
    // The first call measures and the second prints; its terminator lands on the string's own.
    std::string text(std::snprintf(nullptr, 0, format, values...), 0);
    std::snprintf(text.data(), text.size() + 1, format, values...);
    return text;
}

// Each byte with its sign.
WideString widened(std::string_view text)
{
    // Where char is signed, the byte 0xE9 becomes 0xFFE9.
    return WideString(text.begin(), text.end());
}

class Formatter
{
public:
    Formatter(const char16_t* format, va_list arguments, std::size_t room) : m_next(format), m_room(int(room))
    {
        // Works on a copy, so the caller's list stays where it was; the destructor ends the copy.
        va_copy(m_arguments, arguments);
    }
    ~Formatter() { va_end(m_arguments); }

    WideString run()
    {
        while (*m_next)
            if (!take('%'))
                m_text += *m_next++;
            else if (const Field field = readField(); *m_next)
                convert(*m_next++, field);
        return m_text;
    }

private:
    // Moves on only after a match, so the terminator is not passed.
    bool take(char16_t unit) { return *m_next == unit && ++m_next; }

    // No field is wider than the room for it.
    int readNumber(int otherwise)
    {
        // A negative argument counts as 0 and does not align to the left.
        if (take('*'))
            return std::clamp(va_arg(m_arguments, int), 0, m_room);
        const char16_t* first = m_next;
        int number = 0;
        // Capped after each digit: with room for 64, "999" gives 9, 64 and 64.
        while (*m_next >= '0' && *m_next <= '9')
            number = std::min(number * 10 + (*m_next++ - '0'), m_room);
        return m_next == first ? otherwise : number;
    }

    Field readField()
    {
        Field field;
        const auto flag = [&](char16_t unit, bool& set) { return take(unit) && (set = true); };
        while (flag(' ', field.blank) || flag('#', field.alternate) || flag('+', field.plus) ||
               flag('-', field.left) || flag('0', field.zeros))
        {
        }
        field.width = readNumber(0);
        // A point without digits keeps the precision at 6.
        if (take('.'))
            field.precision = readNumber(field.precision);
        return field;
    }

    void write(std::u16string_view text, const Field& field)
    {
        const std::size_t blanks = std::max(field.width - int(text.size()), 0);
        m_text.append(field.left ? 0 : blanks, ' ').append(text).append(field.left ? blanks : 0, ' ');
    }

    // Zeros fill the digits alone and the prefix goes in front, so "%05d" turns -42 into "-00042".
    // Left alignment switches the zeros off.
    void writeDigits(const char* prefix, std::string digits, const Field& field)
    {
        if (field.zeros && !field.left)
            digits.insert(0, std::max(field.width - int(digits.size()), 0), '0');
        write(widened(prefix + digits), field);
    }

    // Zero gets no plus: with '+' it has a blank in that place.
    static const char* signOf(double value, const Field& field)
    {
        return value < 0 ? "-" : field.plus && value > 0 ? "+" : field.plus || field.blank ? " " : "";
    }

    // Takes a double because it holds an int exactly, so even -2147483648 has an absolute value
    // here.
    void writeWhole(double value, const Field& field)
    {
        writeDigits(signOf(value, field), printed("%.0f", std::abs(value)), field);
    }

    void writeFixed(double value, const Field& field)
    {
        const std::string digits = printed("%.*f", field.precision, std::abs(value));
        // Drops the zero before the point: "%.2f" turns -0.25 into "-.25". With a precision of 0
        // there is no point, and "0" stays.
        writeDigits(signOf(value, field), digits.substr(digits.starts_with("0.")), field);
    }

    // "%#06x" turns 255 into "0x0000ff".
    void writeUnsigned(const char* prefix, const char* format, const Field& field)
    {
        writeDigits(field.alternate ? prefix : "", printed(format, va_arg(m_arguments, unsigned)), field);
    }

    void convert(char16_t unit, const Field& field)
    {
        switch (unit)
        {
        case 'c':
            // Variadic arguments narrower than int arrive as int, hence the cast back.
            return write(WideString(1, char16_t(va_arg(m_arguments, int))), field);
        case 'C':
            return write(widened(std::string(1, char(va_arg(m_arguments, int)))), field);
        case 's':
        {
            const char16_t* text = va_arg(m_arguments, const char16_t*);
            return write(text ? text : u"(null)", field);
        }
        case 'S':
        {
            const char* text = va_arg(m_arguments, const char*);
            return write(widened(text ? text : "(null)"), field);
        }
        case 'd':
        case 'i':
            return writeWhole(va_arg(m_arguments, int), field);
        case 'u':
            return writeUnsigned("", "%u", field);
        case 'o':
            return writeUnsigned("0", "%o", field);
        case 'x':
        case 'X':
            return writeUnsigned("0x", unit == 'x' ? "%x" : "%X", field);
        case 'p':
        case 'P':
        {
            // Keeps the lower 32 bits, which fill eight digits.
            const auto address = std::uint32_t(std::uintptr_t(va_arg(m_arguments, void*)));
            return writeDigits("", printed(unit == 'p' ? "%08x" : "%08X", address), field);
        }
        case 'f':
            return writeFixed(va_arg(m_arguments, double), field);
        case 'e':
        case 'E':
        case 'g':
        case 'G':
            // Cuts the fraction off before the sign is chosen, so 3.9 gives "3" and -0.5 gives
            // "0".
            return writeWhole(std::trunc(va_arg(m_arguments, double)), field);
        case 'n':
            *va_arg(m_arguments, int*) = int(m_text.size());
            return;
        // Writes the unit itself and takes no argument, which is how "%%" gives a percent sign.
        default:
            m_text += unit;
        }
    }

    const char16_t* m_next;
    va_list m_arguments;
    int m_room;
    WideString m_text;
};

} // namespace

int KivVsnwprintf(std::span<char16_t> destination, const char16_t* format, va_list arguments)
{
    return int(WSTR_copy(destination, Formatter(format, arguments, destination.size()).run()));
}

int KivSwprintf(std::span<char16_t> destination, const char16_t* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const int written = KivVsnwprintf(destination, format, arguments);
    va_end(arguments);
    return written;
}

std::string KivWideToEscapedAscii(std::u16string_view text)
{
    std::string result;
    // Escapes units above 255, and also a backslash that begins a literal "\x", so that the text's
    // own cannot be mistaken for an escape. U+20AC becomes "\x20ac", and a literal "\x" becomes
    // "\x005cx". Units from 128 to 255 pass as single bytes.
    for (; !text.empty(); text.remove_prefix(1))
        if (text[0] > 255 || text.starts_with(u"\\x"))
            result += printed("\\x%04x", unsigned(text[0]));
        else
            result += char(text[0]);
    return result;
}
