#include "match/core/player_frame.h"

#include "ai/player/tasks/tasks.h"
#include "ai/team/messages.h"
#include "geom2d/measure.h"
#include "match/core/actors.h"
#include "match/core/attributes.h"
#include "match/core/match.h"

// Stand-in: waits for the task table.
void PLAYER_chooseDefaultTask(MatchPlayer&) {}

void PLAYER_updateFrame(MatchPlayer& player)
{
    match().state.runningPlayer = player;
    player.flags &= ~(kPlayerShown | kPlayerNumberShown | kPlayerPointedAt);
    AITASK_runFrame(player);
    PLAYER_postStatus(player);
    PLAYER_updateConditionFrame(player);
}

// Stand-in: waits for the players' steering.
void PLAYER_updatePhysics(MatchPlayer&) {}

static bool hasBall(const MatchPlayer& player)
{
    const BallState& ball = match().ball;
    return (ball.possessor ? ball.possessor : ball.previousPossessor) == player;
}

// While one man faces the keeper, a side of several people shows only those two.
static bool isHiddenAtPenalty(const MatchPlayer& player)
{
    const MatchState& state = match().state;
    const bool penalty = state.playState == PlayState::penaltyKick ||
                         state.playState == PlayState::shootoutKick ||
                         state.playState == PlayState::shootoutKickInPlay;
    return penalty && player.team->humanControllers > 1 && !player.isKeeper() && state.marker.taker != player;
}

void PLAYER_postStatus(const MatchPlayer& player)
{
    if (player.team->humanControllers == 0 || isHiddenAtPenalty(player))
        return;
    const BallState& ball = match().ball;
    if (player.controller)
    {
        const bool near = ball.possessor == player || ball.previousPossessor == player;
        AIMSG_post(player, 1, near ? AiMessageType::controlledWithBall : AiMessageType::controlled,
                   float(player.controller.number()), player.energy * 100);
    }
    if (player.team->humanControllers > 1 ? hasBall(player) : bool(player.controller))
        AIMSG_post(player, 1, AiMessageType::playerPanel, player.energy, STATS_hasCard(player),
                   bool(player.flags & kPlayerUnavailable),
                   float(PLAYER_getAttribute(player, Attribute::morale)) * 0.01f);
}

void PLAYER_resetForSituation(MatchPlayer& player, Vector3 point)
{
    constexpr int longAgo = -1000;
    Animation::VORNActor& actor = ACTOR_of(player);
    actor.setPosition(point);
    actor.setFacing(MATCHMATH_heading(point, match().ball.position));
    actor.setMoveTarget(point, true);
    player.timedCallback = TimedCallback::none;
    player.timedCallbackFrame = -1;
    player.marks = player.markedBy = player.marker = player.markingTarget = nullptr;
    player.lastGainFrame = player.lastRoleUpdate = player.noStrikeFrame = player.noPairingFrame = longAgo;
    player.struckBodyPart = -1;
    player.bodyPartEnabled.fill(true);
    player.headLookKind = player.headLookCountdown = 0;
    player.energy = 1;
    player.flags &= ~(kPlayerExcluded | kPlayerNotInPlace);
    AITASK_reset(player);
}

void PLAYER_parkOffPitch(MatchPlayer& player)
{
    const PitchModel& pitch = match().pitch;
    ACTOR_of(player).setPosition(
        {2 * pitch.halfWidth, 0, player.team->defendedEnd ? pitch.penaltyAreaLine : -pitch.penaltyAreaLine});
}
