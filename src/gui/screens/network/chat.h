// What people write to each other: the lines that have arrived, and the one that is being typed. Movies show
// both as texts. The handlers in chat_handlers.cpp open and close the chat; a line typed here goes to all
// linked machines.
#pragma once

#include "system/text.h"

#include <deque>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace GUI
{

struct ChatLine
{
    static constexpr std::size_t kLongestSender = 32, kLongestText = 64; // bytes

    std::string sender, text;

    // As it travels: the sender's name in 33 bytes, then the text, both ended by a 0.
    std::vector<std::byte> pack() const;
    // Signs that no text field could show are left out. Nothing if the bytes hold no text.
    static std::optional<ChatLine> unpack(std::span<const std::byte> bytes);
};

class ChatMessageList
{
public:
    static constexpr std::size_t kMostLines = 50; // the oldest ones go

    void add(ChatLine line); // does nothing without a text
    void clear() { m_lines.clear(); }
    std::size_t count() const { return m_lines.size(); }
    // The last rows of all lines, each of which is wrapped to so many characters.
    std::string wrapped(std::size_t rows, std::size_t columns) const;

private:
    std::deque<ChatLine> m_lines;
};

class ChatEditBox
{
public:
    // `send` gets each line that is finished with Enter.
    explicit ChatEditBox(std::function<void(const std::string&)> send) : m_send(std::move(send)) {}

    // Returns whether the key was for the line: a sign, backspace or Enter. Enter does nothing within a
    // second after the last line. `milliseconds` is the time by any clock.
    bool takeKey(char32_t key, std::uint32_t milliseconds);
    void clear()
    {
        m_text.clear();
        m_isFull = false;
    }
    std::string text() const { return System::VornString::fromWide(m_text); }
    std::string lastSigns(std::size_t count) const; // all of a shorter line

private:
    std::function<void(const std::string&)> m_send;
    WideString m_text;     // takes up to ChatLine::kLongestText bytes in UTF-8, as which it is sent
    bool m_isFull = false; // a character didn't fit; a shorter one behind it would hide that it is missing
    std::optional<std::uint32_t> m_lastSent;
};

} // namespace GUI
