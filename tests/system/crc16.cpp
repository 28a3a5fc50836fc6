/*
 * Compares the 16-bit checksum with known sums for three start values, and checks that it can be
 * continued piece by piece.
 */
#include "system/crc16.h"

#include <gtest/gtest.h>

TEST(Crc16, known_sums)
{
    const auto digits = std::as_bytes(std::span("123456789", 9));
    EXPECT_EQ(CRC16_compute(digits, 0), 0xBB3D);
    EXPECT_EQ(CRC16_compute(digits, 0xFFFF), 0x4B37);
    EXPECT_EQ(CRC16_compute(digits, kCrc16Start), 0x28C4);
    // Cuts at 0 and 9 leave one part empty, which must pass the sum through unchanged.
    for (std::size_t cut = 0; cut <= digits.size(); ++cut)
        EXPECT_EQ(CRC16_compute(digits.subspan(cut), CRC16_compute(digits.first(cut), kCrc16Start)), 0x28C4);
}
