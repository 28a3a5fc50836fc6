// Packed blocks: archive members, replays, saved games and menu movies are kept this way. forge packs, the
// loaders unpack; unpacking is the fast side.
//
// A block: 0x11 0xFB, unpacked size and packed size (header included) as 3 bytes each, then the stream.
// 0x91 0xFB has 4 bytes each, for blocks with a size of 16 MB or more. The high byte comes first.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

// Both sizes as the header gives them; 0 when the data does not begin with a packed block, or with one that
// would unpack to 256 MB or more.
std::size_t PACK_unpackedsize(std::span<const std::byte> data);
std::size_t PACK_packedsize(std::span<const std::byte> data);
inline std::size_t PACK_unpackedsizeOf(std::span<const std::byte> data)
{
    return PACK_unpackedsize(data);
}

// Unpacks the block at the start of `packed`, whatever follows it, and returns the unpacked size: 0 when the
// block is damaged, cut or larger than `room`, whose bytes are then worth nothing. Fit for data of any
// origin.
std::size_t PACK_decode(std::span<const std::byte> packed, std::span<std::byte> room);

// The same source always gives the same block. Nothing packs to nothing, as do 256 MB and more.
std::vector<std::byte> PACK_encode(std::span<const std::byte> source);
// Into the caller's memory. Returns the packed size, 0 when it does not fit; an empty `room` only measures.
std::size_t PACK_encodeTo(std::span<const std::byte> source, std::span<std::byte> room);
