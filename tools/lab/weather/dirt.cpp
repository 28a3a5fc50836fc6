// The dirt on the players' kits: `lab view dirt` shows it, and `lab weather --check` measures it.

#include "geom2d/measure.h"
#include "lab/expect.h"
#include "lab/render/checks.h"
#include "lab/view/reference_shots.h"
#include "lab/view/view_checks.h"
#include "lab/view/view_sheets.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "render/people/kit_dirt.h"

namespace Lab
{

namespace
{

using Forge::Picture;

constexpr int kSoiledSlot = 6; // a midfielder of the home side

// Needs a match that has been entered, as it reads the running one anew at each call.
const MatchPlayer& soiledPlayer()
{
    return *match().teams[0].players[kSoiledSlot];
}

// Places the camera round the player's waist, which is taken as 50 units above his position. The
// angle counts in whole turns and is added to his facing, so the view goes round with him: 0 looks
// at his front, 0.5 at his back.
FixedView viewOfPlayer(float turns)
{
    const Vector3 waist = PLAYER_getPosition(soiledPlayer()) + Vector3{0, 50, 0};
    return {waist + MATCHMATH_fromHeading(PLAYER_getFacing(soiledPlayer()) + turns, 260, 15), waist, 30};
}

// Runs no step between the events, so that pictures taken before and after show the player in the
// same pose.
void soil(int times)
{
    for (int i = 0; i < times; ++i)
        EVENT_post(GameEvent::deflected, PlayEvent{.player = soiledPlayer()});
}

std::vector<Picture> takeDirt(const Arguments& arguments)
{
    // Half a turn apart, and each about 22 degrees (0.06 of 360) off the straight view.
    constexpr float kInFront = 0.06f, kBehind = 0.56f;
    std::vector<Picture> tiles;
    const auto shown = ShownMatch::enter(settingsForLight(LightCode::rain, arguments.settings()));
    if (!shown)
        return tiles;
    shown->step(300);
    // Adds two tiles, front and back, at each call. The four calls below make eight.
    const auto take = [&]
    {
        for (const float turns : {kInFront, kBehind})
            tiles.push_back(halvePicture(shown->picture(viewOfPlayer(turns))));
    };
    take();
    // The dirt adds up: the second pair of tiles follows 6 events, the third 106.
    for (const int events : {6, 100})
    {
        soil(events);
        take();
    }
    EVENT_post(GameEvent::matchScreenShown, ScreenEvent{MatchScreen::periodBreak});
    take();
    return tiles;
}

// Compares pictures and dirt states from before and after the events, with no step in between. The
// brief form is no shorter.
bool checkDirt(ViewCheck::Form)
{
    constexpr int kEvents = 100, kNoticeable = 12;
    const auto shown = ShownMatch::enter(settingsForLight(LightCode::rain));
    if (!shown)
        return false;
    shown->step(300);
    const Picture before = shown->picture(viewOfPlayer(0));
    const KitDirtState cleaner = KITDIRT_copy();
    soil(kEvents);
    const KitDirtState dirtier = KITDIRT_copy();
    const Picture after = shown->picture(viewOfPlayer(0));
    const auto brightness = [](std::uint32_t pixel)
    { return float((pixel >> 16 & 255) + (pixel >> 8 & 255) + (pixel & 255)) / 3; };
    int changed = 0;
    float darker = 0;
    // The rain and the crowd move, so only the player in the middle counts.
    for (int y = before.height / 4; y < before.height * 3 / 4; ++y)
        for (int x = before.width * 2 / 5; x < before.width * 3 / 5; ++x)
        {
            const auto at = std::size_t(y * before.width + x);
            if (largestChannelDifference(before.pixels[at], after.pixels[at]) <= kNoticeable)
                continue;
            ++changed;
            // The sum is signed, so a pixel that gets lighter takes away from it.
            darker += brightness(before.pixels[at]) - brightness(after.pixels[at]);
        }
    int soiled = 0;
    for (std::size_t person = 0; person < cleaner.size(); ++person)
        soiled += cleaner[person] != dirtier[person];
    // A single & lets all three expectations report even if the first fails. With no changed pixel
    // the divisor is 1 and the mean 0, which fails too.
    return expectWithin("100 events in rain soil so many pixels of a close view", float(changed), 1500,
                        200000) &
           expectWithin("which get darker by", darker / float(std::max(changed, 1)), 15, 200) &
           expectWithin("people whose kits they soil", float(soiled), 1, 1);
}

const ViewSheet kDirtSheet("dirt", "a kit that gets dirty in the rain, from both sides", takeDirt);
const ViewCheck kDirtCheck("dirt: soils the kit of the player concerned", checkDirt,
                           ViewCheck::Subject::weather);

} // namespace

} // namespace Lab
