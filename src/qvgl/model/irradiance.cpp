/*
 * Scales, rotates and evaluates quadratic polynomials of a normal. A block is copied into ten
 * four-channel values, so one expression computes all channels together. Rotation and evaluation
 * share the same bilinear and linear forms.
 */
#include "qvgl/model/irradiance.h"

#include "platform/gpu/formats.h"

namespace
{

// Indices into a block.
constexpr std::size_t kConstant = 0, kXX = 1, kYY = 2, kZZ = 3, kXY = 4, kXZ = 5, kYZ = 6, kX = 7, kY = 8,
                      kZ = 9;

// The parts of a block's polynomial, for all four channels at once.
struct Polynomial
{
    explicit Polynomial(const IrradianceBlock& block) : c(std::bit_cast<std::array<Float4, 10>>(block)) {}

    // The symmetric bilinear form of the quadratic part, which itself is bilinear(u, u).
    Float4 bilinear(Vector3 u, Vector3 w) const
    {
        // Mixed terms are split evenly between both orders. When u equals w, the xy term becomes
        // (2 * u.x * u.y) / 2, which is u.x * u.y.
        return c[kXX] * (u.x * w.x) + c[kYY] * (u.y * w.y) + c[kZZ] * (u.z * w.z) +
               c[kXY] * ((u.x * w.y + u.y * w.x) / 2) + c[kXZ] * ((u.x * w.z + u.z * w.x) / 2) +
               c[kYZ] * ((u.y * w.z + u.z * w.y) / 2);
    }
    Float4 linear(Vector3 u) const { return c[kX] * u.x + c[kY] * u.y + c[kZ] * u.z; }

    std::array<Float4, 10> c;
};

} // namespace

void IRRAD_scaleBlock(IrradianceBlock& block, float intensity, std::uint32_t colour)
{
    const Float4 factors = std::bit_cast<Float4>(GPU_channelsOf(colour)) * intensity;
    for (Vector4& coefficient : block)
        coefficient = std::bit_cast<Vector4>(std::bit_cast<Float4>(coefficient) * factors);
}

void IRRAD_rotateBlock(IrradianceBlock& block, const Matrix44& matrix)
{
    // This copy keeps the old coefficients readable while the block is replaced.
    const Polynomial old(block);
    const auto row = [&](int index) { return Vector3{matrix[index][0], matrix[index][1], matrix[index][2]}; };
    const Vector3 x = row(0), y = row(1), z = row(2);
    // Inserting n.x * x + n.y * y + n.z * z doubles the cross terms. If the matrix swaps the x and
    // y axes, the new x² coefficient is the old y² one.
    block = std::bit_cast<IrradianceBlock>(std::array<Float4, 10>{
        old.c[kConstant], old.bilinear(x, x), old.bilinear(y, y), old.bilinear(z, z), 2 * old.bilinear(x, y),
        2 * old.bilinear(x, z), 2 * old.bilinear(y, z), old.linear(x), old.linear(y), old.linear(z)});
}

Vector4 IRRAD_evaluateBlock(const IrradianceBlock& block, Vector3 normal)
{
    const Polynomial polynomial(block);
    // The normal's length matters: doubling it quadruples the quadratic part.
    return std::bit_cast<Vector4>(polynomial.c[kConstant] + polynomial.bilinear(normal, normal) +
                                  polynomial.linear(normal));
}
