// The list of tags that describes a sample: a byte for the tag, one for the length, then the data, the high
// byte first. 0xFF as a length means that 4 bytes with the length follow.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

inline constexpr int kSndTagFiller = 0xFC; // skipped
inline constexpr int kSndTagMarker = 0xFD; // a tag without length or data
inline constexpr int kSndTagNext = 0xFE;   // ends this header; another follows
inline constexpr int kSndTagEnd = 0xFF;

// Where a channel's samples and its loop lie, and its marks for the time-scaler: a tag for each channel.
inline constexpr int kSndDataTags[] = {0x88, 0x89, 0x94, 0x95, 0xA2, 0xA3};
inline constexpr int kSndLoopTags[] = {26, 38, 39, 40, 41, 42};
inline constexpr int kSndTimeMarkTags[] = {0x98, 0x99, 0x9A, 0x9B, 0xA4, 0xA5};

// Of 0 to 4 bytes.
std::int32_t SND_readBigEndian(std::span<const std::byte> bytes);

class SndTagReader
{
public:
    explicit SndTagReader(std::span<const std::byte> list) : m_rest(list) {}

    // Goes to the next tag; false at the end of the list, and where it is cut.
    bool next();
    bool isCut() const { return m_cut; }

    int tag() const { return m_tag; }
    // Of data longer than 4 bytes only the data counts: the value is still that of the tag before.
    std::int32_t value() const { return m_value; }
    std::span<const std::byte> data() const { return m_data; }

private:
    std::span<const std::byte> m_rest, m_data;
    int m_tag = 0;
    std::int32_t m_value = 0;
    bool m_cut = false;
};
