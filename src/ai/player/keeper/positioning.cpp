/*
 * Runs a goalkeeper who has neither the ball nor a save under way. On each run AITASK_keeperAlert
 * first hands over to another task if he has the ball or his save has started, then waits on the
 * line at a penalty, guards the goal in open play, or takes his place for a restart. Guarding,
 * walls and corners go through takePlace, which steers him before his stance and step direction
 * are worked out. KeeperState carries the shot warning, the dive choice and the save plan from one
 * run to the next.
 */
#include "ai/player/keeper/positioning.h"

#include "ai/player/keeper/interception.h"
#include "ai/player/keeper/keeper.h"
#include "ai/player/keeper/keeper_view.h"
#include "ai/player/keeper/placement.h"
#include "ai/player/keeper/save_phase.h"
#include "ai/player/keeper/stance.h"
#include "ai/player/move_groups.h"
#include "ai/player/steering.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "match/control/controllers.h"
#include "match/control/handover.h"
#include "match/core/search.h"
#include "match/restarts/penalty.h"
#include "system/random.h"

// --- At a penalty

static void standOnGoalLine(MatchPlayer& keeper)
{
    constexpr float blend = 25;
    const Vector3 centre = match().pitch.goalCentres[keeper.team->defendedEnd];
    keeper.keeperStance = KeeperStance::alert;
    // At a penalty this is reached on every run of the task, so the move starts only when no alert
    // move is playing; otherwise it would begin again each time.
    if (!MOVEGROUP_isPlaying(keeper, kKeeperAlertGroups))
    {
        AI_placeStanding(keeper, centre, MATCHMATH_heading(centre, match().ball.position));
        MOVEGROUP_start(keeper, kKeeperAlertGroups, blend);
    }
    // He is put back on the centre even while the move goes on, so that any drift is undone before
    // the angle to the ball is taken below.
    ACTOR_of(keeper).setPosition(centre);
    AI_setSteerTarget(keeper, centre);
    AI_faceBall(keeper);
    KeeperState& state = GOALIE_stateOf(keeper);
    state.ballInHands = false;
    state.facingToThreat = PLAYER_angleToBall(keeper);
    GOALIE_noteStepDirection(keeper, StepDirection::standing);
}

void GOALIE_placeForPenalty(MatchPlayer& keeper)
{
    AITASK_reset(keeper);
    standOnGoalLine(keeper);
}

void AI_passControlToRestartPlayer(const MatchPlayer& player)
{
    // The player is left out of the search because he may himself be the nearest. Without a
    // controller or a team-mate nothing changes hands.
    const PlayerRef mate =
        TEAM_findNearestPlayer(player.team->index, match().ball.restartSpot, {.except = player});
    if (player.controller && mate)
        CONTROL_transferControl(*player.controller, *mate);
}

// With no human on the team a direction is drawn on every run, so the last draw stands. For a
// human on the keeper, a stick that gives no direction means middle while the referee is busy, and
// afterwards leaves the last push standing. If the human controls somebody else, this run only
// gives him the keeper, and the choice waits for a later one.
static void chooseDive(MatchPlayer& keeper)
{
    MatchTeam& team = *keeper.team;
    PenaltyDirection& choice = GOALIE_stateOf(keeper).penaltyDiveChoice;
    if (team.humanControllers == 0)
        choice = PenaltyDirection(RAND_next16() % kPenaltyDirections);
    else if (keeper.controller)
        // His last push since the whistle counts. Before it, he may still hold the stick from open play.
        choice = CONTROL_getThrowDirection(keeper).value_or(
            match().state.flags & kMatchRefereeBusy ? PenaltyDirection::middle : choice);
    else
        CONTROL_switchToTeamController(keeper, team.restartController); // a kick moves the turn on
}

static void awaitPenalty(MatchPlayer& keeper)
{
    keeper.keeperEngaged = true;
    if (keeper.team->index == match().state.restartTeam)
        return AI_standStill(keeper);
    standOnGoalLine(keeper);
    chooseDive(keeper);
}

// --- His stance

// Returns a stance that is the more alert the nearer the ball has come to his goal line, within his own
// third.
static KeeperStance GOALIE_ballZone(const MatchPlayer& keeper)
{
    const PitchModel& pitch = match().pitch;
    const float depth = pitch.halfLength - GOALIE_toTeamFrame(keeper, match().ball.position).z;
    if (depth < 0 || depth > pitch.thirdLength)
        return KeeperStance::relaxed;
    // Cuts the third into three equal bands. A ball at half its depth gives 1.5, so he is set;
    // nearer than a third of it he is alert, and beyond two thirds aggressive.
    const float part = 3 * depth / pitch.thirdLength;
    return part < 1 ? KeeperStance::alert : part < 2 ? KeeperStance::set : KeeperStance::aggressive;
}

// Hysteresis: he relaxes 240 units farther from the ball than he becomes alert.
static void updateAlertness(MatchPlayer& keeper)
{
    constexpr float ownBallRange = 1200, otherRange = 2640, hysteresis = 240;
    const PlayerRef holder = match().ball.possessor;
    const float range = holder && holder->team == keeper.team ? ownBallRange : otherRange;
    const float distance = PLAYER_distanceTo(keeper, match().ball.position);
    // In a stance he is tested only for leaving it, and out of one only for entering; in between,
    // the flag keeps its value. With an opponent on the ball he engages below 2640 units and lets
    // go above 2880, so at 2700 he stays as he is.
    if (MOVEGROUP_isKeeperStance(keeper) ? distance > range + hysteresis : distance < range)
        keeper.keeperEngaged = distance < range;
}

static void chooseStance(MatchPlayer& keeper)
{
    constexpr float running = 3;
    const PlayState play = match().state.playState;
    const PlayerRef holder = match().ball.possessor;
    if (PLAYER_getSpeed(keeper) >= running)
    {
        const auto isGoalward = [&](float heading)
        { return MATCHMATH_absWrapTurn(heading - GOALIE_upfieldHeading(keeper)) > 0.25f; };
        // Only when both headings lie more than a quarter turn from upfield is he running back.
        // Running any other way, he keeps the stance he had.
        if (isGoalward(ACTOR_of(keeper).getNodeFacing()) && isGoalward(PLAYER_getFacing(keeper)))
            keeper.keeperStance = KeeperStance::relaxed;
    }
    else
    {
        updateAlertness(keeper);
        const bool threatened = play == PlayState::open && holder && holder->team != keeper.team &&
                                !GOALIE_isBeaten(keeper, *holder);
        // A warned keeper keeps the stance that GOALIE_warnOfShot or takePlace gave him; without
        // this test the next run would overwrite it.
        if (!GOALIE_stateOf(keeper).shotWarned)
            keeper.keeperStance = threatened ? GOALIE_ballZone(keeper) : KeeperStance::relaxed;
    }
    // Comes last so that it overrides every choice above, including the stance that a running or
    // warned keeper has kept.
    if (play == PlayState::freeKick)
        keeper.keeperStance = KeeperStance::alert;
}

static StepDirection stepDirectionTo(const MatchPlayer& keeper, Vector3 target)
{
    constexpr float there = 32;
    // By FacingSector.
    constexpr StepDirection directions[] = {StepDirection::forward, StepDirection::back, StepDirection::right,
                                            StepDirection::left};
    if (PLAYER_distanceTo(keeper, target) < there)
        return StepDirection::standing;
    // The table is indexed by the sector's value, so its order must follow FacingSector.
    return directions[std::size_t(PLAYER_getFacingDifference(keeper, target))];
}

void GOALIE_warnOfShot(const MatchPlayer& kicker, MatchPlayer& keeper, float direction)
{
    constexpr float widestAngle = 1.0f / 18, sway = 16;
    const Vector3 position = PLAYER_getPosition(keeper);
    const float offLine =
        PLAYER_angleToPoint(kicker, GOALIE_goalCentre(keeper)) - PLAYER_angleToPoint(kicker, position);
    // Seen from the kicker, he must stand within a eighteenth of a turn, or 20 degrees, of the
    // goal's centre. Farther off, beaten or charging, he gets no warning and keeps his target.
    if (MATCHMATH_absWrapTurn(offLine) > widestAngle || GOALIE_isBeaten(keeper, kicker) ||
        keeper.task == Task::keeperCharge)
        return;
    // He sways away from the shot's side, as a keeper does before he pushes off.
    const Vector3 left = PLANE_offset(position, sway, PLAYER_getFacing(keeper) + 0.25f);
    const Vector3 right = PLANE_offset(position, sway, PLAYER_getFacing(keeper) - 0.25f);
    const auto offShot = [&](Vector3 point)
    { return MATCHMATH_absWrapTurn(direction - PLAYER_angleToPoint(kicker, point)); };
    // The point with the greater angle from the shot wins: if the left one is 0.01 turns off it
    // and the right one 0.03, he goes right. A tie goes left.
    AI_setSteerTarget(keeper, offShot(left) >= offShot(right) ? left : right);
    keeper.keeperStance = KeeperStance::set;
    GOALIE_stateOf(keeper).shotWarned = true;
}

// --- The idle task

static constexpr float kKeeperTopSpeed = 9;

// He faces the threat, unless `facesTarget` is set.
static void takePlace(MatchPlayer& keeper, Vector3 target, float speed, Vector3 threat,
                      bool facesTarget = false)
{
    KeeperState& state = GOALIE_stateOf(keeper);
    AI_setSpeed(keeper, speed);
    if (state.shotWarned &&
        MATCHMATH_absWrapTurn(PLAYER_angleToPoint(keeper, target) - PLAYER_getFacing(keeper)) > 0.25f)
        keeper.keeperStance = KeeperStance::alert;
    AI_setSteerTarget(keeper, target);
    AI_faceToward(keeper, facesTarget ? target : threat);
    // Taken towards the threat even when he faces his target, because the save search turns the
    // ball's path into the axes of his moves by this angle.
    state.facingToThreat = PLAYER_angleToPoint(keeper, threat);
    // Has to come before the update below, since it may change keeperEngaged, which decides there
    // between entering and leaving the stance.
    chooseStance(keeper);
    GOALIE_noteStepDirection(keeper, stepDirectionTo(keeper, target));
    MOVEGROUP_keeperUpdate(keeper, keeper.keeperEngaged ? StanceChange::enter : StanceChange::leave);
}

static void guardGoal(MatchPlayer& keeper)
{
    constexpr float insideLine = 160, shuffleSpeed = 1.5f, jogSpeed = 6;
    const float line = match().pitch.halfLength;
    KeeperThreat threat = GOALIE_buildThreat(keeper);
    // A threat beyond either goal line is pulled back to 160 units inside it, on the same side,
    // before a target is chosen from it.
    if (std::fabs(threat.point.z) > line)
        threat.point.z = std::copysign(line - insideLine, threat.point.z);
    const auto [target, gait] = GOALIE_chooseTarget(keeper, threat);
    // These two gaits are no places to stand at. The charge task takes over and learns from its
    // argument which of them it was.
    if (gait == KeeperGait::calledOut || gait == KeeperGait::charge)
        return AITASK_set(keeper, Task::keeperCharge, {.arguments = {int(gait)}});
    const float speed = gait == KeeperGait::shuffle ? shuffleSpeed
                        : gait == KeeperGait::jog   ? jogSpeed
                                                    : kKeeperTopSpeed;
    takePlace(keeper, target, speed, threat.point, gait == KeeperGait::runBack);
}

static void awaitRestart(MatchPlayer& keeper)
{
    constexpr float walkSpeed = 4.5f, wallTopSpeed = 7.5f;
    const MatchState& state = match().state;
    const Vector3 ball = match().ball.position;
    // Equal signs mean the same half. A ball exactly on the halfway line gives 0 and counts as
    // outside his half.
    const bool inHisHalf = ball.z * PLAYER_getPosition(keeper).z > 0;
    if (state.playState == PlayState::freeKick && state.flags & kMatchWallStands && inHisHalf)
    {
        // The task sets the limit to 9 on every run, so the lower one has to be set again each
        // time.
        ACTOR_of(keeper).setMaxSpeed(wallTopSpeed);
        return takePlace(keeper, GOALIE_wallTarget(keeper), walkSpeed, ball);
    }
    if (state.playState == PlayState::cornerKick && inHisHalf)
        return takePlace(keeper, GOALIE_cornerTarget(), walkSpeed, ball);
    constexpr float shuffleDistance = 288;
    AI_resumeSteering(keeper);
    AI_faceTravelOrBall(keeper, shuffleDistance);
    if (state.playState == PlayState::stoppage || state.playState == PlayState::offsideCalled ||
        state.playState == PlayState::afterGoal)
        AITASK_set(keeper, Task::stoppageGesture, {.runNow = true});
}

static void standIdle(MatchPlayer& keeper)
{
    constexpr float blend = 8;
    AI_standStill(keeper);
    AI_setSpeed(keeper, 0);
    if (const auto* stand = Animation::ANIM_findSequence("G_STAND"); stand && !AI_isMoveLocked(keeper))
        ACTOR_of(keeper).playSequence(*stand, PLAYER_getFacing(keeper), blend);
}

// Hands over to the task that a ball in his possession or a save under way needs, and tells whether it did.
static bool leaveAlertTask(MatchPlayer& keeper)
{
    KeeperState& state = GOALIE_stateOf(keeper);
    const bool hasBall = match().ball.possessor == keeper;
    if (!hasBall && !state.plan.saveStarted)
        return false;
    keeper.keeperEngaged = true;
    // planSave set this to the frame in which the move was due; a save that has started has
    // nothing left to wait for.
    if (!hasBall)
        state.holdUntilFrame = 0;
    const Task saving = state.plan.preMoveRunning ? Task::keeperPrepare : Task::keeperStepToTarget;
    AITASK_set(keeper, hasBall ? Task::keeperWithBall : saving, {.runNow = true});
    return true;
}

static void AITASK_keeperAlert(MatchPlayer& keeper)
{
    if (!keeper.isKeeper()) // he has just changed places with an outfield player
        return AITASK_set(keeper, Task::openPlay);
    const PlayState play = match().state.playState;
    const BallState& ball = match().ball;
    KeeperState& state = GOALIE_stateOf(keeper);
    if (ball.possessor != keeper)
        state.ballInHands = false;
    ACTOR_of(keeper).setMaxSpeed(kKeeperTopSpeed);
    if (keeper.subState == 0)
    {
        keeper.keeperEngaged = true;
        keeper.subState = 1;
    }
    // Must precede leaveAlertTask, which would otherwise still act on a plan from before the
    // stoppage. A plan at a free kick is kept.
    if (!GOALIE_isBallInPlay() && play != PlayState::freeKick)
        state.plan.cancel();
    if (leaveAlertTask(keeper))
        return;
    if (GOALIE_isFacingPenalty())
        return awaitPenalty(keeper);
    // Penalties have returned above, so this clears an old dive choice at other stoppages, while
    // in open play the choice outlives the kick.
    if (!GOALIE_isBallInPlay())
        state.penaltyDiveChoice = PenaltyDirection::middle;
    // One bit for each team: a value of 2 idles only the team with index 1.
    if (GOALIE_tuning().idleTeams & 1 << keeper.team->index)
        return standIdle(keeper);
    if (state.plan.savePending && GOALIE_awaitPlannedSave(keeper))
        return;
    // He plans only for a loose ball, and for the kick noted in chargeKick only once the ball has
    // bounced.
    if (!ball.possessor && !AI_isMoveLocked(keeper) &&
        (ball.bouncesConsumed > 0 || state.chargeKick != ball.kickCount))
        GOALIE_planInterception(keeper);
    if (play == PlayState::open)
        guardGoal(keeper);
    else
        awaitRestart(keeper);
}

static const TaskRegistration kKeeperAlertTask(Task::keeperAlert, {.run = AITASK_keeperAlert});
