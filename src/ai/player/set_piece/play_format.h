// The files of the set plays, which `forge setplays` writes and library.h reads. setplays.bin is a count and
// that many SetPlayEntry records. setplays.big is an archive with one packed member for each entry: a
// SetPlayHead, then each SetPlaySpotRecord followed by its SetPlayElementRecords.
//
// Places are in pitch units, for a ball in the quarter at +x, +z. Angles are turns.
#pragma once

#include <array>
#include <cstdint>
#include <string>

enum class SetPlayKind : std::int32_t
{
    corner,
    directFreeKick,
    indirectFreeKick,
    count
};

enum class SpotKind : std::int32_t
{
    stand,
    wall,
    takers,
    firstRunner, // the three receivers between whom the taker chooses, each with his marker
    secondRunner,
    thirdRunner,
    cornerStand // and any other value
};
inline constexpr int kSetPlayRunners = 3;

constexpr bool SETPLAY_isRunnerSpot(SpotKind kind)
{
    return kind >= SpotKind::firstRunner && kind <= SpotKind::thirdRunner;
}

enum class SetPlaySide : std::int32_t
{
    taking,
    defending
};

// Which quality makes a player the first choice for a place. Other values ask for none.
enum class SetPlayRole : std::int32_t
{
    any = 0,
    fast = 2,
    strong = 3
};

struct SetPlayEntry
{
    SetPlayKind kind = SetPlayKind::corner;
    std::int32_t number = 0;
    std::int32_t location = 0; // of the pitch zone; 0 for corners

    bool operator==(const SetPlayEntry&) const = default;
};
static_assert(sizeof(SetPlayEntry) == 12);

struct SetPlayHead
{
    SetPlayEntry entry;
    std::array<float, 2> unused{};
    std::int32_t spots = 0;
    std::array<char, 32> reserved{};
};
static_assert(sizeof(SetPlayHead) == 56);

struct SetPlaySpotRecord
{
    SpotKind kind = SpotKind::stand;
    std::int32_t flip = 0; // above 0: the spot's moves are mirrored
    float angle = 0, x = 0, z = 0;
    std::int32_t elements = 0;
};
static_assert(sizeof(SetPlaySpotRecord) == 24);

struct SetPlayElementRecord
{
    SetPlaySide side = SetPlaySide::taking;
    SetPlayRole role = SetPlayRole::any;
    std::int32_t orderKey = 0; // a reduced side fills only the places with the lowest keys
    std::array<char, 32> move{};
};
static_assert(sizeof(SetPlayElementRecord) == 44);

inline constexpr int kSetPlayPlaces = 10; // of each side

constexpr bool SETPLAY_fitsBuffer(int spots, int elements)
{
    constexpr int kBuffer = 1600, kPlayBytes = 32, kSpotBytes = 36, kElementBytes = 20;
    return kPlayBytes + spots * kSpotBytes + elements * kElementBytes <= kBuffer;
}

// Returns the play's name, such as "DFKL7I3". Its archive member has the ending ".FKS".
inline std::string SETPLAY_playName(const SetPlayEntry& entry)
{
    constexpr std::array prefixes = {"CRNR", "DFK", "IFK"};
    return prefixes[std::size_t(entry.kind)] +
           ("L" + std::to_string(entry.location) + "I" + std::to_string(entry.number));
}
inline std::string SETPLAY_memberName(const SetPlayEntry& entry)
{
    return SETPLAY_playName(entry) + ".FKS";
}
