// The file format of data/cmn/be/formdata.big: an index, and one archive member for each formation. forge
// writes it with these same records.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

inline constexpr const char* kFormationArchive = "data/cmn/be/formdata.big";
inline constexpr const char* kFormationIndexMember = "formindex.kpr";
inline constexpr int kFormationsMost = 120;

// A position for a team that defends the goal at -z, whose right-hand side is therefore -x. Coordinates are
// in steps of kUnits.
struct FormationPoint
{
    static constexpr int kUnits = 32; // two feet

    std::int8_t x = 0, z = 0;
};

// Where one player stands at a restart.
struct FormationSpots
{
    FormationPoint own, other; // for a restart by his own team, and by the opponents
};

// A player's position for each of 5 x 5 ball positions, spread evenly over the pitch: rows along z, columns
// along x.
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

// A null-terminated text in a field of fixed size.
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
    std::int32_t count = 0; // the number of entries that follow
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

// The parts of a formation's name. "4_4_2A" is the attacking kind of "4_4_2"; "4_4_2 M2" has the base name
// "4_4_2 " and two players fewer.
struct FormationKey
{
    std::string_view baseName;
    FormationKind kind = FormationKind::normal;
    int outfieldCount = FormationData::kOutfield;
    int variant = 0;

    bool operator==(const FormationKey&) const = default;
};
FormationKey FORMATION_parseName(std::string_view name);
