#include "match/restarts/short_kick_choice.h"

#include "ai/team/space/partition.h"
#include "ai/team/space/regions.h"
#include "match/assist/receiver_rating.h"
#include "match/core/movement.h"
#include "match/line_up/sheet.h"
#include "system/random.h"

namespace
{

constexpr float kWidestChoice = 1.0f / 12; // off the aim, in turns

// The values of a team sheet's way to attack.
enum class AttackStyle
{
    dribbling,
    longBall,
    passing
};

struct RatedMate
{
    PlaneHeading way{}; // from the ball
    float rating = 0;
};

// Returns the team-mate ahead and in range whom `rate` rates highest, if it rates any above 0.
template<class Rate>
std::optional<RatedMate> findBestAhead(const MatchPlayer& taker, float aim, KickRange range, Rate rate)
{
    const Vector3 ball = match().ball.position;
    std::optional<RatedMate> best;
    for (const PlayerRef mate : taker.team->onPitch())
    {
        const Vector3 position = PLAYER_getPosition(*mate);
        const PlaneHeading way = {MATCHMATH_octagonalDistance(ball, position),
                                  MATCHMATH_heading(ball, position)};
        if (mate == taker || mate->isKeeper() || MATCHMATH_absWrapTurn(way.heading - aim) > kWidestChoice ||
            way.distance < range.shortest || way.distance > range.distanceAt(1))
            continue;
        if (const float rating = rate(*mate, way); rating > (best ? best->rating : 0))
            best = {way, rating};
    }
    return best;
}

std::optional<ShortKick> chooseGroundPass(const MatchPlayer& taker, float aim, AttackStyle style)
{
    constexpr float shortOfHalfway = 480, leastRating = 0.25f, laneWidth = 1.0f / 24;
    const float depth = FIELD_getDepth(taker.team->defendedEnd, PLAYER_getPosition(taker).z);
    if (depth < PitchModel::kPenaltyAreaDepth || depth > match().pitch.halfLength - shortOfHalfway ||
        style == AttackStyle::longBall)
        return {};
    const auto rate = [](const MatchPlayer& mate, PlaneHeading way)
    {
        const float frames = float(SETPIECE_groundPassFrames(kGroundPassRange.powerFor(way.distance)));
        return ASSIST_rateReceiver(PLAYER_getPosition(mate), match().ball.position, frames, mate, laneWidth);
    };
    const auto best = findBestAhead(taker, aim, kGroundPassRange, rate);
    if (!best || best->rating <= leastRating ||
        (style != AttackStyle::passing && float(RAND_next16() % 101) >= best->rating * 200))
        return {};
    return ShortKick{KickKind::groundPass, best->way.heading, kGroundPassRange.powerFor(best->way.distance)};
}

// Returns a share from `least` to `least` + 50 per cent.
float drawShare(int least)
{
    return float(least + RAND_next16() % 51) / 100;
}

KickRange drawGoalKickRange()
{
    const float span = kGoalKickRange.span * drawShare(100);
    return {std::lerp(kGoalKickRange.shortest, span, drawShare(50)), span};
}

// A long ball goes to a team-mate with much room, and the nearer to the goal the better.
ShortKick chooseLongBall(const MatchPlayer& taker, float aim, AttackStyle style)
{
    constexpr float goalKickPower = 0.8f;
    const bool goalKick = match().state.playState == PlayState::goalKick;
    const KickRange range = goalKick ? drawGoalKickRange() : kLoftedRange;
    const auto rate = [&](const MatchPlayer& mate, PlaneHeading) -> float
    {
        if (taker.team->mostAdvancedOutfield == mate && RAND_next16() % 101 < 50)
            return 0;
        const float half = match().pitch.halfLength;
        const float nearness =
            half / std::clamp(PLAYER_distanceTo(mate, TEAM_attackedGoal(*mate.team)), 1.0f, half);
        const float room = AISPACE_regionArea(AISPACE_regionOf(Partition::combined, mate),
                                              AISPACE_diagram(Partition::combined));
        return room * nearness * nearness * nearness * (style == AttackStyle::longBall ? 1 : nearness);
    };
    ShortKick kick = {.aim = PLAYER_getFacing(taker)};
    if (const auto best = findBestAhead(taker, aim, range, rate))
        kick = {KickKind::lofted, best->way.heading, range.powerFor(best->way.distance)};
    if (goalKick)
        kick.power = goalKickPower;
    return kick;
}

} // namespace

ShortKick SETPIECE_chooseShortKick(const MatchPlayer& taker, float aim)
{
    const auto style = AttackStyle(TEAMSHEET_get(taker.team->index).settings.attack);
    if (const auto pass = chooseGroundPass(taker, aim, style))
        return *pass;
    return chooseLongBall(taker, aim, style);
}
