// The library of rehearsed corners and free kicks (play_format.h). It is read at match entry, and unpacks a
// play whenever a restart needs one.
#pragma once

#include "ai/player/set_piece/play_format.h"
#include "anim/bank/sequence.h"

#include <span>
#include <vector>

struct SetPlayElement
{
    SetPlaySide side = SetPlaySide::taking;
    SetPlayRole role = SetPlayRole::any;
    int orderKey = 0;
    const Animation::Sequence* move = nullptr; // null if the bank has none of that name
};

// A spot: players of either side who are placed together.
struct SetPlayGroup
{
    SpotKind kind = SpotKind::stand;
    Vector3 point;
    float angle = 0;
    bool flip = false;
    std::span<const SetPlayElement> elements;
};

struct SetPlay
{
    SetPlayEntry entry;
    std::span<const SetPlayGroup> spots;
};

struct SetPlayCode
{
    SetPlayKind kind = SetPlayKind::corner;
    int number = 0;

    bool operator==(const SetPlayCode&) const = default;
};

namespace AI
{

struct SetPlayLibrary
{
    static constexpr int kMostElements = 2 * kSetPlayPlaces;

    std::vector<SetPlayEntry> entries;
    std::vector<std::byte> archive;

    // The play that was loaded last.
    SetPlay play;
    std::array<SetPlayGroup, kMostElements> spots;
    std::array<SetPlayElement, kMostElements> elements;
};

} // namespace AI

AI::SetPlayLibrary& SETPLAY_library();
// Reads the two files into the match's library. Without them it stays empty, and restarts are taken short.
void SETPLAY_loadLibrary();
// Returns false, with a message, and leaves the library empty if either file is damaged.
bool SETPLAY_buildIndex(AI::SetPlayLibrary& library, std::span<const std::byte> index,
                        std::span<const std::byte> archive);

// These return null for a play that is missing or damaged. A play is valid until the next one is loaded.
const SetPlay* SETPLAY_parsePlay(AI::SetPlayLibrary& library, std::span<const std::byte> member);
const SetPlay* SETPLAY_loadEntry(AI::SetPlayLibrary& library, const SetPlayEntry& entry);
const SetPlay* SETPLAY_findPlay(AI::SetPlayLibrary& library, SetPlayCode code, int location);
