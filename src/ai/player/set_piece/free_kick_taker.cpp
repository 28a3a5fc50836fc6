// The taker of a direct free kick (Task::freeKickTaker): he aims, steps to the start of the run-up that suits
// his curl, and shoots.

#include "ai/player/keeper/keeper_state.h"
#include "ai/player/receive/receive_plan.h"
#include "ai/player/set_piece/free_kick_aim.h"
#include "ai/player/set_piece/set_pieces.h"
#include "ai/player/set_piece/state.h"
#include "ai/player/set_piece/takers.h"
#include "ai/team/levels.h"
#include "ai/team/messages.h"
#include "match/ball/flight.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/control/controllers.h"
#include "match/core/events.h"
#include "match/restarts/kick_displays.h"
#include "match/restarts/patience.h"
#include "system/random.h"

namespace
{

// Within this distance of the run-up's start the taker counts as having arrived.
constexpr float kAtRunUpStart = 16;

// The order matters: AITASK_freeKickTaker compares steps with < and keeps lining the taker up in
// each step before runUp.
enum class FreeKickStep
{
    waitForReferee,
    aim,
    stepToPlace,
    runUp,
    followThrough
};

// Lives in the taker's task data from the line-up to the shot. The strike is read before it is
// first computed, so it has to start as zeros: a curl of 0 gives a straight run-up, and a
// powerFactor of 0 tells aimFreeKick that the computer has yet to aim.
struct FreeKickTask
{
    RunUp runUp;
    FreeKickStrike strike;
    bool pressed;
};

// Runs each frame until the run-up begins. A person can change the curl while aiming, and the
// start of the run-up then moves, so target and heading are set anew each time.
void lineUpForShot(const MatchPlayer& taker, FreeKickTask& task)
{
    constexpr std::string_view kStance = "FREEKICK_MG";
    constexpr float kBlend = 10, kWalkingSpeed = 1.5f, kAcceleration = 0.1f;
    const std::uint32_t curl = task.strike.curl > 0   ? kRunUpCurlsLeft
                               : task.strike.curl < 0 ? kRunUpCurlsRight
                                                      : RunUpFlag{};
    task.runUp = SETPIECE_placeTaker(taker, curl, SETPIECE_kickPoint(), TEAM_attackedGoal(*taker.team));
    SETPIECE_runInGroup(taker, kStance, kBlend);
    ACTOR_of(taker).setMoveTarget(task.runUp.start,
                                  PLAYER_distanceTo(taker, task.runUp.start) < kAtRunUpStart);
    ACTOR_of(taker).setAcceleration(kAcceleration);
    AI_setSpeed(taker, kWalkingSpeed);
    AI_setHeadingValue(taker, task.runUp.facing);
}

// Returns true when the aim is final.
bool aimFreeKick(const MatchPlayer& taker, FreeKickTask& task)
{
    constexpr int kHumanPatience = 2000, kComputerAims = 70, kComputerKicks = 150;
    if (taker.controller)
    {
        // When patience runs out, a press is made for him, but only to start the meter. From then
        // on it runs by itself: with no press at all it locks at 100 and falls to 0, which ends as
        // an overpowered shot.
        const bool timedOut = taker.subStateFrames > TASK_humanPatience(kHumanPatience) &&
                              match().freeKickAim.phase <= MeterPhase::aiming;
        // The exchange uses the press up, so that one press cannot stop the meter twice.
        const bool done = SETPIECE_freeKickAimStep(taker, std::exchange(task.pressed, false) || timedOut);
        // Computed in every frame, not just the last, because lineUpForShot needs the current
        // curl. The rest of the strike counts only once the meter is done.
        task.strike = SETPIECE_freeKickPower(taker, true);
        return done;
    }
    // Draws the computer's aim once: afterwards powerFactor is at least 0.75, so later frames keep
    // the same shot until the kick is due.
    if (taker.subStateFrames >= kComputerAims && task.strike.powerFactor == 0)
    {
        SETPIECE_computerFreeKickAim(taker);
        task.strike = SETPIECE_freeKickPower(taker, false);
    }
    return taker.subStateFrames >= kComputerKicks;
}

// Only a well-struck shot tests the keeper, and then the less often the higher the level of difficulty is.
void challengeKeeper(const MatchPlayer& taker, const FreeKickStrike& strike)
{
    constexpr std::array kTestingChances = {0.8f, 0.6f, 0.4f, 0.2f};
    constexpr float kFirm = 0.85f, kWeak = 0.8f, kEasySave = 10, kHardSave = 0.3f;
    constexpr float kLongestRange = 1824, kNarrowestAngle = 0.45f, kNearMiddle = 0.75f;
    KeeperState& keeper = match().keepers[taker.team->opponent->index];
    // The draw runs from 0 to 1 in steps of 0.0001, so a chance of 0.8 at the lowest level makes
    // about four shots in five test the keeper.
    const bool testing = float(RAND_next16() % 10001) * 0.0001f < kTestingChances[DIFFICULTY_getLevel()];
    // The two wall flags hold only for the calls below and are cleared before returning. The
    // computer's strikes have wrongHeight set, so wallCatch stays false for them.
    keeper.wallCatch = strike.powerFactor >= kFirm && !strike.overpowered && !strike.wrongHeight;
    keeper.wallExact =
        std::fabs(match().freeKickAim.aimPoint.x) < kNearMiddle * PitchModel::kGoalMouthHalfWidth;
    BALL_steerShotToKeeper(taker, ShotKick::plain, 0,
                           strike.powerFactor < kWeak || !testing ? kEasySave : kHardSave);
    const Vector3 toGoal = TEAM_attackedGoal(*taker.team) - PLAYER_getPosition(taker);
    // The shot must also come from within 1824 and not from too narrow an angle: 400 to the side
    // of the goal, the depth has to exceed 180. The mark is the current kickCount, so this has to
    // run after the ball has been kicked.
    if (testing && !strike.overpowered && strike.powerFactor > kFirm &&
        MATCHMATH_planarLength(toGoal) <= kLongestRange &&
        std::fabs(toGoal.z) > kNarrowestAngle * std::fabs(toGoal.x))
        keeper.ignoredKick = match().ball.kickCount;
    keeper.wallCatch = keeper.wallExact = false;
}

// The order matters. The event is built first, to keep the position from which the ball was
// struck. The drag is set before the launch is computed, because the solver works with the ball's
// constants, and the override lasts through the keeper's test.
void shootFreeKick(MatchPlayer& taker, const FreeKickTask& task)
{
    constexpr int kReportedPower = 50;
    const PlayEvent kick = {.player = taker,
                            .subKind = int(KickKind::shot),
                            .value = kReportedPower,
                            .team = taker.team->index,
                            .position = match().ball.position};
    AITASK_goToStep(taker, FreeKickStep::followThrough);
    EVENT_post(GameEvent::restartTaken);
    BALL_clearPossessor(taker);
    const FreeKickFlight flight = SETPIECE_freeKickFlight(match().setPiece.play.location);
    BALL_setDrag(flight.dragY, flight.dragXZ, flight.gravity);
    const FreeKickLaunch launch = SETPIECE_freeKickVelocity(taker, task.strike, flight);
    BALL_kickWithVelocity(launch.velocity, taker, kKickShot, launch.spin, 0);
    // Read straight after the kick, before challengeKeeper steers the shot.
    const bool onTarget = BALL_isSecondPathMarkValid();
    challengeKeeper(taker, task.strike);
    // Not before the keeper's test: he saves most shots like one that has been recorded already.
    STATS_recordShot(taker, onTarget);
    BALL_endDragOverride();
    taker.struckKickCount = match().ball.kickCount;
    SETPIECE_setKickFrame();
    EVENT_post(GameEvent::kickMade, kick);
    EVENT_post(GameEvent::freeKickDelivered, kick);
}

// The contact frame of the chosen move is handed to the second taker and the standing players, so
// that their moves are timed to the same kick.
void startShotRunUp(MatchPlayer& taker, FreeKickTask& task)
{
    const int frames = SETPIECE_contactFrame(SETPIECE_sequence(task.runUp.move));
    AIMSG_cancel(taker, AiMessageType::freeKickAim);
    match().freeKickAim.phase = MeterPhase::none;
    SETPIECE_releaseSecondTaker(frames);
    SETPIECE_timeStandMoves(frames);
    SETPIECE_beginRunUp(taker, task.runUp);
    AITASK_goToStep(taker, FreeKickStep::runUp);
}

// Runs once a frame, one step at a time. A set piece that is broken up ends the task in any step
// but the last; the follow-through ends when the move no longer locks him.
void AITASK_freeKickTaker(MatchPlayer& taker)
{
    constexpr int kSettleFrames = 60, kLongestWalk = 240, kCameraReturns = 45;
    FreeKickTask& task = AITASK_data<FreeKickTask>(taker);
    const FreeKickStep step = AITASK_step<FreeKickStep>(taker);
    if (step == FreeKickStep::followThrough ? !AI_isMoveLocked(taker) : SETPIECE_isBrokenUp())
        return AITASK_finish(taker);
    if (step < FreeKickStep::runUp)
    {
        // Tried again in each frame before the run-up, so a taker who had no controller can still
        // get one and aim himself.
        if (!taker.controller)
            CONTROL_switchToTeamController(taker, taker.team->restartController);
        lineUpForShot(taker, task);
    }
    else if (SETPIECE_now() - task.runUp.kickFrame +
                 SETPIECE_contactFrame(SETPIECE_sequence(task.runUp.move)) ==
             kCameraReturns)
        MATCH_hooks.camera.setShot({.shot = CameraShot::openPlay});
    switch (step)
    {
    case FreeKickStep::waitForReferee:
        if (!SETPIECE_isReady())
            return;
        // Drops presses made while waiting for the referee, which would otherwise start the meter
        // at once.
        task.pressed = false;
        match().state.restartWaiting = true;
        return AITASK_goToStep(taker, FreeKickStep::aim);
    case FreeKickStep::aim:
        if (!aimFreeKick(taker, task))
            return;
        match().state.restartWaiting = false;
        EVENT_post(GameEvent::setPieceKicked);
        return AITASK_goToStep(taker, FreeKickStep::stepToPlace);
    case FreeKickStep::stepToPlace:
        // Near the start he settles for 60 frames. If he has not got there, the run-up begins
        // after 240 frames anyway, so the restart cannot hang.
        if (taker.subStateFrames >=
            (AI_distanceToTarget(taker) < kAtRunUpStart ? kSettleFrames : kLongestWalk))
            startShotRunUp(taker, task);
        return;
    case FreeKickStep::runUp:
        if (SETPIECE_now() >= task.runUp.kickFrame)
            shootFreeKick(taker, task);
        return;
    case FreeKickStep::followThrough:
        return;
    }
}

const TaskRegistration kFreeKickTakerTask(Task::freeKickTaker,
                                          {.run = AITASK_freeKickTaker, .leave = SETPIECE_endTakerTask});

} // namespace

// The controller comes before the reset, which derives the first phase from it. The taker is
// placed at his start at once instead of walking there, and the task then runs its first step in
// the same call.
void AI_startFreeKickTaker(MatchPlayer& taker)
{
    SETPIECE_becomeTaker(taker, Task::freeKickTaker);
    CONTROL_switchToTeamController(taker, taker.team->restartController);
    SETPIECE_resetFreeKickAim(taker);
    if (taker.controller)
        AIMSG_post(taker, std::numeric_limits<std::int16_t>::max(), AiMessageType::freeKickAim);
    FreeKickTask& task = AITASK_data<FreeKickTask>(taker);
    lineUpForShot(taker, task);
    AI_placeStanding(taker, task.runUp.start, task.runUp.facing);
    EVENT_post(GameEvent::setPieceTakerReady);
    AITASK_freeKickTaker(taker);
}

void SETPIECE_pressFreeKickButton(MatchPlayer& taker)
{
    // The task data has this type only while this task runs; without the check the write would
    // land in another task's data.
    if (taker.task == Task::freeKickTaker)
        AITASK_data<FreeKickTask>(taker).pressed = true;
}
