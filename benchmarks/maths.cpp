#include "system/angle.h"
#include "system/batch.h"
#include "system/power.h"

#include "hot_path.h"

// Values that fit the first cache, none of them alike.
static std::vector<float> spread(std::size_t count, float from, float to)
{
    std::vector<float> values(count);
    for (std::size_t i = 0; i < count; ++i)
        values[i] = from + (to - from) * float(i * 7 % count) / float(count);
    return values;
}

HOT_PATH("maths: rotate an array of points", at_least(500, "M/s"))
{
    std::vector<Vector3> points(1000, Vector3{1, 2, 3}), turned(points.size());
    const Matrix33 matrix = MAT3_rotationy(0.1f);
    for (auto _ : state)
    {
        MAT4_transformn(points, matrix, turned.data());
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * std::int64_t(points.size()));
}

HOT_PATH("maths: project an array of points", at_least(200, "M/s"))
{
    std::vector<Vector3> points(500, Vector3{1, 2, 3});
    std::vector<std::array<float, 8>> seen(points.size());
    const Matrix33 matrix;
    MAT4_batchsetmatrix(&matrix);
    for (auto _ : state)
    {
        MAT4_batchtransform(kBatchRotate | kBatchProject, int(points.size()), points.data(), seen.data());
        benchmark::ClobberMemory();
    }
    MAT4_batchsetmatrix(nullptr);
    state.SetItemsProcessed(state.iterations() * std::int64_t(points.size()));
}

HOT_PATH("maths: multiply a 4 x 4 matrix by the next", at_least(100, "M/s"))
{
    // Each product waits for the one before, as bones wait for their parents.
    Matrix44 matrix, step;
    MAT4_rotatey(step, 0.01f);
    for (auto _ : state)
        for (int i = 0; i < 100; ++i)
            matrix = MAT4_multiply(step, matrix);
    benchmark::DoNotOptimize(matrix);
    state.SetItemsProcessed(state.iterations() * 100);
}

HOT_PATH("maths: sine and cosine", at_least(100, "M/s"))
{
    const std::vector<float> turns = spread(1000, -2, 2);
    for (auto _ : state)
        for (float angle : turns)
            benchmark::DoNotOptimize(MATH_sincos(angle));
    state.SetItemsProcessed(state.iterations() * std::int64_t(turns.size()));
}

HOT_PATH("maths: heading of an offset", at_least(100, "M/s"))
{
    const std::vector<float> xs = spread(1000, -500, 500), zs = spread(999, -800, 800);
    for (auto _ : state)
        for (std::size_t i = 0; i < zs.size(); ++i)
            benchmark::DoNotOptimize(MATH_atan2(xs[i], zs[i]));
    state.SetItemsProcessed(state.iterations() * std::int64_t(zs.size()));
}

HOT_PATH("maths: exponential", at_least(100, "M/s"))
{
    const std::vector<float> powers = spread(1000, -5, 5);
    for (auto _ : state)
        for (float power : powers)
            benchmark::DoNotOptimize(MATH_exp(power));
    state.SetItemsProcessed(state.iterations() * std::int64_t(powers.size()));
}
