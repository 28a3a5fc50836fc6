/*
 * Plays short scenes of a simulated match and checks what the players' tasks make of them:
 * switching, timed runs, restarts, celebrations, injuries and the choice of a pass. The fixture
 * brings both teams into open play. A test then puts players in place, sets a task, a play state
 * or the ball, and steps frames before it reads back the task, the move group or the position.
 * Because the scenes depend on exact frame counts, some tests freeze the match and drive the
 * actors themselves. The order of the steps matters, since later checks often build on the state
 * that earlier ones left.
 */
#include "ai/player/tasks/tasks.h"

#include "../match/two_teams.h"
#include "ai/player/move_groups.h"
#include "ai/player/tasks/forward_run.h"
#include "ai/player/tasks/gestures.h"
#include "ai/team/formation/slots.h"
#include "match/assist/receiver_rating.h"
#include "match/ball/possession.h"
#include "match/body/injuries.h"
#include "match/control/controllers.h"
#include "match/control/handover.h"
#include "match/control/stick_run.h"
#include "match/core/debug_switches.h"
#include "match/core/movement.h"
#include "match/restarts/keep_away.h"
#include "match/rules/clock.h"

namespace
{

// In open play, with everybody at his place for the kick-off.
class Tasks : public TwoTeams
{
protected:
    // The players are placed before the restart event is posted, and two frames are stepped so
    // that a test's body begins with the event already behind it.
    Tasks()
    {
        begin();
        for (const MatchPlayer& each : match().players)
            AI_placeStanding(each, FORMATION_slotTarget(each, PlayState::kickOff), 0);
        EVENT_post(GameEvent::restartTaken);
        run(2);
    }
    // Steps the whole simulation, tasks included, one frame at a time. Tests that must keep the
    // tasks out of it advance the actors directly instead.
    static void run(int frames)
    {
        while (frames-- > 0)
            BE_stepsim();
    }

    // These references are bound before the constructor's body runs, thus before begin(), and rely
    // on the players staying at the same address.
    MatchPlayer &keeper = player(0, 0), &runner = player(0, 9);
};

// A z multiplied by this grows towards the goal that team 0 attacks, whichever end that is.
// Multiplying an upfield distance by it gives the z to place somebody at.
float forwardOfHome()
{
    return TEAM_forwardSign(match().teams[0]);
}

} // namespace

TEST_F(Tasks, SwitchesAreMappedOrRefused)
{
    using enum Task;
    // A request may be mapped to another task: marking becomes openPlay for the runner in open
    // play, and a restart position becomes keeperAlert for the keeper. While injury frames remain,
    // injuredDown refuses openPlay but yields to injuryStoppage, which does not go back to
    // injuredDown. The same 30 frames do not hold somebody who is in waitInjured.
    const struct
    {
        MatchPlayer& who;
        Task from;
        int lockFrames;
        Task wanted, result;
    } cases[] = {{runner, watchBall, 0, markingPosition, openPlay},
                 {keeper, watchBall, 0, restartPosition, keeperAlert},
                 {runner, injuredDown, 30, openPlay, injuredDown},
                 {runner, injuredDown, 30, injuryStoppage, injuryStoppage},
                 {runner, injuryStoppage, 30, injuredDown, injuryStoppage},
                 {runner, waitInjured, 30, openPlay, openPlay}};
    for (const auto& c : cases)
    {
        AITASK_start(c.who, c.from);
        // Written after the task has started, so that the row's own value is the one AITASK_set()
        // finds.
        c.who.injuryLockFrames = c.lockFrames;
        AITASK_set(c.who, c.wanted);
        EXPECT_EQ(c.who.task, c.result) << int(c.from) << " to " << int(c.wanted);
    }
    // The last row left the runner in openPlay, so this asks for the task he already has. The 3 is
    // a mark that would be lost if the task began anew.
    runner.subState = 3;
    AITASK_set(runner, openPlay);
    EXPECT_EQ(runner.subState, 3) << "the same task goes on";

    // A reset wipes the task's data, hence the 7 to be cleared, and also takes the ball from the
    // player.
    BALL_setPossessor(keeper, Touch::plain);
    AITASK_data<int>(keeper) = 7;
    AITASK_reset(keeper);
    EXPECT_EQ(AITASK_data<int>(keeper), 0);
    EXPECT_FALSE(match().ball.possessor);
}

TEST_F(Tasks, ARaisedArmComesDownAfterASecondEvenInAFrozenMatch)
{
    BALL_setPossessor(player(0, 5), Touch::plain);
    AI_placeStanding(runner, {}, 0);
    ACTOR_of(runner).setMoveTarget({0, 0, 3000}, true);
    ACTOR_of(runner).setSpeed(6);
    BESIM_freeze();
    // The callback is due after 20 frames and the arm stays up for 60 more. So it is still up
    // after 79 frames and he is back in the run group after 80.
    PLAYER_setTimedCallback(runner, 20, TimedCallback::armUpForRun);
    run(79);
    EXPECT_TRUE(MOVEGROUP_isPlaying(runner, kArmUpGroup));
    run(1);
    EXPECT_TRUE(MOVEGROUP_isPlaying(runner, kRunGroup));
}

TEST_F(Tasks, ARaisedArmComesDownWhateverTheRunnerDoesMeanwhile)
{
    Animation::VORNActor& actor = ACTOR_of(runner);
    // goOn undoes what change did, so that each case ends at a run. A new run needs no undoing.
    const struct
    {
        const char* what;
        std::function<void()> change, goOn;
    } cases[] = {
        {"is sent on another run", [&] { AI_beginRunToPoint(runner); }, [] {}},
        {"slows to a walk", [&] { actor.setSpeed(1); }, [&] { actor.setSpeed(6); }},
    };
    BESIM_freeze(); // no task of his may interfere
    actor.setAutoGait(true);
    // AI_beginRunToPoint() is handed only the player, so the point has to be stored in him
    // beforehand.
    runner.runTarget = {0, 0, 3000};
    // Stands in for a frame of the frozen match: the clock is counted up first, then the actors
    // move, then the runner's callbacks get their turn.
    const auto move = [&](int frames)
    {
        while (frames-- > 0)
        {
            match().state.clock.frame++;
            BESIM_advanceActors(1);
            PLAYER_runCallbacks(runner);
        }
    };
    for (const auto& c : cases)
    {
        BALL_setPossessor(player(0, 5), Touch::plain);
        AI_placeStanding(runner, {}, 0);
        actor.setMoveTarget({0, 0, 3000}, true);
        actor.setSpeed(6);
        move(60);
        MOVEGROUP_armUpForRun(runner);
        move(5);
        EXPECT_TRUE(MOVEGROUP_isPlaying(runner, kArmUpGroup)) << c.what;
        c.change();
        // With the 5 frames before the change this makes 60 since the arm went up, the time after
        // which it has to be down.
        move(55);
        c.goOn();
        // Looks at each of the next 40 frames, not just the last, because the arm must not go up
        // again when he picks up his run.
        for (int frame = 0; frame < 40; frame++)
        {
            EXPECT_FALSE(MOVEGROUP_isPlaying(runner, kArmUpGroup)) << c.what;
            move(1);
        }
        EXPECT_TRUE(MOVEGROUP_isPlaying(runner, kRunGroup)) << c.what;
    }
}

TEST_F(Tasks, AHumanRunsSprintsAndStopsByTheStick)
{
    CONTROL_assignController(0, 0);
    MatchController& controller = match().controllers[0];
    MatchPlayer& human = *controller.player;
    // Holds the buttons for 70 frames and returns the speed reached. The player carries on from
    // the previous call, so the order of the three calls counts: run, sprint, then stop out of the
    // sprint.
    const auto speedAfterHolding = [&](std::uint16_t buttons)
    {
        // The whole history gets the same snapshot, so the buttons look held and not newly
        // pressed. The second stick is centred to give no direction of its own.
        controller.snapshots.fill(PADSNAPSHOT_decode({.flags = PadBlock::present,
                                                      .buttons = buttons,
                                                      .secondX = kStickCentre,
                                                      .secondY = kStickCentre}));
        for (int frame = 0; frame < 70; frame++)
        {
            BESIM_advanceActors(1);
            CONTROL_updateAll();
            PLAYER_runCallbacks(human);
        }
        return PLAYER_getSpeed(human);
    };
    EXPECT_NEAR(speedAfterHolding(Button::right), 6, 0.1);
    EXPECT_NEAR(PLAYER_getFacing(human), controller.stickDirection, 0.01);
    EXPECT_NEAR(speedAfterHolding(Button::right | Button::R1), ACTOR_of(human).getMaxSpeed(), 0.1);
    EXPECT_EQ(speedAfterHolding(0), 0);
}

TEST_F(Tasks, ATimedRunWaitsAtTheOffsideLineAndEndsBeyondIt)
{
    BALL_setPossessor(player(0, 5), Touch::plain);
    match().debug.frozenTeams = 2;
    run(2);
    // Measured along the home team's direction of attack, so that "beyond the line" means a larger
    // number at either end.
    const float line = PLAYER_getPosition(*match().teams[1].deepestOutfield).z * forwardOfHome();
    // Starts the runner 40 short of the line with a target far past it and counts the frames until
    // he leaves the task, which should happen about 40 beyond the line. The limit of 500 ends the
    // loop if he never does.
    const auto framesOfRun = [&](int wait)
    {
        AI_placeStanding(runner, {500, 0, (line - 40) * forwardOfHome()}, 0);
        runner.runTarget = {500, 0, 3000 * forwardOfHome()};
        runner.runStage = 3;
        runner.runDuration = wait;
        AITASK_set(runner, Task::runToPoint);
        int frames = 0;
        for (; runner.task == Task::runToPoint && frames < 500; frames++)
            run(1);
        EXPECT_NEAR(PLAYER_getPosition(runner).z * forwardOfHome() - line, 40, 10);
        return frames;
    };
    // The wait of 60 need not show in full: 40 extra frames are enough to prove that he held his
    // run.
    EXPECT_GT(framesOfRun(60), framesOfRun(0) + 40);
}

TEST_F(Tasks, OpponentsKeepAwayFromAFreeKick)
{
    state.playState = PlayState::freeKick;
    state.restartTeam = 1;
    state.flags |= kMatchStoppage;
    match().ball.restartSpot = {};
    // The ball lies at the origin. A target too close to it is moved out to 528 on its own side,
    // and a path that would cross the area ends at its near edge, 480. Whoever already stands
    // inside may leave, so 900 is kept. A target on the spot itself has no side, and is moved 528
    // towards the runner's own goal.
    const struct
    {
        Vector3 from, target, result;
    } cases[] = {{{600, 0, 0}, {400, 0, 0}, {528, 0, 0}},
                 {{600, 0, 0}, {-900, 0, 0}, {480, 0, 0}},
                 {{100, 0, 0}, {900, 0, 0}, {900, 0, 0}},
                 {{600, 0, 0}, {}, {0, 0, -528 * forwardOfHome()}}};
    for (const auto& c : cases)
    {
        AI_placeStanding(runner, c.from, 0);
        ACTOR_of(runner).setMoveTarget(c.target, true);
        PLAYER_keepAwayFromRestart(runner);
        EXPECT_LT(VEC3_distance(ACTOR_of(runner).getMoveTarget(), c.result), 0.1f) << c.target.x;
    }
}

TEST_F(Tasks, PlayersCelebrateOrMournAGoalAndReturnWhenPlayResumes)
{
    // With an own goal the scorer is still the runner, but the joy changes sides: he and his mate
    // mourn while the opponent celebrates.
    for (const bool ownGoal : {false, true})
    {
        MatchPlayer &mate = player(0, 8), &opponent = player(1, 8);
        for (const MatchPlayer* each : {&runner, &mate, &opponent})
            AI_placeStanding(*each, {float(each->slot * 50), 0, 0}, 0);
        state.scorer = runner;
        state.ownGoalPlayer = ownGoal ? PlayerRef(runner) : PlayerRef();
        RULES_setPlayState(1, PlayState::afterGoal);
        run(56);
        const auto rejoices = [](const MatchPlayer& each)
        { return (ACTOR_of(each).getCurrentSequence().flags & 0x200) != 0; };
        // All three must be held in their reaction, or the sequences read below would not be the
        // ones that belong to the goal.
        EXPECT_TRUE(AI_isMoveLocked(runner) && AI_isMoveLocked(mate) && AI_isMoveLocked(opponent));
        EXPECT_EQ(rejoices(runner), !ownGoal);
        EXPECT_EQ(rejoices(mate), !ownGoal);
        EXPECT_EQ(rejoices(opponent), ownGoal);
        RULES_setPlayState(1, PlayState::open);
        run(1);
        EXPECT_EQ(runner.task, Task::openPlay);
    }
}

TEST_F(Tasks, ASeriousInjuryHandsControlOnAndLeavesALimp)
{
    CONTROL_assignController(0, 0);
    // Refers to the player himself, so it still means the injured man after the controller has
    // moved on to somebody else.
    MatchPlayer& hurt = *match().controllers[0].player;
    BODY_injurePlayer(hurt, {.severity = InjurySeverity::serious});
    run(2);
    EXPECT_FALSE(hurt.controller);
    run(330);
    EXPECT_EQ(hurt.task, Task::openPlay);
    EXPECT_TRUE(MOVEGROUP_isPlaying(hurt, kLowerInjuryGroup));

    // Slots 1 to 3 use up the team's allowance, so the fourth injury leaves its player available.
    for (int slot = 1; slot <= 4; slot++)
        BODY_injurePlayer(player(1, slot), {.severity = InjurySeverity::serious});
    EXPECT_TRUE(player(1, 3).flags & kPlayerUnavailable);
    EXPECT_FALSE(player(1, 4).flags & kPlayerUnavailable) << "a team suffers three at most";
}

TEST_F(Tasks, KeepersAndDefendersNearTheirGoalAreNeverInjured)
{
    // At 100 the roll cannot fail by chance, and a refusal can only come from the rules about who
    // and where. The value has to be popped at the end, or it would stay for later tests.
    VAR_pushint("INJURY_PERCENTAGE", 100);
    place(0, 9, 0, 0);
    EXPECT_TRUE(BODY_rollInjuryOnContact(runner, player(1, 3)));
    EXPECT_FALSE(BODY_rollInjuryOnContact(runner, player(1, 0)));
    // Only the runner's place differs from the first roll, so it is his being deep in his own half
    // that rules the injury out.
    place(0, 9, 0, -2000 * forwardOfHome());
    EXPECT_FALSE(BODY_rollInjuryOnContact(runner, player(1, 3)));
    VAR_popint("INJURY_PERCENTAGE");
}

TEST_F(Tasks, PassesAreChosenByBearingAndRatedByTheirLane)
{
    // Sends everybody far behind the runner, so that only those placed afterwards can matter to
    // the choice or the lane.
    for (int slot = 0; slot < 11; slot++)
        for (const int team : {0, 1})
            place(team, slot, 0, -3000);
    place(0, 9, 0, 0);
    place(0, 1, 400, 300); // at the ideal distance, but 53 degrees off
    place(0, 2, 0, 800);
    EXPECT_EQ(PLAYER_pickTeammateByBearing(runner, 0, BearingSearch::shortPass), player(0, 2));

    // Rates the same pass anew on each call. One opponent is moved between the calls: with nobody
    // near, the rating is 1; in the lane close to its start, 0.3; right beside the receiver, 0.
    const auto rating = [&] { return ASSIST_rateReceiver({0, 0, 800}, {}, 40, player(0, 2), 1.0f / 24); };
    EXPECT_FLOAT_EQ(rating(), 1);
    place(1, 1, 0, 50);
    EXPECT_NEAR(rating(), 0.3, 0.01);
    place(1, 1, 50, 800);
    EXPECT_EQ(rating(), 0);
}
