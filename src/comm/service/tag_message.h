// The messages that the online services and their clients exchange over a stream: a command, a status and a
// text of "TAG=value" lines (tag_field.h). This file only knows bytes: tag_conn.h sends and receives
// them.
//
//     bytes   0-3  command: four characters, in reading order
//             4-7  status: 0, or four characters that say what went wrong. Some commands keep a number here.
//            8-11  length of the whole message, high byte first
//             12-  text, with its terminating 0
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Four characters, the first in the highest byte.
using TagCode = std::uint32_t;

constexpr TagCode tagCode(const char (&text)[5])
{
    TagCode code = 0;
    for (int i = 0; i < 4; ++i)
        code = code << 8 | std::uint8_t(text[i]);
    return code;
}

std::string tagCodeText(TagCode code);

// The command of messages that a connection makes itself to tell what has become of it. They are never sent.
constexpr TagCode kTagNotice = 0xFFFFFFFF;
constexpr TagCode kTagConnected = 0xFFFFFFFF; // the status of such a message
constexpr TagCode kTagDisconnected = 0xFEFEFEFE;

constexpr std::size_t kTagHeaderSize = 12;
constexpr std::size_t kLongestTagMessage = 32768; // with its header

struct TagHeader
{
    TagCode command = 0;
    TagCode status = 0;
    std::uint32_t length = kTagHeaderSize; // of the whole message

    friend bool operator==(const TagHeader&, const TagHeader&) = default;
};
TagHeader TagHeaderRead(std::span<const std::byte, kTagHeaderSize> bytes);
std::array<std::byte, kTagHeaderSize> TagHeaderBytes(const TagHeader& header);

// Adds a message with a text, which gets its terminating 0, to what is to be sent.
void TagMessageAppend(std::vector<std::byte>& output, TagCode command, TagCode status, std::string_view text);

// Puts together one message from pieces of any size. Its owner receives into room() until the message is
// complete, reads it and clears it:
//     while (!reader.isComplete())
//     {
//         const int count = socket.receive(reader.room());
//         if (count <= 0 || !reader.add(std::size_t(count)))
//             ...
//     }
class TagMessageReader
{
public:
    explicit TagMessageReader(std::size_t longest = kLongestTagMessage) : m_longest(longest) {}

    // Where the next bytes belong: never more than the message still lacks. Empty once it is complete.
    std::span<std::byte> room();
    // So many bytes have been written to room(). Returns false if the header gives an impossible length:
    // nothing that follows on this connection can be understood.
    bool add(std::size_t count);

    bool isComplete() const { return m_received >= kTagHeaderSize && m_received == m_header.length; }
    std::size_t missing() const; // bytes that a message which has begun still lacks

    const TagHeader& header() const { return m_header; } // once complete
    std::string_view text() const;                       // ends at its first 0

    std::string takeText(); // and clears
    void clear();           // for the next message

private:
    std::size_t m_longest;
    std::size_t m_received = 0; // header included
    std::array<std::byte, kTagHeaderSize> m_headerBytes{};
    TagHeader m_header;
    std::string m_body;
};

// The message as two lines for a log. Passwords, keys and mail addresses are left out.
std::string TagMessageDump(std::string_view prefix, TagCode command, TagCode status, std::string_view text);
// The lines of a message's text, with "***" in place of passwords, keys and mail addresses.
std::string TagMessageWithoutSecrets(std::string_view text);
