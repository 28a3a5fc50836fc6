#include "match/assist/lanes.h"

#include "ai/player/receive/reach.h"
#include "ai/team/decide/snapshot.h"
#include "ai/team/space/space.h"
#include "match/core/movement.h"

PassLaneRecord ASSIST_scoreLanes(const MatchPlayer& passer, const MatchPlayer& receiver)
{
    constexpr float beyondReceiver = 200, greatestTurn = 1.0f / 36, insideLines = 200;
    const CpuSnapshot& view = CPUAI_snapshotOf(passer);
    const OffsetRecord way = view.mates[receiver.slot];
    FreeLane lane;
    for (const PlayerRef opponent : passer.team->opponent->onPitch())
        if (const OffsetRecord ahead = view.opponentsAhead[opponent->slot];
            ahead.distance < way.distance + beyondReceiver)
            lane.narrow(MATCHMATH_wrapTurn(ahead.direction - way.direction));

    const float middle = (lane.negative + lane.positive) / 2;
    const float direction = way.direction + std::clamp(middle, -greatestTurn, greatestTurn);
    const Vector3 target = AI_clampToPitch(
        PLANE_offset(PLAYER_getPosition(passer), way.distance * MATH_cos(middle), direction), insideLines);
    const PlayerRef marker = AISPACE_ownerAtPlayer(receiver);
    return {.receiver = receiver,
            .markerDistance = marker ? PLAYER_distanceToPlayer(receiver, *marker) : match().pitch.length,
            .laneClearance = lane.clearance(),
            .target = target,
            .targetDistance = PLAYER_distanceTo(passer, target),
            .receiverTime = AI_timeToReach(receiver, target)};
}

bool ASSIST_isLaneOpen(const MatchPlayer& passer, Vector3 point, float length, float frames)
{
    constexpr float opponentSpeed = 8, margin = 1.0f / 72;
    const CpuSnapshot& view = CPUAI_snapshotOf(passer);
    const float halfAngle = MATCHMATH_absWrapTurn(MATH_atan2(opponentSpeed * frames, length) + margin);
    const float direction = PLAYER_angleToPoint(passer, point);
    return std::ranges::none_of(passer.team->opponent->onPitch(),
                                [&](PlayerRef opponent)
                                {
                                    const OffsetRecord ahead = view.opponentsAhead[opponent->slot];
                                    return ahead.distance < length &&
                                           MATCHMATH_absWrapTurn(ahead.direction - direction) < halfAngle;
                                });
}
