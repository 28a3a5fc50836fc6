#include "match/flow/flow.h"
#include "input/input_system.h"
#include "input/sides.h"
#include "match/ball/possession.h"
#include "match/control/handover.h"
#include "match/control/stick.h"
#include "match/core/competition.h"
#include "match/core/hooks.h"
#include "match/core/periods.h"
#include "match/flow/cut_scene_choice.h"
#include "match/flow/farewells.h"
#include "match/flow/online.h"
#include "match/line_up/substitutions.h"
#include "two_teams.h"

namespace
{

int g_presentationsEnded;
std::vector<MatchScreen> g_screens;
std::vector<HighlightKind> g_kept;
std::vector<Popup> g_popups;
void (*g_losePeer)();

// The flow alone: the simulation does not step.
class MatchFlow : public TwoTeams
{
protected:
    MatchFlow()
    {
        begin();
        FLOW_resetSession();
        g_presentationsEnded = 0;
        g_screens.clear();
        g_kept.clear();
        g_popups.clear();
        EVENT_register(GameEvent::stoppageShown,
                       [](GameEvent, const EventPayload&) { g_presentationsEnded++; });
        EVENT_register(GameEvent::matchScreenShown, [](GameEvent, const EventPayload& payload)
                       { g_screens.push_back(EVENT_read<ScreenEvent>(payload).kind); });
    }
    ~MatchFlow() override
    {
        MATCH_hooks = {};
        INPUTSYS_resetsides();
    }
    void run(int frames)
    {
        while (frames-- > 0)
            FLOW_runSteps(1);
    }
    int framesUntilIdle()
    {
        int frames = 0;
        for (; FLOW_isChannelActive() && frames < 2000; frames++)
            run(1);
        return frames;
    }
};

} // namespace

TEST_F(MatchFlow, immediateStepsChainAndAWaitOutlastsItsFrames)
{
    FLOW_queueSequence(FlowSequence::resumePlay);
    FLOW_queueSequence(FlowSequence::resumePlay);
    FLOW_queueSequence(FlowSequence::practicePause); // waits 75 frames
    run(1);
    EXPECT_EQ(g_presentationsEnded, 2);
    EXPECT_EQ(1 + framesUntilIdle(), 77);
}

TEST_F(MatchFlow, noQueueIsTooFullForARestart)
{
    const FlowSequence kPresentation[] = {FlowSequence::captureWoodwork, FlowSequence::kickerCloseUp,
                                          FlowSequence::scorePopup};
    for (const FlowSequence filler : kPresentation)
        for (const Channel channel : {Channel::main, Channel::side})
        {
            g_presentationsEnded = 0;
            for (int i = 0; i < FlowChannel::kCapacity + 3; i++)
                FLOW_queueSequence(filler, channel);
            for (const FlowSequence sequence : {FlowSequence::goalKick, FlowSequence::fullTimeScreen})
                FLOW_queueSequence(sequence, channel);
            framesUntilIdle();
            EXPECT_EQ(g_presentationsEnded, 1) << int(filler);
            EXPECT_EQ(g_screens.back(), MatchScreen::fullTime);
            EVENT_post(GameEvent::matchScreenClosed, ScreenEvent{MatchScreen::pause});
            framesUntilIdle();
        }
    // Even where every sequence is needed, the last one isn't lost.
    g_screens.clear();
    for (int i = 0; i < FlowChannel::kCapacity + 1; i++)
        FLOW_queueSequence(FlowSequence::resumePlay);
    FLOW_queueSequence(FlowSequence::fullTimeScreen);
    run(1);
    EXPECT_EQ(g_screens, std::vector{MatchScreen::fullTime});
}

TEST_F(MatchFlow, aBallPinnedToAPostIsCapturedOnce)
{
    for (int step = 0; step < 100; step++)
    {
        EVENT_post(GameEvent::postHit, FrameHitEvent{});
        EXPECT_LE(match().flow.channels[0].queued, 1);
        run(1);
    }
}

TEST_F(MatchFlow, everySequenceEndsWithEmptyHooks)
{
    for (int number = 0; number < kSequences; number++)
    {
        FLOW_queueSequence(FlowSequence(number));
        EXPECT_LT(framesUntilIdle(), 300) << number;
    }
}

TEST_F(MatchFlow, oneButtonSkipsOrPauses)
{
    MATCH_hooks.highlights.startReplay = [](ReplaySource) { return true; };
    MATCH_hooks.highlights.stepReplay = [] { return false; };
    FLOW_queueSequence(FlowSequence::nearMissReplay);
    run(49);
    EVENT_post(GameEvent::skipRequested); // too early
    run(10);
    EXPECT_TRUE(FLOW_isChannelActive());
    EVENT_post(GameEvent::skipRequested);
    EXPECT_EQ(framesUntilIdle(), 1);

    run(50);
    EVENT_post(GameEvent::skipRequested);
    EXPECT_EQ(g_screens, std::vector{MatchScreen::pause});
    EXPECT_TRUE(state.flags & kMatchHalted);
    EVENT_post(GameEvent::matchScreenClosed, ScreenEvent{MatchScreen::pause});
    framesUntilIdle();
    EXPECT_FALSE(state.flags & kMatchHalted);
    EXPECT_EQ(g_presentationsEnded, 0);

    CONTROL_assignController(0, 0);
    MATCH_hooks.isPadMissing = [](int) { return true; };
    run(100);
    EXPECT_EQ(g_screens.back(), MatchScreen::padMissing);
}

TEST_F(MatchFlow, aSetPlayIsChosenWithTheStickOrAfterFiveSeconds)
{
    CONTROL_assignController(0, state.restartTeam);
    auto& pad = match().controllers[0].snapshots[0].values;
    pad[23] = 3; // keys
    pad[0] = -1; // left
    CONTROL_updateStick(match().controllers[0]);
    state.restartKind = PlayState::freeKick;
    FLOW_queueSequence(FlowSequence::freeKickSetPlay);
    EXPECT_LT(framesUntilIdle(), 5); // a free kick without plays to choose from
    state.restartKind = PlayState::cornerKick;
    FLOW_queueSequence(FlowSequence::freeKickSetPlay);
    EXPECT_NEAR(framesUntilIdle(), 310, 3);
    EXPECT_EQ(state.setPlaySlot, 3);

    pad[8] = 1;                                     // cross
    CONTROL_assignController(1, state.restartTeam); // somebody else, whose player comes first in the line-up
    CONTROL_transferControl(match().controllers[1], *match().teams[state.restartTeam].players[0]);
    FLOW_queueSequence(FlowSequence::freeKickSetPlay);
    EXPECT_LT(framesUntilIdle(), 15);
    EXPECT_EQ(g_presentationsEnded, 3);
}

TEST_F(MatchFlow, onlinePausesAreLimitedAndALostPeerIsReportedOnce)
{
    VAR_setint("FORCE_ONLINE_BE_MODE", 1);
    MATCH_hooks.link.watch = [](void (*onDisconnect)(), void (*)()) { g_losePeer = onDisconnect; };
    FLOW_watchLink();
    INPUTSYS_resetsides();
    INPUTSYS_assignside(0, InputSide::home, 0);
    InputFrame pressed{};
    INPUTSYS_setexchange([&](MachineBlock (*)()) { return std::optional(pressed); });
    INPUTSYS_fetch();
    const auto askForPause = [&]
    {
        run(1600); // a pause closes by itself
        EVENT_post(GameEvent::skipRequested);
        return bool(state.flags & kMatchHalted);
    };
    state.playState = PlayState::open;
    EXPECT_FALSE(askForPause()); // without the ball
    EXPECT_TRUE(FLOW_getPauseNotice());
    EVENT_post(GameEvent::matchScreenShown, ScreenEvent{MatchScreen::periodBreak});
    EXPECT_FALSE(FLOW_getPauseNotice()); // a break does as well
    EXPECT_FALSE(askForPause());
    BALL_setPossessor(player(0, 4), Touch::plain);
    run(1);
    EXPECT_TRUE(state.flags & kMatchHalted);

    // Presses put off the end of a pause, but not for ever.
    INPUTSYS_setmode(InputMode::menu);
    pressed.machines[0].pads[0] = {
        .flags = PadBlock::present | PadBlock::analogue, .stickX = kStickCentre, .stickY = 0};
    INPUTSYS_fetch();
    run(4400);
    EXPECT_TRUE(state.flags & kMatchHalted);
    run(200);
    EXPECT_FALSE(state.flags & kMatchHalted);
    pressed = {};
    INPUTSYS_fetch();
    INPUTSYS_setexchange(nullptr);

    for (const bool granted : {true, true, false})
        EXPECT_EQ(askForPause(), granted);

    g_screens.clear();
    g_losePeer();
    run(5);
    EXPECT_EQ(g_screens, std::vector{MatchScreen::disconnected});
}

TEST_F(MatchFlow, theLeastShownCutSceneOfKindAndKeyIsChosen)
{
    static constexpr CutSceneEntry kLibrary[] = {{"won often", CutSceneKind::matchEnd, 5, 3},
                                                 {"won", CutSceneKind::matchEnd, 5, 1},
                                                 {"drawn", CutSceneKind::matchEnd, 12, 0},
                                                 {"wall", CutSceneKind::freeKick, 7, 0}};
    MATCH_hooks.cutScenes.library = [] { return std::span<const CutSceneEntry>(kLibrary); };
    EXPECT_EQ(FLOW_findCutScene(CutSceneKind::matchEnd), NIS_findCutSceneByName("DRAWN"));
    match().statistics.teams[1].goals = 1;
    EXPECT_EQ(FLOW_findCutScene(CutSceneKind::matchEnd), &kLibrary[1]);
    EXPECT_EQ(FLOW_findCutScene(CutSceneKind::freeKick), &kLibrary[3]); // of any key
    EXPECT_EQ(FLOW_findCutScene(CutSceneKind::injury), nullptr);
    VAR_setint("DISABLE_NIS", 1);
    EXPECT_EQ(FLOW_findCutScene(CutSceneKind::matchEnd), nullptr);
}

TEST_F(MatchFlow, aTournamentsCupIsLiftedAfterTheLastMatchOfTheFinal)
{
    constexpr int kFirstLeg = 0, kSecondLeg = 1, kSingleMatch = 3;
    constexpr int kHandshakes = 0, kLostWithCup = 3, kWonWithCup = 10; // keys of content/scenes
    VAR_setint("QUOR_GAME_MODE", int(CompetitionMode::custom));
    match().teams[0].humanControllers = 1;
    TEAMSHEET_get(1).firstLegGoals = 1;
    const auto keyAfter = [&](MatchType round, int leg, std::array<int, 2> goals)
    {
        VAR_setint("QUOR_MATCH_TYPE", int(round));
        VAR_setint("OPTIONS/LEG", leg);
        MATCH_setTieMode(leg == kSecondLeg ? TieMode::twoLegs : TieMode::drawStands);
        for (const int team : {0, 1})
            match().statistics.teams[team].goals = goals[team];
        return FLOW_cutSceneKey(CutSceneKind::matchEnd);
    };
    EXPECT_EQ(keyAfter(MatchType::semiFinal, kSingleMatch, {1, 0}), kHandshakes);
    EXPECT_EQ(keyAfter(MatchType::final, kSingleMatch, {1, 0}), kWonWithCup);
    EXPECT_EQ(keyAfter(MatchType::final, kFirstLeg, {1, 0}), kHandshakes);
    EXPECT_EQ(keyAfter(MatchType::final, kSecondLeg, {2, 0}), kWonWithCup); // also after a shoot-out
    EXPECT_EQ(keyAfter(MatchType::final, kSecondLeg, {2, 2}), kLostWithCup);
}

TEST_F(MatchFlow, aHeaderThatScoresIsKeptOnceAndInTime)
{
    constexpr int kFramesToGoal = 30, kUntilGoalIsKept = 60;
    MATCH_hooks.highlights.capture = [](const Highlight& moment) { g_kept.push_back(moment.kind); };
    EVENT_post(GameEvent::headerPlanned);
    framesUntilIdle();
    EXPECT_EQ(g_kept, std::vector{HighlightKind::nearMiss});

    EVENT_post(GameEvent::headerPlanned);
    run(kFramesToGoal);
    EVENT_post(GameEvent::goalAnnounced, GoalEvent{.scorer = player(0, 9)});
    run(kUntilGoalIsKept);
    EXPECT_EQ(g_kept, (std::vector{HighlightKind::nearMiss, HighlightKind::goal}));
    framesUntilIdle();
    EXPECT_EQ(g_kept.size(), 2);
}

TEST_F(MatchFlow, whoeverIsCalledOffIsNamedWhenHeGoes)
{
    MATCH_hooks.popups.enqueue = [](Popup popup, const PopupSubject&) { g_popups.push_back(popup); };
    MATCH_hooks.popups.reset = [] { g_popups.clear(); };
    const auto replace = [](int outId, int inId, SwapReaction reaction)
    {
        SUBST_swapPlayers(0, outId, inId);
        SUBST_findSwap(0, outId)->reaction = reaction;
    };
    replace(107, 112, SwapReaction::protest);
    SUBST_performPending();
    framesUntilIdle();
    EXPECT_EQ(g_popups, std::vector{Popup::playerOff}); // which says that he stays for now
    g_popups.clear();
    FLOW_settleFarewells(); // play goes on
    SUBST_performPending();
    framesUntilIdle();
    EXPECT_EQ(g_popups, (std::vector{Popup::playerOff, Popup::playerOn}));

    g_popups.clear();
    replace(108, 113, SwapReaction::farewell);
    replace(109, 114, SwapReaction::farewell);
    SUBST_performPending();
    framesUntilIdle();
    // The first one's name is gone when the picture shows the second.
    EXPECT_EQ(g_popups, (std::vector{Popup::playerOff, Popup::playerOn, Popup::playerOn}));

    // Without a scene, both are named when the ball is put back into play.
    g_popups.clear();
    match().substitutions.remaining[0] = 1;
    replace(110, 115, SwapReaction::none);
    SUBST_performPending();
    framesUntilIdle();
    EXPECT_TRUE(g_popups.empty());
    EVENT_post(GameEvent::restartSetUp);
    EXPECT_EQ(g_popups, (std::vector{Popup::playerOff, Popup::playerOn}));
}

TEST_F(MatchFlow, spectatorsLeaveAOneSidedMatchEarly)
{
    match().statistics.teams[0].goals = 3;
    state.clock.period = kSecondHalf;
    for (const auto& [percent, leave] : {std::pair(84, false), {86, true}})
    {
        state.clock.matchTime = 2 * state.periods[kFirstHalf].length * percent / 100;
        run(10);
        EXPECT_EQ(VAR_getfloat("CROWD_ATTENDANCE_PERCENT") < 100, leave);
    }
}
