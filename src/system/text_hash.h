// A fast hash for tables that exist only in memory; it processes eight characters at a time. Hashes that
// files store come from name_hash.h.
#pragma once

#include <cstdint>
#include <cstring>
#include <string_view>

// Masks the bit that distinguishes "a" from "A", so that the hash doesn't depend on the case.
inline constexpr std::uint64_t kHashAnyCase = 0xDFDFDFDFDFDFDFDF;

inline std::uint64_t TEXT_hash(std::string_view text, std::uint64_t kept = ~std::uint64_t(0))
{
    const char* from = text.data();
    const std::size_t size = text.size();
    std::uint64_t hash = size;
    const auto add = [&](std::uint64_t characters)
    {
        hash = (hash ^ (characters & kept)) * 0x9E3779B97F4A7C15;
        hash ^= hash >> 32;
    };
    const auto load = [](auto word, const char* at) -> std::uint64_t
    {
        std::memcpy(&word, at, sizeof word);
        return word;
    };
    if (size >= 8)
    {
        const char* const last = from + size - 8;
        for (; from < last; from += 8)
            add(load(std::uint64_t(), from));
        add(load(std::uint64_t(), last));
    }
    else if (size >= 4)
        add(load(std::uint32_t(), from) | load(std::uint32_t(), from + size - 4) << 32);
    else
    {
        std::uint64_t rest = 0;
        for (const char c : text)
            rest = rest << 8 | std::uint8_t(c);
        add(rest);
    }
    return hash;
}
