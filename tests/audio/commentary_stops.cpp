// What the commentary says when a keeper, a tackle or the referee stops an attack.

#include "ai/player/keeper/keeper_moves.h"
#include "ai/player/receive/receive_plan.h"
#include "audio/commentary/fouls.h"
#include "audio/commentary/stoppages.h"
#include "audio/commentary/tallies.h"
#include "audio/commentary_stage.h"
#include "match/rules/state.h"

// Team 0 attacks the goal at +z.
class CommentaryStopTest : public CommentaryTest
{
protected:
    CommentaryStopTest()
    {
        match().teams[0].defendedEnd = 0;
        match().teams[1].defendedEnd = 1;
        state.playState = PlayState::open;
        commentary().playersAtKickOff = {11, 11};
        setClock(0, 30);
    }
    Calls foul(CardShown card, KnockDown severity, bool penalty)
    {
        MatchPlayer &offender = player(1, 4), &victim = player(0, 9);
        ContactEvent contact{.offender = offender, .victim = victim, .outcome = int(TackleStyle::standing)};
        place(0, 9, 0, 1200);
        match().ball.position = match().foul.position = {0, 0, 1200};
        match().ball.possessor = victim;
        match().foul.penalty = penalty;
        commentary().challenges.foulCalled = false;
        if (card >= CardShown::yellow)
            STATS_recordBooking(offender, card == CardShown::red, false);
        if (card == CardShown::secondYellow)
            STATS_recordBooking(offender, true, true);
        EVENT_post(GameEvent::tackleWon, contact);
        EVENT_post(GameEvent::tackleOutcome, contact);
        contact.outcome = int(severity);
        EVENT_post(GameEvent::tackleFoul, contact);
        EVENT_post(GameEvent::foulCalled, CardEvent{card, 1});
        EVENT_post(GameEvent::foulCallDone);
        return takeCalls();
    }
};

TEST_F(CommentaryStopTest, namesTheFoulAndThenTheCard)
{
    struct Case
    {
        CardShown card;
        KnockDown severity;
        bool penalty;
        const char *foul, *cardLine;
    };
    for (const Case& c : {Case{CardShown::none, KnockDown::none, false, "foul.freeKick", ""},
                          {CardShown::none, KnockDown::fall, true, "foul.penaltyBroughtDown", ""},
                          {CardShown::yellow, KnockDown::none, false, "foul.cardComing", "foul.yellow"},
                          {CardShown::secondYellow, KnockDown::fall, true, "foul.penaltyAndCardComing",
                           "foul.secondYellowBroughtDown"},
                          {CardShown::red, KnockDown::none, false, "foul.cardComing", "foul.red"}})
    {
        EXPECT_EQ(foul(c.card, c.severity, c.penalty).front(), c.foul);
        COMMENTARY_sayCardAfterFoul();
        const Calls calls = takeCalls();
        EXPECT_EQ(calls.empty() ? "" : calls.front(), c.cardLine) << c.foul;
    }
    const CardCount cards = COMMENTARY_countCards(1);
    EXPECT_EQ(std::tuple(cards.booked, cards.secondYellows, cards.sentOff), std::tuple(2, 1, 2));
    EXPECT_EQ(commentary().tallies[1].penaltiesCaused, 2);
}

TEST_F(CommentaryStopTest, tellsHowAShotIsSaved)
{
    struct Case
    {
        float from; // the goal
        StopKind kind;
        int quality;
        bool held;
        const char* call;
    };
    MatchPlayer &shooter = player(0, 9), &keeper = player(1, 0);
    const float goal = match().pitch.halfLength;
    for (const Case& c : {Case{700, StopKind::caughtHigh, 1, true, "save.good"},
                          {1500, StopKind::caughtHigh, 2, true, "save.fromRangeGreat"},
                          {1500, StopKind::parried, 0, false, "save.fromRangeParried"},
                          {2400, StopKind::caughtHigh, 0, true, "save.hopefulShot"},
                          {700, StopKind::withLeg, 0, false, "save.withLegs"}})
    {
        match().state.clock.frame += 1000;
        match().ball.lastToucher[0] = shooter;
        match().ball.possessor = c.held ? PlayerRef(keeper) : PlayerRef();
        commentary().kicks.lastKicker = shooter;
        commentary().kicks.kind = std::uint32_t(KickKind::shot);
        commentary().kicks.position = {0, 0, goal - c.from};
        EVENT_post(GameEvent::keeperContest,
                   PlayEvent{.player = keeper, .subKind = int(c.kind), .value = c.quality});
        const Calls calls = takeCalls();
        EXPECT_EQ(calls.empty() ? "" : calls.front(), c.call);
    }
    EXPECT_EQ(commentary().tallies[0].players[shooter.sheetIndex].saved, 5);
}

TEST_F(CommentaryStopTest, tellsASavedShootoutKickFromOneThatMisses)
{
    MatchPlayer &shooter = player(0, 9), &keeper = player(1, 0);
    state.clock.kind = PeriodKind::shootout;
    state.playState = PlayState::shootoutKickInPlay;
    match().ball.lastToucher[0] = shooter;
    EVENT_post(GameEvent::keeperContest, PlayEvent{.player = keeper, .subKind = int(StopKind::caught)});
    EVENT_post(GameEvent::shootoutKickOver);
    EXPECT_EQ(takeCalls(), Calls{"penalty.caught"});
}

TEST_F(CommentaryStopTest, saysHowAShootoutStandsBeforeAKick)
{
    state.clock.kind = PeriodKind::shootout;
    match().shootout.goals = {0, 1};
    // Several lines fit each kick, and those that were heard least often come first.
    const auto canSay = [&](const std::string& call, int earlierKicks)
    {
        match().statistics.shootoutKicks.count = earlierKicks;
        match().shootout.round = earlierKicks / 2;
        Calls all;
        for (int i = 0; i < 10; i++)
        {
            commentary().stoppages.announcedShootoutKick = 0;
            COMMENTARY_sayPenaltyTaken(player(0, 9));
            std::ranges::copy(takeCalls(), std::back_inserter(all));
        }
        return std::ranges::count(all, call) > 0;
    };
    EXPECT_FALSE(canSay("shootoutKick.sideHasNotScored", 1));
    EXPECT_TRUE(canSay("shootoutKick.sideHasNotScored", 3));
    EXPECT_FALSE(canSay("shootoutKick.suddenDeath", 9));
    match().shootout.goals = {3, 3};
    EXPECT_TRUE(canSay("shootoutKick.suddenDeath", 10));
}

TEST_F(CommentaryStopTest, saysHowBadlySomebodyWhoLeavesIsHurt)
{
    MatchPlayer& hurt = player(0, 9);
    STATS_of(hurt).injuryDays = 2;
    EVENT_post(GameEvent::playerInjured, PlayEvent{.player = hurt});
    EVENT_post(GameEvent::substitutionAnnounced, PlayEvent{.player = hurt});
    wait(100);
    EXPECT_EQ(takeCalls(), (Calls{"playerLeaves.injured", "injury.fair"}));
}

TEST_F(CommentaryStopTest, tellsOfTheSubstitutionsOfAStoppageTogether)
{
    const auto change = [&](std::initializer_list<int> places)
    {
        for (const int place : places)
            EVENT_post(GameEvent::substitutionAnnounced, PlayEvent{.player = player(0, place)});
        wait(100);
        return takeCalls();
    };
    EXPECT_EQ(change({9}), Calls{"playerLeaves.first"});
    EXPECT_EQ(change({7, 8}), Calls{"playerLeaves.two"});

    // One in the break is told after the kick-off.
    state.playState = PlayState::beforePeriod;
    EXPECT_EQ(change({6}), Calls{});
    setClock(kSecondHalf, 0);
    EVENT_post(GameEvent::periodStarted, PeriodEvent{.period = kSecondHalf});
    state.playState = PlayState::open;
    wait(100);
    const Calls kickOff = takeCalls();
    EXPECT_FALSE(std::ranges::any_of(kickOff, [](const std::string& call)
                                     { return call.starts_with("playerLeaves"); }));
    setClock(kSecondHalf, 1);
    EXPECT_EQ(change({}), Calls{"playerLeaves.injured"});
    EXPECT_EQ(change({5}), Calls{"playerLeaves.injured"});
}
