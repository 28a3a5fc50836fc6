// The check of `lab view --check` that all people on the pitch can be told apart by their shirts, whichever
// two sides meet.

#include "db/database.h"
#include "db/select.h"
#include "lab/expect.h"
#include "lab/view/view_checks.h"
#include "match/line_up/sheet.h"
#include "render/match/kits.h"
#include "system/settings.h"

namespace Lab
{

namespace
{

// Returns the colour in CIELAB, in which equal distances look equally far.
Vector3 asSeen(Vector3 rgb)
{
    // Undoes the sRGB curve and brings 0 to 255 down to 0 to 1. Values up to about 10 lie on the
    // straight part of the curve.
    const auto linear = [](float value) {
        return value <= 0.04045f * 255 ? value / 255 / 12.92f
                                       : std::pow((value / 255 + 0.055f) / 1.055f, 2.4f);
    };
    const auto root = [](float value)
    { return value > 0.008856f ? std::cbrt(value) : 7.787f * value + 16.0f / 116; };
    const float r = linear(rgb.x), g = linear(rgb.y), b = linear(rgb.z);
    // The sums turn linear RGB into XYZ, each divided by its value for white. White thus has 1 in
    // all three and comes out as lightness 100 with both colour axes at 0.
    const float x = root((0.4124f * r + 0.3576f * g + 0.1805f * b) / 0.9505f),
                y = root(0.2126f * r + 0.7152f * g + 0.0722f * b),
                z = root((0.0193f * r + 0.1192f * g + 0.9505f * b) / 1.089f);
    return {116 * y - 16, 500 * (x - y), 200 * (y - z)};
}

Vector3 shirtOf(SceneKitIndex kit)
{
    // Only the first of the jersey's colours stands for the shirt, so patterns and trims do not
    // count.
    const std::uint32_t colour = RM_getKitColour(RM_getKit(kit).jerseyColours[0]);
    return asSeen({float(colour >> 16 & 0xFF), float(colour >> 8 & 0xFF), float(colour & 0xFF)});
}

bool areAlike(Vector3 one, Vector3 other)
{
    constexpr float kAlike = 35; // black and navy blue are 30 apart
    return VEC3_distance(one, other) < kAlike;
}

bool checkShirts(ViewCheck::Form)
{
    using enum SceneKitIndex;
    DB::LoadFrontEndDatabases();
    RM_loadColourTable();
    const DB::RowSet teams = DB::Select(DB::Selection::AllRows("teams"));
    int pairings = 0, sides = 0, keepers = 0, referees = 0;
    for (std::size_t host = 0; host < teams.Count(); ++host)
        for (std::size_t guest = 0; guest < teams.Count(); ++guest)
        {
            // Each two teams meet twice, once with either as host, since the choice of kits may
            // depend on that. 20 teams would make 380 pairings.
            if (guest == host)
                continue;
            TEAMSHEET_store().teams[0].teamId = teams.GetIntByName(host, "teamid");
            TEAMSHEET_store().teams[1].teamId = teams.GetIntByName(guest, "teamid");
            // Chooses the kits for the teams on the sheet, so both ids must be written first, and
            // every colour below must be read after it.
            RM_setupKits();
            const Vector3 referee = asSeen(RM_officialsShirt(RM_getKit(officials).kitID));
            ++pairings;
            sides += areAlike(shirtOf(home), shirtOf(away));
            // Each keeper is compared with both sides, but the two keepers are not compared with
            // each other. A pairing counts once, however many of its shirts clash.
            keepers += areAlike(shirtOf(homeKeeper), shirtOf(away)) ||
                       areAlike(shirtOf(awayKeeper), shirtOf(home)) ||
                       areAlike(shirtOf(homeKeeper), shirtOf(home)) ||
                       areAlike(shirtOf(awayKeeper), shirtOf(away));
            // The referee is compared with all four kits, the keepers' included.
            referees +=
                std::ranges::any_of(std::array{home, away, homeKeeper, awayKeeper},
                                    [&](SceneKitIndex kit) { return areAlike(referee, shirtOf(kit)); });
        }
    std::printf("  %d pairings\n", pairings);
    return expectWithin("  pairings whose sides wear the same", float(sides), 0, 0) &
           expectWithin("  pairings with a keeper in the shirt of a side", float(keepers), 0, 0) &
           expectWithin("  pairings with the referee in the shirt of a side or a keeper", float(referees), 0,
                        0);
}

const ViewCheck kShirtCheck("people of all sides can be told apart by their shirts", checkShirts);

} // namespace

} // namespace Lab
