// forge turf: the textures of the grass. A map of the whole ground holds the mowing and the wear, and a small
// tile the blades. Both are nearly grey, since the grass gets its colour from the light.

#include "forge/ground/art.h"
#include "forge/paint/canvas.h"
#include "forge/paint/noise.h"
#include "forge/settings/pitch_size.h"
#include "match/pitch/pitch.h"
#include "system/angle.h"

namespace Forge::Ground
{

namespace
{

// The main cameras see the pitch's width foreshortened, so the map spends its pixels on the length.
constexpr int kTurfWidth = 512, kTurfHeight = 2048;

enum class Mowing
{
    across,
    checked,
    diagonal,
    rings,
    count
};
constexpr int kWearLevels = 3;

// Returns 1 in even bands and -1 in odd ones, with a soft edge of this share of a band.
float bandSign(float bands, float edge)
{
    const float fromEdge = 0.5f - std::fabs(bands - 2 * std::floor(bands / 2 + 0.25f) - 0.5f);
    return std::clamp(fromEdge / edge, -1.0f, 1.0f);
}

// Counts bands from the centre so that their edges fall on the lines: `inner` bands up to the penalty area,
// and bands as deep as the goal area beyond.
float countBands(float place, float penaltyAreaEdge, float inner, float outerWidth)
{
    const float distance = std::fabs(place);
    return std::copysign(distance < penaltyAreaEdge ? distance / penaltyAreaEdge * inner
                                                    : inner + (distance - penaltyAreaEdge) / outerWidth,
                         place);
}

// Returns -1 to 1, from the darkest band to the lightest.
float mowingAt(Mowing mowing, const Lawn& lawn, float x, float z)
{
    using Pitch = PitchModel;
    constexpr float kBand = Pitch::kGoalAreaDepth / kMetre, kEdge = 0.025f;
    const float area = lawn.halfLength - Pitch::kPenaltyAreaDepth / kMetre,
                side = Pitch::kPenaltyAreaHalfWidth / kMetre;
    const float across = bandSign(countBands(z, area, std::round(area / kBand), kBand), kEdge);
    switch (mowing)
    {
    case Mowing::checked:
        return 0.8f * across +
               0.6f * bandSign(countBands(x, side, 4, (lawn.halfWidth - side) / 4), 2 * kEdge);
    case Mowing::diagonal:
        return bandSign((z + x * 0.7f) / (1.3f * kBand), kEdge);
    case Mowing::rings:
        return bandSign(std::hypot(x, z) / (Pitch::kCentreCircleRadius / 2 / kMetre), 1.5f * kEdge);
    default:
        return across;
    }
}

// Returns how much a place is trodden on, from 0 to about 1.
float treadAt(const Lawn& lawn, float x, float z)
{
    const auto patch = [](float dx, float dz, float radiusX, float radiusZ)
    { return ease(1, 0, std::sqrt(dx * dx / (radiusX * radiusX) + dz * dz / (radiusZ * radiusZ))); };
    const float depth = lawn.halfLength - std::fabs(z); // from the nearer goal line
    const float mouth = patch(x, depth - 1.4f, 6.5f, 4.2f) * 0.85f + patch(x, depth - 8, 17, 15) * 0.3f;
    const float spots = patch(x, depth - PitchModel::kPenaltySpotDistance / kMetre - 0.3f, 1.5f, 2) * 0.55f +
                        patch(x, z, 3, 3) * 0.4f;
    const float middle = patch(x, z, 24, 50) * 0.25f;
    // Each linesman runs along one half, on opposite sides.
    const float linesmen =
        x * z > 0 ? patch(std::fabs(x) - lawn.halfWidth - 1, depth - 30, 1.2f, 38) * 0.7f : 0;
    return mouth + spots + middle + linesmen;
}

// What all maps have in common, for one pixel.
struct TurfSample
{
    float x, z;
    float brightness, dryness, tread, roughness, wobble;
};

std::vector<TurfSample> sampleTurf(const Lawn& lawn)
{
    std::vector<TurfSample> samples(kTurfWidth * kTurfHeight);
    forEachInParallel(kTurfHeight,
                      [&](std::size_t row)
                      {
                          const float z = lawn.grassZ() * ((float(row) + 0.5f) * 2 / kTurfHeight - 1);
                          for (std::size_t column = 0; column < kTurfWidth; ++column)
                          {
                              const float x = lawn.grassX() * ((float(column) + 0.5f) * 2 / kTurfWidth - 1);
                              const float grain = layeredNoise(x * 2.4f, z * 5, 2, 1),
                                          patches = layeredNoise(x / 5, z / 5, 3, 2);
                              const float tracks =
                                  layeredNoise(x / 30, z * 1.6f, 1, 3); // of the mower's passes
                              samples[row * kTurfWidth + column] = {
                                  x,
                                  z,
                                  1 + 0.05f * grain + 0.04f * patches + 0.014f * tracks,
                                  layeredNoise(x / 8, z / 8, 3, 4),
                                  treadAt(lawn, x, z),
                                  0.7f * layeredNoise(x * 0.8f, z * 0.9f, 3, 5) + 0.45f * grain,
                                  0.07f * patches + 0.05f * grain};
                          }
                      });
    return samples;
}

Picture paintTurf(std::span<const TurfSample> samples, const Lawn& lawn, Mowing mowing, int wear)
{
    constexpr float kBandContrast = 0.045f; // to either side
    constexpr float kWearStrengths[kWearLevels] = {0.5f, 0.85f, 1.3f};
    // Bare earth and dry grass, as multiples of healthy grass.
    constexpr Vector3 kEarth = {1.38f, 0.94f, 1.38f}, kDry = {0.045f, 0.008f, 0.01f};
    Picture map = {kTurfWidth, kTurfHeight};
    for (const TurfSample& at : samples)
    {
        const float band = mowingAt(mowing, lawn, at.x + at.wobble, at.z + at.wobble);
        const Vector3 grass = (grey(1) + kDry * (at.dryness + 0.15f * band)) * (1 + kBandContrast * band);
        const float tread = at.tread * kWearStrengths[wear];
        const float bare =
            0.22f * std::min(tread, 1.0f) + 0.75f * ease(0.25f, 1.15f, tread * (1 + 0.9f * at.roughness));
        map.pixels.push_back(toPixel(mix(grass, kEarth, bare) * (at.brightness * kPlainTurf)));
    }
    return map;
}

// Scales each channel so that its mean is a half: the tile must not change the colour of distant grass.
void centreOnGrey(Picture& picture)
{
    constexpr float kHalf = 130; // each mip level rounds down a little
    Vector3 sum;
    for (const std::uint32_t pixel : picture.pixels)
        sum += rgb(pixel & 0xFFFFFF) - grey(0.5f);
    const Vector3 excess = sum / float(picture.pixels.size()) + grey(0.5f - kHalf / 255);
    for (std::uint32_t& pixel : picture.pixels)
        pixel = toPixel(rgb(pixel & 0xFFFFFF) - excess);
}

Picture paintBlades(bool isWet)
{
    constexpr int kSize = 512, kBlades = 42000;
    Canvas canvas(kSize, kSize);
    canvas.fillAll(solidPaint({0.38f, 0.4f, 0.38f}));
    Dice dice(1);
    for (int blade = 0; blade < kBlades; ++blade)
    {
        const CanvasPoint root = {dice.between(0, kSize), dice.between(0, kSize)};
        const SineCosine way = MATH_sincos(dice.between(0, 1));
        const float length = dice.between(3, 7), yellow = dice.between(-0.03f, 0.05f);
        const float shade = isWet && dice.chance(0.02f) ? 0.85f : dice.between(0.36f, 0.68f);
        // Blades that cross an edge come in again at the opposite one.
        for (const double x : {root.x, root.x + (root.x < kSize / 2 ? kSize : -kSize)})
            for (const double y : {root.y, root.y + (root.y < kSize / 2 ? kSize : -kSize)})
                if (std::max(std::fabs(x - kSize / 2), std::fabs(y - kSize / 2)) < kSize / 2 + length)
                    canvas.fill(std::array{Outline{{x + way.cosine, y - way.sine},
                                                   {x - way.cosine, y + way.sine},
                                                   {x + way.sine * length, y + way.cosine * length}}},
                                solidPaint({shade + yellow, shade, shade - yellow}));
    }
    canvas.shade(
        [](CanvasPoint at) // tufts
        {
            return 1 + 0.07f * tiledNoise(at.x / 8, at.y / 8, kSize / 8, kSize / 8, 1) +
                   0.025f * tiledNoise(at.x / 16, at.y / 16, kSize / 16, kSize / 16, 2);
        });
    Picture picture = canvas.picture();
    centreOnGrey(picture);
    return picture;
}

// The surface of the track round the grass.
Picture paintGrit()
{
    return paintPixels(256, 256,
                       [](float u, float v)
                       {
                           return toPixel(grey(0.5f + 0.05f * tiledNoise(u * 128, v * 128, 128, 128, 1) +
                                               0.02f * tiledNoise(u * 8, v * 8, 8, 8, 2)));
                       });
}

void buildTurf(const Place& place)
{
    const Lawn lawn = readLawn(place);
    const std::vector<TurfSample> samples = sampleTurf(lawn);
    forEachInParallel(
        std::size_t(Mowing::count) * kWearLevels,
        [&](std::size_t i)
        {
            const int mowing = int(i) / kWearLevels, wear = int(i) % kWearLevels;
            writeGroundFile(
                place, "turf_" + std::to_string(mowing) + "_" + std::to_string(wear) + ".fsh",
                writeShapeFile(std::array{makePage("turf", paintTurf(samples, lawn, Mowing(mowing), wear))}));
        });
    for (const bool isWet : {false, true})
        writeGroundFile(
            place, "blades_" + std::to_string(int(isWet)) + ".fsh",
            writeShapeFile(std::array{makePage("detl", paintBlades(isWet)), makePage("dtl2", paintGrit())}));
}

const Registration kTurfFormat({.name = "turf",
                                .summary = "the grass: four mowings in three levels of wear, and its blades",
                                .sources = {kPitchSettings},
                                .build = buildTurf,
                                .heavy = true});

} // namespace

} // namespace Forge::Ground
