// Transforms arrays of points. MAT4_transformn() rotates and scales them. MAT4_batchtransform() can also
// translate and project them, select them by an index list, and work on records of any size; it keeps its
// settings between calls.
#pragma once

#include "system/matrix.h"

#include <cstdint>

// Rotates (and scales) each point by the matrix. The destination may be the source.
void MAT4_transformn(std::span<const Vector3> points, const Matrix33& matrix, Vector3* destination);

// Flags of a request. The first takes only the elements in the index list, each written to its own place.
inline constexpr std::uint32_t kBatchIndexed = 1;
inline constexpr std::uint32_t kBatchRotate = 2;
inline constexpr std::uint32_t kBatchTranslate = 4;
inline constexpr std::uint32_t kBatchProject = 8; // writes screen x and y, depth (0..1) and 1 / distance
// Doesn't use the vector unit; the results are the same.
inline constexpr std::uint32_t kBatchPortable = 1u << 28;

// Each source element begins with three floats. Each result has three floats, or four when projecting. Flags
// for which nothing was set (no matrix, translation or indices) are removed from the request; the remaining
// ones are returned, 0 if there is nothing to do. Main thread only.
std::uint32_t MAT4_batchtransform(std::uint32_t request, int count, const void* source, void* destination);

// These return the previous value. Matrix, translation and indices are not copied, so they must stay valid.
const Matrix33* MAT4_batchsetmatrix(const Matrix33* matrix);
const Vector3* MAT4_batchsettranslation(const Vector3* translation);
const std::uint32_t* MAT4_batchsetindices(const std::uint32_t* indices);
std::uint32_t MAT4_batchsetsourcestride(std::uint32_t bytes); // 0 stands for 12
std::uint32_t MAT4_batchsetdeststride(std::uint32_t bytes);   // 0 stands for 32

// Sets the view, which looks along +z. The half angles are in turns. Returns `nearest`.
float MAT4_batchsetprojection(int x, int y, int width, int height, float nearest, float farthest,
                              float halfAngleAcross, float halfAngleUp);
