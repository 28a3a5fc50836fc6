// The checksum of network packets, replays and text files.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

constexpr std::uint16_t kCrc16Start = 0xFBEA; // the start value of all our files and packets

// To process data in pieces, pass the checksum so far as the next piece's start.
std::uint16_t CRC16_compute(std::span<const std::byte> data, std::uint16_t start);
