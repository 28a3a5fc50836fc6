/*
 * Moves arrays of 3D points by a matrix and a translation and, if asked, projects them to screen
 * positions with a depth. The MAT4_batchset functions fill s_batch; MAT4_batchtransform copies it,
 * adjusts the copy to the request's flags and hands it through transform to one of two kernels.
 * Settings last until they are set again, and no lock guards them. MAT4_transformn shares the
 * kernels but not the settings.
 */
#include "system/batch.h"

#include "system/angle.h"
#include "system/cpu.h"

struct Batch
{
    const Matrix33* matrix = nullptr;
    const Vector3* translation = nullptr;
    const std::uint32_t* indices = nullptr;
    std::uint32_t sourceStride = 12, destinationStride = 32;
    bool project = true;
    float scaleX = 319.5f, scaleY = 319.5f, offsetX = 319.5f, offsetY = 239.5f;
    float nearest = 1, depthScale = 0.002004f;
};

// The settings for the next requests.
static Batch s_batch;

static constexpr Matrix33 kNoRotation;
static constexpr Vector3 kNoTranslation;

// Both versions round the same sums in the same order, because a match must not depend on which of them ran.
static void transformPlain(const Batch& batch, int count, const std::byte* source, std::byte* destination)
{
    const Matrix33 m = *batch.matrix;
    const Vector3 t = *batch.translation;
    for (int i = 0; i < count; ++i)
    {
        // The index picks the slot on both sides: index 7 reads source element 7 and writes
        // destination element 7, and unlisted elements stay untouched.
        const std::size_t element = batch.indices ? batch.indices[i] : std::uint32_t(i);
        const Vector3 v = *reinterpret_cast<const Vector3*>(source + element * batch.sourceStride);
        const Vector3 p = {(v.x * m[0][0] + t.x) + (v.y * m[1][0] + v.z * m[2][0]),
                           (v.x * m[0][1] + t.y) + (v.y * m[1][1] + v.z * m[2][1]),
                           (v.x * m[0][2] + t.z) + (v.y * m[1][2] + v.z * m[2][2])};
        std::byte* to = destination + element * batch.destinationStride;
        if (batch.project)
        {
            const float closeness = 1 / p.z;
            // With the scale from MAT4_batchsetprojection, depth runs from 0 at the nearest
            // distance to 1 at the farthest. Nothing is clipped: points outside that range are
            // written too.
            const Vector4 seen = {p.x * batch.scaleX * closeness + batch.offsetX,
                                  batch.offsetY - p.y * batch.scaleY * closeness,
                                  (p.z - batch.nearest) * batch.depthScale, closeness};
            std::memcpy(to, &seen, sizeof seen);
        }
        else
            std::memcpy(to, &p, sizeof p);
    }
}

static void transformVector(const Batch& batch, int count, const std::byte* source, std::byte* destination)
{
    using Double2 = double __attribute__((vector_size(16)));
    const Matrix33& m = *batch.matrix;
    const Float4 row0 = {m[0][0], m[0][1], m[0][2]}, row1 = {m[1][0], m[1][1], m[1][2]},
                 row2 = {m[2][0], m[2][1], m[2][2]};
    const Float4 translation = {batch.translation->x, batch.translation->y, batch.translation->z};
    // Adding a product with the negated scaleY rounds like the subtraction in transformPlain,
    // since changing a sign is exact. The last two lanes are zero here, and seen gets its depth
    // and closeness separately.
    const Float4 scale = {batch.scaleX, -batch.scaleY}, offset = {batch.offsetX, batch.offsetY};
    // Local copies: otherwise the compiler assumes that writing to the destination changes the batch, and
    // reads it again for each point.
    const std::size_t sourceStride = batch.sourceStride, destinationStride = batch.destinationStride;
    const std::uint32_t* const indices = batch.indices;
    const bool project = batch.project;
    for (int i = 0; i < count; ++i)
    {
        const std::size_t element = indices ? indices[i] : std::uint32_t(i);
        const Vector3& p = *reinterpret_cast<const Vector3*>(source + element * sourceStride);
        const Float4 moved = (p.x * row0 + translation) + (p.y * row1 + p.z * row2);
        std::byte* to = destination + element * destinationStride;
        if (project)
        {
            const float closeness = 1 / moved[2];
            Float4 seen = moved * scale * closeness + offset;
            seen[2] = (moved[2] - batch.nearest) * batch.depthScale;
            seen[3] = closeness;
            std::memcpy(to, &seen, sizeof seen);
        }
        else
        {
            // Stores x and y as one 8-byte unit, then z, so exactly 12 bytes are written. A whole
            // Float4 would spill into the next point when points are packed 12 bytes apart.
            const double xy = std::bit_cast<Double2>(moved)[0];
            const float z = moved[2];
            std::memcpy(to, &xy, sizeof xy);
            std::memcpy(to + sizeof xy, &z, sizeof z);
        }
    }
}

static void transform(const Batch& batch, bool portable, int count, const void* source, void* destination)
{
    const auto kernel = portable || !CPU_detect().sse ? transformPlain : transformVector;
    kernel(batch, count, static_cast<const std::byte*>(source), static_cast<std::byte*>(destination));
}

void MAT4_transformn(std::span<const Vector3> points, const Matrix33& matrix, Vector3* destination)
{
    // A fresh Batch leaves s_batch alone, and its default source stride of 12 suits packed points.
    Batch batch;
    batch.matrix = &matrix;
    batch.translation = &kNoTranslation;
    batch.destinationStride = sizeof(Vector3);
    batch.project = false;
    transform(batch, false, int(points.size()), points.data(), destination);
}

std::uint32_t MAT4_batchtransform(std::uint32_t request, int count, const void* source, void* destination)
{
    if (count < 1 || !source || !destination)
        return 0;
    // Steps whose setting is null are dropped, and the result tells which flags remained: rotation
    // and projection requested without a matrix return just kBatchProject.
    request &= kBatchIndexed | kBatchRotate | kBatchTranslate | kBatchProject | kBatchPortable;
    if (!s_batch.indices)
        request &= ~kBatchIndexed;
    if (!s_batch.matrix)
        request &= ~kBatchRotate;
    if (!s_batch.translation)
        request &= ~kBatchTranslate;
    // Without a step that changes points, nothing is written, not even a plain copy.
    if (!(request & (kBatchRotate | kBatchTranslate | kBatchProject)))
        return request;

    Batch batch = s_batch;
    if (!(request & kBatchIndexed))
        batch.indices = nullptr;
    if (!(request & kBatchRotate))
        batch.matrix = &kNoRotation;
    if (!(request & kBatchTranslate))
        batch.translation = &kNoTranslation;
    batch.project = request & kBatchProject;
    transform(batch, request & kBatchPortable, count, source, destination);
    return request;
}

// Keeps the pointer, not the values, so the matrix must outlive its use; null turns rotation off.
// The old pointer is returned so that the caller can restore it.
const Matrix33* MAT4_batchsetmatrix(const Matrix33* matrix)
{
    return std::exchange(s_batch.matrix, matrix);
}

const Vector3* MAT4_batchsettranslation(const Vector3* translation)
{
    return std::exchange(s_batch.translation, translation);
}

const std::uint32_t* MAT4_batchsetindices(const std::uint32_t* indices)
{
    return std::exchange(s_batch.indices, indices);
}

std::uint32_t MAT4_batchsetsourcestride(std::uint32_t bytes)
{
    return std::exchange(s_batch.sourceStride, bytes ? bytes : 12);
}

// Zero restores 32. A projected point takes 16 bytes and an unprojected one 12, so a shorter
// stride makes neighbours overlap.
std::uint32_t MAT4_batchsetdeststride(std::uint32_t bytes)
{
    return std::exchange(s_batch.destinationStride, bytes ? bytes : 32);
}

// With x 0, width 640 and a half angle of 45 degrees, scaleX and offsetX are both 319.5, so a
// point with x = -z lands at 0 and one with x = z at 639. Both sines and the distance between
// nearest and farthest must be nonzero.
float MAT4_batchsetprojection(int x, int y, int width, int height, float nearest, float farthest,
                              float halfAngleAcross, float halfAngleUp)
{
    const SineCosine across = MATH_sincos(halfAngleAcross), up = MATH_sincos(halfAngleUp);
    s_batch.scaleX = float(width - 1) * across.cosine / (2 * across.sine);
    s_batch.scaleY = float(height - 1) * up.cosine / (2 * up.sine);
    s_batch.offsetX = float((width >> 1) + x) - 0.5f;
    s_batch.offsetY = float((height >> 1) + y) - 0.5f;
    s_batch.nearest = nearest;
    s_batch.depthScale = 1 / (farthest - nearest);
    return nearest;
}
