/*
 * Turns settings, colours and noise into the pictures and packed files of the grounds. A picture
 * is painted by a function called for each pixel, whose colours toPixel packs into 32 bits, and
 * makePage then makes it a shape. Lengths are converted from the game's units to metres on
 * reading.
 */
#include "forge/ground/art.h"

#include "forge/paint/noise.h"
#include "forge/settings/pitch_size.h"
#include "system/pack.h"

namespace Forge::Ground
{

Lawn readLawn(const Place& place)
{
    const PitchSize size = readPitchSize(place.readText(kPitchSettings));
    return {size.width / 2 / kMetre, size.length / 2 / kMetre};
}

Vector3 readColour(const MethodStatement& statement, std::size_t firstWord)
{
    const auto channel = [&](std::size_t i) { return float(statement.number<std::uint8_t>(firstWord + i)); };
    return Vector3{channel(0), channel(1), channel(2)} / 255;
}

float layeredNoise(float x, float y, int octaves, std::uint32_t seed)
{
    // In lattice cells, before the noise repeats.
    constexpr int kPeriod = 1 << 16;
    float sum = 0, strength = 0.65f;
    for (int octave = 0; octave < octaves; ++octave, strength /= 2)
    {
        // Each octave is turned against the last, which hides the noise's grid.
        std::tie(x, y) = std::pair(0.8f * x + 0.6f * y, 0.8f * y - 0.6f * x);
        // The factor keeps the octaves of neighbouring seeds apart, up to 16 of them: seed 1 uses
        // 16 to 31, seed 2 starts at 32.
        sum += strength * tiledNoise(x, y, kPeriod, kPeriod, seed * 16 + std::uint32_t(octave));
        x *= 2, y *= 2;
    }
    return sum;
}

std::uint32_t toPixel(Vector3 colour, float alpha)
{
    // Adding a half rounds to the nearest step: 0.5 gives 128. Values outside 0 to 1 are clamped,
    // so they can't spill into the next channel.
    const auto byte = [](float value) { return std::uint32_t(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); };
    return byte(alpha) << 24 | byte(colour.x) << 16 | byte(colour.y) << 8 | byte(colour.z);
}

Picture paintPixels(int width, int height, const std::function<std::uint32_t(float u, float v)>& pixelAt)
{
    Picture picture = {width, height};
    // Row by row from v = 0. At a width of 4, u runs from 0.125 to 0.875.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            picture.pixels.push_back(
                pixelAt((float(x) + 0.5f) / float(width), (float(y) + 0.5f) / float(height)));
    return picture;
}

NamedShape makePage(const std::string& code, const Picture& picture, ShapeCode format)
{
    const LayerDescription layer = {.page = SGRTEX_code(code), .mode = PageMode::inPlace};
    return {code, makeShape(picture, {.format = format, .mips = true, .layer = layer})};
}

void writeGroundFile(const Place& place, const std::string& name, std::span<const std::byte> contents)
{
    place.write("data/ground/" + name, PACK_encode(contents));
}

} // namespace Forge::Ground
