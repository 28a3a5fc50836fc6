/*
 * Decides from the match state what a player's actor does beside his task: where the head points,
 * which transitions and idles are allowed, and whether he limps. PLAYER_updateHeadTracking takes
 * one look target, from the holder's priorities, from a randomly drawn look in open play or from
 * the restart spot, and hands it to the actor with the idle settings. The drawn look and its
 * countdown live in the player and advance when a target is asked for, so ask once a step.
 * PLAYER_updateInjuredWalk works separately, by swapping move groups.
 */
#include "match/body/bearing.h"

#include "ai/player/move_groups.h"
#include "ai/player/tasks/task_table.h"
#include "match/body/injuries.h"
#include "match/core/hooks.h"
#include "match/core/movement.h"
#include "system/random.h"

static constexpr float kNearBall = 480;

// Tries a challenger in view, the goalkeeper, the receiver and any challenger, in that order. The
// last resort is the holder himself, so the result is never empty and the caller may dereference
// it.
static PlayerRef PLAYER_holderLookTarget(const MatchPlayer& holder)
{
    constexpr float close = 144, approaching = 384;
    const MatchTeam& opponents = *holder.team->opponent;
    const PlayerRef challenger = opponents.focusPlayer;
    if (challenger)
    {
        const Vector3 position = PLAYER_getPosition(*challenger);
        const float distance = MATCHMATH_octagonalDistance(PLAYER_getPosition(holder), position);
        const float bearing = PLAYER_angleToPoint(holder, position);
        // Angles are in turns: a close challenger counts up to 90 degrees either side of the body,
        // a farther one up to 60 degrees either side of the node's facing. At distance 200, one at
        // 50 degrees (0.139) is looked at, one at 70 degrees (0.194) is not.
        if ((distance < close && MATCHMATH_absWrapTurn(bearing - PLAYER_getFacing(holder)) < 0.25f) ||
            (distance < approaching &&
             MATCHMATH_absWrapTurn(bearing - ACTOR_of(holder).getNodeFacing()) < 1.0f / 6))
            return challenger;
    }
    // A challenger who is close but out of view still keeps the holder from looking at the
    // goalkeeper.
    const bool pressed = challenger && PLAYER_distanceTo(holder, PLAYER_getPosition(*challenger)) <= close;
    if (opponents.sheetGoalkeeper && !pressed &&
        FIELD_isInPenaltyArea(PLAYER_getPosition(holder), opponents.defendedEnd))
        return opponents.sheetGoalkeeper;
    if (const PlayerRef receiver = match().state.preferredReceiver)
        return receiver;
    return challenger ? challenger : PlayerRef(holder);
}

static void drawHeadLook(MatchPlayer& player)
{
    constexpr int leastFrames = 50, frameRange = 50;
    player.headLookCountdown -= match().state.clock.framesThisStep;
    if (player.headLookCountdown > 0)
        return;
    // A look lasts 50 to 99 frames.
    player.headLookCountdown = leastFrames + RAND_next16() % frameRange;
    player.headLookKind = HeadLook(RAND_next16() % int(HeadLook::count));
}

// Near a line there is nothing to see at the side, so the player draws another look.
static std::optional<Vector3> glanceSideways(MatchPlayer& player, float turn)
{
    constexpr float lineMargin = 720, distance = 480;
    // The margin is larger than the glance distance, so the point looked at does not lie beyond
    // the line.
    if (AI_isInsidePitch(PLAYER_getPosition(player), lineMargin))
        return PLANE_offset(PLAYER_getPosition(player), distance, PLAYER_getFacing(player) + turn);
    // A spent countdown makes the next drawHeadLook draw at once; until then the head gets no new
    // target.
    player.headLookCountdown = 0;
    return {};
}

static std::optional<Vector3> openPlayLookTarget(MatchPlayer& player)
{
    const BallState& ball = match().ball;
    drawHeadLook(player);
    switch (player.headLookKind)
    {
    case HeadLook::ball:
        return ball.position;
    case HeadLook::left:
        return glanceSideways(player, 0.25f);
    case HeadLook::right:
        return glanceSideways(player, -0.25f);
    case HeadLook::marker:
        // A missing marker falls back to the marking target, and a missing marking target to the
        // ball's landing point.
        if (player.marker)
            return PLAYER_getPosition(*player.marker);
        [[fallthrough]];
    case HeadLook::markingTarget:
        if (player.markingTarget)
            return PLAYER_getPosition(*player.markingTarget);
        [[fallthrough]];
    case HeadLook::landingPoint:
        return ball.position.y > 0 ? ball.landingPoint : ball.position;
    default:
        return {};
    }
}

static std::optional<Vector3> PLAYER_lookTarget(MatchPlayer& player)
{
    constexpr float holderLookHeight = 48, lowestLook = 80;
    if (match().state.clock.kind == PeriodKind::shootout)
        return {};
    // Possession is tested before the play state, so a holder uses his own priorities at a restart
    // too.
    if (match().ball.possessor == player)
        return PLAYER_getPosition(*PLAYER_holderLookTarget(player)) + Vector3{0, holderLookHeight, 0};
    std::optional<Vector3> target =
        match().state.playState == PlayState::open ? openPlayLookTarget(player) : match().ball.restartSpot;
    // Keeps a ball on the grass from pulling the head down: a height of 0 becomes 80, while 150
    // stays. The holder's target has returned above and does not get this limit.
    if (target)
        target->y = std::max(target->y, lowestLook);
    return target;
}

// Returns the occasions, as flags of the bank's idles, that suit the player now.
static std::uint32_t idleMaskOf(const MatchPlayer& player)
{
    constexpr std::uint32_t atLeisure = 0x1, inPlay = 0x2, nearRestart = 0x4, tired = 0x8,
                            farFromRestart = 0x10, beforeKickOff = 0x20;
    constexpr float restartDistance = 720, tiredEnergy = 0.5f;
    switch (match().state.playState)
    {
    case PlayState::kickOff:
        return beforeKickOff;
    case PlayState::cornerKick:
    case PlayState::freeKick:
        return inPlay | nearRestart;
    case PlayState::throwIn:
    case PlayState::goalKick:
    case PlayState::open:
    {
        const bool near = MATCHMATH_octagonalDistance(PLAYER_getPosition(player), match().ball.restartSpot) <
                          restartDistance;
        // In open play, 500 units from the restart spot with energy 0.4, the mask is 0x1 | 0x2 |
        // 0x4 | 0x8 = 0xF.
        return atLeisure | inPlay | (near ? nearRestart : farFromRestart) |
               (player.energy < tiredEnergy ? tired : 0);
    }
    default:
        return 0;
    }
}

static bool mayIdle(const MatchPlayer& player)
{
    // The actor would keep changing a limp back to its walk.
    if (AITASK_hasFlag(player.task, kTaskNoIdles) || player.flags & kPlayerUnavailable)
        return false;
    // The distance to the ball matters in open play alone; in other play states a player may idle
    // right beside it.
    return match().state.playState != PlayState::open ||
           PLAYER_distanceTo(player, match().ball.landingPoint) >= kNearBall;
}

void PLAYER_updateHeadTracking(MatchPlayer& player)
{
    Animation::VORNActor& actor = ACTOR_of(player);
    actor.setTransitionsEnabled(!AITASK_hasFlag(player.task, kTaskNoTurnMoves) &&
                                PLAYER_distanceTo(player, match().ball.position) > kNearBall);
    // A cut-scene turns the heads itself.
    if (!AITASK_hasFlag(player.task, kTaskOwnsHead) && !MATCH_hooks.cutScenes.isPlaying())
        if (const auto target = PLAYER_lookTarget(player))
            actor.lookAt(*target);
    actor.setAutoGait(mayIdle(player));
    actor.setIdleMask(idleMaskOf(player));
}

void PLAYER_updateInjuredWalk(const MatchPlayer& player)
{
    constexpr float blend = 8;
    // Replaces a group only while the wrong one is playing, so other moves are not interrupted and
    // the call can be repeated every frame.
    if (!(player.flags & kPlayerUnavailable))
    {
        if (MOVEGROUP_isPlaying(player, kLowerInjuryGroup) || MOVEGROUP_isPlaying(player, kUpperInjuryGroup))
            MOVEGROUP_start(player, kWalkGroup, blend);
    }
    else if (MOVEGROUP_isPlaying(player, kWalkGroup) || MOVEGROUP_isPlaying(player, kRunGroup))
        MOVEGROUP_start(
            player, STATS_of(player).injuryKind == kLegInjury ? kLowerInjuryGroup : kUpperInjuryGroup, blend);
}
