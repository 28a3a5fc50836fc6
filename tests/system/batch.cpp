/*
 * Runs the batch transform over combinations of its request flags and compares it with a slow
 * calculation point by point. Matrix, translation and indices are set beforehand through separate
 * calls and stay in force for later ones, so the fixture clears them after each test. The second
 * test depends on that: it asks for everything while nothing is set.
 */
#include "system/batch.h"

#include <gtest/gtest.h>

class BatchTransform : public testing::Test
{
protected:
    ~BatchTransform() override
    {
        MAT4_batchsetmatrix(nullptr);
        MAT4_batchsettranslation(nullptr);
        MAT4_batchsetindices(nullptr);
        MAT4_batchsetdeststride(0);
    }
    // No two elements are alike, so swapped rows and columns would show.
    const Matrix33 m_matrix = {{{1.1f, 0.2f, 0.3f}, {-0.4f, 0.9f, 0.6f}, {0.7f, -0.8f, 1.3f}}};
    const Vector3 m_translation = {10, -20, 30};
};

TEST_F(BatchTransform, everyShape)
{
    std::vector<Vector3> points;
    // 37 and 53 share no factor with 100, so x and y each run through 100 different values in
    // scattered order. z starts at 1, which keeps the projection of unmoved points from dividing
    // by 0.
    for (int i = 0; i < 100; ++i)
        points.push_back({float(i * 37 % 100) + 0.1f, float(i * 53 % 100) * 0.7f, 1 + float(i) / 3});
    const std::vector<std::uint32_t> indices = {99, 0, 42};
    using Record = std::array<float, 8>;
    // Records are wider than any result, and the sevens reveal writes to floats or records that
    // should be left alone.
    const Record untouched = {7, 7, 7, 7, 7, 7, 7, 7};

    MAT4_batchsetmatrix(&m_matrix);
    MAT4_batchsettranslation(&m_translation);
    MAT4_batchsetindices(indices.data());
    for (std::uint32_t request = 2; request < 16; ++request)
    {
        // With indices, the count is the number of indices and not of points.
        const int count = int(request & kBatchIndexed ? indices.size() : points.size());
        std::vector<Record> vector(points.size(), untouched), plain = vector, expected = vector;
        EXPECT_EQ(MAT4_batchtransform(request, count, points.data(), vector.data()), request);
        MAT4_batchtransform(request | kBatchPortable, count, points.data(), plain.data());
        // Compared without tolerance: both kernels must give equal floats.
        EXPECT_EQ(vector, plain) << "the kernels differ for request " << request;

        for (int i = 0; i < count; ++i)
        {
            // An index selects the source and the destination alike: results land at 99, 0 and 42,
            // not packed together.
            const std::size_t n = request & kBatchIndexed ? indices[i] : std::size_t(i);
            Matrix44 matrix;
            if (request & kBatchRotate)
                for (int element = 0; element < 9; ++element)
                    matrix[element / 3][element % 3] = m_matrix[element / 3][element % 3];
            if (request & kBatchTranslate)
                MAT4_translate(matrix, m_translation);
            Vector3 p = MAT4_transformpoint(points[n], matrix);
            if (request & kBatchProject)
            {
                // Must come before p is replaced, as it needs the z from before the projection.
                expected[n][3] = 1 / p.z;
                p = {319.5f + 319.5f * p.x / p.z, 239.5f - 319.5f * p.y / p.z, (p.z - 1) * 0.002004f};
            }
            std::memcpy(expected[n].data(), &p, sizeof p);
        }
        // Goes over all points, also those no index names. The tolerance is 0.001 near 0 and grows
        // with the value.
        for (std::size_t n = 0; n < points.size(); ++n)
            for (int i = 0; i < 8; ++i)
                EXPECT_NEAR(vector[n][i], expected[n][i], 1e-5f * (100 + std::fabs(expected[n][i])))
                    << "request " << request << " point " << n;
    }

    std::vector<Vector3> turned(points.size());
    MAT4_transformn(points, m_matrix, turned.data());
    MAT4_transformn(points, m_matrix, points.data()); // in place
    EXPECT_EQ(points, turned);
}

TEST_F(BatchTransform, onlyWhatIsSet)
{
    Vector3 point = {1, 1, 2};
    float seen[4];
    EXPECT_EQ(MAT4_batchtransform(kBatchProject, 0, &point, seen), 0u);
    EXPECT_EQ(MAT4_batchtransform(kBatchProject, 1, nullptr, seen), 0u);
    // The return value tells what was really done: without matrix, translation and indices,
    // projecting is all that remains.
    EXPECT_EQ(MAT4_batchtransform(0xF, 1, &point, seen), kBatchProject);
    // For (1, 1, 2) that is 479.25, 79.75, a depth of (2 - 1) * 0.002004 and 1 / 2.
    EXPECT_EQ((std::vector<float>(seen, seen + 4)),
              (std::vector<float>{319.5f + 319.5f / 2, 239.5f - 319.5f / 2, 0.002004f, 0.5f}));

    EXPECT_EQ(MAT4_batchsetprojection(10, 20, 801, 601, 2, 102, 0.125f, 0.125f), 2);
    MAT4_batchtransform(kBatchProject, 1, &point, seen);
    // The point's z equals the near distance of 2 given above, so its depth is 0.
    EXPECT_EQ((std::vector<float>(seen, seen + 4)), (std::vector<float>{609.5f, 169.5f, 0, 0.5f}));
}
