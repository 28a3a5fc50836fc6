// forge people: the bodies, heads, hair and shadows of players and officials, into data/people/. README.md
// lists the files.

#include "forge/motion/skeleton_file.h"
#include "forge/paint/noise.h"
#include "forge/people/accessories.h"
#include "forge/people/hair.h"
#include "forge/people/page_files.h"

namespace People
{

namespace
{

// Indexed by the value of Level, so the order must match the enumeration. The names become part of
// the file names.
constexpr const char* kLevelNames[] = {"High", "Medium", "Low", "SuperLow"};
constexpr Level kHeadLevels[] = {Level::high, Level::medium, Level::low};

// The stadium's light knows only the sky and the grass, which leaves upright surfaces too dark.
void addLightFromStands(MeshVertex& vertex)
{
    // The bounds are reversed: a normal pointing up by 0.8 or more gains nothing, one at 0.1 or
    // below gets the full 1.16. An upright surface of 0.5 thus becomes 0.58.
    const float gain = 1 + 0.16f * ease(0.8f, 0.1f, vertex.normal.y);
    vertex.colour = {vertex.colour.x * gain, vertex.colour.y * gain, vertex.colour.z * gain, 1};
}

// The texture's colours are multiplied by its alpha, as the method "Lettered" wants them.
Forge::Picture paintStain(int variant, int level)
{
    constexpr Vector3 kMud = {0.25f, 0.19f, 0.11f}, kGrass = {0.2f, 0.27f, 0.1f};
    // The step of 7 keeps the variants' noise apart, as each uses four layers: variant 1 has seeds
    // 7 to 10, variant 2 has 14 to 17.
    const auto seed = std::uint32_t(variant) * 7;
    const auto noise = [&](Uv at, float cells, std::uint32_t layer)
    { return Forge::tiledNoise(at.u * cells, at.v * cells, 64, 64, seed + layer); };
    const auto texelAt = [&](Uv at)
    {
        // 1 in the middle, 0 on the circle that touches the sheet's sides, and about -0.41 in the
        // corners.
        const float edge = 1 - 2 * std::hypot(at.u - 0.5f, at.v - 0.5f);
        const float cover =
            edge + 0.35f * noise(at, 4, 0) + 0.2f * noise(at, 10, 1) + 0.12f * noise(at, 24, 2);
        // The faint stain is also smaller, since its border asks for more cover.
        const float strength = level == 1 ? 0.5f : 0.86f, border = level == 1 ? 0.45f : 0.25f;
        // The first ease gives the ragged outline, with full strength from a cover of border +
        // 0.3. The second brings alpha to 0 at the circle whatever the noise says, so the sheet's
        // square edge never shows.
        const float alpha = strength * ease(border, border + 0.3f, cover) * ease(0, 0.12f, edge);
        const Vector3 colour = kMud + (kGrass - kMud) * ease(0.1f, 0.5f, noise(at, 14, 3));
        return Texel{colour * alpha, alpha};
    };
    return paintSheet(64, 64, texelAt);
}

// Reads its sources once, on construction, and then writes everything from them. The members are
// const, so the parallel jobs can share them. The place is held by reference and must outlive the
// writer.
class PeopleWriter
{
public:
    explicit PeopleWriter(const Forge::Place& place)
        : m_place(place), m_methods(readMethods(place)), m_anatomy(place), m_faces(readFaces(place)),
          m_hair(readHair(place))
    {
    }

    void writeAll() const
    {
        std::vector<std::function<void()>> jobs;
        // The level is captured by value because the loop's variable is gone when the jobs run.
        // The jobs below may capture by reference: what they name are elements of the members,
        // which stay.
        for (const Level level : {Level::high, Level::medium, Level::low, Level::superLow})
            jobs.push_back([this, level]
                           { writeModel("Body" + nameOf(level) + "_0", bodyParts(m_anatomy, level)); });
        for (const Face& face : m_faces)
            jobs.push_back([&] { writeFace(face); });
        for (const auto& entry : m_hair.styles)
            jobs.push_back([&] { writeHair(entry.first, entry.second); });
        for (const auto& entry : m_hair.beards)
            jobs.push_back([&] { writeBeardPages(entry.first, entry.second); });
        jobs.push_back([this] { writeAccessories(); });
        jobs.push_back([this] { writeShadows(); });
        Forge::forEachInParallel(jobs.size(), [&](std::size_t job) { jobs[job](); });
    }

private:
    static std::string nameOf(Level level) { return kLevelNames[std::size_t(level)]; }
    // Calls itself for the second number: 3 and 7 give "_3_7", 3 alone gives "_3".
    static std::string numbered(int first, std::optional<int> second = {})
    {
        return "_" + std::to_string(first) + (second ? numbered(*second) : "");
    }

    // A model is culled by its sphere at rest, and a dive takes a head far from there.
    static constexpr float kRoomForPoses = 130; // units

    // Takes the parts by value, since it drops, scales and lights them. Meshes arrive in metres
    // and leave in units, while the margin is already in units. If no part has triangles, a file
    // without parts is still written. Each file carries its own copy of the skeleton.
    void writeModel(const std::string& name, Parts parts, float sphereMargin = kRoomForPoses) const
    {
        std::erase_if(parts, [](const Forge::ModelPart& part) { return part.mesh.triangles.empty(); });
        for (Forge::ModelPart& part : parts)
            part.mesh.scale(Motion::kUnitsPerMetre).forEachVertex(addLightFromStands);
        Forge::ModelWriter file(m_methods);
        Motion::addSkeleton(file.file(), m_anatomy.skeleton());
        file.add({.name = name, .parts = std::move(parts), .sphereMargin = sphereMargin});
        m_place.write("data/people/" + name + ".o", file.write());
    }

    void writeShell(const std::string& name, const Mesh& mesh, const Page& page) const
    {
        Parts parts;
        addPiece(parts, mesh, page);

        writeModel(name, parts);
    }

    void writePage(const std::string& name, const Page& page, const Forge::Picture& picture) const
    {
        const Forge::NamedShape shape = wholePage(page.code, picture);
        m_place.write("data/people/" + name + ".fsh", Forge::writeShapeFile({&shape, 1}));
    }

    // Writes one skin page for the face, which its heads at three levels share, and a beard shell
    // for each style, because the shell has to fit this head. Face 5 with beard 2 gives
    // beardHigh_5_2 and beardMedium_5_2.
    void writeFace(const Face& face) const
    {
        writePage("skin" + numbered(face.id), kSkinPage, paintSkinPage(m_anatomy, face));
        for (const Level level : kHeadLevels)
            writeShell("head" + nameOf(level) + numbered(face.id), head(m_anatomy, face, level), kSkinPage);

        // A head with its own hair has no beard, and the number 0 for that and for its hair's colour.
        const std::map<int, BeardStyle> shaved = {{0, {}}};
        for (const auto& [id, beard] : face.ownHairColour ? shaved : m_hair.beards)
            for (const Level level : {Level::high, Level::medium})
                writeShell("beard" + nameOf(level) + numbered(face.id, id),
                           beardShell(m_anatomy, face, beard, level), kBeardPage);
        // The hair's page is painted by style 1, so the catalogue must have that style, or `at`
        // throws. A single colour goes in and the one picture comes out.
        if (face.ownHairColour)
            writePage("hair" + numbered(face.id, 0), kHairPage,
                      paintHair(m_anatomy, m_hair.styles.at(1), {&*face.ownHairColour, 1})[0]);
    }

    // In the map's order, by ascending id. writeInAllColours walks the same map, which is how it
    // matches pictures to colours.
    std::vector<Vector3> hairColours() const
    {
        std::vector<Vector3> colours;
        for (const auto& [id, colour] : m_hair.colours)
            colours.push_back(colour);
        return colours;
    }

    // Expects exactly one picture for each hair colour, in the order of hairColours(). With fewer,
    // the iterator would run past the end.
    void writeInAllColours(const std::string& name, int id, const Page& page,
                           const std::vector<Forge::Picture>& pictures) const
    {
        auto picture = pictures.begin();
        for (const auto& [colourId, colour] : m_hair.colours)
            writePage(name + numbered(id, colourId), page, *picture++);
    }

    // The shells depend on the style and level alone, so all colours share them and differ in
    // their pages.
    void writeHair(int id, const HairStyle& style) const
    {
        for (const Level level : kHeadLevels)
            writeShell("hair" + nameOf(level) + numbered(id), hairShell(m_anatomy, style, level), kHairPage);
        writeInAllColours("hair", id, kHairPage, paintHair(m_anatomy, style, hairColours()));
    }

    void writeBeardPages(int id, const BeardStyle& style) const
    {
        const std::vector<Forge::Picture> pictures = paintBeard(m_anatomy, style, hairColours());
        writeInAllColours("beard", id, kBeardPage, pictures);
        // The style without thickness also supplies the page numbered 0 and 0, which belongs to
        // the shaved heads' shells. Taking the first picture needs at least one hair colour.
        if (style.thickness == 0)
            writePage("beard" + numbered(0, 0), kBeardPage, pictures[0]);
    }

    void writeAccessories() const
    {
        // The place in this list is the number in the file's name. Numbers 0 and 1 are both white,
        // so dropping the repeated entry would renumber the rest.
        constexpr Swatch kColours[] = {Swatch::white, Swatch::white, Swatch::black,
                                       Swatch::shirt}; // by number
        for (int colour = 0; colour < int(std::size(kColours)); ++colour)
            writeModel("BodyAccessories" + numbered(colour), accessoryParts(m_anatomy, kColours[colour]));
    }

    void writeShadows() const
    {
        constexpr float kRoomForShadows = 400; // units
        const auto write = [&](const std::string& name, Level body, Level headLevel)
        {
            // Body and head become one mesh and one part. The head is that of a default face, so
            // the same shadow serves everybody.
            const Mesh mesh = plainBody(m_anatomy, body).append(head(m_anatomy, {}, headLevel));
            writeModel(name, {{mesh, {"ShadowSkinned"}}}, kRoomForShadows);
        };
        // The names tell the shadows apart and not the bodies' levels: the better one uses the
        // medium body. The coarser one pairs the lowest body with a low head, the last level that
        // heads are made in.
        write("shadowHigh", Level::medium, Level::medium);
        write("shadowLow", Level::superLow, Level::low);

        // Alpha falls from 1 in the middle to 0 at 0.476 of the width, because of the factor 1.05.
        // The blot is therefore clear before it reaches the sides at 0.5.
        const auto blot = [](Uv at) {
            return Texel{{}, ease(1, 0, 2 * std::hypot(at.u - 0.5f, at.v - 0.5f) * 1.05f)};
        };
        // The code is enough here, since wholePage takes the size from the picture.
        writePage("soft", {"soft"}, paintSheet(32, 32, blot));
        writePage("blank", {"blnk"}, paintSheet(4, 4, [](Uv) { return Texel{{}, 0}; }));
        writeStains();
    }

    // Three shapes, each faint and strong: mud with blades of grass in it.
    void writeStains() const
    {
        std::vector<Forge::NamedShape> stains;
        for (int variant = 1; variant <= 3; ++variant)
            for (int level = 1; level <= 2; ++level)
            {
                // Variant first, then level: the faint form of the second shape is DT21. The six
                // go into one file, from DT11 to DT32.
                const std::string code = "DT" + std::to_string(variant) + std::to_string(level);
                stains.push_back(wholePage(code.c_str(), paintStain(variant, level)));
            }
        m_place.write("data/people/stains.fsh", Forge::writeShapeFile(stains));
    }

    const Forge::Place& m_place;
    const Forge::Methods m_methods;
    const Anatomy m_anatomy;
    const std::vector<Face> m_faces;
    const HairCatalogue m_hair;
};

const Forge::Registration kPeopleFormat({
    .name = "people",
    .summary = "the bodies, heads, hair and shadows of players and officials",
    .sources = {std::string(Forge::kMethodFolder), "content/motion/skeleton.txt", "content/people/body.txt",
                "content/people/faces.txt", "content/people/hair.txt"},
    .build = [](const Forge::Place& place) { PeopleWriter(place).writeAll(); },
    .heavy = true,
});

} // namespace

} // namespace People
