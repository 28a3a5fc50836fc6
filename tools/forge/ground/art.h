// What the generators of the grounds, the turf and the spectators share. They work in metres, and a colour is
// a Vector3 of red, green and blue from 0 to 1.
#pragma once

#include "forge/blend.h"
#include "forge/forge.h"
#include "forge/method/statements.h"
#include "forge/shape/shape.h"
#include "system/random.h"
#include "system/vector.h"

namespace Forge::Ground
{

inline constexpr float kMetre = 52.4934f; // units

// The pitch's half sizes, and those of the grass, which runs on to a little behind the boards.
struct Lawn
{
    float halfWidth, halfLength;

    float grassX() const { return halfWidth + 5; }
    float grassZ() const { return halfLength + 5.5f; }
};
Lawn readLawn(const Place& place); // list kPitchSettings among the sources

// The turf's map holds this grey for plain grass. The colour comes from the vertices, and so from the light.
inline constexpr float kPlainTurf = 0.58f;

class Dice
{
public:
    explicit Dice(std::uint32_t seed) { m_random.seed(seed); }

    float between(float least, float most)
    {
        return std::lerp(least, most, float(m_random.next()) * 0x1p-32f);
    }
    int below(int count) { return int((m_random.next() >> 8) % std::uint32_t(count)); }
    bool chance(float share) { return between(0, 1) < share; }
    const auto& oneOf(const auto& choices) { return choices[below(int(std::size(choices)))]; }

private:
    Random32 m_random;
};

constexpr Vector3 grey(float brightness)
{
    return {brightness, brightness, brightness};
}
constexpr Vector3 rgb(std::uint32_t hex)
{
    return {float(hex >> 16) / 255, float(hex >> 8 & 255) / 255, float(hex & 255) / 255};
}
Vector3 readColour(const MethodStatement& statement, std::size_t firstWord); // three numbers from 0 to 255

// Noise from about -1 to 1 that does not repeat. Each octave has half the size and strength of the last.
float layeredNoise(float x, float y, int octaves, std::uint32_t seed);

std::uint32_t toPixel(Vector3 colour, float alpha = 1);
// `pixelAt` gets the pixel's centre, from 0 to 1 in both directions.
Picture paintPixels(int width, int height, const std::function<std::uint32_t(float u, float v)>& pixelAt);
// A shape with mips that a scene binds by this code.
NamedShape makePage(const std::string& code, const Picture& picture, ShapeCode format = ShapeCode::a8r8g8b8);

// Writes data/ground/NAME. The files are large and many, so they are packed once here and cached that way.
void writeGroundFile(const Place& place, const std::string& name, std::span<const std::byte> contents);

} // namespace Forge::Ground
