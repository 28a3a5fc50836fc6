// A stadium before it is lit: meshes in metres, sorted by what becomes one draw. The vertices' colours tint
// the textures of content/shapes/ground/building.txt.
#pragma once

#include "forge/boards/boards.h"
#include "forge/ground/design.h"
#include "forge/model/mesh.h"

namespace Forge::Ground
{

// How a surface takes light.
enum class Finish
{
    solid,    // casts shadows
    thin,     // casts none
    outside,  // beyond the reach of the floodlights
    glass,    // lets most of the sunlight through
    windows,  // lit from within at night
    lamp,     // switched on at night
    luminous, // as bright in every light
};

struct Piece
{
    std::string group; // the game shows and hides parts by this name
    std::string method, texture;
    Finish finish = Finish::solid;

    auto operator<=>(const Piece&) const = default;
};

// The stadium module hides a group when it is out of view, and the group "L" in the main camera's shot. It
// always shows "X". Layers are drawn in their order, so what is blended lies in the last.
enum class Layer
{
    opaque,
    boards,
    blended
};
std::string cullGroup(std::string_view tag, Layer layer = Layer::opaque);
// The tags of the stands, by sector. At the lower qualities the module leaves out the cameras' side and its
// corners, but several cameras see them. Only "N" and "W" are never left out, so each stand has the tag "N",
// and its sector behind it.
inline constexpr std::array<std::string_view, kSectorNames.size()> kSectorTags = {
    "N_S", "N_SE", "N_E", "N_NE", "N", "N_NW", "N_W", "N_SW"};

// The stripes of the texture "wall", from the top. Each repeats along u.
enum class Band
{
    plain,
    concrete,
    steps,
    roofSheet,
    cladding,
    house,
    offices,
    boxes,
    concourse,
    exit,
    fascia,
    secondFascia,
    lamps,
    dugout,
    glazing,
    truss,
    count
};

// A flat face with its texture's corners.
struct Face
{
    std::array<Vector3, 4> corners; // as the texture has them: top left, top right, bottom right, bottom left
    Vector3 facing;                 // roughly; it chooses the front
    Vector3 colour = grey(1);
    Uv topLeft = {0, 0}, bottomRight = {1, 1};
    int columns = 1, rows = 1; // more of them give finer light

    Face& show(Band band, float repeats = 1, float start = 0);
    Mesh mesh() const;
};

// Spectators side by side, from the left as seen from the pitch.
struct CrowdStrip
{
    Vector3 from, to; // at their feet
    int people;
    std::size_t sector;
    bool isHigh; // above the first tier
};

// A group of floodlights that glows as one. The width is that of a single row with the same glare.
struct LampGroup
{
    Vector3 centre;
    float width;
};

struct Building
{
    std::map<Piece, Mesh> structure, crowd;
    std::vector<CrowdStrip> strips;
    std::vector<LampGroup> lamps;
    float height = 1; // of the highest row of seats
    float depth = 0;  // of the deepest stand

    void add(const Piece& piece, const Face& face) { structure[piece].append(face.mesh()); }
    void addBothSides(const Piece& piece, Face face);
    // Adds any mesh in the plain stripe of the texture "wall".
    void addPlain(const Piece& piece, Mesh mesh, Vector3 colour);
};

// Returns four walls round the origin, with a stripe of the texture for each storey.
Mesh storeys(Vector3 size, int count, Band band, float metresOfBand, Vector3 colour);

// Returns the piece for opaque faces with the texture "wall".
inline Piece wallPiece(std::string_view tag, Finish finish = Finish::solid)
{
    return {cullGroup(tag), "Baked", "wall", finish};
}
inline constexpr const char* kBoardsTexture = "adds";
inline constexpr float kTunnelHalfWidth = 2.6f,
                       kTunnelDepth = 5; // its mouth is in the middle of the south stand

// It also reads kPitchSettings and kBoardsSource.
Building raiseBuilding(const Place& place, const Design& design);

// The parts of it. The others need the stands.
void addStands(Building& building, const Design& design, const Lawn& lawn);
void addSurroundings(Building& building, const Design& design, const Lawn& lawn); // masts and skyline
void addLandmarks(Building& building, const Design& design);
void addFurniture(Building& building, const Design& design, const Lawn& lawn,
                  std::span<const BoardBox> boards);

} // namespace Forge::Ground
