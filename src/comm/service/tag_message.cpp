/*
 * Turns messages between their byte form and values, gathers incoming ones piece by piece and
 * renders them for a log. A reader works in two stages, both steered by its count of received
 * bytes: it fills the fixed header, then sizes the body from the length found there and fills
 * that. The caller alternates room() and add() until the message is complete, and clears the
 * reader before the next one. A log gets the text only if it is short and printable, and then with
 * its secrets masked.
 */
#include "comm/service/tag_message.h"

#include "comm/service/tag_field.h"
#include "system/byte_order.h"

std::string tagCodeText(TagCode code)
{
    std::string text;
    // Starts at the highest byte, where tagCode() puts the first character: 0x41424344 gives
    // "ABCD".
    for (int shift = 24; shift >= 0; shift -= 8)
        text += char(code >> shift);
    return text;
}

TagHeader TagHeaderRead(std::span<const std::byte, kTagHeaderSize> bytes)
{
    return {BYTES_readBig<std::uint32_t>(&bytes[0]), BYTES_readBig<std::uint32_t>(&bytes[4]),
            BYTES_readBig<std::uint32_t>(&bytes[8])};
}

std::array<std::byte, kTagHeaderSize> TagHeaderBytes(const TagHeader& header)
{
    std::array<std::byte, kTagHeaderSize> bytes;
    BYTES_writeBig<std::uint32_t>(&bytes[0], header.command);
    BYTES_writeBig<std::uint32_t>(&bytes[4], header.status);
    BYTES_writeBig<std::uint32_t>(&bytes[8], header.length);
    return bytes;
}

void TagMessageAppend(std::vector<std::byte>& output, TagCode command, TagCode status, std::string_view text)
{
    // The length counts header, text and terminating 0: a text of 4 bytes gives 12 + 4 + 1 = 17.
    const auto header = TagHeaderBytes({command, status, std::uint32_t(kTagHeaderSize + text.size() + 1)});
    output.insert(output.end(), header.begin(), header.end());
    const auto bytes = std::as_bytes(std::span(text));
    output.insert(output.end(), bytes.begin(), bytes.end());
    output.push_back(std::byte());
}

std::span<std::byte> TagMessageReader::room()
{
    // The body has no size until the length is known, so at first only the rest of the header is
    // offered: 7 bytes after 5 have come.
    if (m_received < kTagHeaderSize)
        return std::span(m_headerBytes).subspan(m_received);
    return std::as_writable_bytes(std::span(m_body)).subspan(m_received - kTagHeaderSize);
}

bool TagMessageReader::add(std::size_t count)
{
    // The count may not exceed the size of room(). As room() never spans header and body, the call
    // that completes the header leaves m_received at exactly 12.
    const bool hadHeader = m_received >= kTagHeaderSize;
    m_received += count;
    if (hadHeader || m_received < kTagHeaderSize)
        return true;
    m_header = TagHeaderRead(m_headerBytes);
    // Must come before the resize: a length below 12 would wrap around in the subtraction, and
    // m_longest bounds the memory that a header can claim.
    if (m_header.length < kTagHeaderSize || m_header.length > m_longest)
        return false;
    m_body.resize(m_header.length - kTagHeaderSize);
    return true;
}

std::size_t TagMessageReader::missing() const
{
    if (m_received == 0)
        return 0;
    return (m_received < kTagHeaderSize ? kTagHeaderSize : m_header.length) - m_received;
}

std::string_view TagMessageReader::text() const
{
    return std::string_view(m_body).substr(0, m_body.find('\0'));
}

std::string TagMessageReader::takeText()
{
    std::string text = std::move(m_body);
    // Without a 0, find() gives npos and the minimum keeps the whole text.
    text.resize(std::min(text.find('\0'), text.size()));
    clear();
    return text;
}

void TagMessageReader::clear()
{
    m_received = 0;
    m_header = {};
    m_body = {}; // a connection that waits keeps no memory
}

// A message may name a tag twice, so the lines are looked at one by one.
std::string TagMessageWithoutSecrets(std::string_view text)
{
    constexpr std::string_view kSecretTags[] = {"PASS", "CHNG", "LKEY", "SKEY", "AUTH", "MAIL", "PMAIL"};
    std::string shown;
    while (!text.empty())
    {
        const std::size_t end = std::min(text.find_first_of("\r\n"), text.size());
        const std::string_view line = text.substr(0, end);
        // The line's size stands for "no secret". The earliest value found wins, and the rest of
        // the line goes with it: "PASS=abc" becomes "PASS=***", while an empty value stays as it
        // is.
        std::size_t secret = line.size();
        for (const std::string_view tag : kSecretTags)
            if (const TagValue value = TagFieldFind(line, tag))
                secret = std::min(secret, std::size_t(value->data() - line.data()));
        shown += line.substr(0, secret);
        if (secret < line.size())
            shown += "***";
        if (end < text.size())
            shown += text[end];
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return shown;
}

std::string TagMessageDump(std::string_view prefix, TagCode command, TagCode status, std::string_view text)
{
    constexpr std::size_t kLongestText = 512;
    const auto isPrintable = [](char c)
    { return (c >= ' ' && c < 127) || c == '\t' || c == '\n' || c == '\r'; };

    std::string line(prefix);
    const bool notice = command == kTagNotice;
    line += notice ? "****" : tagCodeText(command);
    line += '/';
    line += notice && status == kTagConnected      ? "conn"
            : notice && status == kTagDisconnected ? "disc"
            : notice || status == 0                ? "----"
                                                   : tagCodeText(status);
    line += '\n';

    text = text.substr(0, text.find('\x7F'));
    if (text.empty() || !isPrintable(text.front()))
        return line + " [null data]\n";
    if (!std::all_of(text.begin(), text.end(), isPrintable))
        return line + " [binary data]\n";
    if (text.size() > kLongestText)
        return line + " [long data]\n";
    return line + TagMessageWithoutSecrets(text) + '\n';
}
