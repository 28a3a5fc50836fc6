#include "match/assist/receiver_rating.h"

#include "ai/player/receive/reach.h"
#include "match/core/movement.h"
#include "match/core/search.h"

// Returns the angle, in turns and at most `widest`, between the pass and the opponent nearest to its lane.
static float laneClearance(Vector3 target, Vector3 origin, const MatchTeam& opponents, float widest)
{
    constexpr float beyondTarget = 160;
    const PlaneHeading pass = PLANE_distanceheading(target, origin);
    float clearance = widest;
    for (const PlayerRef opponent : opponents.onPitch())
        if (const PlaneHeading way = PLANE_distanceheading(PLAYER_getPosition(*opponent), origin);
            way.distance < pass.distance + beyondTarget)
            clearance = std::min(clearance, MATCHMATH_absWrapTurn(way.heading - pass.heading));
    return clearance;
}

float ASSIST_rateReceiver(Vector3 target, Vector3 origin, float arrivalFrames, const MatchPlayer& receiver,
                          float angleNorm)
{
    constexpr float safeMargin = 30, timeWeight = 0.3f, laneWeight = 0.7f;
    const MatchTeam& opponents = *receiver.team->opponent;
    const PlayerRef nearest = TEAM_findNearestPlayer(opponents.index, target);
    const float margin = nearest ? AI_timeToReach(nearest, target) - arrivalFrames : safeMargin;
    if (margin < 0)
        return 0;
    return timeWeight * std::min(margin, safeMargin) / safeMargin +
           laneWeight * laneClearance(target, origin, opponents, angleNorm) / angleNorm;
}
