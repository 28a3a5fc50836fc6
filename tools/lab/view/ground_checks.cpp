// The checks of `lab view --check` that judge the ground: grass, lines, crowd and the stadiums' files.

#include "lab/expect.h"
#include "lab/render/checks.h"
#include "lab/view/reference_shots.h"
#include "lab/view/view_checks.h"
#include "match/core/match.h"
#include "render/frame/projection.h"
#include "render/scene/model_set.h"
#include "render/scene/stadium_lighting.h"
#include "system/angle.h"

namespace Lab
{

namespace
{

using Forge::Picture;
using GroundForm = ViewCheck::Form;

// Returns the match after its first step, with nobody on the pitch.
std::unique_ptr<ShownMatch> enterEmptyGround(int model, LightCode light)
{
    // Added to the model's number to get the variant for the light: model 222 in the light with
    // index 3 enters stadium 322. Some lights share a variant. The order must stay that of
    // LightCode.
    constexpr int kModelOffsets[] = {50, 0, 50, 100, 150, 100}; // by LightCode
    auto shown = ShownMatch::enter(
        settingsForLight(light, {"STADIUM_MODEL=" + std::to_string(model + kModelOffsets[std::size_t(light)]),
                                 "DISABLE_PLAYERS=1"}));
    if (shown)
        shown->step();
    return shown;
}

Picture groundShot(ShownMatch& shown, std::string_view shot)
{
    return shown.picture(findReferenceShot(shot)->view());
}

Vector3 colourOfPixel(const Picture& picture, int x, int y)
{
    // Pixels are stored row by row, with red in bits 16 to 23, green in 8 to 15 and blue in 0 to
    // 7. The channels keep their range of 0 to 255.
    const std::uint32_t pixel = picture.pixels[y * picture.width + x];
    return {float(pixel >> 16 & 255), float(pixel >> 8 & 255), float(pixel & 255)};
}

// Returns where the last picture shows the point, if that is at least this many pixels inside it.
std::optional<Vector3> pixelOfPoint(const Picture& picture, Vector3 point, float margin)
{
    // The projection is the one that the last picture left behind, and the picture passed in only
    // gives the borders. Points must therefore be looked up before another view is drawn.
    const Vector4 at = SGR_projectToScreen(point);
    if (at.x < margin || at.y < margin || at.x > float(picture.width) - margin ||
        at.y > float(picture.height) - margin)
        return std::nullopt;
    return Vector3{at.x, at.y, 0};
}

// Counts the blocks of 16 x 16 pixels that have one colour, give or take a step.
int countFlatBlocks(const Picture& picture)
{
    constexpr int kBlock = 16;
    int flat = 0;
    // Blocks that would reach over the right or lower border are left out. A height of 1080 gives
    // 67 rows of blocks and leaves 8 rows of pixels unread.
    for (int top = 0; top + kBlock <= picture.height; top += kBlock)
        for (int left = 0; left + kBlock <= picture.width; left += kBlock)
        {
            const auto pixel = [&](int i)
            { return picture.pixels[(top + i / kBlock) * picture.width + left + i % kBlock]; };
            int spread = 0;
            // Every pixel is compared with the block's first one only, which takes 255
            // comparisons. Index 17 is the second pixel of the second row.
            for (int i = 1; i < kBlock * kBlock; ++i)
                spread = std::max(spread, largestChannelDifference(pixel(0), pixel(i)));
            flat += spread <= 1;
        }
    return flat;
}

// Returns the mean colours of the lit grass in the even and the odd bands of a pitch that is mown across.
std::array<Vector3, 2> measureBands(const Picture& picture)
{
    constexpr int kBandsToPenaltyArea = 8, kStep = 23;
    const PitchModel& pitch = match().pitch;
    std::array<Vector3, 2> sums{};
    std::array<float, 2> counts{};
    // Sixteen bands are sampled, eight on each side of the halfway line, each an eighth of the way
    // to the penalty area. The three shares keep the samples off the borders between bands: band 3
    // at 0.5 lies at 3.5 / 8 of the way.
    for (int band = -kBandsToPenaltyArea; band < kBandsToPenaltyArea; ++band)
        for (const float share : {0.25f, 0.5f, 0.75f})
            for (float x = kStep - pitch.halfWidth; x < pitch.halfWidth; x += kStep)
            {
                const Vector3 point = {x, 0,
                                       (float(band) + share) * pitch.penaltyAreaLine / kBandsToPenaltyArea};
                // Points outside the picture and points with any coverage are skipped, so shade
                // does not darken the mean of one band more than that of the other.
                if (const auto at = pixelOfPoint(picture, point, 1);
                    at && LIGHTS_getCoverage(point, gStadiumLighting) == 0)
                {
                    // The & also gives 1 for odd bands on the negative side, such as -3, where %
                    // would give -1 and miss the array.
                    sums[band & 1] += colourOfPixel(picture, int(at->x), int(at->y));
                    ++counts[band & 1];
                }
            }
    return {sums[0] / counts[0], sums[1] / counts[1]};
}

bool checkGrass(GroundForm form)
{
    constexpr int kMownAcross = 222;
    constexpr Vector3 kGrass[] = {{84, 120, 58}, {96, 136, 56}, {68, 102, 54},
                                  {76, 126, 54}, {98, 116, 46}, {62, 106, 50}}; // by LightCode
    bool good = true;
    for (std::size_t code = 0; code < std::size(kGrass); ++code)
    {
        // The brief form looks at one light only, as each light needs a match of its own.
        if (form == GroundForm::brief && LightCode(code) != LightCode::sunset)
            continue;
        const auto shown = enterEmptyGround(kMownAcross, LightCode(code));
        if (!shown)
            return false;
        // The picture must come directly before the measurement, which projects its points with
        // the view that this picture sets.
        const Picture picture = groundShot(*shown, "broadcast");
        const auto [even, odd] = measureBands(picture);
        // The mean of both bands is compared with the table, so the stripes cancel out. The worst
        // channel decides, not the average of the three.
        const Vector3 error = (even + odd) / 2 - kGrass[code];
        const std::string light = kLightNames[code].name;
        good &= expectWithin((light + ": lit grass, from its colour").c_str(),
                             std::max({std::fabs(error.x), std::fabs(error.y), std::fabs(error.z)}), 0, 12);
        // The difference in green as a share of the mean of both bands: 130 against 118 gives 200
        // * 12 / 248, or 9.7 %. The lower limit demands visible stripes, the upper one keeps them
        // from being too strong.
        good &= expectWithin((light + ": stripes differ by, per cent").c_str(),
                             200 * std::fabs(even.y - odd.y) / (even.y + odd.y), 5, 14);
        good &=
            expectWithin((light + ": blocks of one colour").c_str(), float(countFlatBlocks(picture)), 0, 0);
    }
    return good;
}

struct LineSample
{
    float offset;   // pixels from where the line should be
    float contrast; // of its brightest pixel against the grass, in blue
};

// Looks at the row or the column of pixels that crosses a line at this point.
std::optional<LineSample> sampleLine(const Picture& picture, Vector3 point, Vector3 direction)
{
    constexpr int kReach = 6;
    constexpr float kGrassNoise = 10;
    // The margin of 12 pixels leaves room for the 6 read on either side. The second point only
    // gives the direction of the line on the screen, so it may lie right at the border.
    const auto at = pixelOfPoint(picture, point, 2 * kReach),
               ahead = pixelOfPoint(picture, point + direction, 0);
    if (!at || !ahead)
        return std::nullopt;
    const Vector3 along = VEC3_normalize(*ahead - *at);
    // A line that is nearer to upright is crossed along a row, any other along a column. That way
    // the pixels read cut across the line and do not run along it.
    const bool isSteep = std::fabs(along.y) > std::fabs(along.x);
    // Blue is where chalk stands out most from grass, whose blue is only 46 to 58 in the colours
    // that checkGrass expects.
    const auto blue = [&](int step) {
        return colourOfPixel(picture, int(at->x) + (isSteep ? step : 0), int(at->y) + (isSteep ? 0 : step)).z;
    };
    // The brighter end stands for the grass, so a change of brightness from one side of the line
    // to the other is not taken for chalk.
    const float grass = std::max(blue(-kReach), blue(kReach));
    float sum = 0, moment = 0, contrast = 0;
    for (int step = -kReach; step <= kReach; ++step)
    {
        const float chalk = std::max(blue(step) - grass - kGrassNoise, 0.0f);
        sum += chalk;
        moment += chalk * float(step);
        contrast = std::max(contrast, blue(step) - grass);
    }
    // The centre of weight finds the line more finely than to a pixel: chalk of 30 at step 0 and
    // 10 at step 1 gives a shift of 0.25. Without any chalk the shift is the full reach, which
    // puts the offset far above the limit of one pixel.
    const float shift = sum > 0 ? moment / sum : kReach;
    const Vector3 centre = {std::floor(at->x) + 0.5f + (isSteep ? shift : 0),
                            std::floor(at->y) + 0.5f + (isSteep ? 0 : shift), 0};
    // Both vectors lie in the plane of the screen and one has length 1, so z of their cross
    // product is the distance at right angles to the line.
    return LineSample{std::fabs(VEC3_cross(centre - *at, along).z), contrast};
}

bool checkLines(GroundForm)
{
    using Pitch = PitchModel;
    const auto shown = enterEmptyGround(220, LightCode::overcast);
    if (!shown)
        return false;
    const Pitch& pitch = match().pitch;
    constexpr Vector3 kAcross = {1, 0, 0}, kAlong = {0, 0, 1};
    Picture picture;
    float worst = 0;
    int samples = 0;
    // Reads the picture through a reference, so the variable has to hold the latest shot whenever
    // this is called. A point outside the picture is not counted and does not change the worst
    // offset.
    const auto measure = [&](Vector3 point, Vector3 direction)
    {
        const std::optional<LineSample> sample = sampleLine(picture, point, direction);
        samples += sample.has_value();
        worst = std::max(worst, sample ? sample->offset : 0);
        return sample;
    };

    picture = groundShot(*shown, "broadcast");
    float faintest = INFINITY;
    // Starts 40 units from the halfway line, whose chalk would otherwise mix with that of the
    // touch line.
    for (float z = 40; z < pitch.halfLength; z += 2) // less than a pixel
        for (const float side : {-1.0f, 1.0f})
            if (const auto sample = measure({-pitch.halfWidth, 0, side * z}, kAlong))
                faintest = std::min(faintest, sample->contrast);
    for (const float x : {-1500.0f, -800.0f, 250.0f, 900.0f})
        measure({x, 0, 0}, kAcross);
    for (int eighth = 0; eighth < 8; ++eighth)
    {
        // The half moves the points away from where the circle meets the halfway line: the first
        // lies at 1/16 of a turn. The direction passed below is the tangent, at right angles to
        // the radius.
        const SineCosine way = MATH_sincos((float(eighth) + 0.5f) / 8);
        measure(Vector3{way.sine, 0, way.cosine} * Pitch::kCentreCircleRadius, {way.cosine, 0, -way.sine});
    }

    picture = groundShot(*shown, "box");
    for (const float side : {-1.0f, 1.0f})
    {
        measure({side * 750, 0, pitch.halfLength - Pitch::kPostThickness / 2},
                kAcross); // in line with the posts
        measure({side * 750, 0, pitch.penaltyAreaLine}, kAcross);
        measure({side * 300, 0, pitch.goalAreaLine}, kAcross);
        measure({side * Pitch::kPenaltyAreaHalfWidth, 0, pitch.goalAreaLine}, kAlong);
        measure({side * Pitch::kGoalAreaHalfWidth, 0, pitch.goalAreaLine + 100}, kAlong);
    }
    // The lower limit on the number of points keeps the check from passing when the shots show
    // hardly any of the lines.
    return expectWithin("points measured on the lines", float(samples), 1000, 10000) &
           expectWithin("farthest line from the match's, pixels", worst, 0, 1) &
           expectWithin("far touch line at its faintest, above the grass", faintest, 25, 255);
}

// A texture that nothing was bound to is pure red, and a gap shows the clear colour.
bool checkGroundFiles(GroundForm form)
{
    constexpr std::uint32_t kClearColour = 0xFF00FF;
    constexpr int kModels[] = {220, 221, 222, 200, 201, 202, 203, 204, 205, 206, 207, 208, 209, 210, 211};
    int missing = 0, bare = 0, flat = 0;
    for (const int model : std::span(kModels).first(form == GroundForm::brief ? 1 : std::size(kModels)))
        for (std::size_t code = 0; code < std::size(kLightNames); ++code)
        {
            if (form == GroundForm::brief && LightCode(code) != LightCode::nightRain)
                continue;
            const auto shown = enterEmptyGround(model, LightCode(code));
            if (!shown)
                return false;
            // Counts the parts whose model was not loaded, in all sets of the scene. An empty
            // coverage map is added to the same count.
            for (const SGR::ModelSet& set : SGR_getModelSets())
                missing += int(
                    std::ranges::count(set.models, nullptr, [](const auto& part) { return part->model; }));
            missing += gStadiumLighting.coverage.pixels.empty();
            // This has to be set before the shot and must agree with kClearColour, whose red and
            // blue are full.
            SGR_setClearColour(1, 0, 1);
            for (const std::uint32_t pixel : groundShot(*shown, "bowl").pixels)
                bare +=
                    (pixel & 0xFFFFFF) == kClearColour || ((pixel & 0xFFFF) == 0 && (pixel >> 16 & 255) > 40);
            if (LightCode(code) == LightCode::sun)
                flat += countFlatBlocks(groundShot(*shown, "box"));
        }
    return expectWithin("models and coverage maps that are missing", float(missing), 0, 0) &
           expectWithin("pixels of a placeholder or a gap", float(bare), 0, 0) &
           expectWithin("blocks of one colour in grass and crowd", float(flat), 0, 0);
}

const ViewCheck kGrassCheck("ground: the grass has its colour and stripes", checkGrass);
const ViewCheck kLinesCheck("ground: the lines lie where the match has them", checkLines);
const ViewCheck kGroundFilesCheck("ground: every stadium loads in every light", checkGroundFiles);

} // namespace

} // namespace Lab
