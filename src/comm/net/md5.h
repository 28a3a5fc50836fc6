// The MD5 digest (RFC 1321) that the online services and the settings of an agreed match are compared by. It
// protects nothing: who wants to can make two texts with the same digest.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

struct Md5
{
    std::array<std::uint32_t, 4> state;
    std::array<std::byte, 64> block; // the bytes since the last whole block
    std::uint64_t length;            // bytes so far
};

void MD5_init(Md5& digest);
void MD5_update(Md5& digest, std::span<const std::byte> data);
// Ends the digest and returns its 32 lower-case hexadecimal digits.
std::string MD5_final(Md5& digest);
