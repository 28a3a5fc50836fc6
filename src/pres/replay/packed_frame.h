// A recorded step in the form in which steps are compared. Two steps in a row differ in few words, so the
// recording stores only the differences (clip.h).
#pragma once

#include "render/match/frame_state.h"

#include <bit>
#include <span>
#include <vector>

// Places are kept in quarters of a unit, angles and rotations in 30000ths. The poses are kept whole.
struct PackedFrame
{
    static constexpr int kActors = ReplayFrameState::kActors;

    std::uint8_t crowdExcited = 0; // a bit for each side
    std::array<std::uint8_t, 2> playerCounts{};
    std::uint8_t netContact = 0, netPart = 0;
    std::int8_t holderTeam = -1, holderSlot = 0;
    std::uint8_t unused = 0;
    ReplayFrameState::NetState nets{};
    std::array<std::int16_t, 4> ballOrientation{};
    std::array<Animation::FrameRecord, kActors> poses;
    std::array<std::int16_t, kActors> xs{}, ys{}, zs{}, facings{};
    std::array<std::int16_t, 4> ball{}; // the last one is unused
    std::int32_t frame = 0;
};

inline constexpr std::size_t kPackedWords = sizeof(PackedFrame) / 4;
static_assert(sizeof(PackedFrame) == 36 + 8 + 25 * (256 + 8) + 8 + 4);
static_assert(std::has_unique_object_representations_v<ReplayFrameState::NetState>);

PackedFrame REPLAY_packFrame(const ReplayFrameState& state);
ReplayFrameState REPLAY_unpackFrame(const PackedFrame& packed);

// The differences between two packed frames:
//
//     size (16 bits) | place of the codes (16) | data bytes | codes, five to a 16-bit word | size (16)
//
// The size stands at both ends, so that a row of records can be walked in both directions. It is a multiple
// of 4. The place of the codes counts from the first data byte.
enum class DeltaCode : std::uint8_t // what becomes of the next word; the highest three bits come first
{
    same = 0,
    add8 = 1,
    sameRun = 2, // for as many words as the data byte says
    add24 = 3,
    add32 = 4,
    subtract8 = 5, // these three store the low bytes of a negative difference
    subtract16 = 6,
    subtract24 = 7
};
inline constexpr std::size_t kDeltaHeaderBytes = 4, kDeltaTrailerBytes = 2;
// Every word with four bytes of data and a code.
inline constexpr std::size_t kLongestDelta =
    (kDeltaHeaderBytes + 4 * kPackedWords + 2 * ((kPackedWords + 4) / 5) + kDeltaTrailerBytes + 3) / 4 * 4;

// Writes the record that leads from `older` to `newer` and returns its size. The room must be kLongestDelta.
std::size_t REPLAY_encodeDelta(const PackedFrame& older, const PackedFrame& newer, std::span<std::byte> room);

enum class DeltaDirection
{
    forward,
    backward
};
// Applies a record that REPLAY_checkDelta() has accepted or REPLAY_encodeDelta() has written.
void REPLAY_applyDelta(std::span<const std::byte> record, PackedFrame& frame, DeltaDirection direction);
// Returns the size of the record at the start of the bytes, or 0 if it is damaged.
std::size_t REPLAY_checkDelta(std::span<const std::byte> bytes);
