/*
 * Chooses the point from which each team's slots are computed in each play state, and rates how
 * near a slot lies to the play. The update writes into the shared tactics state, and the ratings
 * read only `play` from it. Since only following the ball sets `play`, it keeps the last followed
 * point during a goal kick, a free kick or a corner.
 */
#include "ai/team/formation/reference.h"

#include "ai/player/receive/reception.h"
#include "ai/team/tactics/state.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/core/match.h"

// Both sides move up for the long kick, his own a little less.
static void expectKeepersKick(FormationReference& reference)
{
    reference.player = nullptr;
    const PlayerRef keeper = match().ball.possessor;
    // With nobody in possession the kicking side is unknown, so both points stay as they were.
    if (!keeper)
        return;
    const float goalLine = match().pitch.goalLineZ[keeper->team->defendedEnd];
    reference.points[keeper->team->index] = {0, 0, 0.3f * goalLine};
    reference.points[keeper->team->opponent->index] = {0, 0, 0.2f * goalLine};
}

// Well ahead of the ball, but no nearer to the goal than 100 feet.
static void expectFreeKick(FormationReference& reference)
{
    const Vector3 ball = match().ball.position;
    const float forward = match().state.restartEnd == 0 ? 1.0f : -1.0f;
    // `forward` makes z rise in the direction of play, so one limit serves both ends. A ball at z
    // = 500 with restartEnd 1 gives -500 + 1280 = 780, and unless the limit is lower the point
    // lies at z = -780.
    const float depth = std::min(forward * ball.z + 1280, match().pitch.halfLength - 1600);
    reference.points.fill({0.3f * ball.x, 0, forward * depth});
}

static void followBall(FormationReference& reference)
{
    const PlayerRef possessor = match().ball.possessor;
    // A pending pass counts only while nobody has the ball. Without one, the ball's listed path
    // gives the point.
    const auto pass = possessor ? std::nullopt : AI_pendingReception();
    const Vector3 point = pass ? pass->point : BALL_getFirstListedPathEntry().position;
    reference.player = pass ? pass->receiver : possessor;
    reference.play = {point.x, 0, point.z};
    reference.points.fill(reference.play);
}

void TACTICS_updateReferencePoints(PlayState state)
{
    FormationReference& reference = match().tactics.reference;
    // A ball in the keeper's hands takes precedence over the play state. Otherwise a corner kick
    // matches no branch and keeps the earlier points.
    if (state == PlayState::goalKick || BALL_isInKeepersHands())
        expectKeepersKick(reference);
    else if (state == PlayState::freeKick)
        expectFreeKick(reference);
    else if (state != PlayState::cornerKick)
        followBall(reference);
}

static float nearness(float dx, float dz)
{
    constexpr float steepness = 58982;
    // The slope is so steep that this is nearly a switch: at 15 units 58982 * (1 - 225 / 256) is
    // about 7142, cut to 1, and from 16 units on the result is 0.
    return std::clamp(steepness - (dx * dx + dz * dz) / 256 * steepness, 0.0f, 1.0f);
}

float TACTICS_slotWeightDepth(Vector3 point, float depth)
{
    const float farthest =
        (std::fabs(depth - match().tactics.reference.play.z) + match().pitch.halfLength) / 2;
    return std::fabs(depth - point.z) > farthest ? 0 : nearness(point.x, depth - point.z);
}

float TACTICS_slotWeightLateral(Vector3 point, float sign)
{
    const Vector3 play = match().tactics.reference.play;
    const float line = match().pitch.halfLength;
    // Only the sign of `sign` counts: it selects the goal line at which the play's z is cut off.
    return nearness(point.x - 0.75f * play.x,
                    point.z - (sign >= 0 ? std::min(play.z, line) : std::max(play.z, -line)));
}

float TACTICS_slotWeightMean(Vector3 point, float depth)
{
    return (TACTICS_slotWeightLateral(point, depth) + TACTICS_slotWeightDepth(point, depth)) / 2;
}

float TACTICS_slotWeight(SlotWeight kind, Vector3 point, float depth)
{
    if (kind == SlotWeight::depth)
        return TACTICS_slotWeightDepth(point, depth);
    return kind == SlotWeight::mean ? TACTICS_slotWeightMean(point, depth)
                                    : TACTICS_slotWeightLateral(point, depth);
}
