#include "gui/screens/network/chat.h"

#include "platform/devices.h"

#include <algorithm>

namespace GUI
{
namespace
{

constexpr char kDelete = 127;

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
void wrapLine(std::string_view line, std::size_t columns, std::vector<std::string>& rows)
{
    while (line.size() > columns)
    {
        const std::size_t blank = line.rfind(' ', columns);
        const bool atBlank = blank != line.npos && blank > 0;
        const std::string_view row = atBlank ? line.substr(0, blank) : cutText(line, columns);
        if (row.empty())
            break;
        rows.emplace_back(row);
        line.remove_prefix(row.size() + atBlank);
    }
    rows.emplace_back(line);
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
        wrapLine(line.sender + ": " + line.text, std::max<std::size_t>(columns, 1), all);
    std::string text;
    for (std::size_t row = all.size() - std::min(rows, all.size()); row < all.size(); ++row)
        text.append(text.empty() ? "" : "\n").append(all[row]);
    return text;
}

// ---- The line that is being typed

bool ChatEditBox::takeKey(char32_t key, std::uint32_t milliseconds)
{
    constexpr char32_t kFirstSign = 32, kLastSign = 126;
    constexpr std::uint32_t kPause = 1000;
    if (key == kTypedBackspace)
    {
        if (!m_text.empty())
            m_text.pop_back();
        return true;
    }
    if (key == kTypedEnter)
    {
        if (!m_text.empty() && (!m_lastSent || milliseconds - *m_lastSent > kPause))
        {
            m_lastSent = milliseconds;
            m_send(std::exchange(m_text, {}));
        }
        return true;
    }
    if (key < kFirstSign || key > kLastSign || m_text.size() == ChatLine::kLongestText)
        return false;
    m_text += char(key);
    return true;
}

std::string_view ChatEditBox::lastSigns(std::size_t count) const
{
    return std::string_view(m_text).substr(m_text.size() - std::min(count, m_text.size()));
}

} // namespace GUI
