#include "match/control/stick_run.h"

#include "ai/team/tactics/human_help.h"
#include "ai/team/tactics/orders.h"
#include "geom2d/geometry.h"
#include "match/control/control_state.h"
#include "match/control/handover.h"
#include "match/control/stick.h"
#include "match/core/movement.h"

Vector3 CONTROL_updateStickRun(MatchPlayer& player)
{
    constexpr float stride = 384;
    if (const auto direction = CONTROL_getRunDirection(player.controller))
    {
        player.runDirection = MATCHMATH_fromHeading(*direction, stride);
        player.idleStickFrames = 0;
    }
    else if (++player.idleStickFrames >= match().control.stopThreshold)
    {
        player.runDirection = {};
        ACTOR_of(player).setSpeed(0);
    }
    const Vector3 target = PLAYER_getPosition(player) + 2 * player.runDirection;
    return FIELD_clampToPitch({target.x, 0, target.z});
}

void CONTROL_setRunDirection(const MatchPlayer& player, float turn, int frames)
{
    if (player.controller)
        CONTROL_forceDirection(*player.controller, MATCHMATH_wrapTurn(PLAYER_getFacing(player) + turn),
                               frames);
}

Vector3 CONTROL_stickTarget(const MatchPlayer& player)
{
    constexpr float fromGoalLine = 480, reachAcross = 512, reachAlong = 320;
    const float depth = match().pitch.halfLength - fromGoalLine;
    Vector3 point = {0, 0, PLAYER_getPosition(player).z < 0 ? -depth : depth};
    if (const auto direction = CONTROL_getRunDirection(player.controller))
        point += {reachAcross * MATH_sin(*direction), 0, reachAlong * MATH_cos(*direction)};
    return point;
}

namespace
{

struct BearingRange
{
    float preferred, preferredBackwards; // distances; the second within 60 degrees of the way to his own goal
    float minimum, maximum;
    float widestDeviation; // in degrees
    int distanceShift;     // the distance's error is divided by 2 to this power
};
// The ranges for each BearingSearch.
constexpr BearingRange kBearingRanges[] = {{512, 512, 96, 2400, 80, 4},     {3200, 720, 720, 4800, 70, 4},
                                           {3200, 2400, 1920, 5600, 40, 4}, {512, 512, 480, 2400, 60, 3},
                                           {2080, 2080, 720, 3840, 90, 4},  {400, 400, 32, 16000, 45, 3}};

// Returns the team-mate with the lowest score; those for whom `score` returns nothing are left out.
template<class Score>
PlayerRef findBestMate(const MatchPlayer& player, Score score)
{
    PlayerRef best;
    float lowest = std::numeric_limits<float>::max();
    for (const PlayerRef mate : player.team->onPitch())
        if (mate != player && !(mate->flags & kPlayerExcluded))
            if (const std::optional<float> value = score(*mate); value && *value < lowest)
            {
                lowest = *value;
                best = mate;
            }
    return best;
}

bool mayTakeOver(const MatchPlayer& mate, const MatchController& controller)
{
    return !mate.controller && !(mate.flags & kPlayerUnavailable) && controller.mayTake(mate.positionCode);
}

PlayerRef findMatePointedAt(const MatchPlayer& player)
{
    const MatchState& state = match().state;
    const auto direction = CONTROL_getStickDirection(player.controller);
    const PlayerRef holder = match().ball.possessor;
    if (!direction)
        return nullptr;
    if (state.playState >= PlayState::throwIn && state.playState <= PlayState::goalKick && state.marker.taker)
        return PLAYER_pickTeammateByBearing(player, *direction, BearingSearch::anyDistance);
    if (state.playState == PlayState::open && holder && holder->team == player.team)
        return PLAYER_pickTeammateByBearing(*holder, *direction, BearingSearch::shortPass);
    return nullptr;
}

// At a free kick control goes round the team; otherwise to somebody near the ball, preferably ahead of it.
PlayerRef findNextAtStoppage(const MatchPlayer& player)
{
    constexpr float forwardBonus = 0.4f;
    const auto score = [&](const MatchPlayer& mate) -> std::optional<float>
    {
        if (mate.isKeeper() || !mayTakeOver(mate, *player.controller))
            return {};
        if (match().state.playState == PlayState::freeKick)
            return float((mate.slot - player.slot + MatchTeam::kPlayers) % MatchTeam::kPlayers);
        const Vector3 offset = AI_diffXZ(PLAYER_getPosition(mate), match().ball.position);
        return VEC3_length(offset) *
               (1 - forwardBonus * AI_cosAngleXZ(offset, {0, 0, TEAM_forwardSign(*player.team)}));
    };
    return findBestMate(player, score);
}

} // namespace

PlayerRef PLAYER_pickTeammateByBearing(const MatchPlayer& player, float bearing, BearingSearch search,
                                       std::optional<float> preferredDistance)
{
    constexpr float keeperPenalty = 1.5f, stepsPerTurn = 1024;
    const BearingRange& range = kBearingRanges[std::size_t(search)];
    if (search == BearingSearch::cross)
    {
        bearing = PLAYER_angleToPoint(player, CONTROL_stickTarget(player));
        preferredDistance = PLAYER_distanceTo(player, CONTROL_stickTarget(player));
    }
    const float backwards = player.team->defendedEnd == 1 ? 0 : 0.5f;
    const float preferred = preferredDistance.value_or(
        MATCHMATH_absWrapTurn(bearing - backwards) < 1.0f / 6 ? range.preferredBackwards : range.preferred);
    const auto score = [&](const MatchPlayer& mate) -> std::optional<float>
    {
        const Vector3 position = PLAYER_getPosition(mate);
        const float distance = MATCHMATH_octagonalDistance(PLAYER_getPosition(player), position);
        const float deviation = MATCHMATH_absWrapTurn(PLAYER_angleToPoint(player, position) - bearing);
        if ((mate.isKeeper() && search != BearingSearch::shortPass) || distance < range.minimum ||
            distance > range.maximum || deviation > MATCHMATH_degreesToTurns(range.widestDeviation))
            return {};
        // In whole turns the deviation would never outweigh a single step of the distance.
        const float value =
            deviation * stepsPerTurn + float(int(std::fabs(distance - preferred)) >> range.distanceShift);
        return mate.isKeeper() ? value * keeperPenalty : value;
    };
    return findBestMate(player, score);
}

bool CONTROL_pickNextPlayer(MatchPlayer& player)
{
    const PlayState state = match().state.playState;
    if (!player.controller || match().ball.possessor == player ||
        (state == PlayState::goalKick && player.isKeeper()))
        return false;
    PlayerRef next = findMatePointedAt(player);
    if (!next || !mayTakeOver(*next, *player.controller))
    {
        if (state == PlayState::open && TACTICS_ballOwner())
            return TACTICS_autoSwitch(player);
        // The tactics have no choice to offer while the ball is nobody's.
        next = findNextAtStoppage(player);
    }
    if (next)
        CONTROL_transferControl(*player.controller, *next);
    return bool(next);
}
