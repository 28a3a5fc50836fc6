// What moves and changes round the play: nets, the kits' dirt, and the supporters' flags.

#include "lab/view/shown_match.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "render/modules/small_flags.h"
#include "render/people/kit_dirt.h"

#include <gtest/gtest.h>

TEST(GoalNets, theEventTellsHowFastTheBallCame)
{
    // The handler captures nothing, so it needs a variable with static storage; that one also
    // stays valid if the handler is called after the test.
    static BallEvent s_hit;
    const auto match = Lab::HeadlessMatch::enter({});
    ASSERT_TRUE(match);
    match->start(7);
    for (int step = 0; step < 400; ++step) // past the kick-off
        match->step();
    EVENT_register(GameEvent::netHit,
                   [](GameEvent, const EventPayload& payload) { s_hit = EVENT_read<BallEvent>(payload); });
    // The ball starts 20 short of the goal line and flies straight at it. The event must come from
    // the net behind the line, which the position shows, and carry the speed of arrival.
    BALL_reset({70, 55, ::match().pitch.halfLength - 20}, KeepHolder::no);
    BALL_launch({0, 0, 20}, 0, 0);
    for (int step = 0; step < 20; ++step)
        match->step();
    EXPECT_NEAR(s_hit.velocity.z, 20, 2);
    EXPECT_GT(s_hit.position.z, ::match().pitch.halfLength);
}

TEST(KitDirt, aStainGrowsOnceAndKeepsItsShape)
{
    std::set<std::uint32_t> shapes;
    for (int kit = 0; kit < 10; ++kit)
    {
        KitDirt dirt = {};
        for (int event = 0; event < 300; ++event)
        {
            // A copy, because addDirt changes the areas in place.
            const auto before = std::to_array(dirt);
            KITDIRT_addDirt(dirt);
            for (std::size_t area = 0; area < std::size(dirt); ++area)
            {
                const std::uint32_t was = before[area], is = dirt[area];
                // The two low bits hold a stain's shape and the rest its size. From 0 an area may
                // go to 6, size 1 and shape 2, and from there to 10, size 2 with the same shape.
                // Size 2 is the last.
                EXPECT_TRUE(is == was || is >> 2 == (was >> 2) + 1);
                EXPECT_TRUE(was >> 2 == 0 || (is & 3) == (was & 3));
                // Clean areas are counted too, as shape 0.
                shapes.insert(is & 3);
            }
        }
        EXPECT_TRUE(std::ranges::all_of(dirt, [](std::uint32_t area) { return area >> 2 == 2; }));
        KITDIRT_clear(dirt);
        EXPECT_EQ(std::ranges::count(dirt, 0u), 8);
    }
    EXPECT_EQ(shapes.size(), 3u);
}

TEST(SmallFlags, placesAreReadLineByLine)
{
    // Positions are multiplied by 100. Side and light default to 0 and 1, but a line with four
    // numbers is refused, as is one without its line break. Light has a floor: three times 0.1
    // gives 0.15.
    const struct
    {
        std::string text;
        std::vector<FlagLocation> locations;
    } cases[] = {{"1 2 3\n", {{{100, 200, 300}, 0, 1}}},
                 {"1 2 3 2 0.2 0.4 0.1\n", {{{100, 200, 300}, 2, 0.25f}}},
                 {"0 0 0 1 0.1 0.1 0.1\n", {{{0, 0, 0}, 1, 0.15f}}},
                 {"1 2\n1 2 3 1\nnonsense\n\n0 0 1 3 1 1 1\n", {}},
                 {"1 2 3", {}}, // cut short
                 {std::string("\0 1 2 3\n", 9), {}}};
    for (const auto& [text, locations] : cases)
    {
        const std::vector<FlagLocation> read = RMFLAG_parseLocations(text);
        ASSERT_EQ(read.size(), locations.size()) << text;
        for (std::size_t i = 0; i < read.size(); ++i)
        {
            EXPECT_EQ(read[i].position, locations[i].position) << text;
            EXPECT_EQ(read[i].side, locations[i].side) << text;
            EXPECT_FLOAT_EQ(read[i].light, locations[i].light) << text;
        }
    }
    std::string many;
    for (int line = 0; line < 40; ++line)
        many += "1 1 1\n";
    // Places after the twenty-fifth are dropped.
    EXPECT_EQ(RMFLAG_parseLocations(many).size(), 25u);
}
