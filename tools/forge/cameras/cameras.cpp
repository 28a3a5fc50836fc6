/*
 * Compiles textual camera descriptions into the binary files for the match and the replays. The
 * text is first parsed into cameras whose formulas remain text, with templates and "like" resolved
 * by copying, so a model must stand above its users. Then each camera's formulas are evaluated for
 * the size of the pitch and written as a header and a body that depends on its kind. Fixed and
 * framed cameras are evaluated for one point, a grid once for each of its cells. Formulas work in
 * metres and degrees, which CameraValues converts before anything is written.
 */
#include "forge/cameras/cameras.h"

#include "forge/cameras/formulas.h"
#include "forge/forge.h"
#include "forge/motion/skeleton.h"
#include "forge/records.h"
#include "pres/camera/library.h"
#include "system/byte_order.h"

#include <regex>
#include <sstream>

namespace Forge
{
namespace
{

using Motion::kUnitsPerMetre;

// A grid reaches this far beyond the lines, in units, and has cells of about 4 m.
constexpr float kGridMargin = 200;
// These count breakpoints, not gaps: 23 columns span 22 cell widths and 33 rows span 32.
constexpr int kGridColumns = 23, kGridRows = 33;

// The place is the source and line of the heading, for errors about the camera as a whole. Each
// formula keeps a place of its own.
struct CameraText
{
    std::string kind, name, place;
    Formulas formulas;
};

// Defines the name or, if the text has three parts, name.x, name.y and name.z.
void define(Formulas& formulas, const std::string& name, const std::string& text, const std::string& place)
{
    // Only commas outside brackets separate coordinates, so "max(1, 2), 3, 4" has three parts, the
    // first being "max(1, 2)". A text without such a comma stays one part.
    std::vector<std::string> parts(1);
    int brackets = 0;
    for (const char sign : text)
    {
        brackets += (sign == '(') - (sign == ')');
        if (sign == ',' && brackets == 0)
            parts.emplace_back();
        else
            parts.back() += sign;
    }
    // Assigning replaces a formula of the same name, which is how a camera overrides what it has
    // copied.
    if (parts.size() == 1)
        formulas[name] = {text, place};
    else if (parts.size() == 3)
        for (const int axis : {0, 1, 2})
            formulas[name + "." + char('x' + axis)] = {parts[axis], place};
    else
        throw Error(place + ": a point has three coordinates");
}

std::vector<CameraText> readCameras(const std::string& text, const std::string& source)
{
    // The groups are the kind, the name and, after "like", the name of the model.
    const std::regex heading(R"re((fixed|framed|grid|template) +"([^"]+)"(?: +like +"([^"]+)")? *)re");
    const std::regex definition(R"( *([\w.]+) *=(.*))");
    // Definitions above the first heading. A camera without "like" starts with a copy of them; one
    // with "like" copies its model instead, which has them already unless it replaced them.
    Formulas common;
    std::vector<CameraText> cameras;
    std::istringstream lines(text);
    std::string line;
    for (int number = 1; std::getline(lines, line); number++)
    {
        const std::string place = source + ":" + std::to_string(number);
        line = line.substr(0, line.find('#'));
        std::smatch found;
        if (std::regex_match(line, found, heading))
        {
            const auto model = std::ranges::find(cameras, found.str(3), &CameraText::name);
            if (found[3].matched && model == cameras.end())
                throw Error(place + ": \"" + found.str(3) + "\" is not defined above");
            if (std::ranges::count(cameras, found.str(2), &CameraText::name))
                throw Error(place + ": \"" + found.str(2) + "\" is defined twice");
            // Definitions go to the last camera only, so the model above is complete by now. The
            // copy is made before the vector can grow and invalidate the iterator.
            cameras.push_back({found[1], found[2], place, found[3].matched ? model->formulas : common});
        }
        else if (std::regex_match(line, found, definition))
            define(cameras.empty() ? common : cameras.back().formulas, found[1], found[2], place);
        else if (line.find_first_not_of(' ') != std::string::npos)
            throw Error(place + ": expected a camera's heading or NAME = FORMULA");
    }
    return cameras;
}

// A camera's values for one framed point, converted to units and radians.
class CameraValues
{
public:
    // W and L are half the pitch, in metres, so on a pitch 68 m wide the touchlines are at -W and
    // W with W = 34. The point defaults to the centre, and the camera must outlive this object
    // because it is held by reference.
    CameraValues(const CameraText& camera, PitchSize pitch, float x = 0, float z = 0)
        : m_camera(camera), m_values(camera.formulas, {{"W", pitch.width / 2 / kUnitsPerMetre},
                                                       {"L", pitch.length / 2 / kUnitsPerMetre},
                                                       {"x", x / kUnitsPerMetre},
                                                       {"z", z / kUnitsPerMetre}})
    {
    }

    bool has(const std::string& name) const { return m_values.has(name); }
    // Gives the formula's bare result, as angles and "k" need it. Distances go through length(),
    // which converts metres to units.
    float number(const std::string& name)
    {
        if (!has(name))
            throw Error(m_camera.place + ": the camera has no " + name);
        return float(m_values(name));
    }
    float numberOr(const std::string& name, float otherwise) { return has(name) ? number(name) : otherwise; }
    float length(const std::string& name) { return number(name) * kUnitsPerMetre; }
    Vector3 point(const std::string& name)
    {
        return {length(name + ".x"), length(name + ".y"), length(name + ".z")};
    }
    // Only "fov" is required. The default distances are used as they are, without length(), since
    // only the formulas are in metres.
    PresLens lens()
    {
        return {CAMERA_degrees(numberOr("roll", 0)), CAMERA_degrees(number("fov")),
                has("near") ? length("near") : kDefaultNear, has("far") ? length("far") : kDefaultFar};
    }

private:
    const CameraText& m_camera;
    FormulaValues m_values;
};

// Having "offset.x" makes the camera follow, and it then needs the whole offset; otherwise it
// needs an "eye". A missing target is written as zeros, with the flag before it false.
PresFixed compileFixed(CameraValues values)
{
    const bool follows = values.has("offset.x"), aimed = values.has("target.x");
    return {!follows, aimed, values.point(follows ? "offset" : "eye"),
            aimed ? values.point("target") : Vector3{}, values.lens()};
}

PresFramed compileFramed(CameraValues values)
{
    const auto third = [&](const char* name, PresThird negative, PresThird positive)
    {
        // Only the sign counts: for "third.y", -1 gives lower, 1 gives upper, and 0 or no formula
        // gives the centre.
        const float side = values.numberOr(name, 0);
        return side < 0 ? negative : side > 0 ? positive : PresThird::centre;
    };
    const bool follows = values.has("offset.x"), fits = values.has("frame");
    return {.absolutePosition = !follows,
            .vertical = third("third.y", PresThird::lower, PresThird::upper),
            .horizontal = third("third.x", PresThird::left, PresThird::right),
            .fitsWidth = fits,
            .width = fits ? values.length("frame") : 0,
            .position = values.point(follows ? "offset" : "eye"),
            .lens = values.lens()};
}

PresGridCell compileCell(const CameraText& camera, CameraValues values)
{
    const Vector3 eye = values.point("eye"), target = values.point("target");
    const PresLens lens = values.lens();
    // The order is the cell's layout. The angles are turned from radians into the stored unit, so
    // that they too can be kept as whole numbers.
    const float numbers[] = {eye.x,
                             eye.y,
                             eye.z,
                             target.x,
                             target.y,
                             target.z,
                             lens.roll / kPresRadiansPerAngleUnit,
                             lens.fieldOfView / kPresRadiansPerAngleUnit,
                             lens.near,
                             lens.far};
    PresGridCell cell;
    for (std::size_t i = 0; i < cell.size(); i++)
    {
        // Checked before the conversion, which would otherwise wrap a larger value to a wrong one
        // without notice.
        if (std::fabs(numbers[i]) > INT16_MAX)
            throw Error(camera.place + ": a value is too large for a grid");
        // Rounds to the nearest whole number and keeps the sign as two's complement: -2 is 0xFFFE
        // before the swap.
        cell[i] = BYTES_swap(std::uint16_t(std::lround(numbers[i])));
    }
    return cell;
}

void appendGrid(std::vector<std::byte>& data, const CameraText& camera, PitchSize pitch)
{
    // Spreads the breakpoints evenly around the centre, with both ends on the margin. A size of
    // 4000 with 23 columns spans 4400, so they run from -2200 to 2200 in steps of 200. The count
    // must be at least 2.
    const auto breakpoint = [](int i, int count, float size)
    { return (size + 2 * kGridMargin) * (float(i) / float(count - 1) - 0.5f); };
    const auto xAt = [&](int column) { return breakpoint(column, kGridColumns, pitch.width); };
    const auto zAt = [&](int row) { return breakpoint(row, kGridRows, pitch.length); };
    appendRecord(data, PresGridHeader{.absolute = 1, .columns = kGridColumns, .rows = kGridRows});
    for (int column = 0; column < kGridColumns; column++)
        appendRecord(data, xAt(column));
    for (int row = 0; row < kGridRows; row++)
        appendRecord(data, zAt(row));
    // Row by row, so the cell of a row and column has the index row * 23 + column. Each cell
    // evaluates the formulas anew with its own x and z.
    for (int row = 0; row < kGridRows; row++)
        for (int column = 0; column < kGridColumns; column++)
            appendRecord(data, compileCell(camera, {camera, pitch, xAt(column), zAt(row)}));
}

void appendEntry(std::vector<std::byte>& file, const CameraText& camera, PitchSize pitch)
{
    PresEntryHeader header;
    // A name as long as the field is refused too, so at least one byte is left after it.
    if (camera.name.size() >= header.name.size())
        throw Error(camera.place + ": the name is too long");
    std::ranges::copy(camera.name, header.name.begin());
    CameraValues values(camera, pitch);
    header.kValue = int(values.numberOr("k", kDefaultKValue));
    // Templates are gone by now, so what is neither fixed nor framed is a grid.
    header.kind = camera.kind == "fixed"    ? PresKind::fixed
                  : camera.kind == "framed" ? PresKind::framed
                                            : PresKind::grid;

    // The body is built apart because the header precedes it and holds its length, which doesn't
    // include the header.
    std::vector<std::byte> data;
    if (header.kind == PresKind::fixed)
        appendRecord(data, compileFixed(values));
    else if (header.kind == PresKind::framed)
        appendRecord(data, compileFramed(values));
    else
        appendGrid(data, camera, pitch);
    header.length = std::uint32_t(data.size());
    appendRecord(file, header);
    file.insert(file.end(), data.begin(), data.end());
}

void buildCameras(const Place& place)
{
    const PitchSize pitch = readPitchSize(place.readText(kPitchSettings));
    for (const std::string name : {"camera", "replay"})
    {
        const std::string source = "content/cameras/" + name + ".txt";
        place.write("data/" + name + ".dat", compileCameras(place.readText(source), source, pitch));
    }
}

// The pitch settings belong to the sources because W, L and the grid's breakpoints depend on them:
// a new pitch size needs new files.
const Registration kRegistered({.name = "cameras",
                                .summary = "the placements of the match's and the replays' cameras",
                                .sources = {"content/cameras", kPitchSettings},
                                .build = buildCameras});

} // namespace

std::vector<std::byte> compileCameras(const std::string& text, const std::string& source, PitchSize pitch)
{
    std::vector<CameraText> cameras = readCameras(text, source);
    // After reading, templates have served their purpose, as their formulas were copied. They must
    // go before the header counts the entries, and as they are never evaluated, they may lack
    // values that a camera needs.
    std::erase_if(cameras, [](const CameraText& camera) { return camera.kind == "template"; });
    std::vector<std::byte> file;
    appendRecord(file, PresFileHeader{.entries = int(cameras.size())});
    for (const CameraText& camera : cameras)
        appendEntry(file, camera, pitch);
    return file;
}

} // namespace Forge
