#include "system/fixed.h"

std::int32_t MATH_ilength(std::int32_t x, std::int32_t z)
{
    const std::int64_t square = std::int64_t(x) * x + std::int64_t(z) * z;
    // A double holds only 53 of the 63 bits, so the root may be wrong by one.
    std::int64_t root = std::int64_t(std::sqrt(double(square)));
    if (root * root > square)
        --root;
    else if ((root + 1) * (root + 1) <= square)
        ++root;
    return std::int32_t(root);
}
