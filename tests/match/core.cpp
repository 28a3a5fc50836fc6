#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/control/cues.h"
#include "match/control/handover.h"
#include "match/core/attributes.h"
#include "match/core/commands.h"
#include "match/core/hash.h"
#include "match/core/play_state.h"
#include "match/core/search.h"
#include "match/core/setup.h"
#include "match/core/team_state.h"
#include "match/rules/clock.h"
#include "match/rules/offside.h"
#include "match/two_teams.h"
#include "system/random.h"

class MatchCore : public TwoTeams
{
};

TEST_F(MatchCore, periodsFollowTheOptions)
{
    using enum PeriodKind;
    using Kinds = std::array<PeriodKind, 2>;
    struct Case
    {
        int tieMode;
        PeriodKind secondHalf;
        Kinds extraTime, fromSituation; // which begins in extra time
    };
    constexpr Kinds golden{goldenGoal, goldenGoal}, silver{nextIfLevel, nextIfLevel},
        whole{nextFollows, nextIfLevel};
    for (const Case& c : {Case{0, last, {last, last}, {nextFollows, last}},
                          {1, nextIfLevel, whole, whole},
                          {2, nextIfLevel, {shootout, shootout}, whole},
                          {4, nextIfLevel, golden, golden},
                          {6, nextIfLevel, golden, golden},
                          {7, nextIfLevel, silver, silver}})
        for (const bool situation : {false, true})
        {
            VAR_setint("OPTIONS/TIEMODE", c.tieMode);
            VAR_setint("FRIENDLY_MODE", situation ? 2 : 0);
            VAR_setint("SITUATION/HALF", 2);
            VAR_setint("SITUATION/TIEMODE", c.tieMode);
            BE_startmatch(1);
            EXPECT_EQ((Kinds{state.periods[2].kind, state.periods[3].kind}),
                      situation ? c.fromSituation : c.extraTime)
                << "tie mode " << c.tieMode;
            EXPECT_TRUE(situation || state.periods[kSecondHalf].kind == c.secondHalf) << c.tieMode;
        }
    EXPECT_EQ(state.periods[kFirstHalf].length, 240);
    EXPECT_NE(state.periods[kFirstHalf].kickOffTeam, state.periods[kSecondHalf].kickOffTeam);
}

TEST_F(MatchCore, aSituationBeginsInItsPeriod)
{
    VAR_setint("FRIENDLY_MODE", 2);
    VAR_setint("SITUATION/HALF", 1);
    VAR_setint("SITUATION/TIME_LEFT", 10);
    VAR_setint("SITUATION/HOME_RED", 2);
    VAR_setint("SITUATION/AWAY_SCORE", 25); // more than there are players
    VAR_setint("OPTIONS/HALF_LENGTH", 5);
    begin();
    EXPECT_EQ(state.clock.periodTime, 35 * 300 / 45);
    EXPECT_EQ(state.clock.matchTime, 300 + 35 * 300 / 45);
    EXPECT_EQ(STATS_getMatchClock().seconds, 45 * 60 + 233 * 9); // 300 clock seconds are 45 minutes
    state.clock.kind = PeriodKind::shootout;
    EXPECT_EQ(STATS_getMatchClock().seconds, 45 * 60) << "the clock stands still";
    EXPECT_EQ(match().statistics.teams[1].goals, 25);
    ASSERT_EQ(match().teams[0].playerCount, 9);
    for (int slot = 0; slot < 9; slot++)
        EXPECT_EQ(match().teams[0].players[slot]->slot, slot);
    for (const PlayerRef player : match().teams[0].onPitch())
        EXPECT_FALSE(STATS_of(*player).cards & kCardSentOff);

    VAR_setint("FRIENDLY_MODE", 0);
    begin(); // played again, everybody is back
    EXPECT_EQ(match().teams[0].playerCount, 11);
    EXPECT_EQ(match().statistics.teams[1].goals, 0);
}

TEST_F(MatchCore, aMatchPlayedAgainRemembersNothing)
{
    const auto play = [&](std::uint32_t seed, int steps)
    {
        BE_startmatch(seed);
        CONTROL_assignController(0, 0);
        BESIM_startHalf();
        for (int step = 0; step < steps; step++)
            BE_stepsim();
        return MATCH_hashStates();
    };
    const auto first = play(1, 600);
    play(2, 4000);
    EXPECT_EQ(play(1, 600), first);
}

TEST_F(MatchCore, aMissingDivisorIsNamed)
{
    EXPECT_EQ(BESIM_findMissingSetting(), "");
    VAR_unset("BUMPY_GROUND_TESTS_X");
    EXPECT_EQ(BESIM_findMissingSetting(), "BUMPY_GROUND_TESTS_X");
}

TEST_F(MatchCore, thePictureFollowsWhoeverHasTheBall)
{
    begin();
    EVENT_post(GameEvent::restartTaken);
    MatchPlayer& holder = player(0, 4);
    BALL_setPossessor(holder, Touch::controlled);
    const auto distanceTo = [](Vector3 point) { return VEC3_length(BESIM_getFocusPosition() - point); };
    BE_stepsim();
    EXPECT_LT(distanceTo(PLAYER_getPosition(holder)), 1);
    BALL_reset({0, 100, 0}, KeepHolder::no); // up to 160 he stays in the picture
    BE_stepsim();
    EXPECT_LT(distanceTo(PLAYER_getPosition(holder)), 1);
    BALL_reset({0, 300, 0}, KeepHolder::no);
    BE_stepsim();
    EXPECT_LT(distanceTo(match().ball.position), 1);
}

TEST_F(MatchCore, padsFeelTheOtherGoalComeNear)
{
    begin();
    CONTROL_assignController(0, 0);
    EVENT_post(GameEvent::restartTaken);
    BALL_setPossessor(player(0, 4), Touch::controlled);
    const float goal = -match().pitch.goalLineZ[match().teams[0].defendedEnd];
    const auto mode = [&](float share)
    {
        place(0, 4, 0, goal * share);
        BE_stepsim();
        return match().cues[0].mode;
    };
    EXPECT_EQ(mode(0.2f), CueMode::none);
    EXPECT_EQ(mode(0.5f), CueMode::pulse);
    EXPECT_EQ(mode(0.45f), CueMode::pulse); // a little farther off it goes on
    EXPECT_EQ(mode(0.2f), CueMode::none);

    match().gauges[0] = {.kind = GaugeKind::pass, .shownValue = 0.5f, .consumed = false};
    EXPECT_EQ(mode(0.5f), CueMode::passGauge); // a kick's power comes first, once
    EXPECT_EQ(match().cues[0].flash, 1);
    BE_stepsim();
    EXPECT_LT(match().cues[0].flash, 1);
}

TEST_F(MatchCore, theClockRunsFromTheFirstKick)
{
    begin();
    static int timesOver;
    timesOver = 0;
    EVENT_register(GameEvent::periodOver, [](GameEvent, const EventPayload&) { timesOver++; });
    for (int i = 0; i < 100; i++)
        BE_stepsim();
    EXPECT_EQ(state.clock.periodTime, 0);
    EVENT_post(GameEvent::restartTaken);
    EXPECT_EQ(state.playState, PlayState::open);
    for (int i = 0; i < 100; i++)
        BE_stepsim();
    EXPECT_EQ(state.clock.periodTime, 2);

    state.clock.flags |= kClockStoppage;
    BE_stepsim();
    EXPECT_EQ(state.clock.addedTime, 10);
    state.clock.periodTime = 249;
    state.clock.framesTowardSecond = 0;
    for (int i = 0; i < 48; i++)
        BE_stepsim();
    EXPECT_EQ(timesOver, 0);
    for (int i = 0; i < 5; i++)
        BE_stepsim();
    EXPECT_GT(timesOver, 1); // time runs on until the referee whistles
}

TEST_F(MatchCore, restartsHaveTheirTakers)
{
    begin();
    for (int slot = 0; slot < 11; slot++)
        place(1, slot, 0, 300 + 100 * float(slot));
    TEAMSHEET_get(1).settings.takers[std::size_t(Taker::penalty)] = player(1, 7).id;
    match().ball.restartSpot = {0, 0, 830};
    const auto taskOf = [&](int slot) { return player(1, slot).task; };
    RULES_setPlayState(1, PlayState::kickOff);
    EXPECT_EQ(taskOf(1), Task::kickOff);
    EXPECT_EQ(taskOf(2), Task::kickOffPartner);
    EXPECT_EQ(player(0, 1).task, Task::openPlay);
    RULES_setPlayState(1, PlayState::throwIn);
    EXPECT_EQ(taskOf(5), Task::throwIn);
    EXPECT_EQ(taskOf(1), Task::watchBall);
    RULES_setPlayState(1, PlayState::penaltyKick);
    EXPECT_EQ(taskOf(7), Task::penaltyKick);
    player(1, 7).flags |= kPlayerUnavailable;
    RULES_setPlayState(1, PlayState::penaltyKick);
    EXPECT_EQ(taskOf(10), Task::penaltyKick); // the last in the line-up takes his place

    state.clock.kind = PeriodKind::shootout;
    state.shootoutKicker = player(1, 3);
    RULES_setPlayState(1, PlayState::shootoutKick);
    EXPECT_EQ(taskOf(3), Task::shootoutKick);
    AITASK_reset(player(1, 3));
    RULES_setPlayState(1, PlayState::shootoutKickInPlay);
    EXPECT_EQ(taskOf(3), Task::stoppageIdle); // he kicks only once
}

TEST_F(MatchCore, restartsHaveTheirPlaces)
{
    const auto expectPoint = [](Vector3 point, float x, float z)
    {
        EXPECT_EQ(point.x, x);
        EXPECT_EQ(point.z, z);
    };
    expectPoint(FIELD_cornerKickSpot({1, 0, -1}), 2134, -3172);
    expectPoint(FIELD_goalKickSpot({-1, 0, 1}), -464, 2944);
    EXPECT_TRUE(FIELD_isInPenaltyArea({1056, 0, 2336}, 1)); // the lines belong to it
    EXPECT_FALSE(FIELD_isInAnyPenaltyArea({1056, 0, 2336}));
    EXPECT_FALSE(FIELD_isInGoalArea({0, 0, 3200}));

    struct Case
    {
        Vector3 from, target, way;
    };
    const Vector3 ball{0, 0, 2680};
    for (const Case& c : {Case{{0, 0, 2290}, {0, 0, 3080}, {0, 0, 2304}},   // round the area from before it
                          {{1080, 0, 2680}, {0, 0, 2680}, {1088, 0, 2680}}, // and from beside it
                          {{0, 0, -2290}, {0, 0, -3080}, {0, 0, -3080}}, // doesn't go round the other player
                          {{0, 0, 1000}, {0, 0, 3080}, {0, 0, 3080}}})   // nor from far off
        expectPoint(FIELD_keepOutOfPenaltyArea(c.from, c.target, ball), c.way.x, c.way.z);
}

TEST_F(MatchCore, theNearestIsFound)
{
    begin();
    for (int slot = 0; slot < 11; slot++)
        place(0, slot, 1000, float(slot) * 10);
    place(0, 3, 100, 0);
    place(0, 5, 0, 100);
    EXPECT_EQ(TEAM_findNearestPlayer(0, {}).player.number(), 3); // the earlier of two
    player(0, 3).flags |= kPlayerUnavailable;
    EXPECT_EQ(TEAM_findNearestPlayer(0, {}).player.number(), 5);
    EXPECT_EQ(TEAM_findNearestPlayer(0, {}, {.unavailable = false}).player.number(), 3);
    EXPECT_EQ(TEAM_findNearestPlayer(0, {}, {.position = player(0, 5).positionCode}).player.number(), 0);
}

TEST_F(MatchCore, offsideNeedsMoreThanALine)
{
    begin();
    EVENT_post(GameEvent::restartTaken);
    const float side = match().teams[0].defendedEnd ? -1.0f : 1.0f; // towards the goal of team 1
    for (int slot = 1; slot < 11; slot++)
    {
        place(0, slot, 0, 0);
        place(1, slot, 0, side * 800);
    }
    const auto update = []
    {
        for (int i = 0; i < 2; i++)
            BE_stepsim();
        return match().teams[0].offsidePosition;
    };
    place(0, 9, 0, side * 1000);
    EXPECT_TRUE(update());
    player(1, 4).flags |= kPlayerUnavailable;
    place(1, 4, 0, side * 1200);
    EXPECT_FALSE(update()) << "an injured defender is the last man";
    player(1, 4).flags &= ~kPlayerUnavailable;
    place(1, 4, 0, side * 800);
    struct Case
    {
        float ball, target, onside; // distances from the halfway line towards the goal of team 1
    };
    for (const Case& c : {Case{0, -200, -200}, {0, 700, 700}, {0, 1500, 784}, {1200, 1500, 1184}})
    {
        match().ball.position = {0, 0, side * c.ball};
        EXPECT_NEAR(TEAM_keepTargetOnside(player(0, 9), {300, 0, side * c.target}).z, side * c.onside, 1);
    }
    match().ball.position = {};
    BALL_setPossessor(player(0, 9), Touch::controlled);
    EXPECT_FALSE(update()) << "with the ball nobody is offside";
    BALL_setPossessor(player(1, 4), Touch::controlled);
    EXPECT_FALSE(update()) << "when the others have it";
}

TEST_F(MatchCore, controllersMoveWithTheirCommands)
{
    begin();
    AICMD_record(CMD_CONTROLLER_SELECT, ControllerSelect{0, 1});
    PadSnapshot pad;
    pad.values[0] = 1;
    AICMD_recordInput(0, pad);
    EXPECT_FALSE(match().controllers[0].player);
    BE_stepsim();
    const PlayerRef first = match().controllers[0].player;
    ASSERT_TRUE(first);
    EXPECT_EQ(first->team->index, 1);
    EXPECT_NE(first->positionCode, 0);
    EXPECT_EQ(match().controllers[0].now(), pad);

    MatchPlayer& other = player(1, first->slot == 4 ? 5 : 4);
    EXPECT_TRUE(CONTROL_takeControlFromFarthest(other, nullptr));
    EXPECT_FALSE(first->controller);
    EXPECT_EQ(match().teams[1].humanControllers, 1);
    CONTROL_assignController(0, 2);
    EXPECT_EQ(match().teams[1].humanControllers, 0);
}

TEST_F(MatchCore, whoeverIsLeftByHisPartnerLeadsAllLines)
{
    auto& locked = MATCH_setup.lockedGroups;
    locked[0][std::size_t(PositionGroup::midfield)] = true;
    locked[3][std::size_t(PositionGroup::defence)] = locked[3][std::size_t(PositionGroup::attack)] = true;
    begin();
    // Together, one on each side, one who only watches, and together again.
    for (const int partnersSide : {0, 1, 2, 0})
    {
        CONTROL_assignController(0, 0);
        CONTROL_assignController(3, partnersSide);
        BE_stepsim();
        const auto countLocked = [](const MatchController& controller)
        { return std::ranges::count(controller.lockedGroups, true); };
        EXPECT_EQ(countLocked(match().controllers[0]), partnersSide == 0 ? 1 : 0);
        if (partnersSide != 2)
        {
            EXPECT_EQ(countLocked(match().controllers[3]), partnersSide == 0 ? 2 : 0);
        }
    }
    locked = {};
}

TEST_F(MatchCore, commandsAreBytes)
{
    begin();
    const int frames = AICMD_countFrames();
    const auto seedOfNextFrame = []
    {
        RAND_seed(1);
        AICMD_endFrame();
        const std::uint32_t drawn = RAND_next();
        RAND_seed(1);
        return drawn != RAND_next();
    };
    AICMD_record(CMD_OPTIONS_RANDOMSEED, std::uint32_t(99));
    EXPECT_TRUE(seedOfNextFrame());
    AICMD_hold(true);
    AICMD_record(CMD_OPTIONS_RANDOMSEED, std::uint32_t(99));
    EXPECT_FALSE(seedOfNextFrame()) << "what is queued meanwhile is lost";
    AICMD_hold(false);
    AICMD_record(CMD_TEAM_MANAGEMENT_FORMATION, std::array<std::byte, 16376>{});
    AICMD_record(CMD_OPTIONS_RANDOMSEED, std::uint32_t(99));
    EXPECT_FALSE(seedOfNextFrame()) << "the queue is full";
    EXPECT_EQ(AICMD_countFrames(), frames + 3);

    // Seeds with 7, then begins an entry that is longer than the buffer.
    const std::uint8_t damaged[] = {CMD_OPTIONS_RANDOMSEED, 4,   0, 7, 0, 0, 0,
                                    CMD_CONTROLLER_SELECT,  200, 0, 1};
    RAND_seed(7);
    const std::uint32_t drawn = RAND_next();
    EXPECT_EQ(AICMD_runBuffer(2, std::as_bytes(std::span(damaged))), 7u);
    EXPECT_EQ(RAND_next(), drawn);
}

TEST_F(MatchCore, formShapesSkills)
{
    begin();
    struct Case
    {
        int form, skill, result;
    };
    for (const Case& c :
         {Case{85, 90, 100}, {84, 50, 55}, {69, 50, 55}, {68, 50, 50}, {38, 50, 45}, {15, 1, 1}})
    {
        auto& skills = TEAMSHEET_store().attributes[0][0];
        skills[std::size_t(Attribute::morale)] = std::uint8_t(c.form);
        skills[std::size_t(Attribute::passing)] = std::uint8_t(c.skill);
        EXPECT_EQ(PLAYER_getAttribute(player(0, 0), Attribute::passing), c.result) << "form " << c.form;
    }
}

TEST_F(MatchCore, possessionAddsUp)
{
    begin();
    EXPECT_EQ(STATS_getPossessionPercent(0) + STATS_getPossessionPercent(1), 0);
    RULES_setPlayState(0, PlayState::open);
    STATS_countPossessionFrame(player(0, 3), 0, 1, 0);
    STATS_countPossessionFrame(player(1, 3), 1, 2, 2000);
    EXPECT_EQ(STATS_getPossessionPercent(0), 34);
    EXPECT_EQ(STATS_getPossessionPercent(1), 66);
}

TEST_F(MatchCore, goalsAndCardsAreNoted)
{
    begin();
    state.ownGoalPlayer = player(0, 3);
    STATS_recordGoal(1, player(1, 9), true);
    STATS_recordGoal(1, player(1, 9), false);
    EXPECT_EQ(match().statistics.teams[1].goals, 2);
    EXPECT_EQ(STATS_of(player(0, 3)).ownGoals, 1);
    EXPECT_EQ(match().statistics.goals.entries[0].scorerId, player(0, 3).id);
    EXPECT_EQ(STATS_of(player(0, 0)).goalsConceded, 2);
    EXPECT_EQ(match().statistics.teams[1].shots, 1) << "an own goal is no shot";

    // A shot on its way past the goal that goes in off an opponent.
    STATS_recordShot(player(0, 9), false);
    STATS_recordBallTouch(player(0, 9), kKickShot);
    STATS_recordBallTouch(player(1, 3), 0);
    state.clock.periodTime = state.clock.periodLength + 20;
    STATS_recordGoal(0, player(0, 9), false);
    EXPECT_EQ(match().statistics.goals.newest()->seconds, 45 * 60) << "in the first half's added time";
    EXPECT_EQ(match().statistics.teams[0].shots, 1);
    EXPECT_EQ(match().statistics.teams[0].shotsOnTarget, 1);

    // A shot just past the post and a cross into the goal, both of which the keeper reaches.
    STATS_recordShot(player(0, 9), false);
    STATS_countSave(player(1, 0), player(0, 9), kKickShot);
    EXPECT_EQ(match().statistics.teams[0].shots, 2);
    EXPECT_EQ(match().statistics.teams[0].shotsOnTarget, 2);
    STATS_countSave(player(1, 0), player(0, 9), kKickPass);
    EXPECT_EQ(match().statistics.teams[0].shots, 3);
    EXPECT_EQ(match().statistics.teams[0].shotsOnTarget, 3);
    state.clock.kind = PeriodKind::shootout;
    STATS_countSave(player(1, 0), player(0, 9), kKickShot);
    EXPECT_EQ(match().statistics.teams[1].saves, 2);

    STATS_setCard(player(0, 3), Card::yellow);
    EXPECT_TRUE(STATS_hasCard(player(0, 3)));
    STATS_setCard(player(0, 3), Card::yellow);
    EXPECT_TRUE(STATS_of(player(0, 3)).cards & kCardSentOff);
}

TEST(Events, listenersAreCalledInTheirOrder)
{
    EVENT_clearAll();
    static std::string heard;
    heard.clear();
    constexpr EventHandler a = [](GameEvent, const EventPayload&) { heard += 'a'; };
    constexpr EventHandler b = [](GameEvent, const EventPayload& payload)
    { heard += char('0' + EVENT_read<PeriodEvent>(payload).period); };
    for (const EventHandler handler : {a, b, a})
        EXPECT_TRUE(EVENT_register(GameEvent::periodStarted, handler));
    EVENT_post(GameEvent::periodStarted, PeriodEvent{false, 3});
    EVENT_post(GameEvent::periodStarted); // without a payload it reads as an empty one
    EXPECT_EQ(heard, "a3a0");
    EVENT_clearAll();
}
