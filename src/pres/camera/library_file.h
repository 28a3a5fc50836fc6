// The layout of camera.dat and replay.dat, which forge writes and the placement library reads. A file is a
// PresFileHeader and then its entries, each a PresEntryHeader followed by the data of its kind.
#pragma once

#include "system/vector.h"

#include <array>
#include <cstdint>

struct PresFileHeader
{
    std::uint32_t length = 8; // of the header without this word; a longer header's other words are skipped
    std::uint32_t version = 1;
    std::int32_t entries = 0;
};

enum class PresKind : std::uint32_t
{
    fixed,
    framed,
    grid
};

struct PresEntryHeader
{
    std::array<char, 64> name{}; // ends with a zero
    PresKind kind = PresKind::fixed;
    std::uint32_t length = 0; // of the data, in bytes
    std::int32_t kValue = 0;
    std::uint32_t reserved = 0;
};
static_assert(sizeof(PresEntryHeader) == 80);

struct PresLens // angles in radians
{
    float roll = 0, fieldOfView = 0, near = 0, far = 0;
};

struct PresFixed
{
    std::uint32_t absolutePosition = 0; // 0: the position is an offset from the framed point
    std::uint32_t absoluteTarget = 0;   // 0: the camera looks at the framed point
    Vector3 position, target;
    PresLens lens;
};
static_assert(sizeof(PresFixed) == 48);

// Where in the picture a framed placement shows its point. Other values keep the point centred.
enum class PresThird : std::uint32_t
{
    left = 0,
    right = 1,
    lower = 2,
    upper = 3,
    centre = 4
};

struct PresFramed
{
    std::uint32_t absolutePosition = 0;
    PresThird vertical = PresThird::centre, horizontal = PresThird::centre;
    std::uint32_t fitsWidth = 0; // nonzero: the field of view is chosen so that `width` fills the picture
    float width = 0;
    Vector3 position, unused;
    PresLens lens;
};
static_assert(sizeof(PresFramed) == 60);

// Followed by the editor's records (skipped), the ascending x and z breakpoints as floats, and the cells row
// by row in z.
struct PresGridHeader
{
    static constexpr std::size_t kEditorRecordSize = 52;

    std::uint32_t absolute = 0; // 0: the cells' x and z are offsets from the framed point
    std::uint32_t editorRecords = 0;
    std::array<std::uint32_t, 2> reservedForEditor{};
    std::uint32_t columns = 0, rows = 0;
    std::array<std::uint32_t, 3> reserved{};
};
static_assert(sizeof(PresGridHeader) == 36);

// Big-endian signed values: position x, y, z, target x, y, z, roll, field of view, near and far.
using PresGridCell = std::array<std::uint16_t, 10>;
inline constexpr float kPresRadiansPerAngleUnit = 0.0000958738f; // a cell's angles are 65536ths of a turn
