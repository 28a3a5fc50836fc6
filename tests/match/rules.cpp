// What `lab rules` does not reach: ties over two legs, the wait for the final whistle, a forfeit, and the way
// the officials point.

#include "match/ball/possession.h"
#include "match/line_up/line_up.h"
#include "match/rules/advantage.h"
#include "match/rules/awards.h"
#include "match/rules/clock.h"
#include "match/rules/fouls.h"
#include "match/rules/goals.h"
#include "match/rules/result.h"
#include "match/rules/shootout.h"

#include "match/rules/state.h"
#include "two_teams.h"

using Rules = TwoTeams;

TEST_F(Rules, aTieOverTwoLegs)
{
    const struct
    {
        std::array<int, 2> firstLeg, secondLeg;
        bool awayGoals;
        int period, winner;
    } cases[] = {
        {{2, 0}, {0, 1}, true, 1, 0},
        {{1, 2}, {1, 0}, true, 1, 0}, // level, and team 0 scored away in the first leg
        {{0, 1}, {2, 1}, true, 1, 1},
        {{0, 1}, {2, 1}, false, 1, kNeitherTeam},
        {{0, 1}, {2, 1}, true, 3, kNeitherTeam}, // away goals count double only in normal time
    };
    VAR_setint("OPTIONS/TIEMODE", 4);
    begin();
    for (const auto& c : cases)
    {
        RULES_setAwayGoalRule(c.awayGoals);
        state.nextPeriod = c.period + 1;
        state.clock.kind = PeriodKind::nextIfLevel;
        for (const int team : {0, 1})
        {
            TEAMSHEET_get(team).firstLegGoals = c.firstLeg[team];
            match().statistics.teams[team].goals = c.secondLeg[team];
        }
        EXPECT_EQ(RULES_decidePeriodOutcome().team, c.winner) << &c - cases;
    }
}

TEST_F(Rules, theWhistleWaitsForAnAttack)
{
    const struct
    {
        const char* name;
        int overtime;
        float z; // of the ball's holder, whose team attacks -z
        int possessionFrames;
        PlayState before;
        bool ends;
        int periodLength = 240; // clock seconds
    } cases[] = {
        {"at least ten seconds are added", 10, 2000, 200, PlayState::kickOff, false},
        {"the ball is played around at the back", 11, 2000, 200, PlayState::kickOff, true},
        {"an attack is on", 11, -1500, 200, PlayState::kickOff, false},
        {"it leads nowhere", 11, -1500, 400, PlayState::kickOff, true},
        {"it has reached the area", 11, -2700, 400, PlayState::kickOff, false},
        {"it is far too late", 120, -2700, 400, PlayState::kickOff, true},
        {"a corner was just taken", 120, 2000, 200, PlayState::cornerKick, false},
        {"at least two seconds are added to a short half", 2, 2000, 200, PlayState::kickOff, false, 60},
        {"the ball is played around at the back in a short half", 3, 2000, 200, PlayState::kickOff, true, 60},
        {"an attack is on at the end of a short half", 29, -2700, 400, PlayState::kickOff, false, 60},
        {"half as much again has been played", 30, -2700, 400, PlayState::kickOff, true, 60},
    };
    for (const auto& c : cases)
    {
        begin();
        RULES_setPlayState(0, PlayState::open);
        place(0, 5, 0, c.z);
        BALL_reset({0, 0, c.z}, KeepHolder::no);
        BALL_setPossessor(player(0, 5), Touch::plain);
        state.previousPlayState = c.before;
        state.possessionFrames = c.possessionFrames;
        state.clock.frame += 200;
        state.clock.periodLength = c.periodLength;
        state.clock.periodTime = c.periodLength + c.overtime;
        EVENT_post(GameEvent::periodOver);
        EXPECT_EQ(bool(state.clock.flags & kClockStopped), c.ends) << c.name;
    }
}

static int s_finalWhistles;

// The whistle sounds when GameEvent::timeIsUp is posted.
TEST_F(Rules, aGoldenGoalAndAShootoutEndWithOneFinalWhistle)
{
    const auto countWhistle = [](GameEvent, const EventPayload& payload)
    { s_finalWhistles += EVENT_read<SignalEvent>(payload).matchOver; };
    EVENT_register(GameEvent::timeIsUp, countWhistle);
    for (const PeriodKind kind : {PeriodKind::goldenGoal, PeriodKind::shootout})
    {
        begin();
        s_finalWhistles = 0;
        state.clock.kind = kind;
        RULES_setPlayState(0, PlayState::open);
        if (kind == PeriodKind::goldenGoal)
        {
            state.scorer = player(0, 5);
            match().referee.scoringTeam = 0;
            RULES_awardGoal();
            EVENT_post(GameEvent::stoppageShown); // the celebration is over
        }
        else
        {
            state.shootoutKicker = player(1, 5);
            match().referee.shootout = true;
            match().shootout = {.goals = {1, 0}, .remaining = {0, 1}, .kickingTeam = 1};
            RULES_shootoutMissed();
        }
        for (int step = 0; step < 100; step++)
            BE_stepsim();
        EXPECT_TRUE(state.clock.flags & kClockResultFinal);
        EXPECT_EQ(s_finalWhistles, 1) << int(kind);
    }
}

TEST_F(Rules, aTeamOfSixForfeits)
{
    begin();
    for (int slot = 10; slot >= 7; slot--)
        LINEUP_removePlayer(match().teams[1], player(1, slot));
    match().statistics.teams[1].goals = 5;
    STATS_setCard(player(1, 3), Card::red);
    EVENT_post(GameEvent::stoppageShown);
    EXPECT_EQ(state.playState, PlayState::abandoned);
    EXPECT_EQ(state.resultTeam, 0);
    EXPECT_EQ(RULES_getTieScores(), (std::array{2, 0}));
    EXPECT_TRUE(state.clock.flags & kClockResultFinal);
}

TEST_F(Rules, aSecondYellowCardAtTheHalfTimeWhistleLeavesTenForTheSecondHalf)
{
    begin();
    RULES_setPlayState(0, PlayState::open);
    STATS_setCard(player(1, 3), Card::yellow);
    match().referee.owedCard = {player(1, 3), player(1, 3).id};
    state.clock.periodTime = 10 * state.clock.periodLength;
    EVENT_post(GameEvent::periodOver);
    for (int step = 0; step < 100; step++) // until the whistle
        BE_stepsim();
    EVENT_post(GameEvent::stoppageShown);
    ASSERT_TRUE(BESIM_isNextPeriodDue());
    BESIM_startHalf();
    for (int step = 0; step < 600; step++)
        BE_stepsim();
    EXPECT_EQ(match().teams[1].playerCount, 10);
    EXPECT_GT(PLAYER_getPosition(player(1, 3)).x, match().pitch.halfWidth);
}

// A foul is whistled while another player's yellow card is still to be shown.
TEST_F(Rules, everyoneShownARedCardInOneStoppageLeaves)
{
    const struct
    {
        const char* name;
        int offender; // of the whistled foul; player 3 is owed his second yellow card
        Card card;
        int players, bookings; // afterwards
    } cases[] = {
        {"two players", 4, Card::red, 9, 3},
        {"one goes, the other is booked", 4, Card::yellow, 10, 3},
        {"both fouls by the same player", 3, Card::yellow, 10, 2},
    };
    for (const auto& c : cases)
    {
        begin();
        RULES_setPlayState(0, PlayState::open);
        STATS_setCard(player(1, 3), Card::yellow);
        match().referee.owedCard = {player(1, 3), player(1, 3).id};
        match().foul = {.card = c.card, .offender = player(1, c.offender), .victim = player(0, 5)};
        RULES_awardFoul();
        for (int step = 0; step < 10; step++) // the referee calls the foul
            BE_stepsim();
        EVENT_post(GameEvent::stoppageShown);
        EXPECT_EQ(match().teams[1].playerCount, c.players) << c.name;
        EXPECT_EQ(match().statistics.teams[1].bookings, c.bookings) << c.name;
        EXPECT_FALSE(LINEUP_findOnPitch(1, player(1, 3).id)) << c.name;
        EXPECT_EQ(match().foul.card, c.players < 10 || c.offender == 3 ? Card::red : Card::yellow) << c.name;
    }
}

TEST_F(Rules, aFoulThatBringsACardCountsEvenIfPlayGoesOn)
{
    for (const std::optional<Card> card : {std::optional<Card>(), {Card::yellow}})
    {
        begin();
        RULES_setPlayState(0, PlayState::open);
        BALL_setPossessor(player(0, 6), Touch::controlled);
        match().foul = {.card = card, .offender = player(1, 4), .victim = player(0, 5)};
        match().referee.behaviour = RefereeBehaviour::watchAdvantage;
        match().referee.frames = 30;
        REFEREE_watchAdvantage();
        EXPECT_FALSE(match().foul.offender); // it is settled
        EXPECT_EQ(match().statistics.teams[1].fouls, card ? 1 : 0);
    }
}

// The referee still watches for an advantage after a foul that has hurt somebody.
TEST_F(Rules, aFairChallengeDoesNotHideWhoWasHurtBefore)
{
    begin();
    RULES_setPlayState(0, PlayState::open);
    VAR_pushint("REFEREE_STRICTNESS", 1);
    const ContactEvent challenge{.offender = player(1, 4), .victim = player(0, 6)};
    match().foul = {.offender = player(1, 3), .victim = player(0, 5), .injured = player(0, 5)};
    RULES_judgeFoul(challenge);
    EXPECT_TRUE(match().foul.injuredVictim());
    match().foul.injured = player(0, 6);
    RULES_judgeFoul(challenge);
    EXPECT_FALSE(match().foul.injured);
    VAR_popint("REFEREE_STRICTNESS");
}

// Returns how far along z the hand that reaches out farthest gets from the official's feet during his signal.
static float pointingOf(Animation::VORNActor& official)
{
    float farthest = 0;
    for (int frame = 0; frame < 200; frame++)
    {
        BE_stepsim();
        for (const int hand : {Animation::kLeftHandBone, Animation::kRightHandBone})
        {
            const float reach = official.getBoneWorldPosition(hand).position.z - official.getPosition().z;
            if (official.isPlayingSequence() && std::fabs(reach) > std::fabs(farthest))
                farthest = reach;
        }
    }
    EXPECT_TRUE(official.isInLocomotion() || official.isIdling());
    return farthest;
}

TEST_F(Rules, officialsPointTheWayTheRestartGoes)
{
    constexpr float armsLength = 30;
    for (const int team : {0, 1})
        for (const int linesman : {0, 1})
        {
            begin();
            EVENT_post(GameEvent::stoppageShown);
            const float forward = match().teams[team].defendedEnd == 0 ? 1.0f : -1.0f;
            const Vector3 ball{linesman == 0 ? -2000.0f : 2000.0f, 0, 0};
            BALL_reset(ball, KeepHolder::no);
            RULES_awardThrowIn(team);
            EXPECT_GT(pointingOf(ACTOR_ofLinesman(linesman)) * forward, armsLength) << team << linesman;

            BALL_reset(ball, KeepHolder::no);
            match().foul = {.offender = player(1 - team, 3), .victim = player(team, 3)};
            RULES_awardFoul();
            EXPECT_GT(pointingOf(ACTOR_ofReferee()) * forward, armsLength) << team << linesman;
        }
}
