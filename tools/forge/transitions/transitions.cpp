// Makes the transitions between two shots: small animated models that fill the screen for half a second. Most
// begin with a copy of the old picture (the "grab") and uncover the new one.

#include "forge/blend.h"
#include "forge/forge.h"
#include "forge/paint/flags.h"
#include "forge/paint/script.h"
#include "forge/shape/shape.h"
#include "forge/tree/tree_writer.h"
#include "system/angle.h"
#include "system/matrix.h"
#include "system/ugroup.h"

namespace
{

// All four are opaque in their top byte; fading is done by a mesh's alphas instead.
constexpr std::uint32_t kBlack = 0xFF000000, kWhite = 0xFFF4F6F8, kInk = 0xFF101C2C, kGreen = 0xFF2FA36B;
// The camera stands at the origin and sees a 4:3 picture of this size at a distance of 1.
constexpr float kHalfWidth = 1, kHalfHeight = 0.75f;

// Written to the file as raw bytes by compile, so it must remain two floats in this order.
struct Uv
{
    float u = 0, v = 0;
};

// The logo's number must match the one under which compile writes the texture's name.
constexpr std::int32_t kNoPicture = -1, kTeamLogo = 0; // numbers of texture names

// Points, uvs and colours run in parallel, one of each for a point. Each three corners index them
// to form a triangle, and the same indices serve all three lists.
struct Mesh
{
    bool grab = false;
    std::int32_t texture = kNoPicture;
    std::vector<Vector3> points;
    std::vector<Uv> uvs;
    std::vector<std::uint32_t> colours;
    std::vector<std::int32_t> corners;
    std::vector<float> alphas; // by frame; none: always opaque

    void addFace(std::array<std::int32_t, 3> face)
    {
        corners.insert(corners.end(), face.begin(), face.end());
    }
    // The corners go round; `depth` is above 0 and below 1 for what lies before the rest.
    void addQuad(const std::array<Vector3, 4>& quad, std::uint32_t colour)
    {
        // Taken before the points are added, so the faces below refer to this quad's own points.
        const auto first = std::int32_t(points.size());
        for (const Vector3 point : quad)
        {
            points.push_back(point);
            // Maps the place on the screen to the place in the picture: x from -1 to 1 gives u
            // from 0 to 1, and y from 0.75 down to -0.75 gives v from 0 to 1. A piece of the grab
            // thus shows what lay at that spot. The depth isn't taken into account, so this is
            // exact at depth 1.
            uvs.push_back({0.5f + point.x / (2 * kHalfWidth), 0.5f - point.y / (2 * kHalfHeight)});
            colours.push_back(colour);
        }
        // Two triangles share the diagonal from the first to the third corner: with first = 4 they
        // are 4 5 6 and 4 6 7. Corners that don't go round would make them overlap.
        addFace({first, first + 1, first + 2});
        addFace({first, first + 2, first + 3});
    }
};

// All meshes of a model move together. What needs a motion of its own, or none, goes into another
// model with the same number of frames.
struct Model
{
    std::vector<Matrix44> motion; // by frame
    std::vector<Mesh> meshes;
};

std::array<Vector3, 4> rectangle(float left, float bottom, float right, float top, float depth = 1)
{
    // Goes round from the lower left corner; teamLogo relies on this order for its uvs. The camera
    // looks along negative z, hence the minus.
    return {{{left, bottom, -depth}, {right, bottom, -depth}, {right, top, -depth}, {left, top, -depth}}};
}

// Reaches a little beyond the picture's edges.
std::array<Vector3, 4> wholePicture(float depth = 1)
{
    // At depth 1 the corners meet the picture's edges. At 0.99 the same rectangle looks about 1.01
    // times as large.
    return rectangle(-kHalfWidth, -kHalfHeight, kHalfWidth, kHalfHeight, depth);
}

// Returns 0 before the first frame, 1 after the second, and a smooth change between them.
float between(int frame, int first, int last)
{
    // The frames of a model end at its count less one, so a change whose `last` is the count is
    // still just short of 1 in the final frame.
    return Forge::ease(float(first), float(last), float(frame));
}

template<class Value>
auto overFrames(int frames, Value value)
{
    // The type comes from what the function returns for frame 0, so a float needs results such as
    // 1.0f rather than 1.
    std::vector<decltype(value(0))> values;
    for (int frame = 0; frame < frames; frame++)
        values.push_back(value(frame));
    return values;
}

Model still(int frames, Mesh mesh)
{
    return {overFrames(frames, [](int) { return Matrix44(); }), {std::move(mesh)}};
}

Mesh picture(std::vector<float> alphas = {})
{
    Mesh mesh{.grab = true, .alphas = std::move(alphas)};
    mesh.addQuad(wholePicture(), kWhite);
    return mesh;
}

Mesh panel(const std::array<Vector3, 4>& quad, std::uint32_t colour, std::vector<float> alphas = {})
{
    Mesh mesh{.alphas = std::move(alphas)};
    mesh.addQuad(quad, colour);
    return mesh;
}

Matrix44 shifted(float x, float y)
{
    Matrix44 matrix;
    // Leaves z alone, so what slides keeps its depth and its place before or behind the rest.
    matrix.SetTranslation(x, y, 0);
    return matrix;
}

using Models = std::vector<Model>;

Models fadeFrom(std::uint32_t colour)
{
    // No grab is needed: the panel lies over the new picture, opaque up to frame 4, and then thins
    // out.
    constexpr int kFrames = 30;
    return {
        still(kFrames, panel(wholePicture(), colour,
                             overFrames(kFrames, [](int frame) { return 1 - between(frame, 4, kFrames); })))};
}

// The old picture darkens, and the new one appears out of the dark.
Models fadeTo(std::uint32_t colour)
{
    // The panel is opaque from frame 11 to 14. The old picture is dropped at frame 11, so the
    // change to the new one can't be seen.
    constexpr int kFrames = 26, kDark = 11, kLight = 14;
    return {
        still(kFrames, picture(overFrames(kFrames, [](int frame) { return frame < kDark ? 1.0f : 0.0f; }))),
        still(kFrames, panel(wholePicture(0.99f), colour,
                             overFrames(kFrames,
                                        [](int frame) {
                                            // Both branches give 1 around kLight, so the alpha
                                            // doesn't jump where they meet.
                                            return frame < kLight ? between(frame, 0, kDark)
                                                                  : 1 - between(frame, kLight, kFrames);
                                        })))};
}

Models crossFade()
{
    constexpr int kFrames = 24;
    return {still(kFrames,
                  picture(overFrames(kFrames, [](int frame) { return 1 - between(frame, 0, kFrames); })))};
}

// The old picture leaves to one side, behind slanted bands of the colours. `way` is 1 to the right.
Models wipe(float way, std::span<const std::uint32_t> bands)
{
    constexpr int kFrames = 30, kEntry = 4; // the bands enter before the picture moves
    // kWay is 3.2. With three bands the last foot begins about 1.46 from the centre and must pass
    // the opposite edge at 1, a way of some 2.5. More or wider bands need a longer way.
    constexpr float kBand = 0.16f, kSlant = 0.16f, kOverlap = 0.02f, kWay = 2 * kHalfWidth + 1.2f;
    const auto slide = [way](int frame) { return way * kWay * between(frame, kEntry, kFrames); };
    Models models = {{overFrames(kFrames, [&](int frame) { return shifted(slide(frame), 0); }), {picture()}}};
    Mesh edge;
    // The first band's foot lies at the old picture's upright edge, and its head inside the picture.
    float inner = -way * (kHalfWidth - kOverlap - kSlant);
    // For way = -1, inner starts at 0.82 and the outer edges follow at 0.98, 1.14 and 1.30. Each
    // band begins where the last one ended, so no gap shows between them.
    for (const std::uint32_t colour : bands)
    {
        // Steps against the motion, so the bands trail the old picture and cover its edge.
        const float outer = inner - way * kBand;
        // The foot and the head are moved by kSlant in opposite directions. The depth of 0.98 puts
        // the bands before the picture at 1.
        edge.addQuad({{{inner - kSlant * way, -kHalfHeight, -0.98f},
                       {outer - kSlant * way, -kHalfHeight, -0.98f},
                       {outer + kSlant * way, kHalfHeight, -0.98f},
                       {inner + kSlant * way, kHalfHeight, -0.98f}}},
                     colour);
        inner = outer;
    }
    // Holds the bands back by 0.32 at frame 0, which puts the first one's head right at the
    // screen's edge, and lets them reach their place at frame 4, just when the slide starts.
    const auto enter = [way](int frame) { return -way * 2 * kSlant * (1 - between(frame, 0, kEntry)); };
    models.push_back(
        {overFrames(kFrames, [&](int frame) { return shifted(slide(frame) + enter(frame), 0); }), {edge}});
    return models;
}

// Tiles of the old picture turn away, one diagonal after the other.
Models squares()
{
    // Eight columns make a side of 0.25, and six rows of that fill the height of 1.5, so the tiles
    // are square. Other counts must keep the ratio of 4 to 3.
    constexpr int kFrames = 36, kColumns = 8, kRows = 6, kTurnFrames = 14;
    constexpr float kSide = 2 * kHalfWidth / kColumns;
    Models models;
    for (int row = 0; row < kRows; row++)
        for (int column = 0; column < kColumns; column++)
        {
            const float x = -kHalfWidth + kSide * float(column), y = -kHalfHeight + kSide * float(row);
            const Vector3 centre{x + kSide / 2, y + kSide / 2, 0};
            // Tiles with the same column + row start together. The sum runs from 0 to 12, so the
            // first starts at frame 0 and the last at 22, which leaves it exactly the 14 frames it
            // needs.
            const int begins = (kFrames - kTurnFrames) * (column + row) / (kColumns + kRows - 2);
            Mesh tile{.grab = true};
            tile.addQuad(rectangle(x, y, x + kSide, y + kSide), kWhite);
            Model& model = models.emplace_back();
            model.meshes = {tile};
            model.motion = overFrames(kFrames,
                                      [&](int frame)
                                      {
                                          const float size = 1 - between(frame, begins, begins + kTurnFrames);
                                          // Scaling alone would pull the tile towards the origin.
                                          // Moving it by centre * (1 - size) keeps its centre in
                                          // place: centre * size + centre * (1 - size) is the
                                          // centre again. The z scale of 1 keeps the depth.
                                          return Matrix44::Compose({size, size, 1}, {}, centre * (1 - size));
                                      });
        }
    return models;
}

// The old picture spins away into the centre.
Models spiral()
{
    constexpr int kFrames = 34;
    const auto motion = overFrames(kFrames,
                                   [](int frame)
                                   {
                                       // One share drives both the turn and the size, so they
                                       // start and end together.
                                       const float share = between(frame, 1, kFrames);
                                       const auto [sine, cosine] = MATH_sincos(share * 0.9f);
                                       // Squared, so the picture shrinks fast at first and slowly
                                       // near the end: half way through the share, a quarter of
                                       // the size is left.
                                       const float size = (1 - share) * (1 - share);
                                       Matrix44 matrix;
                                       // Fills in only x and y, a rotation times the size. The
                                       // picture therefore turns about the middle of the screen
                                       // and stays at its depth.
                                       matrix[0][0] = matrix[1][1] = size * cosine;
                                       matrix[0][1] = size * sine;
                                       matrix[1][0] = -size * sine;
                                       return matrix;
                                   });
    return {{motion, {picture()}}};
}

// A letter consists of bands. A band runs through cross-sections, which go from its outer to its inner edge.
struct CrossSection
{
    // Two neighbouring sections bound one quad. A closed shape such as the O repeats its first
    // section at the end: nine sections give eight quads.
    float outerX, outerY, innerX, innerY;
};
using Band = std::vector<CrossSection>;

// The letters of the game's name, each in a box of 4 by 5.
const std::vector<Band> kNameLetters[] = {
    // V
    {{{0, 5, 1.2f, 5}, {1.4f, 0, 2.6f, 0}}, {{2.8f, 5, 4, 5}, {1.4f, 0, 2.6f, 0}}},
    // O
    {{{1, 0, 1.4f, 1},
      {3, 0, 2.6f, 1},
      {4, 1, 3, 1.4f},
      {4, 4, 3, 3.6f},
      {3, 5, 2.6f, 4},
      {1, 5, 1.4f, 4},
      {0, 4, 1, 3.6f},
      {0, 1, 1, 1.4f},
      {1, 0, 1.4f, 1}}},
    // R: the stem, the bowl and the leg
    {{{0, 5, 1, 5}, {0, 0, 1, 0}},
     {{1, 2, 1, 3}, {3, 2, 2.7f, 3}, {4, 3, 3, 3.3f}, {4, 4, 3, 3.7f}, {3, 5, 2.7f, 4}, {1, 5, 1, 4}},
     {{1.5f, 2, 2.7f, 2}, {2.8f, 0, 4, 0}}},
    // N
    {{{0, 5, 1, 5}, {0, 0, 1, 0}}, {{0, 5, 1.1f, 5}, {2.9f, 0, 4, 0}}, {{3, 5, 4, 5}, {3, 0, 4, 0}}}};

// In front of the panel's 0.97, so that the emblem isn't hidden by it.
constexpr float kEmblemDepth = 0.96f;

Mesh gameName()
{
    constexpr float kScale = 0.065f, kSpacing = 5, kSlant = 0.21f;
    Mesh name;
    for (std::size_t letter = 0; letter < std::size(kNameLetters); letter++)
    {
        const auto place = [&](float x, float y)
        {
            // Centres the word for four letters of width 4: the first starts at -9.5 and the last
            // ends at 9.5. Another number of letters needs another value than 1.5.
            const float left = (float(letter) - 1.5f) * kSpacing - 2, up = y - 2.5f;
            // Leans the letters about their middle height: the top moves right by 0.21 * 2.5 and
            // the foot left by as much, so the word stays centred.
            return Vector3{(left + x + kSlant * up) * kScale, up * kScale, -kEmblemDepth};
        };
        for (const Band& band : kNameLetters[letter])
            for (std::size_t i = 1; i < band.size(); i++)
            {
                // Along the outer edge and back along the inner one, so that the corners go round.
                const CrossSection &from = band[i - 1], &to = band[i];
                name.addQuad({place(from.outerX, from.outerY), place(to.outerX, to.outerY),
                              place(to.innerX, to.innerY), place(from.innerX, from.innerY)},
                             kWhite);
            }
    }
    return name;
}

// The game puts the team's flag in here.
Mesh teamLogo()
{
    constexpr float kWidth = 0.42f, kHeight = 0.28f; // halves
    Mesh logo{.texture = kTeamLogo};
    logo.addQuad(rectangle(-kWidth, -kHeight, kWidth, kHeight, kEmblemDepth), kWhite);
    // Replaces the uvs that addQuad derived from the place on the screen, since the logo shows its
    // whole texture. The order follows rectangle(), from the lower left corner, where v is 1.
    logo.uvs = {{0, 1}, {1, 1}, {1, 0}, {0, 0}};
    return logo;
}

// A panel with an emblem crosses the screen. It covers everything for a moment, and the new picture follows.
// `way` is 1 to the right.
Models panelWith(const Mesh& emblem, float way, std::uint32_t edge)
{
    constexpr int kFrames = 40, kCovered = 16, kUncovers = 24;
    // The panel reaches 1.36 + 0.25 = 1.61 from its centre, and the screen 1 from its own, so 2.7
    // takes the panel fully out of sight on either side.
    constexpr float kAway = 2.7f;
    const auto slide = overFrames(kFrames,
                                  [&](int frame)
                                  {
                                      // For way = 1 the first part brings x from -2.7 to 0 by
                                      // frame 16, and the second takes it from 0 to 2.7 after
                                      // frame 24. In between both are 0 and the panel stands
                                      // still.
                                      return shifted(way * (-kAway * (1 - between(frame, 0, kCovered)) +
                                                            kAway * between(frame, kUncovers, kFrames)),
                                                     0);
                                  });
    Mesh back;
    constexpr float kSlant = 0.25f;
    const auto slanted = [&](float left, float right, float depth)
    {
        return std::array<Vector3, 4>{{{left - kSlant, -kHalfHeight, -depth},
                                       {right - kSlant, -kHalfHeight, -depth},
                                       {right + kSlant, kHalfHeight, -depth},
                                       {left + kSlant, kHalfHeight, -depth}}};
    };
    // With the slant, the narrowest reach is 1.3 - 0.25 = 1.05 at the corners, which still covers
    // the half width of 1. A greater slant needs a wider panel.
    back.addQuad(slanted(-1.3f, 1.3f, 0.97f), kInk);
    back.addQuad(slanted(-1.36f, -1.3f, 0.97f), edge);
    back.addQuad(slanted(1.3f, 1.36f, 0.97f), edge);
    // The old picture goes at the frame in which the panel comes to rest, so the change happens
    // behind it.
    return {still(kFrames,
                  picture(overFrames(kFrames, [](int frame) { return frame < kCovered ? 1.0f : 0.0f; }))),
            {slide, {back}},
            {slide, {emblem}}};
}

std::uint32_t idOf(std::string_view letters, std::size_t number = 0)
{
    // The number shares the id with the letters, so it must fit into the bits they leave. Only ids
    // of two letters are used with one here.
    return UGROUP_id(letters) | std::uint32_t(number);
}

std::vector<std::byte> compile(const Models& models)
{
    Forge::TreeGroup root;
    // The number of frames is taken from the first model, so there must be at least one, and all
    // must have the same number.
    const std::int32_t head[] = {std::int32_t(models.size()), std::int32_t(models[0].motion.size()), 0};
    root.add<std::int32_t>(idOf("GLOB"), head);
    std::array<float, 19> camera{};
    const Matrix44 view;
    std::memcpy(camera.data(), view.m, sizeof view.m);
    camera[16] = 0.1f; // near
    camera[17] = 10;
    // Half of this angle has a tangent of 1, which gives kHalfWidth at a distance of 1. The two
    // must change together.
    camera[18] = 90; // degrees
    root.add<float>(idOf("CAMR"), camera);
    constexpr std::string_view kLogoName = "logo.tga";
    root.add<char>(idOf("TN", kTeamLogo), std::vector<char>(kLogoName.begin(), kLogoName.end()));
    for (std::size_t number = 0; number < models.size(); number++)
    {
        Forge::TreeGroup& object = root.groups.emplace_back();
        object.id = idOf("MO", number);
        // Each frame's matrix gets a record of its own, numbered by the frame.
        for (std::size_t frame = 0; frame < models[number].motion.size(); frame++)
            object.add<Matrix44>(idOf("MD", frame), std::span(&models[number].motion[frame], 1));
        for (const Mesh& mesh : models[number].meshes)
        {
            Forge::TreeGroup& group = object.groups.emplace_back();
            group.id = idOf("ME", object.groups.size() - 1);
            // The texture is -1 where there is none, the grab is stored as 0 or 1, and the last
            // number counts triangles, at three corners each.
            const std::int32_t user[] = {1, mesh.texture, 1, mesh.grab,
                                         std::int32_t(mesh.corners.size() / 3)};
            group.add<std::int32_t>(idOf("USER"), user);
            // Points, uvs and colours have separate index lists in the file. They are the same
            // here because a Mesh keeps one uv and one colour for each point.
            group.add<std::int32_t>(idOf("VTFA"), mesh.corners);
            group.add<std::int32_t>(idOf("UVFA"), mesh.corners);
            group.add<std::int32_t>(idOf("CO"), mesh.corners);
            group.add<std::uint32_t>(idOf("COLR"), mesh.colours);
            group.add<Uv>(idOf("UVUV"), mesh.uvs);
            group.add<Vector3>(idOf("VT"), mesh.points);
            // Left out for a mesh that is opaque throughout.
            if (!mesh.alphas.empty())
                group.add<float>(idOf("ALPH"), mesh.alphas);
        }
    }
    return Forge::writeTree(root);
}

void buildLogos(const Forge::Place& place)
{
    // The flag is painted square, and the quad in teamLogo stretches it back to its shape.
    constexpr int kSide = 128; // drawn three wide by two high
    for (const auto& [team, source] : Forge::listFlags(place))
    {
        const Forge::Picture flag = Forge::paintSource(place, source, Forge::PictureSize{kSide, kSide});
        const Forge::NamedShape logo{"logo",
                                     Forge::makeShape(flag, {.format = ShapeCode::r5g6b5, .mips = true})};
        place.write("data/Effects/logo_" + std::to_string(team) + ".fsh",
                    Forge::writeShapeFile(std::span(&logo, 1)));
    }
}

void buildTransitions(const Forge::Place& place)
{
    // From the old picture's edge outwards, so the white band touches the picture.
    constexpr std::uint32_t kPlainBands[] = {kWhite, kGreen, kInk};
    const std::pair<const char*, Models> transitions[] = {
        {"Fade_From_Black", fadeFrom(kBlack)},
        {"Fade_To_Black", fadeTo(kBlack)},
        {"Fade_From_White", fadeFrom(kWhite)},
        {"Fade_To_White", fadeTo(kWhite)},
        {"CrossFade", crossFade()},
        {"Simple_Wipe", wipe(-1, kPlainBands)},
        {"team_home_wipe", panelWith(teamLogo(), 1, kWhite)},
        {"team_away_wipe", panelWith(teamLogo(), -1, kWhite)},
        {"squares", squares()},
        {"spiral", spiral()},
        {"vorn_logo", panelWith(gameName(), 1, kGreen)}};
    // The names become file names, so renaming an entry also renames what is written.
    for (const auto& [name, models] : transitions)
        place.write(std::string("data/Effects/") + name + ".tvb", compile(models));
    buildLogos(place);
}

// Only the flags are listed as a source, because the transitions themselves are made from the
// numbers in the code.
const Forge::Registration
    kTransitions({.name = "transitions",
                  .summary = "the fades and wipes between two shots, and the teams' logos for them",
                  .sources = {std::string(Forge::kFlagFolder)},
                  .build = buildTransitions});

} // namespace
