#include "match/control/restart_aim.h"

#include "ai/team/messages.h"
#include "geom2d/measure.h"
#include "match/control/aim.h"
#include "match/control/control_state.h"
#include "match/control/cues.h"
#include "match/control/handover.h"
#include "match/control/queries.h"
#include "match/control/stick.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/search.h"

namespace
{

// The headings, in turns, that a thrower on one touch line may aim at.
struct RestartAimRecord
{
    float initial, minimum, maximum;
};
constexpr RestartAimRecord TT_THROW_IN_POSX = {-0.25f, -0.45833334f, -0.041666668f};
constexpr RestartAimRecord TT_THROW_IN_NEGX = {0.25f, 0.041666668f, 0.45833334f};

const RestartAimRecord& CONTROL_restartAimRecord(const MatchPlayer& player)
{
    return PLAYER_getPosition(player).x > 0 ? TT_THROW_IN_POSX : TT_THROW_IN_NEGX;
}

void CONTROL_initialRestartAim(const MatchPlayer& player)
{
    match().control.restartAim.heading = CONTROL_restartAimRecord(player).initial;
    ACTOR_of(player).setTargetFacing(match().control.restartAim.heading);
}

PlayerRef nearestMateOf(const MatchPlayer& taker)
{
    return TEAM_findNearestPlayer(taker.team->index, PLAYER_getPosition(taker),
                                  {.except = taker, .position = kKeeperPosition});
}

// Returns where the marker of a throw-in lies until a human moves it.
Vector3 markerStart()
{
    constexpr float insideTouchLine = 240;
    const Vector3 spot = match().ball.restartSpot;
    return {std::copysign(match().pitch.halfWidth - insideTouchLine, spot.x), 0, spot.z};
}

void setUpMarker(const MatchPlayer& taker)
{
    MarkerCursor& marker = match().state.marker;
    marker.driven = taker.controller && match().state.playState == PlayState::throwIn;
    marker.phase = marker.driven ? MarkerPhase::humanDrives : MarkerPhase::computerChose;
    marker.controller = marker.driven ? taker.controller : nullptr;
    if (marker.driven)
    {
        marker.point = markerStart();
        marker.receiver = nearestMateOf(taker);
    }
    else
        marker.receiver = TEAM_findNearestPlayer(taker.team->index, marker.point, {.except = taker});
}

Vector3 keepWithinThrow(Vector3 point)
{
    constexpr float touchLineMargin = 48, goalLineMargin = 32, farthestAcross = 1440, farthestAlong = 960;
    const Vector3 ball = match().ball.position;
    const float x = std::clamp(point.x, ball.x - farthestAcross, ball.x + farthestAcross);
    const float z = std::clamp(point.z, ball.z - farthestAlong, ball.z + farthestAlong);
    return {AI_clampToPitch({x, 0, z}, touchLineMargin).x, 0, AI_clampToPitch({x, 0, z}, goalLineMargin).z};
}

// The marker slides along the lines of the penalty area at the ball's end instead of entering it.
Vector3 keepOutOfArea(Vector3 point, Vector3 before)
{
    const int end = match().ball.position.z > 0;
    if (FIELD_isInPenaltyArea(point, end))
        point.z = before.z;
    if (FIELD_isInPenaltyArea(point, end))
        point.x = before.x;
    return point;
}

} // namespace

StickSide CONTROL_getStickSide(ControllerRef controller, float ahead)
{
    constexpr float straight = 1.0f / 16; // half-way between one arrow key and two
    const std::optional<float> direction = CONTROL_getStickDirection(controller);
    const float turn = direction ? MATCHMATH_wrapTurn(*direction - ahead) : 0;
    if (std::fabs(turn) <= straight || std::fabs(turn) >= 0.5f - straight)
        return StickSide::none;
    return turn > 0 ? StickSide::left : StickSide::right;
}

void CONTROL_setUpHumanRestart(MatchPlayer& player, float heading, Announce announce)
{
    MatchState& state = match().state;
    if (state.playState != state.restartKind)
        return;
    player.taskArguments[0] = 0;
    state.marker.taker = player;
    CONTROL_takeControlFromFarthest(player, nullptr);
    setUpMarker(player);
    if (announce == Announce::yes)
        EVENT_post(state.marker.driven ? GameEvent::restartAimedLong : GameEvent::restartAimed);
    match().control.restartAim = {.heading = heading, .elevation = 1.0f / 36, .indicatorScale = 13107};
    if (player.controller)
        CONTROL_initialRestartAim(player);
}

void CONTROL_updateRestartAim(MatchPlayer& player)
{
    constexpr float leastGauge = 0.001f, turnsPerFrame = 4.0f / 1024, lowest = 1.0f / 120,
                    highest = 1.0f / 18;
    float& gauge = match().gauges[player.team->index].value;
    gauge = std::max(gauge, leastGauge);
    if (!player.controller)
        return;
    RestartAimState& aim = match().control.restartAim;
    if (!std::exchange(aim.aimingPlayer, player))
        return ACTOR_of(player).setTargetFacing(PLAYER_getFacing(player));

    const auto [up, right] = MATH_sincos(player.controller->stickAngle);
    const float step =
        player.controller->stickMagnitude * turnsPerFrame * float(match().state.clock.framesThisStep);
    const float turn = PLAYER_getPosition(player).x > 0 ? -right * step : right * step;
    const RestartAimRecord& limits = CONTROL_restartAimRecord(player);
    aim.elevation = std::clamp(aim.elevation + up * step, lowest, highest);
    aim.heading = std::clamp(aim.heading + turn, limits.minimum, limits.maximum);
    ACTOR_of(player).setTargetFacing(aim.heading);
}

void CONTROL_updateMarkerCursor()
{
    constexpr float unitsPerFrame = 16, lineMargin = 32;
    const MatchState& state = match().state;
    MarkerCursor& marker = match().state.marker;
    if (!marker.driven)
        return;
    const Vector3 before = marker.point;
    if (const auto direction = CONTROL_getRunDirection(marker.controller))
    {
        marker.receiver = nullptr;
        const bool fast = marker.taker && CONTROL_isAction11Active(*marker.taker);
        const float speed = marker.controller->stickMagnitude * unitsPerFrame * (fast ? 2 : 1);
        marker.point = PLANE_offset(before, speed * float(state.clock.framesThisStep), *direction);
    }
    else if (marker.receiver)
        marker.receiver = nearestMateOf(*marker.taker);
    marker.point.y = 0;
    if (state.playState == PlayState::throwIn)
    {
        marker.point = keepWithinThrow(marker.point);
        const Vector3 shown = marker.receiver ? PLAYER_getPosition(*marker.receiver) : marker.point;
        AIMSG_post(nullptr, 1, AiMessageType::aimPoint, shown.x, shown.z);
        return;
    }
    marker.point = AI_clampToPitch(marker.point, lineMargin);
    if (state.playState == PlayState::goalKick)
        marker.point = keepOutOfArea(marker.point, before);
}

std::optional<float> CONTROL_getMarkerPush()
{
    constexpr float backAtStart = 8, shortPush = 640;
    const MarkerCursor& marker = match().state.marker;
    const PlaneHeading way = PLANE_distanceheading(marker.point, markerStart());
    if (!marker.driven || marker.receiver || way.distance < backAtStart || way.distance > shortPush)
        return {};
    return way.heading;
}
