/*
 * Raises a stadium from its design and the pitch's size. One Building passes through four steps
 * that add to it, and meshes with an equal Piece are appended to each other. A Face becomes a mesh
 * only when it is added, and its winding is settled then.
 */
#include "forge/ground/building.h"

#include "forge/model/surfaces.h"
#include "forge/settings/pitch_size.h"

namespace Forge::Ground
{

std::string cullGroup(std::string_view tag, Layer layer)
{
    // The tag "N_S" on the boards' layer gives "Layer01_STDCULLN_S_".
    return "Layer0" + std::to_string(int(layer)) + "_STDCULL" + std::string(tag) + "_";
}

Face& Face::show(Band band, float repeats, float start)
{
    constexpr float kInset = 0.06f; // of a stripe: keeps its neighbours out of the first mip levels
    // With 16 bands, `steps` (2) runs from 2.06 / 16 to 2.94 / 16.
    topLeft = {start, (float(band) + kInset) / float(Band::count)};
    bottomRight = {start + repeats, (float(band) + 1 - kInset) / float(Band::count)};
    return *this;
}

Mesh Face::mesh() const
{
    Mesh result = quad(corners[0], corners[1], corners[2], corners[3], columns, rows);
    // The cross product of the diagonals is the face's normal. Only the sign against `facing`
    // counts, so that vector needs no unit length.
    const Vector3 front = VEC3_cross(corners[3] - corners[1], corners[2] - corners[0]);
    if (VEC3_dot(front, facing) < 0)
        result.flip();
    return result.fitUv(topLeft, bottomRight).tint({colour.x, colour.y, colour.z, 1});
}

void Building::addBothSides(const Piece& piece, Face face)
{
    add(piece, face);
    face.facing = -face.facing;
    add(piece, face);
}

void Building::addPlain(const Piece& piece, Mesh mesh, Vector3 colour)
{
    // Both corners are the same point, so the whole mesh takes one texel and shows just its tint.
    const Uv middle = {0.5f, (float(Band::plain) + 0.5f) / float(Band::count)};
    structure[piece].append(mesh.fitUv(middle, middle).tint({colour.x, colour.y, colour.z, 1}));
}

Building raiseBuilding(const Place& place, const Design& design)
{
    const Lawn lawn = readLawn(place);
    auto boards = readBoardBoxes(place.readText(kBoardsSource));
    Building building;
    addStands(building, design, lawn);
    addSurroundings(building, design, lawn);
    addLandmarks(building, design);
    // A design without boards of its own gets those listed under 0.
    addFurniture(building, design, lawn, boards[boards.contains(design.number) ? design.number : 0]);
    return building;
}

} // namespace Forge::Ground
