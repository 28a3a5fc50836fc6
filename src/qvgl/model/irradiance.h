// Irradiance blocks: the light that falls on a surface, as a quadratic polynomial of its unit normal. The
// renderer blends and scales them; the irradiance render methods evaluate them for each vertex.
#pragma once

#include "system/matrix.h"

#include <array>
#include <cstdint>

// The coefficients of 1, x², y², z², xy, xz, yz, x, y and z. In each, x, y and z are red, green and blue, and
// w is a fourth channel, which the render methods use for rim light.
using IrradianceBlock = std::array<Vector4, 10>;
static_assert(sizeof(IrradianceBlock) == 160);

inline IrradianceBlock& IRRAD_clearBlock(IrradianceBlock& block)
{
    return block = {};
}

// Multiplies each channel by the intensity and by its byte of the colour (0xAARRGGBB) / 255.
void IRRAD_scaleBlock(IrradianceBlock& block, float intensity, std::uint32_t colour);
// Replaces the polynomial q by n -> q(n x M), where M is the matrix's upper left 3 x 3 part.
void IRRAD_rotateBlock(IrradianceBlock& block, const Matrix44& matrix);
// Returns the four channels' values for a unit normal.
Vector4 IRRAD_evaluateBlock(const IrradianceBlock& block, Vector3 normal);
