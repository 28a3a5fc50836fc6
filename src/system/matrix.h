// 4 x 4 and 3 x 3 matrices for row vectors: a point p becomes p x M, so in A x B the matrix A is applied
// first. The translation is the fourth row. Positive rotations turn from +z to +x about the y axis, from +x
// to +y about z and from +y to +z about x; those about y add to a heading.
#pragma once

#include "system/quaternion.h"
#include "system/vector.h"

#include <bit>
#include <cstring>
#include <span>

struct Matrix33
{
    float m[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

    const float* operator[](int row) const { return m[row]; }
    float* operator[](int row) { return m[row]; }
};
static_assert(sizeof(Matrix33) == 36 && std::is_trivially_copyable_v<Matrix33>);

struct Matrix44
{
    float m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

    const float* operator[](int row) const { return m[row]; }
    float* operator[](int row) { return m[row]; }

    struct Parts
    {
        Quaternion rotation;
        Vector4 translation;
    };

    void SetIdentity() { *this = {}; }
    void SetTranslation(float x, float y, float z); // replaces the whole matrix by a translation
    void Multiply(const Matrix44& after);           // becomes this x after
    void PreMultiply(const Matrix44& before);       // becomes before x this
    // Becomes this x diagonal matrix: multiplies each column by its factor.
    void Scale(float x, float y, float z, float w);
    void Transpose();
    void Invert(); // a singular matrix stays as it is
    float Determinant() const;
    Parts Decompose() const; // the matrix must be a rotation followed by a translation

    // Returns the determinant. If its absolute value is below 0.00001, the destination isn't changed.
    static float InvertInto(const Matrix44& source, Matrix44& destination);
    static void TransformArray(const Matrix44& matrix, std::span<const Vector4> source, Vector4* destination);
    static Quaternion RotationToQuaternion(const Matrix33& rotation);
    // Returns the matrix that first scales, then rotates, then translates.
    static Matrix44 Compose(Vector3 scale, Quaternion rotation, Vector3 translation);
};
static_assert(sizeof(Matrix44) == 64 && std::is_trivially_copyable_v<Matrix44>);

namespace QVGL
{
using Matrix4 = Matrix44;
}

// A vector of four floats; the compiler uses the vector unit where there is one.
using Float4 = float __attribute__((vector_size(16)));

inline Float4 MAT4_row(const Matrix44& matrix, int row)
{
    Float4 values;
    std::memcpy(&values, matrix[row], sizeof values);
    return values;
}

inline Matrix44 MAT4_fromrows(Float4 row0, Float4 row1, Float4 row2, Float4 row3)
{
    struct
    {
        Float4 rows[4];
    } rows = {{row0, row1, row2, row3}};
    return std::bit_cast<Matrix44>(rows);
}

inline Matrix44 MAT4_multiply(const Matrix44& a, const Matrix44& b)
{
    const Float4 b0 = MAT4_row(b, 0), b1 = MAT4_row(b, 1), b2 = MAT4_row(b, 2), b3 = MAT4_row(b, 3);
    const auto row = [&](const float* r) { return (r[0] * b0 + r[1] * b1) + (r[2] * b2 + r[3] * b3); };
    return MAT4_fromrows(row(a[0]), row(a[1]), row(a[2]), row(a[3]));
}

inline Matrix44 MAT4_transpose(const Matrix44& matrix)
{
    const Float4 r0 = MAT4_row(matrix, 0), r1 = MAT4_row(matrix, 1), r2 = MAT4_row(matrix, 2),
                 r3 = MAT4_row(matrix, 3);
    const Float4 top01 = __builtin_shufflevector(r0, r1, 0, 4, 1, 5),
                 top23 = __builtin_shufflevector(r2, r3, 0, 4, 1, 5),
                 low01 = __builtin_shufflevector(r0, r1, 2, 6, 3, 7),
                 low23 = __builtin_shufflevector(r2, r3, 2, 6, 3, 7);
    return MAT4_fromrows(
        __builtin_shufflevector(top01, top23, 0, 1, 4, 5), __builtin_shufflevector(top01, top23, 2, 3, 6, 7),
        __builtin_shufflevector(low01, low23, 0, 1, 4, 5), __builtin_shufflevector(low01, low23, 2, 3, 6, 7));
}

inline Vector4 VEC4_transform(Vector4 v, const Matrix44& matrix)
{
    const Float4 sum = (v.x * MAT4_row(matrix, 0) + v.y * MAT4_row(matrix, 1)) +
                       (v.z * MAT4_row(matrix, 2) + v.w * MAT4_row(matrix, 3));
    return {sum[0], sum[1], sum[2], sum[3]};
}

inline Vector4 MAT4_transformpoint4(Vector3 point, const Matrix44& matrix)
{
    return VEC4_transform({point.x, point.y, point.z, 1}, matrix);
}

inline Vector3 MAT4_transformpoint(Vector3 point, const Matrix44& matrix)
{
    const Vector4 moved = MAT4_transformpoint4(point, matrix);
    return {moved.x, moved.y, moved.z};
}

Matrix44 MAT4_rotationz(float turns);
Matrix33 MAT3_rotationy(float turns);
Matrix44 QUAT_tomatrix(Quaternion rotation);        // the quaternion's length must be 1
Quaternion QUAT_frommatrix(const Matrix44& matrix); // the matrix must neither scale nor shear

// Appends a rotation to the matrix: it is applied after the existing transformation.
void MAT4_rotatex(Matrix44& matrix, float turns);
void MAT4_rotatey(Matrix44& matrix, float turns);
void MAT4_rotatez(Matrix44& matrix, float turns);
void MAT4_translate(Matrix44& matrix, Vector3 way);
