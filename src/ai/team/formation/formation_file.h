// Formations as they lie in data/cmn/be/formdata.big: an index, and a member for each. tools/forge writes
// them with the same records.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

inline constexpr const char* kFormationArchive = "data/cmn/be/formdata.big";
inline constexpr const char* kFormationIndexMember = "formindex.kpr";
inline constexpr int kFormationsMost = 120;

// As the side sees it that defends the goal at -z. Its right is -x.
struct FormationPoint
{
    static constexpr int kUnits = 32; // two feet

    std::int8_t x = 0, z = 0;
};

// Where one player stands at a restart.
struct FormationSpots
{
    FormationPoint own, other; // by which side takes it
};

// Where he stands while the ball is on one of 25 points, spread evenly from line to line: rows along z,
// columns along x.
using FormationGrid = std::array<std::array<FormationPoint, 5>, 5>;

struct FormationSlot
{
    FormationSpots kickOff;
    FormationSpots corner; // taken from the attackers' right
    FormationSpots goalKick;
    std::array<FormationPoint, 4> spare;
    FormationGrid attacking, defending;
    std::array<std::byte, 8> unused{};
};
static_assert(sizeof(FormationSlot) == 128 && offsetof(FormationSlot, attacking) == 20);

// A text that ends with a 0 within its field.
template<std::size_t size>
struct FormationText
{
    std::array<char, size> letters{};

    bool isEnded() const
    {
        return std::string_view(letters.data(), size).find('\0') != std::string_view::npos;
    }
    std::string_view view() const { return letters.data(); }
};

struct FormationData
{
    static constexpr int kOutfield = 10;

    FormationText<12> name;
    FormationText<12> smaller;  // the formation for one player fewer
    std::uint8_t poolIndex = 0; // set when it is loaded
    std::array<std::byte, 2> unused{};
    std::int8_t outfieldCount = 0;
    std::array<std::int8_t, kOutfield> positionCodes{};
    std::array<FormationSlot, kOutfield> slots{};
};
static_assert(sizeof(FormationData) == 1318 && offsetof(FormationData, slots) == 38);

enum class FormationKind : std::int8_t
{
    defensive,
    normal,
    attacking,
    reduced
};

struct FormationIndexHead
{
    std::uint32_t unused = 0;
    std::int32_t count = 0; // of the entries behind it
};

struct FormationIndexEntry
{
    FormationText<24> member;
    FormationText<12> baseName;
    FormationKind kind = FormationKind::normal;
    std::array<std::byte, 3> gap{};
    std::int32_t variant = 0;
    std::array<std::byte, 20> unused{};
};
static_assert(sizeof(FormationIndexEntry) == 64 && offsetof(FormationIndexEntry, variant) == 40);

// What a name says: "4_4_2A" is the attacking 4_4_2, "4_4_2 M2" the "4_4_2 " that misses two players.
struct FormationKey
{
    std::string_view baseName;
    FormationKind kind = FormationKind::normal;
    int outfieldCount = FormationData::kOutfield;
    int variant = 0;

    bool operator==(const FormationKey&) const = default;
};
FormationKey FORMATION_parseName(std::string_view name);
