// Goals, what the commentary keeps of them, and the lines that frame the periods.

#include "audio/commentary/competition.h"
#include "audio/commentary_stage.h"
#include "match/core/periods.h"
#include "match/core/setup.h"
#include "match/rules/state.h"

struct StagedGoal
{
    int team = 0; // the scorer's
    bool ownGoal = false;
};

class CommentaryGoalTest : public CommentaryTest
{
protected:
    // Returns the calls of a goal after which the score stands like this.
    Calls score(int home, int away, StagedGoal goal = {})
    {
        setScore(home, away);
        MatchPlayer& scorer = player(goal.team, 9);
        const int conceding = goal.ownGoal ? goal.team : 1 - goal.team;
        state.playState = PlayState::open;
        state.ownGoalPlayer = goal.ownGoal ? PlayerRef(scorer) : PlayerRef();
        EVENT_post(GameEvent::goalDetails, GoalEvent{.keeper = player(conceding, 0),
                                                     .scorer = scorer,
                                                     .byTeam0 = goal.team == 0,
                                                     .ownGoal = goal.ownGoal});
        return takeCalls();
    }
    static Calls post(GameEvent event)
    {
        EVENT_post(event);
        return takeCalls();
    }
};

TEST_F(CommentaryGoalTest, saysWhatAGoalMeans)
{
    struct Case
    {
        int home, away, period, minute;
        const char* reaction;
    };
    for (const Case& c :
         {Case{1, 0, 0, 30, "openerFirstHalf"}, Case{4, 4, 1, 20, "levelManyGoalsSecondHalf"},
          Case{1, 1, 1, 40, "levelOneAllLate"}, Case{2, 2, 0, 9, "levelFirstHalf"},
          Case{3, 2, 0, 9, "takesLeadFirstHalf"}, Case{3, 0, 1, 9, "extendsLeadToNilSecondHalf"},
          Case{5, 1, 1, 44, "routLate"}, Case{1, 3, 0, 9, "firstGoalBehindFirstHalf"},
          Case{2, 7, 0, 9, "goalFarBehindFirstHalf"}})
    {
        setClock(c.period, c.minute);
        EXPECT_EQ(score(c.home, c.away),
                  (Calls{"goal", "scorer", "goalReaction." + std::string(c.reaction), "goalScore"}));
    }
    EXPECT_EQ(post(GameEvent::goalReplayed), (Calls{"goalReplay", "goalAnalysis"}));
    setClock(0, 9);
    EXPECT_EQ(score(0, 2, {.ownGoal = true}),
              (Calls{"ownGoal.cry", "goalReaction.ownGoalFarBehindFirstHalf", "goalScore"}));
    EXPECT_EQ(post(GameEvent::goalReplayed), (Calls{"ownGoalReplay", "ownGoalMeaning"}));
    EXPECT_EQ(post(GameEvent::sketchStarted), Calls());
}

TEST_F(CommentaryGoalTest, namesWhoeverScoresTheGoldenGoal)
{
    state.clock.kind = PeriodKind::goldenGoal;
    setClock(kFirstExtraHalf, 5);
    EXPECT_EQ(score(1, 0).front(), "scorer");
    const Calls calls = score(0, 1, {.ownGoal = true});
    EXPECT_EQ(std::ranges::count(calls, "scorer"), 0);
}

TEST_F(CommentaryGoalTest, callsPenaltiesByTheirFlight)
{
    state.restartKind = PlayState::penaltyKick;
    state.penaltyTaker = player(0, 9);
    BallState& ball = match().ball;
    ball.position = {0, 20, 0};
    ball.velocity = {0, 0, 25};
    setClock(0, 20);
    EXPECT_EQ(score(1, 1),
              (Calls{"goalReaction.penaltyLevelFirstHalf", "penalty.scoredLowAndHard", "goalScore"}));
    EXPECT_EQ(post(GameEvent::goalReplayed), Calls());
    setClock(1, 40);
    EXPECT_EQ(score(2, 1), (Calls{"goalReaction.penaltyOneAheadLate", "penalty.scoredLowAndHard",
                                  "penaltyRemark.scoredAtACrucialTime", "goalScore"}));
    EXPECT_EQ(commentary().story.penaltyGoalTeam, 0);
    EXPECT_EQ(commentary().tallies[0].penaltyGoals, 2);
    ball.position = {150, 120, 0};
    EXPECT_EQ(score(5, 1), (Calls{"goalReaction.penaltyFarAheadLate", "penalty.scoredInTopCorner",
                                  "penaltyRemark.scoredUnstoppable", "goalScore"}));
    EXPECT_EQ(score(5, 2, {.ownGoal = true}).front(), "goalReaction.penaltyFarBehindLate")
        << "the rebound goes in off a defender";
    EXPECT_EQ(commentary().tallies[1].penaltyGoals, 1);
    state.penaltyTaker = nullptr;
    EXPECT_EQ(score(6, 2).front(), "goal") << "from the rebound, once somebody has had the ball";

    state.clock.kind = PeriodKind::shootout;
    ball.position = {};
    ball.velocity = {};
    EXPECT_EQ(score(5, 2), Calls{"penalty.scored"});
    match().shootout.decided = true;
    score(5, 2);
    EXPECT_EQ(commentary().story.decider, Decider::goal);
}

TEST_F(CommentaryGoalTest, remembersHowALeadWasTaken)
{
    const MatchStory& story = commentary().story;
    setClock(0, 5);
    score(1, 0);
    EXPECT_EQ(story.earlyOpenerTeam, 0);
    EXPECT_EQ(commentary().goal.lastScorer, player(0, 9));
    score(1, 1, {.team = 1});
    EXPECT_EQ(story.earlyOpenerTeam, 0);
    setClock(1, 40);
    match().teams[1].playerCount = 10;
    score(1, 2, {.team = 1});
    EXPECT_EQ(story.earlyOpenerTeam, kNeitherTeam) << "that lead is lost";
    EXPECT_EQ(story.shortHandedGoalTeam, 1);
    EXPECT_EQ(story.lateGoalTeam, 1);
    match().teams[1].playerCount = 11;

    score(1, 3, {.ownGoal = true});
    EXPECT_EQ(story.biggestMargin, 2) << "own goals count as well";
    EXPECT_EQ(commentary().goal.team, 1);
    EXPECT_EQ(commentary().goal.lastScorer, PlayerRef());

    commentary().challenges.foulCalled = true;
    score(1, 9, {.team = 1});
    EXPECT_EQ(story.biggestMargin, 2) << "the goal will not stand";
}

TEST_F(CommentaryGoalTest, sumsUpTheFirstHalf)
{
    // Half of the time a remark about the play takes the place of the summary.
    const auto summary = [&]
    {
        for (;;)
            if (const Calls calls = post(GameEvent::periodWhistle);
                !calls.back().starts_with("halfTimeStats"))
                return calls;
    };
    state.playState = PlayState::anotherPeriod;
    EXPECT_EQ(summary(), (Calls{"halfTimeScore.0-0", "halfTimeLevel", "summaryLeadIn.leadIn",
                                "halfTimeSummary.littleHappened"}));
    setScore(3, 1);
    match().statistics.teams[1].possessionFrames = {300, 800, 300};
    EXPECT_EQ(summary().back(), "halfTimeSummary.trailingSideHadBall");
    STATS_recordBooking(player(1, 4), true, false);
    EXPECT_EQ(summary(), (Calls{"halfTimeScore.3-1", "halfTimeLeader", "summaryLeadIn.leadIn",
                                "halfTimeSummary.oneSentOff"}));
    setScore(7, 2);
    EXPECT_EQ(summary().front(), "halfTimeScore.manyGoalsOneSided");
    EXPECT_EQ(commentary().story.heavyDeficitTeam, 1);
    match().teams[0].playerCount = 6;
    EXPECT_EQ(post(GameEvent::periodWhistle), Calls());
    EXPECT_TRUE(commentary().story.saidMatchEnd);
}

TEST_F(CommentaryGoalTest, opensThePeriods)
{
    setClock(0, 0);
    EXPECT_EQ(post(GameEvent::kickOffTaken), Calls{"clock.kickOff"});
    setClock(0, 10);
    commentary().goal.team = 1;
    EXPECT_EQ(post(GameEvent::kickOffTaken), Calls()) << "after a goal";
    EXPECT_EQ(commentary().goal.team, kNeitherTeam);
    setClock(1, 0);
    EVENT_post(GameEvent::periodStarted, PeriodEvent{.period = kSecondHalf});
    wait(50);
    EXPECT_EQ(takeCalls(), Calls{"clock.secondHalfBegins"});
    EXPECT_EQ(post(GameEvent::kickOffTaken), Calls()) << "it was said just now";

    setClock(kFirstExtraHalf, 0);
    state.clock.kind = PeriodKind::shootout;
    EVENT_post(GameEvent::periodStarted, PeriodEvent{.period = kFirstExtraHalf});
    wait(50);
    EXPECT_EQ(takeCalls(), Calls{"clock.shootoutBegins"}) << "there is no extra time";
}

TEST_F(CommentaryGoalTest, namesTheWinnerAndTellsTheScoreAtTheEnd)
{
    setClock(1, 45);
    state.playState = PlayState::fullTimeByGoals;
    setScore(1, 2);
    const auto has = [](const Calls& calls, std::string_view begin)
    { return std::ranges::any_of(calls, [&](const std::string& call) { return call.starts_with(begin); }); };
    bool toldTheScore = false, describedTheWin = false;
    for (int i = 0; i < 20; ++i) // one of the two is drawn
    {
        commentary().story.saidMatchEnd = false;
        const Calls calls = post(GameEvent::periodWhistle);
        const bool isTold = has(calls, "result.2-1");
        EXPECT_EQ(has(calls, "winner"), isTold);
        EXPECT_EQ(has(calls, "finalScore"), !isTold);
        (isTold ? toldTheScore : describedTheWin) = true;
    }
    EXPECT_TRUE(toldTheScore && describedTheWin);
}

TEST_F(CommentaryGoalTest, announcesWhatFollowsALevelMatchOnlyIfItIsDecided)
{
    state.playState = PlayState::anotherPeriod;
    setScore(1, 1);
    const ExtraTime usual = std::exchange(MATCH_setup.afterTwoLegs, ExtraTime::penalties);
    const struct
    {
        TieMode mode;
        Calls calls;
    } cases[] = {{TieMode::askForDecider, {"result.finalWhistle", "finalScore"}},
                 {TieMode::extraTime, {"clock.extraTimeFollows"}},
                 {TieMode::shootout, {"clock.shootoutFollows"}},
                 {TieMode::twoLegs, {"clock.shootoutFollows"}}};
    for (const auto& [mode, calls] : cases)
    {
        MATCH_setTieMode(mode);
        BESIM_setMatchLength();
        setClock(kSecondHalf, 45);
        EXPECT_EQ(post(GameEvent::periodWhistle), calls) << int(mode);
    }
    MATCH_setup.afterTwoLegs = usual;
}

TEST_F(CommentaryGoalTest, tellsWhoWinsAPlayOffAndNotOnlyItsSecondLeg)
{
    setClock(1, 45);
    state.playState = PlayState::fullTimeByGoals;
    for (const auto& [name, value] : {std::pair{"OPTIONS/COMPTYPE", 5},
                                      {"OPTIONS/ROUNDTYPE", int(RoundType::playOffs)},
                                      {"OPTIONS/TIEMODE", int(TieMode::twoLegs)},
                                      {"OPTIONS/LEG", int(Leg::second)}})
        VAR_setint(name, value);
    TEAMSHEET_get(1).firstLegGoals = 2;
    for (const auto& [goals, line] : {std::pair{1, "stageResult"}, {3, "cupProgress.playOffSecondLegWon"}})
    {
        setScore(goals, 0);
        commentary().story.saidMatchEnd = false;
        EXPECT_EQ(post(GameEvent::periodWhistle).at(0), line) << goals;
    }
}

class CommentaryTieTest : public CommentaryGoalTest
{
protected:
    // The second match of a cup's tie. The away side has won the first one with three goals.
    CommentaryTieTest()
    {
        MATCH_hooks.competition.form = [] { return CompetitionForm::custom; };
        MATCH_setTieMode(TieMode::twoLegs);
        VAR_setint("OPTIONS/LEG", int(Leg::second));
        TEAMSHEET_get(1).firstLegGoals = 3;
        match().teams[0].humanControllers = 1; // "they" are the home side
        COMMENTARY_setCallListener(
            [](const SpokenCall& call)
            {
                if (call.phrase)
                    s_calls.emplace_back(call.phrase->name);
                else if (call.event == SpeechEvent::stageResult)
                    s_calls.emplace_back(call.arguments[2] ? "won" : "lost");
                else
                    s_calls.emplace_back(SPEECH_infoOf(call.event).name);
            });
    }
    ~CommentaryTieTest() override { MATCH_hooks.competition = {}; }
    static Calls takeCalls() { return std::exchange(s_calls, {}); }

private:
    static inline Calls s_calls;
};

TEST_F(CommentaryTieTest, aGoldenGoalWinsTheTieAndNotOnlyItsSecondMatch)
{
    state.clock.kind = PeriodKind::goldenGoal;
    setClock(kFirstExtraHalf, 5);
    state.nextPeriod = kSecondExtraHalf;
    score(3, 1, {.team = 1});
    EXPECT_EQ(takeCalls(), (Calls{"scorer", "lost", "tieWinner", "secondLegNotWon"}));
    score(4, 0);
    EXPECT_EQ(takeCalls(), (Calls{"scorer", "won", "finalScore", "secondLegWon"}));
}

TEST_F(CommentaryTieTest, tellsWhoIsThroughWhoeverWinsTheSecondMatch)
{
    const auto end = [&](int home, int away)
    {
        setScore(home, away);
        state.playState = PlayState::fullTimeByRules;
        commentary().story.saidMatchEnd = false;
        post(GameEvent::periodWhistle);
        return takeCalls();
    };
    setClock(kSecondHalf, 40);
    EXPECT_EQ(end(1, 0), (Calls{"won", "tieWinner", "out"}));
    EXPECT_EQ(end(1, 1), (Calls{"lost", "tieWinner", "out"}));
    EXPECT_EQ(end(4, 0).at(1), "finalScore");
    MATCH_hooks.competition.form = [] { return CompetitionForm::tournament; };
    EXPECT_EQ(end(1, 0), (Calls{"finalWhistle", "tieWinner", "secondLegNotWon"}));

    state.playState = PlayState::open;
    score(3, 0);
    EXPECT_EQ(takeCalls(), (Calls{"goal", "scorer", "goalScore"})) << "the tie is level";
    score(4, 0);
    EXPECT_EQ(takeCalls().at(2), "routToNilLate");
}

TEST_F(CommentaryTieTest, awayGoalsDecideALevelTieOnlyIfTheyCount)
{
    state.playState = PlayState::anotherPeriod;
    setScore(4, 1);
    for (const auto& [rule, line] : {std::pair{0, "tieDeadLevel"}, {1, "awayGoalsDecide"}})
    {
        VAR_setint("OPTIONS/AWAY_GOAL_RULE", rule);
        Calls calls;
        while (std::ranges::find(calls, "leadIn") == calls.end()) // the summary is drawn half of the time
        {
            post(GameEvent::periodWhistle);
            calls = takeCalls();
        }
        EXPECT_EQ(calls.back(), line);
    }
}

TEST_F(CommentaryGoalTest, tellsOnceWhoHasWonAShootout)
{
    setClock(kFirstExtraHalf, 0);
    state.clock.kind = PeriodKind::shootout;
    match().shootout.decided = true;
    match().shootout.goals = {4, 3};
    setScore(1, 0); // the winner gets a goal
    EXPECT_EQ(post(GameEvent::shootoutKickOver),
              (Calls{"result.shootoutWonByWideMiss", "winner", "verdict.wonShootout"}));
    state.playState = PlayState::fullTimeByGoals;
    EXPECT_EQ(post(GameEvent::periodWhistle), Calls());
    EXPECT_TRUE(commentary().story.saidMatchEnd);
}
