// Points on the ground in tests: compared within a unit, and printed when they differ.
#pragma once

#include "system/vector.h"

#include <gtest/gtest.h>

inline testing::AssertionResult isAt(std::optional<Vector3> point, float x, float z)
{
    if (!point)
        return testing::AssertionFailure() << "there is no point";
    if (std::fabs(point->x - x) <= 1 && std::fabs(point->z - z) <= 1)
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "it is at " << point->x << ", " << point->z;
}
