/*
 * Compares each pick-up move and its mirror image with the predicted path of the ball, and starts
 * the best one if the remaining gap is small enough to be closed by sliding the keeper. findPickUp
 * only measures. GOALIE_tryPickUp changes the keeper and the ball only after its tests have
 * passed, so a false result leaves both as they were.
 */
#include "ai/player/keeper/pick_up.h"

#include "ai/player/keeper/keeper_moves.h"
#include "ai/player/keeper/keeper_view.h"
#include "ai/player/receive/reception.h"
#include "ai/player/tasks/tasks.h"
#include "geom2d/geometry.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"

namespace
{

constexpr float kLargestPickUpError = 135.76f; // the diagonal of a square of 96 units

struct PickUpFit
{
    const KeeperMove* move = nullptr;
    bool mirrored = false;
    Vector3 gap; // from where the move would meet the ball to where the ball will be
    // The starting value is also a limit: a move whose error reaches it is not taken, and `move`
    // stays null if none does better.
    float error = kLargestPickUpError;
};

PickUpFit findPickUp(const MatchPlayer& keeper)
{
    // With this weight, 5 units of height count as much as 50 on the ground, since sliding the
    // keeper cannot make up for height.
    constexpr float widestAngle = MATCHMATH_degreesToTurns(110), heightWeight = 10;
    const Vector3 position = PLAYER_getPosition(keeper);
    const float facing = PLAYER_getFacing(keeper);
    const bool withHands =
        !GOALIE_isBackPass(keeper) && GOALIE_isWellInsideArea(keeper, match().ball.position);
    PickUpFit best;
    for (const int index : GOALIE_moves().pickUps)
        for (const bool mirrored : {false, true})
        {
            const KeeperMove& move = GOALIE_moves().all[index];
            const auto onPitch = [&](Vector3 point) {
                // The mirroring must come before the rotation, while x still means the keeper's
                // own side.
                return position + AI_rotateXZ({mirrored ? -point.x : point.x, point.y, point.z}, -facing);
            };
            const Vector3 contact = onPitch(move.contact);
            const bool gathers = move.kind == SaveKind::caught;
            // A gathering move must also end well inside the area, or he would carry the ball out
            // in his hands. A kick is left out where he could gather. If the ball lies inside but
            // the move would end outside, the kick is therefore allowed.
            if (gathers ? !withHands || !GOALIE_isWellInsideArea(keeper, onPitch(move.end))
                        : withHands && GOALIE_isWellInsideArea(keeper, onPitch(move.end)))
                continue;
            // Leaves out moves that meet the ball more than 110 degrees off the upfield direction,
            // towards his own goal.
            if (MATCHMATH_absWrapTurn(MATCHMATH_heading(position, contact) - GOALIE_upfieldHeading(keeper)) >=
                widestAngle)
                continue;
            // The ball is taken where it will be when the move reaches it, not where it is now.
            const Vector3 gap = BALL_predictPosition(move.leadFrames, Extend::yes) - contact;
            const float error = MATCHMATH_planarLength(gap) + heightWeight * std::fabs(gap.y);
            if (error < best.error)
                best = {&move, mirrored, gap, error};
        }
    return best;
}

} // namespace

bool GOALIE_tryPickUp(MatchPlayer& keeper)
{
    constexpr float mostHeight = 16, mostDistance = 96, fastestSlide = 5, blend = 8;
    const auto [move, mirrored, gap, error] = findPickUp(keeper);
    // He slides at most 5 units a frame: a move with 10 frames of lead may close a gap of less
    // than 50. From 20 frames on, the limit of 96 applies.
    if (!move || std::fabs(gap.y) >= mostHeight ||
        MATCHMATH_planarLength(gap) >= std::min(mostDistance, fastestSlide * float(move->leadFrames)))
        return false;
    Animation::VORNActor& actor = ACTOR_of(keeper);
    // The blend may not outlast the lead, so that the move is fully shown when he meets the ball.
    actor.playSequence(*move->sequence, actor.getFacing(), std::min(blend, float(move->leadFrames)),
                       {.mirror = mirrored});
    actor.setPositionCorrection(gap.x, gap.z, float(move->leadFrames));
    AI_claimBall(keeper);
    BALL_setPossessor(keeper, Touch::controlled);
    GOALIE_stateOf(keeper).distributionChoice = DistributionKind::clearance;
    // Drops a receiver left from an earlier distribution.
    GOALIE_stateOf(keeper).distributionRequest = {};
    AITASK_set(keeper, Task::keeperDistribute);
    return true;
}
