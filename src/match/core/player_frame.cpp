/*
 * Does the per-frame work of one player outside his task: debug and practice parking, keeper
 * flags, callbacks, status messages for the display and condition. PLAYER_updateFrame() runs these
 * in a fixed order, while PLAYER_updatePhysics() handles head and injured walk separately.
 * PLAYER_resetForSituation() puts a player back to a fresh state at a given point. Parking moves a
 * player out of the way without taking him off the team's list.
 */
#include "match/core/player_frame.h"

#include "ai/player/move_groups.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/messages.h"
#include "geom2d/measure.h"
#include "match/body/bearing.h"
#include "match/core/actors.h"
#include "match/core/attributes.h"
#include "match/core/debug_switches.h"
#include "match/core/match.h"
#include "system/settings.h"

static void updateKeeperEngagement(MatchPlayer& keeper)
{
    const Task task = keeper.task;
    keeper.flags &= ~kPlayerNotInPlace;
    // While he is alert or charging, the flag keeps the value it had before, so those two tasks
    // neither start nor end his engagement.
    if (task != Task::keeperAlert && task != Task::keeperCharge)
        keeper.keeperEngaged = task != Task::stoppageIdle && task != Task::shootoutKick &&
                               task != Task::stoppageGesture && task != Task::shortFreeKick;
}

static void parkBehindGoal(const MatchPlayer& player)
{
    // Doubling the goal line's z keeps its sign, so he lands well behind his own goal: from -1000
    // to -2000.
    ACTOR_of(player).setPosition({0, 0, 2 * match().pitch.goalLineZ[player.team->defendedEnd]});
}

static void parkForDebugging(const MatchPlayer& player)
{
    const DebugSwitches& debug = match().debug;
    const bool watched = player.slot == DebugSwitches::kWatchedSlot;
    // Single player wins over one on one and leaves just the watched slot of team 0. One on one
    // leaves that slot in both teams and the keepers, and applies in open play alone.
    if (debug.singlePlayer
            ? !watched || player.team->index != 0
            : debug.oneOnOne && !watched && !player.isKeeper() && match().state.playState == PlayState::open)
        parkBehindGoal(player);
}

// A free kick without a set play is practised by the taker against the wall and the keeper alone.
static void PLAYER_parkForPractice(MatchPlayer& player)
{
    const MatchState& state = match().state;
    if (PRACTICE_isFreeKick(state.practiceMode) && !PRACTICE_isSetPlay(state.practiceMode) &&
        state.playState == PlayState::freeKick && player.task != Task::freeKickTaker &&
        player.task != Task::shortFreeKick && player.task != Task::setPiecePhase)
        PLAYER_parkOffPitch(player);
}

void PLAYER_updateFrame(MatchPlayer& player)
{
    // Set first, so that the calls below find this player as the running one.
    match().state.runningPlayer = player;
    parkForDebugging(player);
    if (player.isKeeper())
        updateKeeperEngagement(player);
    else
        PLAYER_parkForPractice(player);
    // Cleared before the callbacks and messages, so that a display flag set by them lasts until
    // this player's next frame.
    player.flags &= ~(kPlayerShown | kPlayerNumberShown | kPlayerPointedAt);
    PLAYER_runCallbacks(player);
    PLAYER_postStatus(player);
    PLAYER_updateConditionFrame(player);
}

void PLAYER_updatePhysics(MatchPlayer& player)
{
    PLAYER_updateHeadTracking(player);
    PLAYER_updateInjuredWalk(player);
}

static bool hasBall(const MatchPlayer& player)
{
    const BallState& ball = match().ball;
    // While the ball is loose its last possessor still counts, so the panel stays with him during
    // a pass.
    return (ball.possessor ? ball.possessor : ball.previousPossessor) == player;
}

// While one man faces the keeper, a side of several people shows only those two.
static bool isHiddenAtPenalty(const MatchPlayer& player)
{
    const MatchState& state = match().state;
    const bool penalty = state.playState == PlayState::penaltyKick ||
                         state.playState == PlayState::shootoutKick ||
                         state.playState == PlayState::shootoutKickInPlay;
    // A side with one person or none hides nobody here, and the keeper and the taker stay visible
    // in any case.
    return penalty && player.team->humanControllers > 1 && !player.isKeeper() && state.marker.taker != player;
}

void PLAYER_postStatus(const MatchPlayer& player)
{
    if (player.team->humanControllers == 0 || isHiddenAtPenalty(player))
        return;
    const BallState& ball = match().ball;
    if (player.controller)
    {
        // Wider than hasBall(): both the possessor and the one before him count, so two players
        // can pass this test at once.
        const bool near = ball.possessor == player || ball.previousPossessor == player;
        // Energy goes out here as a percentage, 0.5 as 50, but the panel message below takes it as
        // 0..1.
        AIMSG_post(player, 1, near ? AiMessageType::controlledWithBall : AiMessageType::controlled,
                   float(player.controller.number()), player.energy * 100);
    }
    // With several people on a side the panel follows the ball, even to a player whom the computer
    // runs. With one person it follows the player he controls.
    if (player.team->humanControllers > 1 ? hasBall(player) : bool(player.controller))
        AIMSG_post(player, 1, AiMessageType::playerPanel, player.energy, STATS_hasCard(player),
                   bool(player.flags & kPlayerUnavailable),
                   float(PLAYER_getAttribute(player, Attribute::morale)) * 0.01f);
}

void PLAYER_resetForSituation(MatchPlayer& player, Vector3 point)
{
    // Frame numbers set to this lie well before frame 0, so a wait counted from them is over at
    // once, even at the start of a match.
    constexpr int longAgo = -1000;
    AI_placeStanding(player, point, MATCHMATH_heading(point, match().ball.position));
    ACTOR_of(player).setLookEnabled(!VAR_getint("DISABLE_HEAD_TRACKING"));
    player.runDirection = {};
    player.timedCallback = TimedCallback::none;
    player.timedCallbackFrame = -1;
    player.marks = player.markedBy = player.marker = player.markingTarget = nullptr;
    player.lastGainFrame = player.lastRoleUpdate = player.noStrikeFrame = player.noPairingFrame = longAgo;
    player.tackle = {};
    player.struckBodyPart = -1;
    player.bodyPartEnabled.fill(true);
    player.headLookKind = HeadLook::ahead;
    player.headLookCountdown = 0;
    player.energy = 1;
    // kPlayerUnavailable is not cleared here, so an injured player is not made fit by the reset.
    player.flags &= ~(kPlayerExcluded | kPlayerNotInPlace);
    AITASK_reset(player);
}

void PLAYER_parkOffPitch(MatchPlayer& player)
{
    const PitchModel& pitch = match().pitch;
    // Twice the half width is well beside the pitch. The z puts him level with his own penalty
    // area, positive for end 1.
    ACTOR_of(player).setPosition(
        {2 * pitch.halfWidth, 0, player.team->defendedEnd ? pitch.penaltyAreaLine : -pitch.penaltyAreaLine});
}
