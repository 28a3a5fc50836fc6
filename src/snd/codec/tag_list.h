// Reads the tag list that describes a sample. An entry is a tag byte, a length byte and big-endian data. The
// length 0xFF means that a 4-byte length follows.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

inline constexpr int kSndTagFiller = 0xFC; // skipped
inline constexpr int kSndTagMarker = 0xFD; // a tag without length or data
inline constexpr int kSndTagNext = 0xFE;   // ends this header; another follows
inline constexpr int kSndTagEnd = 0xFF;

// The tags of each channel's sample data, loop data and time-scaler marks, indexed by channel.
inline constexpr int kSndDataTags[] = {0x88, 0x89, 0x94, 0x95, 0xA2, 0xA3};
inline constexpr int kSndLoopTags[] = {26, 38, 39, 40, 41, 42};
inline constexpr int kSndTimeMarkTags[] = {0x98, 0x99, 0x9A, 0x9B, 0xA4, 0xA5};

// Reads a big-endian number of 0 to 4 bytes.
std::int32_t SND_readBigEndian(std::span<const std::byte> bytes);

class SndTagReader
{
public:
    explicit SndTagReader(std::span<const std::byte> list) : m_rest(list) {}

    // Advances to the next tag. Returns false at the end of the list, or if the list is truncated (see
    // isCut).
    bool next();
    bool isCut() const { return m_cut; }

    int tag() const { return m_tag; }
    // Returns the data as a number. If the data is longer than 4 bytes, this is still the previous tag's
    // value.
    std::int32_t value() const { return m_value; }
    std::span<const std::byte> data() const { return m_data; }

private:
    std::span<const std::byte> m_rest, m_data;
    int m_tag = 0;
    std::int32_t m_value = 0;
    bool m_cut = false;
};
