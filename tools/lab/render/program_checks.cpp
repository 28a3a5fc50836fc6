// The checks of the render methods: matrices, skinning, irradiance and shadows.

#include "lab/render/checks.h"
#include "lab/render/exhibit.h"
#include "qvgl/program/method_instance.h"
#include "qvgl/program/pcode.h"
#include "qvgl/program/render_method.h"
#include "qvgl/state/batch.h"
#include "render/frame/projection.h"
#include "render/scene/model_light.h"
#include "system/memory.h"

namespace
{

using Lab::largestChannelDifference;

constexpr std::uint32_t kColourBits = 0xFFFFFF;

// Cuts the coordinates down to whole pixels: in a picture 640 wide, (10.7, 2.3) reads index 2 *
// 640 + 10 = 1290. There is no range check, so the caller must pass a point inside the picture.
std::uint32_t drawnColourAt(const Forge::Picture& picture, Vector4 pixel)
{
    return picture.pixels[int(pixel.y) * picture.width + int(pixel.x)] & kColourBits;
}

// Each draw has its own matrix and its own colour, and must leave that colour at its place.
bool checkManyDraws(std::string& figure)
{
    // Gives 2,000 draws. The grid reaches from -1750 to 1680 across and from -1400 to 1330
    // upwards, while half of 11 degrees spans about 1926 at this distance.
    constexpr int kColumns = 50, kRows = 40;
    constexpr float kSpacing = 70, kDistance = 20000;
    Lab::Exhibit ball("data/lab/models/sphere.o");
    if (!ball.model())
        return false;
    // Filled while drawing, because the projection to the screen needs the camera that drawAll
    // sets. A second call of drawAll would append the same places again.
    std::vector<std::pair<Vector4, std::uint32_t>> expected;
    const auto drawAll = [&]
    {
        Lab::aimCamera({}, kDistance, 0, 0, 11);
        for (int i = 0; i < kColumns * kRows; ++i)
        {
            const int column = i % kColumns, row = i / kColumns;
            const Vector3 place = Vector3{float(column - kColumns / 2), float(row - kRows / 2), 0} * kSpacing;
            // Neighbours in a row differ by at least 0.13 in one channel, about 33 of 255. That is
            // far above the tolerance of 3, so a draw that takes its neighbour's colour is
            // counted.
            const QVGL::Colour4f colour = {0, 0.1f + 0.13f * float(column % 7), 0.1f + 0.2f * float(row % 5),
                                           float(i) / (kColumns * kRows)};
            // The same model is drawn again and again with its one transform changed in between.
            // The renderer must therefore take the matrix at each draw; reading it at the end of
            // the frame would put all balls in the last place.
            ball.transform.SetTranslation(place.x, place.y, place.z);
            // Only the first term of the light is set, so it does not vary with the normal and the
            // pixel at the projected centre can stand for the ball.
            SGR_setModelLight(ball.set(), {{{colour.r, colour.g, colour.b, 0}}}, 1);
            ball.draw();
            expected.emplace_back(SGR_projectToScreen(place), QVGL::PackColour(colour));
        }
    };
    const Forge::Picture picture = Lab::captureFrame(drawAll);
    const auto misplaced = std::ranges::count_if(
        expected, [&](const auto& draw)
        { return largestChannelDifference(drawnColourAt(picture, draw.first), draw.second) > 3; });
    figure = std::to_string(misplaced) + " of " + std::to_string(expected.size()) + " misplaced";
    return misplaced == 0;
}

// Makes every palette entry of one bone an entry of two, whose second weight is the 0 that follows.
void blendSingleBones(const Model& model)
{
    // Moves the whole count over: 12 entries of one bone and 5 of two become 0 and 17. The loaded
    // program itself is changed, so this holds for all later draws of the model.
    const auto change = [](QVGL::Instruction& instruction, std::uint32_t)
    {
        if (instruction.operation() == QVGL::Opcode::skinningSetUp)
            instruction.as<QVGL::SkinningCounts>().twoBones +=
                std::exchange(instruction.as<QVGL::SkinningCounts>().oneBone, 0);
    };
    model.ForEachShownRecord([&](const QVGL::DrawRecord& record)
                             { QVGL::ForEachInstruction(record.method->techniques[0].get(), change); });
}

// How palette entries that depend on a single bone are computed: as the file has them, or as a
// blend of two bones.
enum class SingleBones
{
    copied,
    blended
};

// Returns an empty picture if the model or its pose is missing.
Forge::Picture drawPosedFigure(const std::string& name, SingleBones singleBones = SingleBones::copied)
{
    Lab::Exhibit player("data/lab/models/" + name + ".o");
    // The empty picture returned here makes perCentDifferent answer 100, so a missing model or
    // move fails the comparison.
    if (!player.model() || !Lab::poseFromBank(player.set(), "J_FAR_SHOT_0_RF", 11))
        return {};
    if (singleBones == SingleBones::blended)
        blendSingleBones(*player.model());
    LightingRecord light = Lab::loadLight(LightCode::sun);
    return Lab::captureFrame(
        [&]
        {
            Lab::aimCamera({0, 50, 0}, 300, 0.15f, 0.03f, 30);
            SGR_setModelLight(player.set(), LIGHTS_applyToModel(light, {}), 1);
            player.draw();
        });
}

// Returns the per cent of the figure's pixels that differ by more than rounding, or 100 if there is no
// figure.
float perCentDifferent(const Forge::Picture& a, const Forge::Picture& b)
{
    // Without a least coverage, two blank pictures would agree perfectly. With 20,000 pixels
    // covered and 150 different, the result is 0.75.
    constexpr int kLeastCovered = 5000, kRounding = 2;
    int covered = 0, different = 0;
    for (std::size_t i = 0; i < std::min(a.pixels.size(), b.pixels.size()); ++i)
    {
        // A pixel counts as covered if either picture is not black there, so both must have been
        // drawn on a black ground. A figure that is shifted in one picture enlarges both counts.
        covered += ((a.pixels[i] | b.pixels[i]) & kColourBits) != 0;
        different += largestChannelDifference(a.pixels[i], b.pixels[i]) > kRounding;
    }
    return covered < kLeastCovered ? 100 : 100 * float(different) / float(covered);
}

// Draws the same move, frame, light and camera with two model files, and allows less than one per
// cent of the covered pixels to differ.
bool checkBothSkinnings(std::string& figure)
{
    const float different =
        perCentDifferent(drawPosedFigure("figure"), drawPosedFigure("figure_by_processor"));
    figure = std::to_string(different) + " % differ";
    return different < 1;
}

// Compares each file with itself after the change and keeps the worse result. The limit of exactly
// 0 still leaves room for rounding, since perCentDifferent ignores differences of up to 2 in a
// channel.
bool checkSingleBones(std::string& figure)
{
    float different = 0;
    for (const char* name : {"figure", "figure_by_processor"})
        different = std::max(
            different, perCentDifferent(drawPosedFigure(name), drawPosedFigure(name, SingleBones::blended)));
    figure = std::to_string(different) + " % differ";
    return different == 0;
}

// The sphere is turned and the camera stands aside, so that normals in the wrong space would show.
bool checkPolynomial(std::string& figure)
{
    // None of the thirty coefficients in use is zero and no two rows are equal, so a term that is
    // dropped or exchanged changes the colours.
    constexpr IrradianceBlock kBlock = {{{0.40f, 0.45f, 0.50f, 0},
                                         {0.10f, -0.08f, 0.05f, 0},
                                         {-0.06f, 0.12f, 0.09f, 0},
                                         {0.08f, 0.05f, -0.11f, 0},
                                         {0.15f, -0.10f, 0.07f, 0},
                                         {-0.12f, 0.16f, 0.10f, 0},
                                         {0.09f, 0.11f, -0.17f, 0},
                                         {0.20f, -0.10f, 0.12f, 0},
                                         {0.12f, 0.22f, -0.10f, 0},
                                         {-0.10f, 0.08f, 0.21f, 0}}};
    // Keeps to normals within 60 degrees of the direction to the camera. Nearer the rim, one pixel
    // covers a wide range of normals and the sample could miss the ball.
    constexpr float kSteepestCosine = 0.5f;
    Lab::Exhibit ball("data/lab/models/sphere.o");
    if (!ball.model())
        return false;
    MAT4_rotatex(ball.transform, 0.1f);
    const Forge::Picture picture = Lab::captureFrame(
        [&]
        {
            Lab::aimCamera({}, 500, 0.1f, 0.07f, 8);
            SGR_setModelLight(ball.set(), kBlock, 1);
            ball.draw();
        });
    // The camera set inside the frame is still in force, and the projection below relies on it
    // too. The third column of the view matrix is the camera's z axis in world space, which points
    // from the scene back to the camera.
    const Matrix44& view = SGR_getViewMatrix();
    const Vector3 towardsCamera = {view[0][2], view[1][2], view[2][2]};
    int worst = 0, samples = 0;
    // Steps of 0.25 are exact in binary, so the loops do reach 1. Multiples such as (0.5, 0, 0)
    // and (1, 0, 0) give the same normal and are counted as separate samples.
    for (float x = -1; x <= 1; x += 0.25f)
        for (float y = -1; y <= 1; y += 0.25f)
            for (float z = -1; z <= 1; z += 0.25f)
                if (const Vector3 normal = VEC3_normalize({x, y, z});
                    VEC3_dot(normal, towardsCamera) > kSteepestCosine)
                {
                    // The ball is centred on the origin, so the point of its surface with this
                    // world normal lies at the normal times the radius, however the ball is
                    // turned.
                    const Vector4 light = IRRAD_evaluateBlock(kBlock, normal);
                    const Vector4 pixel = SGR_projectToScreen(normal * ball.model()->sphereRadius);
                    worst = std::max(
                        worst, largestChannelDifference(drawnColourAt(picture, pixel),
                                                        QVGL::PackColour({0, light.x, light.y, light.z})));
                    ++samples;
                }
    figure = "at most " + std::to_string(worst) + " off in " + std::to_string(samples) + " places";
    // Without a sample the worst difference would stay 0 and the check would pass on nothing.
    return samples > 0 && worst <= 3;
}

// On white ground there must be one shade of grey, also where the two shadows and their own limbs overlap.
bool checkCrossingShadows(std::string& figure)
{
    constexpr Vector4 kShadowColour = {0, 0, 0, 0.5f};
    // White at half strength is 127.5, so the tolerance of 1 below admits either rounding. Ground
    // darkened twice would be near 0x40 and is counted as wrong.
    constexpr std::uint32_t kDarkenedOnce = 0x808080;
    Lab::Exhibit shadow("data/lab/models/figure_shadow.o");
    SGR_setModelShadowColour(shadow.sceneModel(), &kShadowColour);
    SGR_setClearColour(1, 1, 1);
    const auto drawShadows = [&](std::initializer_list<float> slants)
    {
        return Lab::captureFrame(
            [&]
            {
                Lab::aimCamera({0, 0, -50}, 400, 0, 0.2f, 30);
                for (const float slant : slants)
                {
                    // Flattens the figure onto the ground: height becomes distance along -z, and
                    // slant times height is added to x. The last row takes off 50 times the slant,
                    // so with 0.6 a point at height 0 moves by -30, at 50 by 0 and at 100 by 30.
                    // Opposite slants therefore cross at height 50, which lands at z = -50, where
                    // the camera looks.
                    shadow.transform = {
                        {{1, 0, 0, 0}, {slant, 0, -1, 0}, {0, 0, 1, 0}, {-50 * slant, 0, 0, 1}}};
                    shadow.draw();
                }
            });
    };
    // The shadows drawn singly tell which pixels each one covers; the picture of both is then
    // judged against them.
    const Forge::Picture left = drawShadows({-0.6f}), right = drawShadows({0.6f});
    const Forge::Picture both = drawShadows({-0.6f, 0.6f});
    int crossing = 0, wrong = 0;
    for (std::size_t i = 0; i < both.pixels.size(); ++i)
    {
        const bool inLeft = (left.pixels[i] & kColourBits) != kColourBits;
        const bool inRight = (right.pixels[i] & kColourBits) != kColourBits;
        crossing += inLeft && inRight;
        wrong +=
            largestChannelDifference(both.pixels[i], inLeft || inRight ? kDarkenedOnce : kColourBits) > 1;
    }
    figure = std::to_string(wrong) + " pixels wrong, " + std::to_string(crossing) + " in both shadows";
    // Shadows that do not meet would prove nothing, so some pixels must lie in both.
    return wrong == 0 && crossing > 0;
}

// With irradiance switched off, the lights are baked into the vertices and the fixed function draws them.
bool checkBakedLights(std::string& figure)
{
    const auto drawBall = [](bool baked)
    {
        SGR_initDefaultLights();
        // The switch has to be set while the exhibit loads its model. It is cleared before the
        // frame is drawn, so the models loaded afterwards get their irradiance again.
        SGR_disableIrradiance(baked);
        Lab::Exhibit ball("data/lab/models/three_lights.o");
        SGR_disableIrradiance(false);
        return Lab::captureFrame(
            [&]
            {
                Lab::aimCamera({}, 500, 0.1f, 0.07f, 8);
                ball.draw();
            });
    };
    const float different = perCentDifferent(drawBall(false), drawBall(true));
    figure = std::to_string(different) + " % differ";
    return different < 1;
}

// The data of one triangle, in the forms that the built-in methods take.
struct BuiltInTriangle
{
    // The three channels have different values, so a method that exchanges two of them gives a
    // wrong colour.
    static constexpr std::uint32_t kColour = 0xFF4080C0;

    QVGL::GeoPrimState state;
    QVGL::TAR texture;
    Vector4 coordinates[3] = {{0, 0, 0, 1}, {40, 0, 0, 1}, {0, 40, 0, 1}}, uvs[3];
    std::uint32_t colours[3] = {kColour, kColour, kColour};
    QVGL::GouraudVertex coloured[3] = {{{0, 0}, kColour}, {{40, 0}, kColour}, {{0, 40}, kColour}};
    QVGL::TextureVertex textured[3] = {{{0, 0}, kColour}, {{40, 0}, kColour}, {{0, 40}, kColour}};
    std::uint16_t indices[3] = {0, 1, 2};

    // A method ignores the names that it does not have.
    void draw(QVGL::BuiltInMethod which, float x)
    {
        using QVGL::ViewPort;
        const QVGL::ChildMethod method(which);
        QVGL::RenderMethodInstance instance;
        instance.BindUserVars(method.record());
        instance.SelectParameterSet("Parameters");
        // Holds the names used by all the methods drawn here, so one table serves each of them.
        // The same matrix appears under two names, and the interleaved vertices take the layout
        // that the method expects.
        const std::pair<const char*, const void*> symbols[] = {
            {"WVP", ViewPort::gpModelViewProjectionMatrix},
            {"MVPMatrix", ViewPort::gpModelViewProjectionMatrix},
            {"ModelMatrix", ViewPort::gpModelMatrix},
            {"ViewMatrix", ViewPort::gpViewMatrix},
            {"ProjectionMatrix", ViewPort::gpProjectionMatrix},
            {"State", &state},
            {"Texture", &texture},
            {"Coordinates", coordinates},
            {"Colours", colours},
            {"UV", uvs},
            {"Indices", indices},
            {"InterleavedVertices",
             which == QVGL::BuiltInMethod::gouraud ? static_cast<void*>(coloured) : textured}};
        for (const auto& [name, data] : symbols)
            instance.SetSymbol(name, data);
        // The corner of the triangle goes to (x, 100), and its sides run 40 to the right and 40
        // along y.
        Matrix44 world;
        world.SetTranslation(x, 100, 0);
        instance.SetMatrix(world);
        instance.SetCounts(3, 3);
    }
};

bool checkBuiltInMethods(std::string& figure)
{
    using enum QVGL::BuiltInMethod;
    constexpr QVGL::BuiltInMethod kMethods[] = {daTexture, daGouraud, gouraud, texture, particle};
    // The value of the enumerator gives the place: 2 stands at x = 200 and reaches to 240, so
    // neighbours do not overlap.
    constexpr float kSpacing = 100;
    const OwnedShape yellow = SHAPE_create({.width = 1, .height = 1});
    SHAPE_setPixel(*yellow, 0, 0, 0, 0xFFFFFF00);
    const std::shared_ptr<BuiltInTriangle> triangle(MEM_new<BuiltInTriangle>("lab", 0),
                                                    MEM_delete<BuiltInTriangle>);
    triangle->texture.SetShape(yellow.get());
    const Forge::Picture picture = Lab::captureFrame(
        [&]
        {
            // Positions now count in pixels, which lets the test below read the picture at the
            // same numbers.
            SGR_setScreenSpace(true);
            for (const QVGL::BuiltInMethod method : kMethods)
                triangle->draw(method, kSpacing * float(method));
        });
    const auto isRight = [&](QVGL::BuiltInMethod method)
    {
        // The textured methods multiply the vertex colour by the yellow pixel: 0x40 and 0x80 stay
        // as they are, while 0xC0 times 0 leaves 0. The Gouraud methods do not use the texture and
        // show the vertex colour itself.
        const std::uint32_t expected = method == gouraud || method == daGouraud ? 0x4080C0 : 0x408000;
        // The sample lies 10 right of the corner and 10 along y, well inside the slanted side,
        // where the two offsets add up to 40. The match must be exact.
        return drawnColourAt(picture, {kSpacing * float(method) + 10, 110}) == expected;
    };
    figure = std::to_string(std::ranges::count_if(kMethods, isRight)) + " of 5 right";
    return std::ranges::all_of(kMethods, isRight);
}

// These objects serve only to register the checks. A check keeps a view of its name and no copy,
// so the name must be a literal or something else that lasts as long.
const Lab::RenderCheck kBuiltIn("the built-in methods draw in place and in colour", checkBuiltInMethods);
const Lab::RenderCheck kBakedLights("three lights by shader and baked in agree", checkBakedLights);
const Lab::RenderCheck kManyDraws("2,000 draws with a matrix each land in place", checkManyDraws);
const Lab::RenderCheck kSkinnings("skinning by program and by processor agree", checkBothSkinnings);
const Lab::RenderCheck kSingleBones("one bone lands where two with weights 1 and 0 do", checkSingleBones);
const Lab::RenderCheck kPolynomial("a sphere shows its irradiance within 3 of 255", checkPolynomial);
const Lab::RenderCheck kShadows("crossing shadows darken once", checkCrossingShadows);

} // namespace
