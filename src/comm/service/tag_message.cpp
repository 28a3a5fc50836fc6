#include "comm/service/tag_message.h"

#include "system/byte_order.h"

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
    const auto header = TagHeaderBytes({command, status, std::uint32_t(kTagHeaderSize + text.size() + 1)});
    output.insert(output.end(), header.begin(), header.end());
    const auto bytes = std::as_bytes(std::span(text));
    output.insert(output.end(), bytes.begin(), bytes.end());
    output.push_back(std::byte());
}

std::span<std::byte> TagMessageReader::room()
{
    if (m_received < kTagHeaderSize)
        return std::span(m_headerBytes).subspan(m_received);
    return std::span(m_body).subspan(m_received - kTagHeaderSize);
}

bool TagMessageReader::add(std::size_t count)
{
    const bool hadHeader = m_received >= kTagHeaderSize;
    m_received += count;
    if (hadHeader || m_received < kTagHeaderSize)
        return true;
    m_header = TagHeaderRead(m_headerBytes);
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
    const std::string_view text(reinterpret_cast<const char*>(m_body.data()), m_body.size());
    return text.substr(0, text.find('\0'));
}

void TagMessageReader::clear()
{
    m_received = 0;
    m_header = {};
    m_body = {}; // a connection that waits keeps no memory
}
