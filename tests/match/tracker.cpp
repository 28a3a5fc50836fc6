#include "match/flow/tracker.h"
#include "ai/player/keeper/keeper_moves.h"
#include "match/ball/possession.h"
#include "match/flow/excitement.h"
#include "match/flow/player_points.h"
#include "match/pitch/zones.h"
#include "two_teams.h"

using Tracker = TwoTeams;
using Zones = TwoTeams;

TEST_F(Tracker, envelopesRiseHoldAndFall)
{
    const ExcitementRecord records[] = {{std::uint8_t(GameEvent::crowdCue), 50, 30, 10, 10, true, false},
                                        {250, 50, 30, 0, 0, true, false}, // no such event
                                        {std::uint8_t(GameEvent::cameraCut), 255, 1, 0, 0, true, true},
                                        {}};
    begin();
    EXPECT_GT(match().excitement.count, 10); // the game's own table
    MATCHTRACK_readExcitement(std::as_bytes(std::span(records)).first(28));
    EXPECT_EQ(match().excitement.count, 2);
    const auto after = [](int frames)
    {
        while (frames-- > 0)
            MATCHTRACK_updateExcitement();
        return MATCHTRACK_getExcitement();
    };
    EVENT_post(GameEvent::crowdCue);
    EXPECT_NEAR(after(5), 0.25, 0.01);
    EXPECT_NEAR(after(10), 0.5, 0.01);
    EXPECT_NEAR(after(11), 0.2, 0.01);
    EVENT_post(GameEvent::crowdCue); // rises again from where it is
    EXPECT_NEAR(after(1), 0.25, 0.01);
    EXPECT_NEAR(after(40), 0, 0.01);

    EVENT_post(GameEvent::cameraCut); // without rise and fall
    EXPECT_EQ(after(1), 1);
    EXPECT_EQ(after(59), 1);
    EXPECT_EQ(MATCHTRACK_scaleByExcitement(9, 2), 9);
    EXPECT_NEAR(after(1), 0, 0.01);
}

TEST_F(Tracker, aGoalMattersByTheScore)
{
    using enum GoalImportance;
    const struct
    {
        int own, other, period;
        GoalImportance importance;
    } kCases[] = {{0, 0, 0, big}, {1, 0, 0, normal}, {2, 0, 0, small}, {1, 2, 0, normal}, {1, 2, 1, big}};
    begin();
    for (const auto& [own, other, period, importance] : kCases)
    {
        match().statistics.teams[0].goals = own;
        match().statistics.teams[1].goals = other;
        state.clock.period = period;
        EXPECT_EQ(MATCHTRACK_getSituationClass(0, 1), importance) << own << "-" << other;
    }
}

TEST_F(Tracker, timesHowLongAPlayerKeepsTheBall)
{
    begin();
    state.playState = PlayState::open;
    state.clock.framesThisStep = 1;
    const auto touch = [&](int team, int slot)
    {
        constexpr int kFramesBetween = 20;
        BALL_setPossessor(player(team, slot), Touch::plain);
        for (int frame = 0; frame < kFramesBetween; frame++)
            MATCHTRACK_update();
        return match().tracker.holdFrames;
    };
    EXPECT_EQ(touch(0, 9), 19);
    EXPECT_EQ(touch(0, 9), 39) << "the next touch of his dribble";
    EXPECT_EQ(touch(1, 4), 19) << "an opponent has taken the ball off him";
    BALL_clearPossessor(player(1, 4));
    MATCHTRACK_update();
    EXPECT_EQ(match().tracker.holdFrames, 0);
    EXPECT_EQ(touch(1, 4), 19);
}

TEST_F(Tracker, pointsNameTheBestPlayer)
{
    begin();
    MATCHTRACK_awardEndBonus(); // a draw: no clean sheet counts
    EXPECT_EQ(match().points[0][0].defence, 0);
    MATCHTRACK_awardEventPoints(StopKind::tippedOver, player(0, 3), player(1, 9), SaveQuality::easy);
    MATCHTRACK_awardEventPoints(StopKind::tippedOver, player(1, 2), player(0, 9), SaveQuality::easy);
    EXPECT_EQ(MATCHTRACK_getBestPlayer(), (SheetPlace{1, 2})); // the later of two

    match().statistics.teams[0].goals = 1;
    match().ball.horizontalSpeed = 28;
    MATCHTRACK_awardGoalPoints(800, player(0, 10), player(1, 0));
    MATCHTRACK_awardEndBonus();
    EXPECT_EQ(MATCHTRACK_getBestPlayer(), (SheetPlace{0, 10}));
    EXPECT_EQ(match().points[0][10].attack, 16 + 5);
    EXPECT_EQ(match().points[1][0].defence, -7);
    EXPECT_EQ(match().points[0][0].defence, 4);
    EXPECT_EQ(MATCHTRACK_getBestDefender(), (SheetPlace{1, 2}));
}

TEST_F(Zones, coverTheGroundAroundThePenaltyArea)
{
    for (float z = 3200 - 2100; z < 3200; z += 50)
        for (float x = -2150; x <= 2150; x += 50)
            EXPECT_NE(AI_pitchZoneAt({x, 0, z}).has_value(), FIELD_isInAnyPenaltyArea({x, 0, z}))
                << x << ", " << z;
    EXPECT_EQ(AI_pitchZoneKind({2000, 0, 3000}), 1);
    EXPECT_EQ(AI_pitchZoneKind({2000, 0, -3000}), 6);
    EXPECT_EQ(AI_pitchZoneKind({-100, 0, 2200}), 8);
    EXPECT_EQ(AI_pitchZoneKind({}), 0);
    EXPECT_EQ(AI_pitchZoneCentre({-2000, 0, 3000}), (Vector3{-1604, 0, 2984}));
    EXPECT_EQ(AI_pitchZoneExtent(5).maxX, -2150);
    EXPECT_EQ(AI_pitchZoneExtent(2).minZ, 3200 - 2112);
}
