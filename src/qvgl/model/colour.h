// Colours of four floats, and the record of three lights that render methods and pre-lighting take.
#pragma once

#include "system/vector.h"

#include <array>
#include <cstdint>

namespace QVGL
{

struct Colour4f // each nominally 0 to 1
{
    float a = 0, r = 0, g = 0, b = 0;

    static Colour4f FromPacked(std::uint32_t packed); // 0xAARRGGBB
    void AddClamped(const Colour4f& other);           // no component rises above 1
    void Modulate(const Colour4f& other);

    friend bool operator==(const Colour4f&, const Colour4f&) = default;
};

// Returns the colour with red, green and blue multiplied by the factor and limited to 1; alpha is kept.
Colour4f ScaleColour(float factor, const Colour4f& colour);
// Returns 0xAARRGGBB, each component rounded to the nearest of 0 to 255.
std::uint32_t PackColour(const Colour4f& colour);

struct DirectionalLights
{
    static constexpr std::size_t kCount = 3;

    std::array<float, 4> x = {}, y = {}, z = {}; // of the directions towards the lights; the fourth is unused
    std::array<Vector4, kCount> colours;         // red, green, blue, alpha
    Vector4 ambient;

    Vector3 direction(std::size_t light) const { return {x[light], y[light], z[light]}; }
};
static_assert(sizeof(DirectionalLights) == 112);

// Returns the colour of light 0, 1 or 2, or the ambient colour for 3.
Colour4f GetColourEntry(const DirectionalLights& lights, std::size_t entry);

} // namespace QVGL
