/*
 * Builds solids in the different ways the mesh code offers and compares their volume with the one
 * known from geometry. The volume is summed over the triangles of each mesh, and the same loop
 * compares the vertex normals with the direction of the faces.
 */
#include "forge/model/surfaces.h"

#include <gtest/gtest.h>

#include <numbers>

using namespace Forge;

// The volume is only right if the surface is closed and all its fronts face outwards.
TEST(ForgeMesh, SolidsEncloseTheirVolumeWithNormalsOutwards)
{
    constexpr float kPi = std::numbers::pi_v<float>;
    const Vector3 square[] = {{0, 0, 0}, {10, 0, 0}, {10, 0, 10}, {0, 0, 10}};
    const Mesh cube = box({1, 1, 1}, {3, 4, 5});
    // The two numbers of a ring are full widths, so 2 means a radius of 1 and the volume is 5 pi.
    // The rings of width 0 close both ends.
    const Mesh cylinder =
        loft({{{0, 5, 0}, 0, 0}, {{0, 5, 0}, 2, 2}, {{0, 0, 0}, 2, 2}, {{0, 0, 0}, 0, 0}}, {.sides = 64});
    const std::tuple<const char*, Mesh, float> kSolids[] = {
        {"box", cube, 24},
        {"mirrored", Mesh(cube).mirror().turn(0.1f), 24},
        {"sphere", sphere(1, 64, 32), 4 * kPi / 3},
        {"loft", Mesh(cylinder).smoothNormals(30), 5 * kPi},
        {"sweep", sweep(circleSection(1, 64), square, {.closedPath = true}), 40 * kPi},
        {"welded and cut",
         Mesh(cube).append(Mesh(cube).move({20, 0, 0})).weld(0.1f).cut([](Vector3 at) { return at.x > 10; }),
         24}};
    for (const auto& [name, mesh, expected] : kSolids)
    {
        float volume = 0, leastAgreement = 1;
        for (const auto& [first, second, third] : mesh.triangles)
        {
            const Vector3 a = mesh.vertices[first].position, b = mesh.vertices[second].position;
            const Vector3 across = VEC3_cross(b - a, mesh.vertices[third].position - a);
            // This is the signed volume of the tetrahedron between the triangle and the origin.
            // Parts outside the solid cancel out over a closed surface, so its place does not
            // matter.
            volume += VEC3_dot(a, across) / 6;
            leastAgreement =
                std::min(leastAgreement, VEC3_dot(VEC3_normalize(across), mesh.vertices[first].normal));
        }
        // One percent leaves room for the flat sides: a circle of 64 sides has about 0.16 percent
        // less area than a round one.
        EXPECT_NEAR(volume, expected, expected / 100) << name;
        EXPECT_GT(leastAgreement, 0.95f) << name;
    }
}
