// Points and directions. y points up; the pitch lies in the x-z plane; 16 units are a foot. Loaded files
// contain these types with this very layout.
#pragma once

#include <cmath>
#include <type_traits>

struct Vector3
{
    float x = 0, y = 0, z = 0;

    constexpr Vector3& operator+=(Vector3 b) { return *this = {x + b.x, y + b.y, z + b.z}; }
    constexpr Vector3& operator-=(Vector3 b) { return *this = {x - b.x, y - b.y, z - b.z}; }
    constexpr Vector3& operator*=(float s) { return *this = {x * s, y * s, z * s}; }
    constexpr Vector3& operator/=(float s) { return *this = {x / s, y / s, z / s}; }

    friend constexpr Vector3 operator+(Vector3 a, Vector3 b) { return a += b; }
    friend constexpr Vector3 operator-(Vector3 a, Vector3 b) { return a -= b; }
    friend constexpr Vector3 operator*(Vector3 a, float s) { return a *= s; }
    friend constexpr Vector3 operator*(float s, Vector3 a) { return a *= s; }
    friend constexpr Vector3 operator/(Vector3 a, float s) { return a /= s; }
    friend constexpr Vector3 operator-(Vector3 a) { return {-a.x, -a.y, -a.z}; }
    friend constexpr bool operator==(Vector3, Vector3) = default;
};

struct Vector4
{
    float x = 0, y = 0, z = 0, w = 0;

    friend constexpr bool operator==(Vector4, Vector4) = default;
};

static_assert(sizeof(Vector3) == 12 && std::is_trivially_copyable_v<Vector3>);
static_assert(sizeof(Vector4) == 16 && std::is_trivially_copyable_v<Vector4>);

constexpr float VEC3_dot(Vector3 a, Vector3 b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

constexpr Vector3 VEC3_cross(Vector3 a, Vector3 b)
{
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

inline float VEC3_length(Vector3 v)
{
    return std::sqrt(VEC3_dot(v, v));
}

inline float VEC3_distance(Vector3 a, Vector3 b)
{
    return VEC3_length(a - b);
}

// Returns a vector of this length in the same direction. A vector of length 0 stays as it is.
inline Vector3 VEC3_scaletolength(Vector3 v, float length)
{
    const float now = VEC3_length(v);
    return now > 0 ? v * (length / now) : v;
}

inline Vector3 VEC3_normalize(Vector3 v)
{
    return VEC3_scaletolength(v, 1);
}
