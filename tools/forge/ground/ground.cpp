// forge ground: each stadium of content/grounds in four lights, with its pitch and sky, and the equipment
// that all share. The README there lists the files.

#include "forge/ground/crowd_page.h"
#include "forge/ground/equipment.h"
#include "forge/ground/pitch.h"
#include "forge/ground/places.h"
#include "forge/ground/sky.h"
#include "forge/settings/pitch_size.h"

namespace Forge::Ground
{

namespace
{

// A ground has four numbers: its own plus these. Rain has none of its own.
struct Variant
{
    int offset;
    LightCode dry;
    std::optional<LightCode> wet;
};
constexpr Variant kVariants[] = {{0, LightCode::sun},
                                 {50, LightCode::overcast, LightCode::rain},
                                 {100, LightCode::night, LightCode::nightRain},
                                 {150, LightCode::sunset}};

// For practice: keeps a few people of each draw. Its faces show people side by side, some only two or three.
std::vector<ModelPart> fewSpectators(std::vector<ModelPart> parts)
{
    constexpr float kFewest = 6;
    constexpr std::size_t kCorners = 4;
    for (ModelPart& part : parts)
    {
        auto& vertices = part.mesh.vertices;
        std::size_t faces = 0;
        for (float people = 0; people < kFewest && kCorners * faces < vertices.size(); ++faces)
        {
            const auto corners = std::span(vertices).subspan(kCorners * faces, kCorners);
            const auto [left, right] =
                std::ranges::minmax(corners, {}, [](const MeshVertex& corner) { return corner.uv.u; });
            people += (right.uv.u - left.uv.u) * kCrowdColumns;
        }
        vertices.resize(kCorners * faces);
        part.mesh.triangles.resize(2 * faces);
    }
    return parts;
}

// Returns a point for each flag, at which its light can be baked.
Mesh flagPoints(const Places& places)
{
    constexpr Vector3 kClothHeight = {0, 2, 0};
    Mesh points;
    for (const FlagPlace& flag : places.flags)
        points.add({.position = flag.foot + kClothHeight, .normal = {0, 1, 0}});
    return points;
}

std::vector<Vector3> coloursOf(const std::vector<ModelPart>& parts)
{
    std::vector<Vector3> colours;
    for (const ModelPart& part : parts)
        for (const MeshVertex& vertex : part.mesh.vertices)
            colours.push_back({vertex.colour.x, vertex.colour.y, vertex.colour.z});
    return colours;
}

void checkBudget(const Design& design, std::span<const ModelPart> structure, std::span<const ModelPart> crowd)
{
    constexpr std::size_t kMostTriangles = 30000, kMostDraws = 60;
    std::size_t triangles = 0;
    for (const auto parts : {structure, crowd})
        for (const ModelPart& part : parts)
            triangles += part.mesh.triangles.size();
    const std::size_t draws = structure.size() + crowd.size();
    if (triangles > kMostTriangles || draws > kMostDraws)
        throw Error("the ground " + std::to_string(design.number) + " is too large: " +
                    std::to_string(triangles) + " triangles in " + std::to_string(draws) + " draws");
}

void writeGround(const Place& place, const Design& design, const Methods& methods, const Lights& lights)
{
    const Lawn lawn = readLawn(place);
    const Building building = raiseBuilding(place, design);
    const Places places = findPlaces(building, design);
    const Occluders occluders = findOccluders(building, {Finish::solid, Finish::windows});
    const Occluders glass = findOccluders(building, {Finish::glass});
    const Baker structure(building.structure, building, occluders),
        crowd(building.crowd, building, occluders);
    const std::map<Piece, Mesh> flagPieces = {{wallPiece("X", Finish::thin), flagPoints(places)}};
    const Baker flags(flagPieces, building, occluders);
    const Site site = {methods, design, lawn, occluders, glass};

    for (const Variant& variant : kVariants)
    {
        const auto write =
            [&](const std::string& start, const std::string& end, std::span<const std::byte> file)
        { place.write("data/" + start + std::to_string(design.number + variant.offset) + end, file); };
        const MatchLight& light = lights[std::size_t(variant.dry)];
        const std::vector<ModelPart> walls = structure.bake(light, variant.dry),
                                     people = crowd.bake(light, variant.dry);
        checkBudget(design, walls, people);
        write("ground/stadium_", ".o", packModel(methods, {"stadium", walls}));
        write("ground/crowd_", "_2.o", packModel(methods, {"crowd", people}));
        write("ground/crowd_", "_0.o", packModel(methods, {"crowd", fewSpectators(people)}));
        const ShadowFiles shadow = makeShadow(site, light, variant.dry);
        write("ground/pitchShadow_", ".o", shadow.model);
        write("covmap", ".fsh", shadow.coverageMap);
        const auto writeText = [&](const std::string& start, const std::string& end, const std::string& text)
        { write(start, end, std::as_bytes(std::span(text))); };
        writeText("sle", ".loc", writeFlagPlaces(places, coloursOf(flags.bake(light, variant.dry))));
        writeText("fls", ".loc", writePoints(places.flashes));
        writeText("flr", ".loc", writePoints(places.flares));
        writeText("scfx", ".txt", describeScreenEffects(light, variant.dry));

        for (const bool isWet : {false, true})
        {
            if (isWet && !variant.wet)
                continue;
            const LightCode code = isWet ? *variant.wet : variant.dry;
            const MatchLight& weather = lights[std::size_t(code)];
            const std::string end = isWet ? "_1.o" : "_0.o";
            write("ground/sky_", end, makeSkyDome(methods, code));
            write("ground/pitch0_", end, makePitch(site, weather, code, Blades::without));
            write("ground/pitch1_", end, makePitch(site, weather, code, Blades::with));
            write("ground/lines_", end, makeLines(site, weather, code));
        }
    }
}

void buildGrounds(const Place& place)
{
    const Methods methods = readMethods(place);
    const Lights lights = readLights(place);
    std::vector<Design> designs;
    std::set<int> numbers;
    for (const std::string& source : place.list(kGroundFolder, ".ground"))
    {
        const Design& design = designs.emplace_back(readDesign(place, source));
        if (!numbers.insert(design.number).second)
            throw Error(source + ": one of its models is made twice");
    }
    forEachInParallel(designs.size(),
                      [&](std::size_t i) { writeGround(place, designs[i], methods, lights); });

    std::vector<NamedShape> skies(lights.size());
    forEachInParallel(skies.size(),
                      [&](std::size_t code) { skies[code] = paintSky(lights[code], LightCode(code)); });
    writeGroundFile(place, "skies.fsh", writeShapeFile(skies));
    writeEquipment(place, methods);
    writeWavingFlags(place, methods);
}

const Registration kGroundFormat({.name = "ground",
                                  .summary = "stadiums with their pitch and sky; ball, nets and corner flags",
                                  .sources = {std::string(kGroundFolder), std::string(kLightFolder),
                                              std::string(kMethodFolder), kPitchSettings, kBoardsSource},
                                  .build = buildGrounds,
                                  .heavy = true});

} // namespace

} // namespace Forge::Ground
