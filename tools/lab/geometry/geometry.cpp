// lab geometry shows the shapes of geom2d/: every two classes, and where they meet.

#include "lab/geometry/check.h"
#include "lab/geometry/sheet.h"
#include "lab/lab.h"

static int show(const Lab::Arguments& arguments)
{
    const auto seed = std::uint32_t(arguments.number("--seed", 1));
    bool good = true;
    if (const std::string file = arguments.value("--png"); !file.empty())
        good = Lab::drawGeometrySheet(file, seed);
    if (arguments.has("--check") || !arguments.has("--png"))
        good &=
            Lab::checkGeometry(arguments.number("--pairs", arguments.has("--check") ? 100000 : 1000), seed);
    return good ? 0 : 1;
}

static const Lab::Subject
    kSubject("geometry", "shapes in the plane: where they meet, and what they contain",
             {{"--png FILE", "draws a field for each pair of classes"},
              {"--check", "compares random pairs with their boundaries, followed step by step"},
              {"--pairs COUNT", "how many of each two classes; 100000 otherwise"},
              {"--seed N", "draws others"}},
             show);
