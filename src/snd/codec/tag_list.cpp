#include "snd/codec/tag_list.h"

std::int32_t SND_readBigEndian(std::span<const std::byte> bytes)
{
    std::int32_t value = !bytes.empty() && (bytes[0] & std::byte(0x80)) != std::byte(0) ? -1 : 0;
    for (const std::byte byte : bytes)
        value = std::int32_t(std::uint32_t(value) << 8 | std::uint32_t(byte));
    return value;
}

bool SndTagReader::next()
{
    while (!m_rest.empty() && int(m_rest[0]) == kSndTagFiller)
        m_rest = m_rest.subspan(1);
    m_cut |= m_rest.empty();
    m_tag = m_cut ? kSndTagEnd : int(m_rest[0]);
    if (m_tag == kSndTagEnd)
        return false;
    m_rest = m_rest.subspan(1);
    m_data = {};
    if (m_tag == kSndTagMarker || m_tag == kSndTagNext)
        return true;

    const auto take = [&](std::size_t size)
    {
        m_cut |= size > m_rest.size();
        const auto bytes = m_rest.first(m_cut ? 0 : size);
        m_rest = m_rest.subspan(bytes.size());
        return bytes;
    };
    std::size_t length = std::uint8_t(SND_readBigEndian(take(1)));
    if (length == 0xFF)
        length = std::uint32_t(SND_readBigEndian(take(4)));
    m_data = take(length);
    if (!m_cut && length <= 4)
        m_value = SND_readBigEndian(m_data);
    return !m_cut;
}
