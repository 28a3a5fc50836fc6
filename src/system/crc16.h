// The check sum of link packets, replays and text files.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

constexpr std::uint16_t kCrc16Start = 0xFBEA; // what all our files and packets begin with

// A long text may be summed in pieces: the sum so far is the next piece's start.
std::uint16_t CRC16_compute(std::span<const std::byte> data, std::uint16_t start);
