/*
 * Checks matrices and quaternions by what they do to points and by comparing them with each other.
 * A new matrix is the identity, and each turn, move or scale added to it acts after the earlier
 * ones. Angles are in turns. Quaternions are compared as matrices or by the size of their product,
 * because a quaternion and its negative mean the same rotation.
 */
#include "system/matrix.h"
#include "system/angle.h"

#include <gtest/gtest.h>

static void expectNear(Vector3 a, Vector3 b, float room = 1e-5f)
{
    EXPECT_LE(VEC3_distance(a, b), room)
        << a.x << ' ' << a.y << ' ' << a.z << "  " << b.x << ' ' << b.y << ' ' << b.z;
}

static void expectNear(const Matrix44& a, const Matrix44& b, float room = 1e-5f)
{
    for (int i = 0; i < 16; ++i)
        EXPECT_NEAR(a[i / 4][i % 4], b[i / 4][i % 4], room) << "element " << i;
}

TEST(Matrix, turnsAndMovesPoints)
{
    Matrix44 matrix;
    MAT4_rotatey(matrix, 0.125f);
    MAT4_rotatey(matrix, 0.125f); // looking along +x now
    MAT4_translate(matrix, {10, 20, 30});
    // The quarter turn takes (0, 0, 2) to (2, 0, 0), and then the move is added.
    expectNear(MAT4_transformpoint({0, 0, 2}, matrix), {12, 20, 30});
    expectNear(MAT4_transformpoint({1, 0, 0}, MAT4_rotationz(0.25f)), {0, 1, 0});
    Matrix44 aboutX;
    MAT4_rotatex(aboutX, 0.25f);
    expectNear(MAT4_transformpoint({0, 1, 0}, aboutX), {0, 0, 1});

    matrix.Scale(2, 3, 4, 1);
    // Scaling comes last and so stretches the translation too: (12, 20, 30) becomes (24, 60, 120).
    expectNear(MAT4_transformpoint({0, 0, 2}, matrix), {24, 60, 120});
    matrix.SetTranslation(1, 2, 3);
    // The translation is replaced, not added to.
    EXPECT_EQ(MAT4_transformpoint({0, 0, 0}, matrix), (Vector3{1, 2, 3}));
}

TEST(Matrix, inverseUndoes)
{
    // No element is 0 and no two are alike, so a cofactor out of place shows.
    const Matrix44 matrix = {{{2, 3, 5, 7}, {11, -13, 1, 9}, {3, 2, -3, 7}, {4, 4.5f, 7, -5}}};
    Matrix44 inverse;
    EXPECT_EQ(Matrix44::InvertInto(matrix, inverse), matrix.Determinant());
    EXPECT_NEAR(matrix.Determinant(), -8425, 0.01f);
    expectNear(MAT4_multiply(matrix, inverse), {});
    inverse.Invert();
    // Two inversions add up their rounding, hence the wider room.
    expectNear(inverse, matrix, 1e-3f);

    Matrix44 flat;
    flat.Scale(1, 0, 1, 1);
    Matrix44 kept = flat;
    // With a determinant of 0 there is no inverse, and the matrix must stay exactly as it was.
    kept.Invert();
    expectNear(kept, flat, 0);
}

TEST(Matrix, quaternionsTurnAlike)
{
    // One rotation for each way back from a matrix: small, and half turns about each axis.
    const Quaternion rotations[] = {QUAT_rotation({0, 1, 0}, 0.1f), QUAT_rotation({1, 0, 0}, 0.49f),
                                    QUAT_rotation({0, 1, 0}, -0.5f), QUAT_rotation({0, 0, 1}, 0.45f),
                                    QUAT_rotation(VEC3_normalize({1, -2, 3}), 0.4f)};
    for (const Quaternion& rotation : rotations)
    {
        const Matrix44 matrix = Matrix44::Compose({1, 1, 1}, rotation, {4, 5, 6});
        const auto [back, translation] = matrix.Decompose();
        // The product of two unit quaternions is 1 or -1 when they turn alike.
        EXPECT_NEAR(std::fabs(VEC3_dot({back.x, back.y, back.z}, {rotation.x, rotation.y, rotation.z}) +
                              back.w * rotation.w),
                    1, 1e-6f);
        EXPECT_EQ(translation, (Vector4{4, 5, 6, 1}));
        // The quaternion product applies its right factor first, whereas the matrix product
        // applies its left factor first.
        for (const Quaternion& second : rotations)
            expectNear(QUAT_tomatrix(second * rotation),
                       MAT4_multiply(QUAT_tomatrix(rotation), QUAT_tomatrix(second)));
    }
    Matrix44 turned;
    MAT4_rotatey(turned, 0.1f);
    expectNear(QUAT_tomatrix(rotations[0]), turned);
    // Scale, then turn: (1, 1, 1) becomes (2, 3, 4), and a quarter turn about y makes that (4, 3,
    // -2).
    expectNear(
        MAT4_transformpoint({1, 1, 1}, Matrix44::Compose({2, 3, 4}, QUAT_rotation({0, 1, 0}, 0.25f), {})),
        {4, 3, -2});

    // Half way between two turns, and the shorter way when the signs differ.
    const Quaternion far = QUAT_rotation({0, 1, 0}, 0.3f);
    // All signs are flipped, which is still the turn by 0.3. Blending without noticing would go
    // the long way round and miss 0.2.
    const Quaternion middle = QUAT_blend(rotations[0], {-far.x, -far.y, -far.z, -far.w}, 0.5f);
    expectNear(QUAT_tomatrix(middle), QUAT_tomatrix(QUAT_rotation({0, 1, 0}, 0.2f)));
}
