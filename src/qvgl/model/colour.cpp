/*
 * Combines colours of four floats and converts them to and from other layouts. Alpha comes first
 * here but last in the light vectors, so the conversions reorder the components.
 */
#include "qvgl/model/colour.h"

#include "platform/gpu/formats.h"

namespace QVGL
{

Colour4f Colour4f::FromPacked(std::uint32_t packed)
{
    const auto [red, green, blue, alpha] = GPU_channelsOf(packed);
    return {alpha, red, green, blue};
}

// Only the upper end is limited; negative sums stay negative.
void Colour4f::AddClamped(const Colour4f& other)
{
    *this = {std::min(a + other.a, 1.0f), std::min(r + other.r, 1.0f), std::min(g + other.g, 1.0f),
             std::min(b + other.b, 1.0f)};
}

void Colour4f::Modulate(const Colour4f& other)
{
    *this = {a * other.a, r * other.r, g * other.g, b * other.b};
}

Colour4f ScaleColour(float factor, const Colour4f& colour)
{
    return {colour.a, std::min(factor * colour.r, 1.0f), std::min(factor * colour.g, 1.0f),
            std::min(factor * colour.b, 1.0f)};
}

std::uint32_t PackColour(const Colour4f& colour)
{
    std::uint32_t packed = 0;
    // Alpha enters first and ends in the top byte. For example, 0.5 gives 127.5 + 0.5 = 128;
    // negative values and NaN give 0.
    for (const float component : {colour.a, colour.r, colour.g, colour.b})
        packed = packed << 8 | std::uint32_t((component > 0 ? std::min(component, 1.0f) : 0) * 255 + 0.5f);
    return packed;
}

Colour4f GetColourEntry(const DirectionalLights& lights, std::size_t entry)
{
    // Any entry past the lights yields the ambient colour.
    const Vector4& colour = entry < lights.colours.size() ? lights.colours[entry] : lights.ambient;
    return {colour.w, colour.x, colour.y, colour.z};
}

} // namespace QVGL
