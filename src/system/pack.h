// The compression of archive members, replays, saved games and menu movies. forge packs and the loaders
// unpack; unpacking is the fast direction.
//
// A block consists of 0x11 0xFB, the unpacked size and the packed size (including the header) with 3 bytes
// each, and the compressed data. If a size is 16 MB or more, it begins with 0x91 0xFB and the sizes have 4
// bytes. The high byte comes first.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

// These return the sizes in the block's header. They return 0 if the data doesn't begin with a packed block,
// or if it would unpack to 256 MB or more.
std::size_t PACK_unpackedsize(std::span<const std::byte> data);
std::size_t PACK_packedsize(std::span<const std::byte> data);
inline std::size_t PACK_unpackedsizeOf(std::span<const std::byte> data)
{
    return PACK_unpackedsize(data);
}

// Unpacks the block at the start of `packed`, ignoring whatever follows it, and returns the unpacked size.
// Returns 0 if the block is damaged, incomplete or too large for `room`, whose contents are then undefined.
// Safe for data from any source.
std::size_t PACK_decode(std::span<const std::byte> packed, std::span<std::byte> room);

// The same source always gives the same block. The result is empty for an empty source, and for one of 256 MB
// or more.
std::vector<std::byte> PACK_encode(std::span<const std::byte> source);
// Packs into the caller's memory. Returns the packed size, or 0 if it doesn't fit. With an empty `room`, only
// returns the size.
std::size_t PACK_encodeTo(std::span<const std::byte> source, std::span<std::byte> room);
