// Transforms whole arrays of points. Game code wants MAT4_transformn; the request interface below it also
// moves, projects and picks points by an index list, between records of any size.
#pragma once

#include "system/matrix.h"

#include <cstdint>

// Turns each point. The destination may be the source.
void MAT4_transformn(std::span<const Vector3> points, const Matrix33& matrix, Vector3* destination);

// What a request asks for.
inline constexpr std::uint32_t kBatchIndexed =
    1; // only the elements in the index list, each to its own place
inline constexpr std::uint32_t kBatchRotate = 2;
inline constexpr std::uint32_t kBatchTranslate = 4;
inline constexpr std::uint32_t kBatchProject = 8; // writes screen x and y, depth 0..1 and 1 / distance
inline constexpr std::uint32_t kBatchPortable = 1u << 28; // without the vector unit; the same results

// Each element begins with three floats; three come out, or four when it projects. What was never set is
// taken out of the request, and what remains is returned: 0 when there is nothing to work on. The settings
// belong to the main thread.
std::uint32_t MAT4_batchtransform(std::uint32_t request, int count, const void* source, void* destination);

// These return what was set before. The batch reads matrix, translation and indices where they lie.
const Matrix33* MAT4_batchsetmatrix(const Matrix33* matrix);
const Vector3* MAT4_batchsettranslation(const Vector3* translation);
const std::uint32_t* MAT4_batchsetindices(const std::uint32_t* indices);
std::uint32_t MAT4_batchsetsourcestride(std::uint32_t bytes); // 0 is 12
std::uint32_t MAT4_batchsetdeststride(std::uint32_t bytes);   // 0 is 32

// The view looks along +z. Half angles in turns. Returns the near distance.
float MAT4_batchsetprojection(int x, int y, int width, int height, float nearest, float farthest,
                              float halfAngleAcross, float halfAngleUp);
