// Reads and writes integers in byte buffers. Archives, rosters and network messages store the high byte
// first, all other files the low byte. The caller must have checked that the buffer is long enough; the
// address needs no alignment.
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

// Callers always write the type out, as in BYTES_writeLittle<std::uint32_t>(at, size), because the file's
// format decides it and not the variable's type.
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
