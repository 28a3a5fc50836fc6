#include "match/assist/receiver_rating.h"

#include "ai/player/receive/reach.h"
#include "match/core/movement.h"
#include "match/core/search.h"

PassRater::PassRater(Vector3 origin, const MatchTeam& opponents, float angleNorm)
    : m_origin(origin), m_opponents(opponents), m_angleNorm(angleNorm)
{
    for (const PlayerRef opponent : opponents.onPitch())
        m_ways[opponent->slot] = PLANE_distanceheading(PLAYER_getPosition(*opponent), origin);
}

float PassRater::rate(PlaneHeading pass, float arrivalFrames) const
{
    constexpr float safeMargin = 30, beyondTarget = 160, timeWeight = 0.3f, laneWeight = 0.7f;
    const Vector3 target = PLANE_offset(m_origin, pass.distance, pass.heading);
    const PlayerRef nearest = TEAM_findNearestPlayer(m_opponents.index, target);
    const float margin = nearest ? AI_timeToReach(nearest, target) - arrivalFrames : safeMargin;
    if (margin < 0)
        return 0;
    float clearance = m_angleNorm;
    for (const PlayerRef opponent : m_opponents.onPitch())
        if (const PlaneHeading way = m_ways[opponent->slot]; way.distance < pass.distance + beyondTarget)
            clearance = std::min(clearance, MATCHMATH_absWrapTurn(way.heading - pass.heading));
    return timeWeight * std::min(margin, safeMargin) / safeMargin + laneWeight * clearance / m_angleNorm;
}

float ASSIST_rateReceiver(Vector3 target, Vector3 origin, float arrivalFrames, const MatchPlayer& receiver,
                          float angleNorm)
{
    return PassRater(origin, *receiver.team->opponent, angleNorm)
        .rate(PLANE_distanceheading(target, origin), arrivalFrames);
}
