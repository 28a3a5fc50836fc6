// The commentary's choice of phrases, its questions about the match, and what the director does with events.

#include "audio/commentary/competition.h"
#include "audio/commentary/masks.h"
#include "audio/commentary/queries.h"
#include "audio/commentary/run_of_play.h"
#include "audio/commentary_stage.h"
#include "match/core/presentation_cues.h"
#include "match/rules/offside_call.h"

TEST_F(CommentaryTest, speaksThePhraseThatWasHeardLeast)
{
    const auto offerThree = []
    {
        COMMENTARY_clearSlots();
        COMMENTARY_addCandidate(2, "chance.close");
        for (const PhraseName phrase :
             {PhraseName("miss.wide"), PhraseName("miss.justWide"), PhraseName("miss.over")})
            COMMENTARY_addCandidate(1, phrase);
        COMMENTARY_flush();
    };
    COMMENTARY_markPhraseUsed("miss.over");
    for (int i = 0; i < 3; i++)
        offerThree();
    const Calls calls = takeCalls();
    ASSERT_EQ(calls.size(), 6u);
    EXPECT_EQ(calls[1], "chance.close") << "the second slot follows the first";
    EXPECT_EQ((std::set{calls[0], calls[2]}), (std::set<std::string>{"miss.wide", "miss.justWide"}));
    EXPECT_TRUE(COMMENTARY_wasLast({"chance.close"}));
    EXPECT_FALSE(COMMENTARY_flush()) << "all slots are empty";

    for (int i = 0; i < kSlotCandidates; i++)
        EXPECT_TRUE(COMMENTARY_addCandidate(8, "miss.wide"));
    EXPECT_FALSE(COMMENTARY_addCandidate(8, "miss.wide"));
    EXPECT_FALSE(COMMENTARY_addCandidate(9, "miss.wide"));
}

TEST_F(CommentaryTest, describesScoreTimeAndPlayersInMasks)
{
    struct Case
    {
        int home, away;
        std::uint32_t score, homeGoals, difference;
    };
    for (const Case& c : {Case{3, 1, 0x80, 0x20008, 0x284}, Case{7, 3, 0x10000000, 0x20080, 0x400},
                          Case{7, 4, 0x20000000, 0x20080, 0x400}, Case{1, 0, 0x2, 0x40002, 0x2022},
                          Case{1, 1, 0x4, 0x2, 0x2001}, Case{0, 3, 0x40, 0, 0x1000}})
    {
        setScore(c.home, c.away);
        EXPECT_EQ(COMMENTARY_scoreMask(), c.score) << c.home << "-" << c.away;
        EXPECT_EQ(COMMENTARY_teamGoalsMask(0), c.homeGoals) << c.home << "-" << c.away;
        EXPECT_EQ(COMMENTARY_goalDifferenceMask(0), c.difference) << c.home << "-" << c.away;
    }
    for (const auto& [period, minute, mask] : {std::tuple{0, 42, 0x200028u},
                                               {0, 2, 0x200001u},
                                               {1, 30, 0x400100u},
                                               {1, 36, 0x400300u},
                                               {1, 43, 0x401600u}})
    {
        setClock(period, minute);
        EXPECT_EQ(COMMENTARY_timeMask(), mask) << "period " << period << ", minute " << minute;
    }
    match().teams[0].playerCount = 10;
    EXPECT_EQ(COMMENTARY_playersOnPitchMask(0), 0x52u);
    match().teams[1].playerCount = 10;
    EXPECT_EQ(COMMENTARY_playersOnPitchMask(0), 0x2u);
}

TEST_F(CommentaryTest, knowsWhoLeadsAndWhoGoesThrough)
{
    setScore(3, 0);
    EXPECT_EQ(COMMENTARY_getLeader(), 0);
    match().teams[0].playerCount = 6;
    EXPECT_EQ(COMMENTARY_getLeader(), 1) << "a side with six players has lost";
    EXPECT_EQ(COMMENTARY_getTieScores(), (std::array{0, 2}));
    match().teams[0].playerCount = 11;

    // The second leg after a 1-3: winning it 1-0 is not enough.
    VAR_setint("OPTIONS/TIEMODE", 4);
    VAR_setint("OPTIONS/LEG", int(Leg::second));
    TEAMSHEET_get(0).firstLegGoals = 1;
    TEAMSHEET_get(1).firstLegGoals = 3;
    setScore(1, 0);
    EXPECT_EQ(COMMENTARY_getLeader(), 0);
    EXPECT_EQ(COMMENTARY_getTieLeader(), 1);
    setScore(3, 0);
    EXPECT_EQ(COMMENTARY_getTieLeader(), 0);

    for (const auto& [period, minute, early, late] :
         {std::tuple{0, 12, true, false}, {0, 13, false, false}, {1, 34, false, false}, {1, 35, false, true}})
    {
        setClock(period, minute);
        EXPECT_EQ(COMMENTARY_isEarlyInMatch(), early) << period << ", " << minute;
        EXPECT_EQ(COMMENTARY_isLateInMatch(), late) << period << ", " << minute;
    }
}

TEST_F(CommentaryTest, runsTimersNewestFirstAndDropsThemWithThePeriod)
{
    static Calls s_order;
    s_order.clear();
    MATCH_hooks.commentary.startMatch();
    COMMENTARY_addTimer([] { return s_order.emplace_back("first"), true; }, 10);
    COMMENTARY_addTimer([] { return s_order.emplace_back("again"), s_order.size() > 2; }, 10);
    wait(9);
    EXPECT_EQ(s_order, Calls());
    wait(1);
    wait(9);
    EXPECT_EQ(s_order, (Calls{"again", "first"}));
    wait(1);
    wait(10);
    EXPECT_EQ(s_order, (Calls{"again", "first", "again"}));
    for (int i = 0; i < 10; i++)
        EXPECT_TRUE(COMMENTARY_addTimer([] { return s_order.emplace_back("late"), true; }, 10));
    EXPECT_FALSE(COMMENTARY_addTimer([] { return true; }, 10));
    EVENT_post(GameEvent::periodStarted, PeriodEvent{});
    wait(10);
    EXPECT_EQ(s_order.size(), 3u);
}

TEST_F(CommentaryTest, keepsOneRecordOfAChallenge)
{
    const MatchPlayer &tackler = match().players[3], &victim = match().players[14],
                      &other = match().players[15];
    const auto post = [&](GameEvent event, const MatchPlayer& hit, int outcome)
    { EVENT_post(event, ContactEvent{.offender = tackler, .victim = hit, .outcome = outcome}); };
    const Challenge& record = commentary().challenges.last;
    post(GameEvent::tackleWon, victim, int(TackleStyle::sliding));
    post(GameEvent::tackleOutcome, victim, int(TackleStyle::sliding));
    post(GameEvent::tackleFoul, other, int(KnockDown::fall));
    EXPECT_EQ(record.severity, KnockDown::none) << "somebody else fell";
    VAR_setint("OPTIONS/INJURIES", 0);
    post(GameEvent::tackleFoul, victim, int(KnockDown::injury));
    EXPECT_EQ(record.severity, KnockDown::fall) << "injuries are switched off";
    EXPECT_EQ(commentary().challenges.injuries, 0);
    EVENT_post(GameEvent::foulCalled, CardEvent{CardShown::yellow});
    EVENT_post(GameEvent::foulCalled, CardEvent{CardShown::red});
    EXPECT_EQ(record.card, CardShown::yellow);
}

TEST_F(CommentaryTest, introducesTheMatchOnceBeforeTheKickOff)
{
    match().state.playState = PlayState::beforePeriod;
    match().state.clock.period = kFirstHalf;
    EVENT_post(GameEvent::noCutSceneFound);
    EVENT_post(GameEvent::noCutSceneFound);
    EXPECT_EQ(takeCalls(), (Calls{"introduction", "fixture"}));
    VAR_setint("OPTIONS/COMPTYPE", 5);
    EVENT_post(GameEvent::presentationCue, CueEvent{.code = kIntroductionCue});
    EXPECT_EQ(takeCalls(), (Calls{"championshipIntroduction", "fixture"}));
}

TEST_F(CommentaryTest, tellsOffsideByHowFarTheOpponentsWere)
{
    // Team 0 attacks the goal at +z.
    match().teams[0].defendedEnd = 0;
    match().teams[1].defendedEnd = 1;
    MatchPlayer& attacker = player(0, 9);
    place(0, 9, 0, 2400);
    match().ball.position = {0, 0, 2400};
    const auto signalled = [&](OffsideCue cue)
    {
        RULES_postOffsideCue(cue, attacker);
        return takeCalls();
    };
    for (const auto& [nearest, call] :
         {std::pair{400.0f, "foul.offsideFar"}, {300.0f, "foul.offside"}, {100.0f, "foul.offsideNarrow"}})
    {
        for (int slot = 0; slot < MatchTeam::kPlayers; slot++)
            place(1, slot, nearest, 2400);
        EXPECT_EQ(signalled(OffsideCue::called), Calls{call}) << nearest;
    }
    EXPECT_EQ(signalled(OffsideCue::calledInArea), Calls{"foul.offsideInBox"});
    match().ball.ballFlags |= kBallOutFromNet;
    EXPECT_EQ(signalled(OffsideCue::called), Calls{"foul.offsideBallInNet"});
    EXPECT_EQ(signalled(OffsideCue::notCalled), Calls{"foul.onside"});
}

TEST_F(CommentaryTest, followsTheBallFromPlayerToPlayer)
{
    match().teams[0].defendedEnd = 0;
    match().teams[1].defendedEnd = 1;
    state.playState = PlayState::open;
    state.clock.framesThisStep = 1;
    for (int slot = 0; slot < MatchTeam::kPlayers; slot++)
        place(1, slot, -2000, -2800);
    place(0, 9, 0, 2000);
    place(0, 8, 0, 2000);
    place(0, 0, 0, -3000);
    const auto hold = [&](int team, int slot, int frames)
    {
        match().ball.possessor = player(team, slot);
        for (int i = 0; i < frames; i++)
            wait(1);
    };
    const PossessionMemory& possession = commentary().possession;
    hold(0, 9, 30);
    EXPECT_EQ(possession.third, Third::attacking);
    EXPECT_EQ(commentary().carrier.frames, 29) << "the run begins in the step after the first";
    commentary().possession.streak = 3;
    hold(0, 8, 10);
    EXPECT_EQ(possession.streak, 3) << "the side keeps the ball";
    EXPECT_GT(possession.thirdFrames, 30);
    EXPECT_EQ(commentary().carrier.previous, player(0, 9));
    hold(0, 0, 1);
    EXPECT_EQ(possession.streak, 0) << "back to the goalkeeper";
    EXPECT_EQ(possession.thirdFrames, 0);
}

TEST_F(CommentaryTest, namesAPlayerOnlyWhereItIsWelcome)
{
    state.playState = PlayState::open;
    setClock(0, 10);
    place(0, 5, 0, 0);
    state.clock.frame = 5000;
    const auto ask = [&]
    {
        for (int i = 0; i < 20; i++)
            COMMENTARY_sayPlayerName(player(0, 5), false);
        return int(takeCalls().size());
    };
    EXPECT_EQ(ask(), 0) << "nobody has kicked the ball";
    commentary().kicks.lastKicker = player(0, 6);
    EXPECT_GT(ask(), 0);
    COMMENTARY_onNameQueued();
    EXPECT_EQ(ask(), 0) << "he has just been named";
    state.clock.frame += 2000;
    EXPECT_GT(ask(), 0);
    commentary().challenges.lastChallenge.set();
    EXPECT_EQ(ask(), 0) << "there was a challenge";
}

// QUOR_FRIENDLY marks friendlies in a championship, but the matches of a league in a user's own
// competition.
TEST_F(CommentaryTest, knowsALeagueFromAFriendly)
{
    static CompetitionForm s_form;
    MATCH_hooks.competition.form = [] { return s_form; };
    using enum CompetitionStage;
    struct Case
    {
        CompetitionForm form;
        int type, isMarked;
        CompetitionStage stage;
    };
    constexpr int kChampionship = 5;
    for (const Case& c : {Case{CompetitionForm::season, kChampionship, 1, friendly},
                          {CompetitionForm::season, kChampionship, 0, knockout},
                          {CompetitionForm::custom, 1, 1, league},
                          {CompetitionForm::custom, 1, 0, knockout},
                          {CompetitionForm::none, 0, 0, friendly}})
    {
        s_form = c.form;
        VAR_setint("OPTIONS/COMPTYPE", c.type);
        VAR_setint("OPTIONS/QUOR_FRIENDLY", c.isMarked);
        EXPECT_EQ(COMMENTARY_getCompetitionKind(), c.stage) << int(c.form) << c.isMarked;
    }
    MATCH_hooks.competition = {};
    VAR_setint("OPTIONS/COMPTYPE", 0);
    VAR_setint("OPTIONS/QUOR_FRIENDLY", 0);
}
