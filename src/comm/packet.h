// What linked machines say to each other: packets of up to 240 bytes, which the link slots (link_slots.h)
// carry.
#pragma once

#include "input/frame.h"
#include "system/locked_list.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

namespace Comm
{

enum class PacketKind : std::uint8_t
{
    inputRecord = 1, // what was pressed on one machine
    marker = 2,      // a number that the game meets between the same two frames on every machine
    frame = 3,       // the input records of all machines
    control = 4,
    broadcast = 5, // the pieces of the two kinds of messages (messages.cpp)
    reliable = 6
};

enum class ControlCode : std::uint8_t
{
    assignId = 1,
    ready = 2,
    barrier = 3,
    ping = 4,
    pingAnswer = 5,
    pause = 6,
    keepAlive = 7,
    missing = 8 // from the host: the machines whose records the next frame lacks, one bit each
};

// Of a message; in the flags of its packets.
enum class Fragment : std::uint8_t
{
    first = 0, // with the message's length and checksum only
    middle = 1,
    last = 2,
    whole = 3
};

struct Packet
{
    static constexpr std::size_t kHeaderBytes = 8, kPayloadBytes = 232;

    std::uint8_t head = 0; // bits 0 to 2 the sender, 3 to 5 the kind, 6 and 7 the flags
    std::int8_t lead = 0;  // input records by which the sender is ahead of the receiver
    // A frame's number and a checksum of the game after it: machines that play the same match agree on them.
    std::uint8_t stampFrame = 0, stampCheck = 0;
    std::uint8_t length = 0;      // of the payload
    std::uint8_t presentMask = 0; // the machines in the game, one bit each
    std::uint8_t unused[2] = {};
    std::array<std::byte, kPayloadBytes> payload{};

    int sender() const { return head & 7; }
    PacketKind kind() const { return PacketKind(head >> 3 & 7); }
    std::uint8_t flags() const { return head >> 6; }
    std::span<const std::byte> data() const { return std::span(payload).first(length); }
};
static_assert(sizeof(Packet) == Packet::kHeaderBytes + Packet::kPayloadBytes);
static_assert(sizeof(InputFrame) == Packet::kPayloadBytes);

// A place in the pool from which all packets come.
struct PCKTELEM
{
    PCKTELEM* next = nullptr;
    Packet packet;
    std::uint8_t destinations = 0; // the machines that it is still to be sent to, one bit each
};
using PacketList = LockedList<PCKTELEM>;

} // namespace Comm
