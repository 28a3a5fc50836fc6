/*
 * Picks the holder's best ground pass and returns it with a weighted score, or returns nothing if
 * no team-mate qualifies. Team-mates first go through cheap tests of distance, place and offside.
 * Only then is a lane worked out, which feeds the playability test, the geometry score and the
 * finished option. The raw score is corrected for a return pass, for the turn from the holder's
 * facing and for his own chance to shoot before candidates are compared. Liking and jostling are
 * applied once, to the winner.
 */
#include "ai/team/decide/ground_pass.h"

#include "match/assist/lanes.h"
#include "match/core/attributes.h"
#include "match/core/movement.h"

namespace
{

// Clearances of a pass's lane, in turns.
constexpr float kNarrowLane = 1.0f / 36, kFairLane = 1.0f / 18, kWideLane = 1.0f / 12;

// The nearer the receiver is to his own goal, the wider the lane must be.
bool isPassPlayable(const OptionContext& context, const PassLaneRecord& lane)
{
    constexpr float farthestBack = 800;
    const MatchPlayer& receiver = *lane.receiver;
    // Clearances are angles: 1/36 of a turn is 10 degrees, 1/18 is 20 and 1/12 is 30. The penalty
    // area is tested afterwards so that its 30 degrees replace the value for the third.
    float needed = PLAYER_getThird(receiver) == Third::defensive ? kFairLane : kNarrowLane;
    if (FIELD_isInPenaltyArea(PLAYER_getPosition(receiver), receiver.team->defendedEnd))
        needed = kWideLane;
    return lane.laneClearance >= needed && context.forwardGain(lane.target) >= -farthestBack &&
           lane.targetDistance > float(context.values.minPassDistance) &&
           lane.targetDistance < float(context.values.maxPassDistance);
}

// A goalkeeper takes a pass only when he is on his feet, and not one that would go into his goal if he missed
// it.
bool canTakeBackPass(const MatchPlayer& keeper, Vector3 from)
{
    constexpr float besidePost = 100;
    const Vector3 way = PLAYER_getPosition(keeper) - from;
    const float toLine = match().pitch.goalLineZ[keeper.team->defendedEnd] - from.z;
    // The pass is extended past the keeper to the goal line. From x 300 and 1000 before the line,
    // a keeper 100 farther aside and 500 nearer the line gives 300 + 100 * 1000 / 500 = 500, which
    // must lie outside the goal mouth plus its margin. The sign test must come first: it accepts
    // passes away from the line and keeps a way.z of 0 from the division.
    return keeper.task == Task::keeperAlert &&
           (way.z * toLine <= 0 ||
            std::fabs(from.x + way.x * toLine / way.z) > PitchModel::kGoalMouthHalfWidth + besidePost);
}

// Adds up the ground that the pass gains, the receiver's room and the width of the lane.
double scorePassGeometry(const OptionContext& context, const PassLaneRecord& lane)
{
    constexpr float mostGain = 1200, mostInwardGain = 500, roomInOwnHalf = 800, roomInOtherHalf = 400;
    constexpr float backPassNarrowing = 0.0025f, mostLossToWing = 400;
    constexpr double wingBonus = 3000;
    const MatchPlayer& receiver = *lane.receiver;
    const bool toOverlap = LINEUP_laneOf(receiver.positionCode) == kOverlappingLane;
    const float gain = std::min(context.forwardGain(lane.target), mostGain) * (toOverlap ? 1.5f : 1);
    const float inward = toOverlap ? 0 : std::min(context.inwardGain(lane.target), mostInwardGain) / 2;
    const float room =
        std::min(lane.markerDistance, PLAYER_isInOwnHalf(context.holder) ? roomInOwnHalf : roomInOtherHalf);
    // Lost ground narrows the lane: 400 back divides it by 1 + 400 * 0.0025 = 2, so even the
    // widest lane that counts, 1/12 of a turn, is rated as 1/24.
    const float clearance =
        std::min(lane.laneClearance, kWideLane) / (1 + std::max(-gain, 0.0f) * backPassNarrowing);
    const double width = CPUAI_angleSteps(clearance);

    const double forward = double(context.values.passForward) * context.liking.groundPassRisky;
    const double safety = double(context.values.receiverSafe) * context.liking.groundPassSafe * room;
    double score = 2 * width * context.values.passSafe;
    if (PLAYER_getThird(receiver) == Third::defensive || context.line == PositionGroup::defence)
        score += (safety + forward * gain) / 25;
    else if (context.third != Third::attacking && context.line != PositionGroup::attack)
        score += (safety + forward * gain * 2 / 3) / 25;
    else
        score += (safety + forward * (gain + inward)) / 50;
    if (gain > -mostLossToWing && clearance > kFairLane && CPUAI_isWidePlayer(receiver))
        score += width * wingBonus;
    return score;
}

OptionScore CPUAI_scorePassCandidate(const OptionContext& context, const PassLaneRecord& lane)
{
    const MatchPlayer &holder = context.holder, &receiver = *lane.receiver;
    double score = holder.isKeeper() ? 0 : scorePassGeometry(context, lane);
    if (receiver.isKeeper())
        score /= 4;
    // This is subtracted before the facing factor, so at a factor of 0.8 a return pass loses
    // 80000, not 100000.
    if (PLAYER_getThird(receiver) != Third::attacking && match().ball.previousPossessor == receiver)
        score -= kReturnPassPenalty;
    score *= CPUAI_passFacingFactor(context.view.mates[receiver.slot].direction - context.facing);
    // Only a positive score is scaled, since a factor below 1 would move a negative one towards 0
    // and so improve it.
    if (score >= 1)
        score *= CPUAI_clearShotPassFactor(context, lane.target);
    if (PLAYER_hasTrait(holder, Attribute::greed) && !PLAYER_isInOwnHalf(holder))
        score /= 10;
    return CPUAI_toScore(score);
}

// A long pass goes through the air if its lane is narrow or it starts near the passer's own goal line.
bool prefersAir(const OptionContext& context, const PassLaneRecord& lane)
{
    constexpr float longPass = 1500, nearOwnLine = PitchModel::kPenaltyAreaDepth + 192;
    // An uncontested pass has already been refused if its lane was this narrow, so the first
    // reason only lofts passes of a contested player.
    return lane.targetDistance > longPass &&
           (lane.laneClearance < kNarrowLane ||
            FIELD_getDepth(context.holder.team->defendedEnd, context.position.z) < nearOwnLine);
}

} // namespace

std::optional<CpuOption> CPUAI_buildGroundPassOption(const OptionContext& context, float nearest,
                                                     float farthest, bool contested)
{
    constexpr float farthestAcross = 1200;
    constexpr double jostledBonus = 100000;
    PassLaneRecord best;
    // Starting this low lets a pass with a score of 0 or a moderate penalty still win. A
    // goalkeeper depends on it, as his passes get no geometry score.
    double bestScore = -context.maxScore;
    for (const PlayerRef mate : context.holder.team->onPitch())
    {
        const Vector3 position = PLAYER_getPosition(*mate);
        const float distance = context.view.mates[mate->slot].distance;
        if (mate == context.holder || distance <= nearest || distance >= farthest ||
            !FIELD_isOnPitch(position) || std::fabs(position.x - context.view.reference.x) > farthestAcross ||
            PLAYER_offsideDepth(*mate) > 0)
            continue;
        if (mate->isKeeper() && !canTakeBackPass(*mate, context.view.reference))
            continue;
        const PassLaneRecord lane = ASSIST_scoreLanes(context.holder, *mate);
        if (!contested && !isPassPlayable(context, lane))
            continue;
        if (const double score = double(CPUAI_scorePassCandidate(context, lane)); score > bestScore)
        {
            best = lane;
            bestScore = score;
        }
    }
    if (!best.receiver)
        return {};
    // Being jostled makes getting rid of the ball urgent: a score of 50000 becomes 200000.
    if (context.isJostled())
        bestScore = 2 * bestScore + jostledBonus;
    return CpuOption{.kind = OPTION_GROUND_PASS,
                     .score = CPUAI_weigh(3 * bestScore, context.liking.pass, context.liking.groundPass),
                     .receiver = best.receiver,
                     .point = {best.target.x, 0, best.target.z},
                     .length = best.targetDistance,
                     .frames = best.receiverTime,
                     .lofted = prefersAir(context, best)};
}
