// The sheet "course": how a match goes on, in pictures at equal intervals.

#include "lab/hud/popup_stage.h"
#include "lab/view/shown_match.h"
#include "lab/view/view_sheets.h"
#include "match/core/match.h"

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
    PopupStage popups;
    const auto play = [&](int steps)
    {
        for (int step = 0; step < steps && !shown->isOver(); step++)
        {
            shown->step();
            popups.step();
        }
    };
    play(arguments.number("--steps", 0));
    std::vector<Forge::Picture> tiles;
    // The end of the match also ends the loop, so there may be fewer tiles than asked for. With
    // the defaults, 30 pictures lie 30 steps apart and cover 900 steps.
    while (int(tiles.size()) < arguments.number("--pictures", kPictures) && !shown->isOver())
    {
        play(arguments.number("--apart", kHalfSecond));
        // With --stoppages, a moment of open play gives no tile, but its steps have been played
        // all the same. Neighbouring tiles can then lie several intervals apart.
        if (!arguments.has("--stoppages") || match().state.playState != PlayState::open)
            tiles.push_back(halvePicture(shown->picture()));
    }
    return tiles;
}

const ViewSheet kCourseSheet("course",
                             "how a match goes on after --steps, --pictures of it, --apart steps each",
                             takeCourse);

} // namespace
} // namespace Lab
