#include "system/matrix.h"

#include "system/angle.h"

void Matrix44::SetTranslation(float x, float y, float z)
{
    *this = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {x, y, z, 1}}};
}

void Matrix44::Multiply(const Matrix44& after)
{
    *this = MAT4_multiply(*this, after);
}

void Matrix44::PreMultiply(const Matrix44& before)
{
    *this = MAT4_multiply(before, *this);
}

void Matrix44::Scale(float x, float y, float z, float w)
{
    for (auto& row : m)
    {
        row[0] *= x;
        row[1] *= y;
        row[2] *= z;
        row[3] *= w;
    }
}

void Matrix44::Transpose()
{
    *this = MAT4_transpose(*this);
}

void Matrix44::Invert()
{
    InvertInto(*this, *this);
}

// The 2 x 2 determinants of two neighbouring rows, for the six pairs of columns. All 3 x 3 cofactors and the
// whole determinant are computed from them.
struct PairsOfColumns
{
    PairsOfColumns(const float* a, const float* b)
        : c01(a[0] * b[1] - a[1] * b[0]), c02(a[0] * b[2] - a[2] * b[0]), c03(a[0] * b[3] - a[3] * b[0]),
          c12(a[1] * b[2] - a[2] * b[1]), c13(a[1] * b[3] - a[3] * b[1]), c23(a[2] * b[3] - a[3] * b[2])
    {
    }
    float c01, c02, c03, c12, c13, c23;
};

static float determinant(const PairsOfColumns& top, const PairsOfColumns& low)
{
    return top.c01 * low.c23 - top.c02 * low.c13 + top.c03 * low.c12 + top.c12 * low.c03 - top.c13 * low.c02 +
           top.c23 * low.c01;
}

float Matrix44::Determinant() const
{
    return determinant({m[0], m[1]}, {m[2], m[3]});
}

float Matrix44::InvertInto(const Matrix44& source, Matrix44& destination)
{
    const PairsOfColumns top(source[0], source[1]), low(source[2], source[3]);
    const float size = determinant(top, low);
    if (std::fabs(size) < 0.00001f)
        return size;

    const Matrix44 s = source;
    const float k = 1 / size;
    const auto column = [&](int row, const float* a, const PairsOfColumns& p, float sign)
    {
        const float f = sign * k;
        destination[0][row] = f * (a[1] * p.c23 - a[2] * p.c13 + a[3] * p.c12);
        destination[1][row] = -f * (a[0] * p.c23 - a[2] * p.c03 + a[3] * p.c02);
        destination[2][row] = f * (a[0] * p.c13 - a[1] * p.c03 + a[3] * p.c01);
        destination[3][row] = -f * (a[0] * p.c12 - a[1] * p.c02 + a[2] * p.c01);
    };
    column(0, s[1], low, 1);
    column(1, s[0], low, -1);
    column(2, s[3], top, 1);
    column(3, s[2], top, -1);
    return size;
}

void Matrix44::TransformArray(const Matrix44& matrix, std::span<const Vector4> source, Vector4* destination)
{
    const Matrix44 copy = matrix; // a copy, because the results may be written over the matrix
    for (const Vector4& vector : source)
        *destination++ = VEC4_transform(vector, copy);
}

Quaternion Matrix44::RotationToQuaternion(const Matrix33& r)
{
    const float trace = r[0][0] + r[1][1] + r[2][2];
    if (trace > 0)
    {
        const float s = std::sqrt(trace + 1), k = 0.5f / s;
        return {k * (r[1][2] - r[2][1]), k * (r[2][0] - r[0][2]), k * (r[0][1] - r[1][0]), s * 0.5f};
    }
    // Dividing by the largest of x, y and z is safe; the largest element of the diagonal tells which one that
    // is.
    const int i = r[2][2] > std::max(r[0][0], r[1][1]) ? 2 : r[1][1] > r[0][0] ? 1 : 0;
    const int j = (i + 1) % 3, l = (i + 2) % 3;
    const float s = std::sqrt(r[i][i] - (r[j][j] + r[l][l]) + 1), k = s == 0 ? 0 : 0.5f / s;
    float axis[3];
    axis[i] = s * 0.5f;
    axis[j] = k * (r[i][j] + r[j][i]);
    axis[l] = k * (r[i][l] + r[l][i]);
    return {axis[0], axis[1], axis[2], k * (r[j][l] - r[l][j])};
}

Matrix44::Parts Matrix44::Decompose() const
{
    const Matrix33 rotation = {
        {{m[0][0], m[0][1], m[0][2]}, {m[1][0], m[1][1], m[1][2]}, {m[2][0], m[2][1], m[2][2]}}};
    return {RotationToQuaternion(rotation), {m[3][0], m[3][1], m[3][2], m[3][3]}};
}

Matrix44 Matrix44::Compose(Vector3 scale, Quaternion rotation, Vector3 translation)
{
    Matrix44 matrix = QUAT_tomatrix(rotation);
    const float factors[3] = {scale.x, scale.y, scale.z};
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            matrix[row][column] *= factors[row];
    matrix[3][0] = translation.x;
    matrix[3][1] = translation.y;
    matrix[3][2] = translation.z;
    return matrix;
}

Matrix44 QUAT_tomatrix(Quaternion q)
{
    const float x = q.x + q.x, y = q.y + q.y, z = q.z + q.z;
    const float xx = q.x * x, yy = q.y * y, zz = q.z * z;
    const float xy = q.x * y, xz = q.x * z, yz = q.y * z;
    const float wx = q.w * x, wy = q.w * y, wz = q.w * z;
    return {{{1 - (yy + zz), xy + wz, xz - wy, 0},
             {xy - wz, 1 - (xx + zz), yz + wx, 0},
             {xz + wy, yz - wx, 1 - (xx + yy), 0},
             {0, 0, 0, 1}}};
}

// Rotates the plane of two axes, from the first towards the second.
template<class Matrix>
static Matrix rotation(int from, int to, float turns)
{
    const auto [sine, cosine] = MATH_sincos(turns);
    Matrix matrix;
    matrix[from][from] = matrix[to][to] = cosine;
    matrix[from][to] = sine;
    matrix[to][from] = -sine;
    return matrix;
}

Matrix33 MAT3_rotationy(float turns)
{
    return rotation<Matrix33>(2, 0, turns);
}

Matrix44 MAT4_rotationz(float turns)
{
    return rotation<Matrix44>(0, 1, turns);
}

void MAT4_rotatex(Matrix44& matrix, float turns)
{
    matrix.Multiply(rotation<Matrix44>(1, 2, turns));
}

void MAT4_rotatey(Matrix44& matrix, float turns)
{
    matrix.Multiply(rotation<Matrix44>(2, 0, turns));
}

void MAT4_rotatez(Matrix44& matrix, float turns)
{
    matrix.Multiply(MAT4_rotationz(turns));
}

void MAT4_translate(Matrix44& matrix, Vector3 way)
{
    Matrix44 translation;
    translation.SetTranslation(way.x, way.y, way.z);
    matrix.Multiply(translation);
}

Quaternion QUAT_frommatrix(const Matrix44& m)
{
    // Each row is the quaternion multiplied by four times one of its components. The row of the largest
    // component is the most precise.
    const float xx = m[0][0], yy = m[1][1], zz = m[2][2];
    const float xy = m[0][1] + m[1][0], xz = m[0][2] + m[2][0], yz = m[1][2] + m[2][1];
    const float wx = m[1][2] - m[2][1], wy = m[2][0] - m[0][2], wz = m[0][1] - m[1][0];
    const float rows[4][4] = {{1 + xx - yy - zz, xy, xz, wx},
                              {xy, 1 - xx + yy - zz, yz, wy},
                              {xz, yz, 1 - xx - yy + zz, wz},
                              {wx, wy, wz, 1 + xx + yy + zz}};
    int best = 0;
    for (int i = 1; i < 4; i++)
        if (rows[i][i] > rows[best][best])
            best = i;
    return QUAT_normalize({rows[best][0], rows[best][1], rows[best][2], rows[best][3]});
}
