// Words in byte buffers: archives, rosters and network messages have the high byte first, every other file
// the low byte. The caller has checked that the bytes are there; they may lie at any address.
#pragma once

#include <bit>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <type_traits>

static_assert(std::endian::native == std::endian::little);

template<std::unsigned_integral Word>
Word BYTES_readLittle(const std::byte* at)
{
    Word word;
    std::memcpy(&word, at, sizeof word);
    return word;
}

// The word's type is always written out, as in BYTES_writeLittle<std::uint32_t>(at, size): the file's layout
// asks for it, not the variable at hand.
template<std::unsigned_integral Word>
void BYTES_writeLittle(std::byte* at, std::type_identity_t<Word> word)
{
    std::memcpy(at, &word, sizeof word);
}

template<std::unsigned_integral Word>
constexpr Word BYTES_swap(Word word)
{
    if constexpr (sizeof word == 8)
        return __builtin_bswap64(word);
    else if constexpr (sizeof word == 4)
        return __builtin_bswap32(word);
    else if constexpr (sizeof word == 2)
        return __builtin_bswap16(word);
    else
        return word;
}

template<std::unsigned_integral Word>
Word BYTES_readBig(const std::byte* at)
{
    return BYTES_swap(BYTES_readLittle<Word>(at));
}

template<std::unsigned_integral Word>
void BYTES_writeBig(std::byte* at, std::type_identity_t<Word> word)
{
    BYTES_writeLittle<Word>(at, BYTES_swap(word));
}
