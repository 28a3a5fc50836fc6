#include "pres/camera/library.h"

#include "file/loader.h"
#include "geom2d/measure.h"
#include "system/byte_order.h"
#include "system/byte_reader.h"
#include "system/print.h"

#include <algorithm>

namespace
{

struct PlacementLibrary
{
    std::vector<PresEntry> entries;
    CameraView lastResult;
    int pendingFiles = 0;
};
PlacementLibrary g_library;

CameraView decodeCell(const PresGridCell& cell)
{
    const auto at = [&](int i) { return float(std::int16_t(BYTES_swap(cell[i]))); };
    return {.position = {at(0), at(1), at(2)},
            .target = {at(3), at(4), at(5)},
            .fieldOfView = at(7) * kPresRadiansPerAngleUnit,
            .roll = at(6) * kPresRadiansPerAngleUnit,
            .near = at(8),
            .far = at(9)};
}

bool isAscending(const std::vector<float>& breakpoints)
{
    return !breakpoints.empty() &&
           std::ranges::all_of(breakpoints, [](float v) { return std::isfinite(v); }) &&
           std::ranges::adjacent_find(breakpoints, std::greater_equal()) == breakpoints.end();
}

bool readGrid(ByteReader& data, PresGrid& grid)
{
    const auto header = data.take<PresGridHeader>();
    data.takeBytes(header.editorRecords * PresGridHeader::kEditorRecordSize);
    grid.absolute = header.absolute;
    grid.xs = data.take<float>(header.columns);
    grid.zs = data.take<float>(header.rows);
    for (const PresGridCell& cell : data.take<PresGridCell>(grid.xs.size() * grid.zs.size()))
        grid.cells.push_back(decodeCell(cell));
    return isAscending(grid.xs) && isAscending(grid.zs);
}

bool isSound(Vector3 point, const PresLens& lens)
{
    return std::isfinite(VEC3_length(point) + lens.roll + lens.fieldOfView + lens.near + lens.far);
}

bool readEntry(ByteReader& file, PresEntry& entry)
{
    const auto header = file.take<PresEntryHeader>();
    ByteReader data(file.takeBytes(header.length));
    if (std::ranges::find(header.name, '\0') == header.name.end())
        return false;
    entry.name = header.name.data();
    entry.kValue = header.kValue;
    bool sound = false;
    if (header.kind == PresKind::fixed)
    {
        const auto& fixed = entry.placement.emplace<PresFixed>(data.take<PresFixed>());
        sound = isSound(fixed.position + fixed.target, fixed.lens);
    }
    else if (header.kind == PresKind::framed)
    {
        const auto& framed = entry.placement.emplace<PresFramed>(data.take<PresFramed>());
        sound = isSound(framed.position, framed.lens) && std::isfinite(framed.width);
    }
    else if (header.kind == PresKind::grid)
        sound = readGrid(data, entry.placement.emplace<PresGrid>());
    return sound && file.good() && data.good();
}

CameraView viewThrough(const PresLens& lens, Vector3 position, Vector3 target)
{
    CameraView view{position, target, lens.fieldOfView, lens.roll, lens.near, lens.far};
    CAMERA_computeAngles(view);
    return view;
}

CameraView evaluate(const PresFixed& fixed, Vector3 point)
{
    return viewThrough(fixed.lens, fixed.absolutePosition ? fixed.position : point + fixed.position,
                       fixed.absoluteTarget ? fixed.target : point);
}

// Turns the camera so that its former target shows a third of the way from the centre to the picture's edge.
void PRES_frameThirds(CameraView& view, PresThird horizontal, PresThird vertical)
{
    constexpr float kForward = 200, kAspect = 0.75f;
    const SineCosine lens = MATH_sincos(view.fieldOfView / 2 * kTurnsPerRadian);
    const float third = lens.sine / lens.cosine * kForward / 3;
    const float right = third * float((horizontal == PresThird::right) - (horizontal == PresThird::left));
    const float up = kAspect * third * float((vertical == PresThird::upper) - (vertical == PresThird::lower));

    const SineCosine roll = MATH_sincos(-view.roll * kTurnsPerRadian);
    const float rolledUp = up * roll.cosine + right * roll.sine;
    const float side = right * roll.cosine - up * roll.sine;
    const SineCosine pitch = MATH_sincos(-view.pitch * kTurnsPerRadian);
    const float rise = rolledUp * pitch.cosine - kForward * pitch.sine;
    const float ahead = rolledUp * pitch.sine + kForward * pitch.cosine;
    const SineCosine turn = MATH_sincos(0.5f - view.heading * kTurnsPerRadian);
    const Vector3 direction{side * turn.cosine - ahead * turn.sine, rise,
                            side * turn.sine + ahead * turn.cosine};
    view.target = view.position + VEC3_scaletolength(direction, VEC3_distance(view.position, view.target));
}

CameraView evaluate(const PresFramed& framed, Vector3 point)
{
    CameraView view =
        viewThrough(framed.lens, framed.absolutePosition ? framed.position : point + framed.position, point);
    if (framed.fitsWidth)
        view.fieldOfView = CAMERA_fieldOfViewFor(framed.width, VEC3_distance(view.position, point));
    PRES_frameThirds(view, framed.horizontal, framed.vertical);
    return view;
}

// The two breakpoints around a coordinate, and the share of the upper one.
struct Bracket
{
    std::size_t lower = 0, upper = 0;
    float share = 0;
};

Bracket findBracket(const std::vector<float>& breakpoints, float at)
{
    const std::size_t upper = std::ranges::lower_bound(breakpoints, at) - breakpoints.begin();
    if (upper == 0)
        return {};
    if (upper == breakpoints.size())
        return {upper - 1, upper - 1};
    return {upper - 1, upper, (at - breakpoints[upper - 1]) / (breakpoints[upper] - breakpoints[upper - 1])};
}

CameraView evaluate(const PresGrid& grid, Vector3 point)
{
    const Bracket x = findBracket(grid.xs, point.x), z = findBracket(grid.zs, point.z);
    CameraView view;
    const auto add = [&](std::size_t column, std::size_t row, float weight)
    {
        const CameraView& cell = grid.cells[column + row * grid.xs.size()];
        view.position += cell.position * weight;
        view.target += cell.target * weight;
        view.fieldOfView += cell.fieldOfView * weight;
        view.roll += cell.roll * weight;
        view.near += cell.near * weight;
        view.far += cell.far * weight;
    };
    add(x.lower, z.lower, (1 - x.share) * (1 - z.share));
    add(x.upper, z.lower, x.share * (1 - z.share));
    add(x.lower, z.upper, (1 - x.share) * z.share);
    add(x.upper, z.upper, x.share * z.share);
    if (!grid.absolute)
    {
        view.position += {point.x, 0, point.z};
        view.target += {point.x, 0, point.z};
    }

    // The camera tilts part of the way up after a high ball.
    constexpr float kHighBall = 128, kTilt = 0.3f;
    if (const float toPoint = MATCHMATH_planarDistance(view.position, point);
        point.y > kHighBall && toPoint > 0)
        view.target.y +=
            MATCHMATH_planarDistance(view.position, view.target) / toPoint * (point.y - kHighBall) * kTilt;
    CAMERA_computeAngles(view);
    return view;
}

} // namespace

bool PRES_parseDataFile(std::span<const std::byte> file, std::string_view source)
{
    ByteReader reader(file);
    ByteReader header(reader.takeBytes(reader.take<std::uint32_t>()));
    header.take<std::uint32_t>(); // the version
    const int count = std::min(header.take<std::int32_t>(), kMostPresEntries - PRES_entryCount());
    std::vector<PresEntry> entries;
    bool good = header.good();
    for (int i = 0; good && i < count; i++)
        good = readEntry(reader, entries.emplace_back());
    if (good)
        std::ranges::move(entries, std::back_inserter(g_library.entries));
    else
        PRINT_message("PRES_parseDataFile - %s is damaged\n", std::string(source).c_str());
    return good;
}

static void PRES_onFileLoaded(const char* name, void* data, std::size_t size)
{
    g_library.pendingFiles--;
    if (!data)
        return PRINT_message("PRES_onFileLoaded - %s is missing\n", name);
    PRES_parseDataFile({static_cast<const std::byte*>(data), size}, name);
    System::AsynchLoader::get().release(data);
}

void PRES_loadDataFiles()
{
    constexpr int kPriority = 10;
    PRES_freeDataFiles();
    for (const char* name : {"camera.dat", "replay.dat"})
    {
        g_library.pendingFiles++;
        System::AsynchLoader::get().requestFile(
            "Pres", name, kPriority, 0,
            [name](void* data, std::size_t size, System::AsynchLoader::Handle)
            { PRES_onFileLoaded(name, data, size); });
    }
}

bool PRES_isLoading()
{
    return g_library.pendingFiles > 0;
}

void PRES_reloadDataFiles()
{
    PRES_loadDataFiles();
    System::AsynchLoader::get().loadAll();
}

void PRES_freeDataFiles()
{
    g_library.entries.clear();
    g_library.lastResult = {};
}

int PRES_findEntry(std::string_view name)
{
    for (int index = PRES_entryCount() - 1; index >= 0; index--)
        if (g_library.entries[index].name == name)
            return index;
    return kNoPresEntry;
}

int PRES_entryCount()
{
    return int(g_library.entries.size());
}

const PresEntry* PRES_entry(int index)
{
    return index >= 0 && index < PRES_entryCount() ? &g_library.entries[index] : nullptr;
}

int PRES_entryKValue(int index)
{
    const PresEntry* entry = PRES_entry(index);
    return entry ? entry->kValue : kDefaultKValue;
}

CameraView PRES_evaluateEntry(int index, Vector3 point)
{
    if (const PresEntry* entry = PRES_entry(index))
        g_library.lastResult =
            std::visit([&](const auto& placement) { return evaluate(placement, point); }, entry->placement);
    return g_library.lastResult;
}
