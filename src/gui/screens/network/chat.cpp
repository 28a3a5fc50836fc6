#include "gui/screens/network/chat.h"

#include "platform/devices.h"

#include <algorithm>

namespace GUI
{
namespace
{

constexpr char kDelete = 127;

// Returns the text's beginning, up to so many bytes, without half a character at its end.
std::string_view cutText(std::string_view text, std::size_t longest)
{
    const auto isWithinSign = [&](std::size_t end)
    { return end < text.size() && (static_cast<unsigned char>(text[end]) & 0xC0) == 0x80; };
    std::size_t end = std::min(text.size(), longest);
    while (end > 0 && isWithinSign(end))
        --end;
    return text.substr(0, end);
}

std::string readText(std::span<const std::byte> field)
{
    std::string text;
    for (const std::byte byte : field)
    {
        const char sign = char(byte);
        if (sign == 0)
            break;
        if (static_cast<unsigned char>(sign) >= ' ' && sign != kDelete)
            text += sign;
    }
    return text;
}

// Cuts at the last blank that fits, or else wherever the row is full.
void wrapLine(std::u16string_view line, std::size_t columns, std::vector<std::string>& rows)
{
    while (line.size() > columns)
    {
        const std::size_t blank = line.rfind(u' ', columns);
        const bool atBlank = blank != line.npos && blank > 0;
        const std::size_t length = atBlank ? blank : columns;
        rows.push_back(System::VornString::fromWide(line.substr(0, length)));
        line.remove_prefix(length + atBlank);
    }
    rows.push_back(System::VornString::fromWide(line));
}

} // namespace

// ---- Lines

std::vector<std::byte> ChatLine::pack() const
{
    const std::string_view cut = cutText(text, kLongestText), name = cutText(sender, kLongestSender);
    std::vector<std::byte> bytes(kLongestSender + 1 + cut.size() + 1);
    std::ranges::copy(std::as_bytes(std::span(name)), bytes.begin());
    std::ranges::copy(std::as_bytes(std::span(cut)), bytes.begin() + kLongestSender + 1);
    return bytes;
}

std::optional<ChatLine> ChatLine::unpack(std::span<const std::byte> bytes)
{
    constexpr std::size_t kTextAt = kLongestSender + 1;
    if (bytes.size() <= kTextAt)
        return {};
    const std::span<const std::byte> text = bytes.subspan(kTextAt);
    ChatLine line{readText(bytes.first(kLongestSender)),
                  readText(text.first(std::min(text.size(), kLongestText)))};
    return line.text.empty() ? std::nullopt : std::optional(std::move(line));
}

void ChatMessageList::add(ChatLine line)
{
    if (line.text.empty())
        return;
    if (m_lines.size() == kMostLines)
        m_lines.pop_front();
    m_lines.push_back(std::move(line));
}

std::string ChatMessageList::wrapped(std::size_t rows, std::size_t columns) const
{
    std::vector<std::string> all;
    for (const ChatLine& line : m_lines)
        wrapLine(System::VornString::toWide(line.sender + ": " + line.text),
                 std::max<std::size_t>(columns, 1), all);
    std::string text;
    for (std::size_t row = all.size() - std::min(rows, all.size()); row < all.size(); ++row)
        text.append(text.empty() ? "" : "\n").append(all[row]);
    return text;
}

// ---- The line that is being typed

// Control characters can't be shown, and neither can what lies beyond 16 bits, such as emojis.
static bool canBeShown(char32_t key)
{
    constexpr char32_t kFirst = 0x20, kSecondControls = 0x7F, kEndOfControls = 0xA0, kLast = 0xFFFF;
    return key >= kFirst && key <= kLast && (key < kSecondControls || key >= kEndOfControls);
}

bool ChatEditBox::takeKey(char32_t key, std::uint32_t milliseconds)
{
    constexpr std::uint32_t kPause = 1000;
    if (key == kTypedBackspace)
    {
        if (!m_text.empty())
            m_text.pop_back();
        m_isFull = false;
        return true;
    }
    if (key == kTypedEnter)
    {
        if (!m_text.empty() && (!m_lastSent || milliseconds - *m_lastSent > kPause))
        {
            m_lastSent = milliseconds;
            const std::string line = text();
            clear();
            m_send(line);
        }
        return true;
    }
    if (!canBeShown(key))
        return false;
    const WideString longer = m_text + char16_t(key);
    m_isFull = m_isFull || System::VornString::fromWide(longer).size() > ChatLine::kLongestText;
    if (!m_isFull)
        m_text = longer;
    return !m_isFull;
}

std::string ChatEditBox::lastSigns(std::size_t count) const
{
    return System::VornString::fromWide(m_text.substr(m_text.size() - std::min(count, m_text.size())));
}

} // namespace GUI
