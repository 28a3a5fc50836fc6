// The special matches.

#include "lab/match/headless_match.h"
#include "match/core/match.h"
#include "match/core/setup.h"
#include "match/line_up/sheet.h"
#include "system/settings.h"
#include "tm/modes/co_operative.h"
#include "tm/modes/shootout.h"
#include "tm/modes/situation.h"

#include <gtest/gtest.h>

TEST(SpecialMatches, storeOnlySituationsThatExist)
{
    const struct
    {
        int half, timeLeft, expectedHalf, expectedTime;
    } kCases[] = {{1, 45, 1, 45}, {2, 20, 2, 45}, {3, 15, 3, 15}, {4, 10, 3, 10}, {0, 46, 0, 10}};
    for (const auto& expected : kCases)
    {
        TM::SituationCreator{
            .half = expected.half, .timeLeft = expected.timeLeft, .scores = {-1, 2}, .redCards = {1, -1}}
            .apply();
        EXPECT_EQ(VAR_getint("SITUATION/HALF"), expected.expectedHalf);
        EXPECT_EQ(VAR_getint("SITUATION/TIME_LEFT"), expected.expectedTime);
    }
    EXPECT_EQ(VAR_getint("SITUATION/HOME_SCORE"), 0);
    EXPECT_EQ(VAR_getint("SITUATION/AWAY_SCORE"), 2);
    for (const char* name :
         {"SITUATION/HALF", "SITUATION/TIME_LEFT", "SITUATION/AWAY_SCORE", "SITUATION/HOME_RED"})
        VAR_setint(name, 0);
}

TEST(SpecialMatches, proposeThePenaltyTakerThenTheBestShots)
{
    const auto game = Lab::HeadlessMatch::enter({});
    ASSERT_TRUE(game);
    game->start(1);
    TM::PKShootout& shootout = TM::PKShootout::get();
    shootout.enter();
    EXPECT_EQ(VAR_getint("FRIENDLY_MODE"), 3);
    shootout.orderTakers();
    const int taker = TM::PKShootout::findPenaltyTaker(0).value();
    ASSERT_EQ(shootout.order(0)[0], taker);
    const auto shot = [](int place)
    { return TEAMSHEET_store().attributes[0][place][std::size_t(Attribute::shotAccuracy)]; };
    for (std::size_t i = 2; i < TM::PKShootout::kKickers; i++)
        EXPECT_GE(shot(shootout.order(0)[i - 1]), shot(shootout.order(0)[i]));

    // Sent off, he kicks no more, and the last place is left over.
    match().statistics.teams[0].players[taker].cards = kCardSentOff;
    shootout.enter();
    shootout.orderTakers();
    EXPECT_FALSE(std::ranges::count(shootout.order(0), taker));
    EXPECT_EQ(shootout.order(0).back(), -1);
    shootout.leave();
    TM::PKShootout::destroy();
}

TEST(SpecialMatches, shareASideByLines)
{
    TM::CoOperative::assignRoles(0, 1);
    const auto& locked = MATCH_setup.lockedGroups;
    EXPECT_TRUE(locked[0][std::size_t(PositionGroup::midfield)]);
    EXPECT_FALSE(locked[0][std::size_t(PositionGroup::attack)]);
    EXPECT_TRUE(locked[1][std::size_t(PositionGroup::attack)]);
    TM::CoOperative::assignRoles(99, -1); // no such controllers
    TM::CoOperative::leave();
    for (const auto& controller : locked)
        EXPECT_EQ(std::ranges::count(controller, true), 0);
}
