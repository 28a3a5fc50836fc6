#include "comm/net/md5.h"

#include "system/byte_order.h"

namespace
{

// 2^32 x |sin(i + 1)|, rounded down.
constexpr std::array<std::uint32_t, 64> kSines = {
    0xD76AA478, 0xE8C7B756, 0x242070DB, 0xC1BDCEEE, 0xF57C0FAF, 0x4787C62A, 0xA8304613, 0xFD469501,
    0x698098D8, 0x8B44F7AF, 0xFFFF5BB1, 0x895CD7BE, 0x6B901122, 0xFD987193, 0xA679438E, 0x49B40821,
    0xF61E2562, 0xC040B340, 0x265E5A51, 0xE9B6C7AA, 0xD62F105D, 0x02441453, 0xD8A1E681, 0xE7D3FBC8,
    0x21E1CDE6, 0xC33707D6, 0xF4D50D87, 0x455A14ED, 0xA9E3E905, 0xFCEFA3F8, 0x676F02D9, 0x8D2A4C8A,
    0xFFFA3942, 0x8771F681, 0x6D9D6122, 0xFDE5380C, 0xA4BEEA44, 0x4BDECFA9, 0xF6BB4B60, 0xBEBFBC70,
    0x289B7EC6, 0xEAA127FA, 0xD4EF3085, 0x04881D05, 0xD9D4D039, 0xE6DB99E5, 0x1FA27CF8, 0xC4AC5665,
    0xF4292244, 0x432AFF97, 0xAB9423A7, 0xFC93A039, 0x655B59C3, 0x8F0CCC92, 0xFFEFF47D, 0x85845DD1,
    0x6FA87E4F, 0xFE2CE6E0, 0xA3014314, 0x4E0811A1, 0xF7537E82, 0xBD3AF235, 0x2AD7D2BB, 0xEB86D391};

constexpr int kRotations[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

void MD5_transform(std::array<std::uint32_t, 4>& state, const std::array<std::byte, 64>& block)
{
    std::uint32_t a = state[0], b = state[1], c = state[2], d = state[3];
    for (int i = 0; i < 64; ++i)
    {
        std::uint32_t mixed;
        int word;
        switch (i / 16)
        {
        case 0:
            mixed = (b & c) | (~b & d);
            word = i;
            break;
        case 1:
            mixed = (d & b) | (~d & c);
            word = 5 * i + 1;
            break;
        case 2:
            mixed = b ^ c ^ d;
            word = 3 * i + 5;
            break;
        default:
            mixed = c ^ (b | ~d);
            word = 7 * i;
        }
        mixed += a + kSines[i] + BYTES_readLittle<std::uint32_t>(&block[word % 16 * 4]);
        a = d;
        d = c;
        c = b;
        b += std::rotl(mixed, kRotations[i / 16][i % 4]);
    }
    state[0] += a;
    state[1] += b;
    state[2] += c;
    state[3] += d;
}

} // namespace

void MD5_init(Md5& digest)
{
    digest = {{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476}, {}, 0};
}

void MD5_update(Md5& digest, std::span<const std::byte> data)
{
    for (const std::byte byte : data)
    {
        digest.block[digest.length++ % 64] = byte;
        if (digest.length % 64 == 0)
            MD5_transform(digest.state, digest.block);
    }
}

std::string MD5_final(Md5& digest)
{
    std::array<std::byte, 8> bits;
    BYTES_writeLittle<std::uint64_t>(bits.data(), digest.length * 8);
    MD5_update(digest, std::array{std::byte(0x80)});
    while (digest.length % 64 != 56)
        MD5_update(digest, std::array{std::byte(0)});
    MD5_update(digest, bits);

    std::string text;
    for (const std::uint32_t word : digest.state)
        for (int i = 0; i < 4; ++i)
        {
            constexpr char kDigits[] = "0123456789abcdef";
            const std::uint32_t byte = word >> 8 * i & 0xFF;
            text += {kDigits[byte / 16], kDigits[byte % 16]};
        }
    return text;
}
