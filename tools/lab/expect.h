// For the checks of lab's subjects: one line for each measured figure.
#pragma once

#include <cstdio>

namespace Lab
{

// Prints the figure with its limits, and returns whether it lies within them.
inline bool expectWithin(const char* what, float value, float least, float most)
{
    const bool good = value >= least && value <= most;
    std::printf("%-58s %7.2f  (%g to %g)%s\n", what, double(value), double(least), double(most),
                good ? "" : "  FAILS");
    return good;
}

} // namespace Lab
