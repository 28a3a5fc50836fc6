#include "match/assist/lob.h"

#include "ai/player/receive/dribbling.h"
#include "ai/player/receive/kick_starters.h"
#include "ai/team/decide/execute.h"
#include "ai/team/tactics/orders.h"
#include "match/assist/interception.h"
#include "match/assist/kick_request.h"
#include "match/assist/lob_receiver.h"
#include "match/control/queries.h"
#include "match/control/sniper_mode.h"
#include "match/control/waiting_press.h"
#include "match/core/attributes.h"
#include "match/core/movement.h"
#include "system/random.h"

namespace
{

enum class LobButton
{
    plain,
    modified
};

struct LobReceiver
{
    PlayerRef player;
    CrossKind kind = CrossKind::plain;
};

// Returns false if the press is ignored, or if sniper mode has played the kick.
bool takeLobRequest(MatchPlayer& player)
{
    if (!player.controller)
        return false;
    if (!ASSIST_isSniperKick(player))
        return CONTROL_acceptsKick(player);
    SNIPER_lob(player);
    return false;
}

// A lob from the flank that would go into touch in the player's own half is turned towards the far goal.
Vector3 ASSIST_keepLobInPlay(Vector3 target, const MatchPlayer& player)
{
    constexpr float clearlyOut = 48;
    const Vector3 position = PLAYER_getPosition(player);
    if (std::fabs(position.x) < PitchModel::kPenaltyAreaHalfWidth ||
        !FIELD_isInHalf(player.team->defendedEnd, target.z) ||
        std::fabs(target.x) < match().pitch.halfWidth + clearlyOut)
        return target;
    return PLANE_offset(position, PLAYER_distanceTo(player, target),
                        PLAYER_angleToPoint(player, TEAM_attackedGoal(*player.team)));
}

// A weak lob that leaves the pitch, or that is aimed at the goal, is meant for nobody.
bool ASSIST_isLobTargetPointless(Vector3 target, const MatchPlayer& player, float power)
{
    constexpr float weakPower = 0.33f, insideLines = 48, nearGoal = 720;
    const Vector3 goal = TEAM_attackedGoal(*player.team);
    const bool atGoal = MATCHMATH_planarDistance(target, goal) <= nearGoal &&
                        MATCHMATH_absWrapTurn(PLAYER_angleToPoint(player, target) -
                                              PLAYER_angleToPoint(player, goal)) <= kAssistAngle;
    return power <= weakPower && (atGoal || !AI_isInsidePitch(target, insideLines));
}

// Returns the factor on a crafted cross's spin, which grows with the kicker's skill and varies by chance.
float drawCurlFactor(const MatchPlayer& player)
{
    constexpr int spread = 30;
    constexpr float unskilledShare = 0.5f, sharePerSkill = 0.005f, fullFactor = 1.3f;
    const int skill =
        PLAYER_getAttribute(player, Attribute::longBalls) + RAND_next16() % (2 * spread + 1) - spread;
    return (float(skill) * sharePerSkill + unskilledShare) * fullFactor;
}

// Returns the last team-mate who goes for a diving header or an overhead kick, or else `expected`.
LobReceiver findAcrobat(const MatchPlayer& kicker, LobAim cross, LobButton button, LobReceiver expected)
{
    constexpr int modifiedDivePercent = 50;
    for (const PlayerRef mate : kicker.team->onPitch())
    {
        if (mate == kicker)
            continue;
        if (ASSIST_isGoodPassReceiver(*mate, kicker, cross) &&
            (button == LobButton::plain || RAND_percent() < modifiedDivePercent))
            expected = {mate, CrossKind::divingHeader};
        if (ASSIST_tryBicycleKick(*mate, kicker, cross))
            expected = {mate, CrossKind::overheadKick};
    }
    return expected;
}

// Near the goal line, every lob from a wing is a cross. Elsewhere beside the goal it is one if it would fly
// or bounce over the goal line: whoever runs down the wing still has the stick ahead when he crosses.
bool isCross(const MatchPlayer& player, Vector3 target)
{
    constexpr float bounce = 480;
    const Vector3 position = PLAYER_getPosition(player);
    return CONTROL_isInDeepCrossingZone(position, *player.team) ||
           (std::fabs(position.x) > PitchModel::kGoalMouthHalfWidth &&
            target.z * TEAM_forwardSign(*player.team) > match().pitch.halfLength - bounce);
}

// Returns the lob, or a shorter one if it would fly over the player's own goal line: it then comes down
// before the line, where the goalkeeper can take it. On a wing, where he can't, the ball must not roll over
// the line either.
LobAim shortenBackLob(const MatchPlayer& player, LobAim lob)
{
    constexpr float beforeLine = 200, shareOnWing = 0.45f;
    const Vector3 from = PLAYER_getPosition(player), way = lob.target - from;
    const float backwards = -TEAM_forwardSign(*player.team);
    const float toLine = match().pitch.halfLength - from.z * backwards;
    const bool onWing = std::fabs(lob.target.x) > PitchModel::kPenaltyAreaHalfWidth;
    const float room = onWing ? toLine * shareOnWing : toLine - beforeLine;
    if (room <= 0 || way.z * backwards <= room)
        return lob;
    return ASSIST_lobWithApex(from + way * (room / (way.z * backwards)), ASSIST_lobRange().apex(0));
}

// Returns the lob that flies only this share of the way.
LobAim lobOverShare(Vector3 from, Vector3 way, float share, const LobRange& range)
{
    return ASSIST_lobWithApex(from + way * share, range.apexOver(share * MATCHMATH_planarLength(way)));
}

// Returns the lob, or a shorter one if it would fly over a touch line, where somebody on the wing can get it.
// Who is so near to the line that no lob stays in play means to kick the ball out.
LobAim shortenSideLob(const MatchPlayer& player, LobAim lob, const LobRange& range)
{
    constexpr float beforeLine = 300;
    const Vector3 from = PLAYER_getPosition(player), way = lob.target - from;
    const float room = match().pitch.halfWidth - beforeLine - std::copysign(from.x, from.x * way.x);
    const float share = room / std::fabs(way.x);
    if (std::fabs(way.x) <= room || share * MATCHMATH_planarLength(way) < range.shortest)
        return lob;
    return lobOverShare(from, way, share, range);
}

// Returns the through ball, or a shorter one if it would fly or bounce over the opponents' goal line before
// anybody can reach it. Near the line there is no room for a shorter one.
LobAim shortenForwardLob(const MatchPlayer& player, LobAim lob, const LobRange& range)
{
    constexpr float beforeLine = 640, leastRoom = 300;
    const Vector3 from = PLAYER_getPosition(player), way = lob.target - from;
    const float forward = TEAM_forwardSign(*player.team);
    const float room = match().pitch.halfLength - beforeLine - from.z * forward;
    if (room < leastRoom || way.z * forward <= room)
        return lob;
    return lobOverShare(from, way, room / (way.z * forward), range);
}

void playUserLob(MatchPlayer& player, LobButton button)
{
    if (!takeLobRequest(player))
        return;
    const float direction = ASSIST_wantedDirection(player), power = ASSIST_gaugePower(player);
    LobAim lob = ASSIST_aimUserLob(player, direction, power);
    if (isCross(player, lob.target))
        lob = ASSIST_aimCross(player, direction, power);
    lob = shortenSideLob(player, shortenBackLob(player, lob), ASSIST_lobRange());
    const bool crafted = button == LobButton::modified || ASSIST_isCutBackSituation(player, lob.target);
    lob.target = ASSIST_keepLobInPlay(lob.target, player);
    const float curl = ASSIST_curlTowards(player, lob.target) * (crafted ? drawCurlFactor(player) : 1);

    LobReceiver receiver;
    if ((crafted || !CONTROL_teamAction10(player)) && !ASSIST_isLobTargetPointless(lob.target, player, power))
        receiver.player = ASSIST_predictLobReceiver(player, lob.target);
    receiver = findAcrobat(player, lob, button, receiver);
    if (!receiver.player && button == LobButton::plain)
        match().ball.lastUnaimedLoftKick = match().ball.kickCount;
    AI_startLoftedKick(player, lob.target, lob.frames, curl, receiver.player, receiver.kind);
}

// Tells whether a central team-mate stands between the player and the nearer goal line.
bool ASSIST_hasDeeperTeammate(const MatchPlayer& player)
{
    const float z = PLAYER_getPosition(player).z;
    return std::ranges::any_of(player.team->onPitch(),
                               [&](PlayerRef mate)
                               {
                                   const Vector3 position = PLAYER_getPosition(*mate);
                                   return !mate->isKeeper() &&
                                          std::fabs(position.x) < PitchModel::kGoalAreaHalfWidth &&
                                          position.z * z > 0 && std::fabs(position.z) > std::fabs(z);
                               });
}

// Tells whether an opponent has the ball or has just had it, and is as well placed for it as the player.
bool ASSIST_isChallengeOn(const MatchPlayer& player)
{
    constexpr int recentFrames = 30;
    constexpr float onTheBall = 80, equallyNear = 32;
    const BallState& ball = match().ball;
    if (TACTICS_ballOwner() == player)
        return false;
    for (const PlayerRef rival : {ball.possessor, ball.previousPossessor, ball.olderPossessor})
    {
        if (!rival || rival->team == player.team)
            continue;
        const bool recent = match().state.clock.frame - rival->lastGainFrame < recentFrames;
        if ((recent || rival == ball.possessor) && !AI_canControlBall(player))
            return true;
        const float distance = PLAYER_distanceTo(*rival, ball.position);
        if (recent && (distance < onTheBall ||
                       std::fabs(distance - PLAYER_distanceTo(player, ball.position)) < equallyNear))
            return true;
    }
    return false;
}

} // namespace

void ASSIST_userCross(MatchPlayer& player)
{
    playUserLob(player, LobButton::plain);
}

void ASSIST_userCrossB(MatchPlayer& player)
{
    playUserLob(player, LobButton::modified);
}

void ASSIST_userCrossC(MatchPlayer& player)
{
    if (player.task == Task::receiveBall)
        ASSIST_userCross(player);
}

void ASSIST_throughLob(MatchPlayer& player)
{
    constexpr float inLine = 0.125f, beyondRunner = 200;
    if (!takeLobRequest(player))
        return;
    const LobRange range = ASSIST_throughLobRange();
    LobAim lob = ASSIST_aimThroughLob(player, ASSIST_wantedDirection(player), ASSIST_gaugePower(player));
    lob = shortenForwardLob(player, shortenSideLob(player, lob, range), range);
    Vector3 target = ASSIST_keepLobInPlay(lob.target, player);
    target = ASSIST_playablePoint(target).value_or(target);
    if (const PlayerRef nearest = ASSIST_forceTeammateAdvantage(player, target, OpponentHandicap::no))
    {
        const Vector3 position = PLAYER_getPosition(player);
        const PlaneHeading kick = PLANE_distanceheading(target, position);
        const PlaneHeading runner = PLANE_distanceheading(PLAYER_getPosition(*nearest), position);
        if (MATCHMATH_absWrapTurn(kick.heading - runner.heading) < inLine &&
            kick.distance < runner.distance + beyondRunner)
            target = PLANE_offset(position, runner.distance + beyondRunner, kick.heading);
    }
    match().ball.lastUnaimedLoftKick = match().ball.kickCount;
    AI_startLoftedKick(player, target, lob.frames);
}

void ASSIST_clearance(MatchPlayer& player)
{
    if (ASSIST_isTooFarFromBall(player) || match().state.clock.frame < player.passReadyFrame)
        return;
    const bool inOwnArea = PLAYER_isInOwnHalf(player) && FIELD_isInAnyPenaltyArea(PLAYER_getPosition(player));
    const bool defendsDeep = PLAYER_getThird(player) == Third::defensive &&
                             (player.team->deepestOutfield == player || ASSIST_hasDeeperTeammate(player));
    if (inOwnArea || defendsDeep || !ASSIST_isChallengeOn(player))
        CPUAI_executeLob(player);
}
