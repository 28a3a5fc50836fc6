// The sheet "course": how a match goes on, in pictures at equal intervals.

#include "lab/view/shown_match.h"
#include "lab/view/view_sheets.h"

namespace Lab
{
namespace
{

std::vector<Forge::Picture> takeCourse(const Arguments& arguments)
{
    constexpr int kPictures = 30, kHalfSecond = 30;
    const auto shown =
        ShownMatch::enter(arguments.settings(), std::uint32_t(arguments.number("--seed", ShownMatch::kSeed)),
                          Presentation::full);
    if (!shown)
        return {};
    if (const int steps = arguments.number("--steps", 0); steps > 0)
        shown->step(steps);
    std::vector<Forge::Picture> tiles;
    while (int(tiles.size()) < arguments.number("--pictures", kPictures) && !shown->isOver())
    {
        shown->step(arguments.number("--apart", kHalfSecond));
        tiles.push_back(halvePicture(shown->picture()));
    }
    return tiles;
}

const ViewSheet kCourseSheet("course",
                             "how a match goes on after --steps, --pictures of it, --apart steps each",
                             takeCourse);

} // namespace
} // namespace Lab
