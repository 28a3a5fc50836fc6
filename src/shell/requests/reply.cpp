#include "shell/requests/reply.h"

static void appendEscaped(std::string& to, std::string_view text)
{
    constexpr std::string_view kDigits = "0123456789ABCDEF";
    for (const char c : text)
        if (c == '%' || c == '&' || c == '+' || c == '=')
            to.append({'%', kDigits[c / 16], kDigits[c % 16]});
        else
            to += c;
}

static std::string indexed(std::string_view prefix, int index)
{
    return std::string(prefix) + std::to_string(index);
}

std::string FEREPLY_escape(std::string_view text)
{
    std::string escaped;
    appendEscaped(escaped, text);
    return escaped;
}

void FEREPLY_addString(FeReply& reply, std::string_view name, std::string_view value)
{
    if (!reply.empty())
        reply += '&';
    appendEscaped(reply, name);
    reply += '=';
    appendEscaped(reply, value);
}

void FEREPLY_addInt(FeReply& reply, std::string_view name, std::int32_t value)
{
    FEREPLY_addString(reply, name, System::VornString::fromInt(value));
}

void FEREPLY_addBool(FeReply& reply, std::string_view name, bool value)
{
    FEREPLY_addString(reply, name, value ? "1" : "0");
}

void FEREPLY_addFloat(FeReply& reply, std::string_view name, float value)
{
    FEREPLY_addString(reply, name, System::VornString::fromFloat(value));
}

void FEREPLY_addWide(FeReply& reply, std::string_view name, std::u16string_view value)
{
    FEREPLY_addString(reply, name, System::VornString::fromWide(value));
}

void FEREPLY_addPlainText(FeReply& reply, std::string_view name, std::string_view value)
{
    FEREPLY_addString(reply, name, value.starts_with('$') ? "$" + std::string(value) : std::string(value));
}

void FEREPLY_addIndexedString(FeReply& reply, std::string_view prefix, int index, std::string_view value)
{
    FEREPLY_addString(reply, indexed(prefix, index), value);
}

void FEREPLY_addIndexedInt(FeReply& reply, std::string_view prefix, int index, std::int32_t value)
{
    FEREPLY_addInt(reply, indexed(prefix, index), value);
}

void FEREPLY_addIndexedBool(FeReply& reply, std::string_view prefix, int index, bool value)
{
    FEREPLY_addBool(reply, indexed(prefix, index), value);
}

void FEREPLY_addIndexedFloat(FeReply& reply, std::string_view prefix, int index, float value)
{
    FEREPLY_addFloat(reply, indexed(prefix, index), value);
}

void FEREPLY_addIndexedWide(FeReply& reply, std::string_view prefix, int index, std::u16string_view value)
{
    FEREPLY_addWide(reply, indexed(prefix, index), value);
}

void FEREPLY_addCell(FeReply& reply, int row, int column, std::string_view value)
{
    FEREPLY_addIndexedString(reply, indexed("r", row) + "c", column, value);
}

void FEREPLY_addCell(FeReply& reply, int row, int column, std::int32_t value)
{
    FEREPLY_addCell(reply, row, column, System::VornString::fromInt(value));
}

void FEREPLY_addTableSize(FeReply& reply, int rows, int columns)
{
    FEREPLY_addInt(reply, "ITEMS", rows);
    FEREPLY_addInt(reply, "COLUMNS", columns);
}

FeReply FEREPLY_withInt(std::string_view name, std::int32_t value)
{
    FeReply reply;
    FEREPLY_addInt(reply, name, value);
    return reply;
}
