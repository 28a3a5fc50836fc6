// What the commentary says of missed shots, the frame of the goal, saved penalties and tackles.

#include "ai/player/keeper/keeper_moves.h"
#include "ai/player/receive/receive_plan.h"
#include "audio/commentary/competition.h"
#include "audio/commentary/fouls.h"
#include "audio/commentary/missed_chance.h"
#include "audio/commentary/tallies.h"
#include "audio/commentary_stage.h"
#include "match/core/movement.h"
#include "match/flow/player_points.h"
#include "match/flow/tracker.h"
#include "match/rules/state.h"

namespace
{

// Team 0 attacks the goal of team 1.
class CommentaryChanceTest : public CommentaryTest
{
protected:
    MatchPlayer &shooter = player(0, 9), &keeper = player(1, 0), &defender = player(1, 3);
    const float forward = TEAM_forwardSign(match().teams[0]);
    BallState& ball = match().ball;

    // Begins a new match with a shot from the middle, so far from the goal line.
    void shootFrom(float distance)
    {
        MATCH_hooks.commentary.startMatch();
        match().tracker = {};
        setClock(0, 20);
        state.playState = PlayState::open;
        place(0, 9, 0, forward * (match().pitch.halfLength - distance));
        kick(shooter, KickKind::shot);
    }
    void kick(const MatchPlayer& player, KickKind kind)
    {
        ball.possessor = nullptr;
        ball.lastKicker = ball.previousPossessor = player;
        ball.lastToucher[player.team->index] = player;
        EVENT_post(GameEvent::kickMade, PlayEvent{.player = player, .subKind = int(kind)});
        takeCalls();
    }
    Calls stop(StopKind kind, int quality, bool held)
    {
        place(1, 0, 0, forward * match().pitch.halfLength);
        ball.possessor = held ? PlayerRef(keeper) : PlayerRef();
        EVENT_post(GameEvent::keeperContest,
                   PlayEvent{.player = keeper, .subKind = int(kind), .value = quality});
        return takeCalls();
    }
    std::string missBy(float beyondPost, float overBar)
    {
        ball.position = {PitchModel::kGoalMouthHalfWidth + beyondPost, PitchModel::kCrossbarHeight + overBar,
                         forward * match().pitch.halfLength};
        ball.horizontalSpeed = 20;
        return COMMENTARY_sayBallOutAfterShot() ? takeCalls().at(0) : "";
    }
};

TEST_F(CommentaryChanceTest, tellsOfSavedPenaltiesAndLeavesTheLastToTheVerdict)
{
    for (const auto& [kind, line] : {std::pair{StopKind::caught, "penalty.caught"},
                                     {StopKind::tippedOver, "penalty.tippedOver"},
                                     {StopKind::punched, "penalty.punchedAway"}})
    {
        shootFrom(PitchModel::kPenaltySpotDistance);
        state.clock.kind = PeriodKind::shootout;
        EXPECT_EQ(stop(kind, 1, false), Calls{line});
        EXPECT_EQ(commentary().story.decider, Decider::none);
    }
    shootFrom(PitchModel::kPenaltySpotDistance);
    match().shootout.losesIfMissed = true;
    EXPECT_EQ(stop(StopKind::caught, 1, false), Calls());
    EXPECT_EQ(commentary().story.decider, Decider::save);
}

TEST_F(CommentaryChanceTest, tellsHowAShotMissed)
{
    struct Case
    {
        float beyondPost, overBar;
        const char* line;
    };
    for (const Case& c :
         {Case{30, -50, "miss.justWide"}, Case{120, -50, "miss.wide"}, Case{300, -50, "miss.farWide"},
          Case{-100, 20, "miss.justOver"}, Case{-100, 100, "miss.over"}, Case{100, 100, "miss.wideAndHigh"}})
    {
        shootFrom(800);
        EXPECT_EQ(missBy(c.beyondPost, c.overBar), c.line);
        EXPECT_EQ(COMMENTARY_tallyOf(shooter).misses, 1);
    }
    shootFrom(800);
    commentary().chances.nearMissShown = true; // as the flow has announced
    COMMENTARY_sayBallOutAfterShot();
    EXPECT_EQ(takeCalls(), Calls());
    EVENT_post(GameEvent::shortRestartTaken, PlayEvent{});
    kick(shooter, KickKind::shot);
    EXPECT_EQ(missBy(30, -50), "miss.justWide");

    shootFrom(800);
    match().tracker.phase = PlayPhase::penalty;
    EXPECT_EQ(missBy(-100, 20), "penalty.over");
    shootFrom(800);
    kick(shooter, KickKind::groundPass);
    EXPECT_EQ(missBy(500, -100), "") << "a pass that went out";
}

// A missed goal is mentioned with what it would have meant, and only if that is true.
TEST_F(CommentaryChanceTest, tellsWhatAGoalWouldHaveMeant)
{
    constexpr int kChampionship = 5;
    VAR_setint("OPTIONS/COMPTYPE", kChampionship);
    VAR_setint("OPTIONS/LEG", int(Leg::second));
    VAR_setint("OPTIONS/TEAMSTOGOTHROUGH", 2);
    struct Case
    {
        const char* name;
        int period, firstLeg, otherFirstLeg, goals, otherGoals;
        const char* call;
    };
    const auto miss = [&](RoundType round, const Case& c)
    {
        VAR_setint("OPTIONS/ROUNDTYPE", int(round));
        setClock(c.period, 20);
        setScore(c.goals, c.otherGoals);
        TEAMSHEET_get(0).firstLegGoals = c.firstLeg;
        TEAMSHEET_get(1).firstLegGoals = c.otherFirstLeg;
        COMMENTARY_clearSlots();
        COMMENTARY_offerMissConsequences(shooter, MissClass::other);
        COMMENTARY_flush();
        const Calls calls = takeCalls();
        EXPECT_EQ(calls.size() < 2 ? "" : calls[1], c.call) << c.name; // the score comes first
    };
    for (const Case& c : {Case{"the first leg was level", kFirstHalf, 1, 1, 0, 2, "chance.tieLevel"},
                          {"its lead is kept", kFirstHalf, 2, 0, 0, 1, "chance.tieAheadFirstLeg"},
                          {"its lead is lost", kFirstHalf, 2, 0, 0, 3, ""},
                          {"its deficit is made up", kFirstHalf, 0, 1, 2, 0, ""},
                          {"level over both legs", kSecondHalf, 0, 1, 1, 0, "chance.tieOneGoalShort"}})
        miss(RoundType::semiFinal, c);
    TEAMSHEET_get(0).outlook = {0, 1, 2, 0, 1, 2}; // a draw is enough for the second place
    for (const Case& c : {Case{"behind", kFirstHalf, 0, 0, 0, 1, "chance.groupWouldGoThrough"},
                          {"far behind", kFirstHalf, 0, 0, 0, 2, "chance.groupGoingOut"},
                          {"through with this score", kFirstHalf, 0, 0, 1, 1, ""}})
        miss(RoundType::group, c);
}

TEST_F(CommentaryChanceTest, tellsOfPostAndBar)
{
    shootFrom(800);
    ball.position = {0, 0, forward * match().pitch.halfLength};
    const auto hit = [&](GameEvent event)
    {
        EVENT_post(event, FrameHitEvent{});
        const Calls calls = takeCalls();
        return calls.empty() ? "" : calls[0];
    };
    EXPECT_EQ(hit(GameEvent::postHit), "miss.post");
    EXPECT_EQ(hit(GameEvent::barHit), "") << "of the same shot";
    match().state.clock.frame += 100;
    EXPECT_EQ(hit(GameEvent::barHit), "miss.frameAgain");
}

TEST_F(CommentaryChanceTest, tellsWhoWonATackle)
{
    const auto tackle = [&](TackleOutcome result, const MatchPlayer& holder)
    {
        commentary().challenges.last = {
            .challenger = defender, .challenged = shooter, .result = result, .hadBall = true};
        ball.possessor = holder;
        COMMENTARY_sayAdvantage();
        return takeCalls();
    };
    const auto meetAt = [&](float x, float toGoalLine)
    {
        shootFrom(toGoalLine);
        place(0, 9, x, forward * (match().pitch.halfLength - toGoalLine));
        place(1, 3, x + 20, forward * (match().pitch.halfLength - toGoalLine));
        commentary().challenges.lastLine.clear();
        commentary().kicks.passLine.set(); // no small talk
    };
    meetAt(0, 600);
    EXPECT_EQ(tackle(TackleOutcome::ballWon, defender), Calls{"tackle.wonInOwnBox"});
    EXPECT_EQ(match().points[1][defender.sheetIndex].defence, 1);
    meetAt(0, 2400);
    EXPECT_EQ(tackle(TackleOutcome::ballWon, shooter).size(), 0u) << "the ball is lost again";
    place(1, 3, 0, forward * (match().pitch.halfLength - 2500));
    EXPECT_EQ(tackle(TackleOutcome::missed, shooter), Calls{"tackle.missed"}) << "he has got past him";
    EXPECT_EQ(tackle(TackleOutcome::missed, shooter), Calls()) << "just after that";
}

} // namespace
