/*
 * Plays two neighbouring entries of a list in step and blends their poses and ground motion. Both
 * evaluation calls begin with startEvaluation, which stores the time and picks a pair if none is
 * set, then ask timing for each side's time and a cycle number. SetBlend changes the pair and its
 * step lengths, after which updateRate shifts the phase offset so that the phase holds. When the
 * cycle number changes, alignTurn updates a turn that pose and motion share. A mix does the same
 * with whole blends in place of clips, cancelling their own phase offsets.
 */
#include "qvgl/anim/cycle_blend.h"

#include "qvgl/anim/controllers.h"
#include "qvgl/object/debug_print.h"
#include "system/assert.h"

float QVGLANIM_wrapRange(float time, float low, float high)
{
    // The range must not be empty, as its length is the divisor. The high end already belongs to
    // the next cycle: in 0 to 10, the time 22 lies 12 past the end, drops one period and gives 2;
    // 10 gives 0 and -3 gives 7.
    const float period = high - low;
    const auto rest = [&](float distance)
    { return distance - period * float(QVGLANIM_roundTime(distance / period)); };
    return time < low ? high - rest(low - time) : time >= high ? low + rest(time - high) : time;
}

int QVGLANIM_countCycles(float time, float low, float high)
{
    // The extra one counts the border that was crossed first: in 0 to 10, 22 is in cycle 2, 10 in
    // cycle 1 and -3 in cycle -1.
    if (time < low)
        return -QVGLANIM_roundTime((low - time) / (high - low)) - 1;
    return time >= high ? QVGLANIM_roundTime((time - high) / (high - low)) + 1 : 0;
}

Quaternion QVGLANIM_turnBetween(Vector3 from, Vector3 to)
{
    from.y = to.y = 0;
    const float lengths = VEC3_length(from) * VEC3_length(to);
    if (lengths == 0)
        return {};
    // The half-angle formula: at a right angle the cosine is 0, the square 0.5, and half sine and
    // half cosine are both 0.7071. Rounding can push the cosine just past 1, and without the clamp
    // the next line could take the root of a negative number.
    const float halfCosineSquared = std::clamp((VEC3_dot(from, to) / lengths + 1) / 2, 0.0f, 1.0f);
    const float halfSine = std::sqrt(1 - halfCosineSquared);
    // Turning from x towards z is negative about y, hence the sign. Opposite directions have a
    // cross term of 0 and get the half turn with y = 1.
    return {0, from.x * to.z - from.z * to.x > 0 ? -halfSine : halfSine, 0, std::sqrt(halfCosineSquared)};
}

namespace QVGLAnim
{

using ScratchPose = std::array<BonePose, BoneMask().size()>;

static Vector3 QVGLANIM_rotateVector(Quaternion q, Vector3 v)
{
    const Quaternion turned = q * Quaternion{v.x, v.y, v.z, 0} * Quaternion{-q.x, -q.y, -q.z, q.w};
    return {turned.x, turned.y, turned.z};
}

static bool evaluateFromRest(Controller* source, const Skeleton& skeleton, float time, PoseSpan pose)
{
    // The rest pose goes in first, so that bones the source does not write still have a value. The
    // pose is therefore overwritten even if this returns false.
    skeleton.SetRestPose(pose);
    return source && source->EvaluateMasked(time, pose, nullptr);
}

static std::optional<Vector3> groundMotion(Controller* source, float time)
{
    std::array<float, 2> motion{};
    if (!source || !source->Evaluate(time, motion))
        return {};
    return Vector3{motion[0], 0, motion[1]};
}

// Blends the root rotations of a pair's sides. The second one is only asked for if it has a share.
template<class RotationOf>
static std::optional<Quaternion> blendSides(float fraction, RotationOf rotationOf)
{
    const std::optional<Quaternion> first = rotationOf(0);
    if (!first || fraction == 0)
        return first;
    const std::optional<Quaternion> second = rotationOf(1);
    return second ? std::optional(QUAT_blend(*first, *second, fraction)) : std::nullopt;
}

int CycleController::choosePair(float value, std::size_t count)
{
    VORN_ASSERT(count >= 2);
    // The last pair starts at count - 2. With 5 entries, 3.7 gives pair 3 and fraction 0.7, while
    // 4.2 also gives pair 3 but fraction 1.2, which extrapolates.
    const int pair = std::clamp(QVGLANIM_roundTime(value), 0, int(count) - 2);
    m_fraction = value - float(pair);
    return pair;
}

void CycleController::updateRate()
{
    const float oldRate = std::exchange(m_rate, (1 - m_fraction) / m_steps[0] + m_fraction / m_steps[1]);
    // Solves (last time + new offset) * new rate = (last time + old offset) * old rate. At time
    // 100 with offset 0, going from 0.05 to 0.1 steps a frame gives offset -50, and the phase
    // stays at 5 steps.
    m_phaseOffset = oldRate * ((m_phaseOffset + m_lastTime) / m_rate) - m_lastTime;
}

// Returns the time shifted by the phase offset.
float CycleController::startEvaluation(float time)
{
    // Stored before SetBlend, because updateRate holds the phase at this time.
    m_lastTime = time;
    if (m_pair == kNoPair)
        SetBlend(0);
    return time + m_phaseOffset;
}

void CycleController::alignTurn(int cycle)
{
    if (!m_turnCycle)
    {
        m_turnCycle = -1;
        return;
    }
    if (cycle == *m_turnCycle)
        return;
    // The facing is the root's own y axis, of which turnBetween uses only the part on the ground.
    const auto facingAt = [&](CycleEnd end) {
        return QVGLANIM_rotateVector(rootRotationAt(end).value_or(Quaternion()), {0, 1, 0});
    };
    const Vector3 first = facingAt(CycleEnd::first), last = facingAt(CycleEnd::last);
    Quaternion turnOfCycle = QVGLANIM_turnBetween(first, last);
    // Going back one cycle undoes its turn. The rotation is about y alone, so negating y inverts
    // it.
    if (*m_turnCycle == cycle + 1)
        turnOfCycle.y = -turnOfCycle.y;
    m_turn = turnOfCycle * m_turn;
    m_turnCycle = cycle;
    reportAlignment(first, last, m_turn);
}

bool CycleController::EvaluateMasked(float time, PoseSpan pose, const BoneMask*)
{
    const Timing at = timing(startEvaluation(time));
    if (!evaluateFromRest(poseSource(0), *skeleton, at.times[0], pose))
        return false;
    // With no share, the second side is not evaluated, so it cannot make the call fail either.
    if (m_fraction != 0)
    {
        ScratchPose second;
        if (!evaluateFromRest(poseSource(1), *skeleton, at.times[1], second))
            return false;
        QVGLANIM_blendPoses(int(skeleton->boneCount), m_fraction, pose, second, pose);
    }
    alignTurn(at.cycle);
    pose[0].rotation = m_turn * pose[0].rotation;
    return true;
}

bool CycleController::Evaluate(float time, std::span<float> motion)
{
    VORN_ASSERT(motion.size() >= 2);
    const float phaseTime = startEvaluation(time);
    reportTiming(phaseTime);
    const Timing at = timing(phaseTime);
    std::optional<Vector3> blended = groundMotion(motionSource(0), at.times[0]);
    if (blended && m_fraction != 0)
    {
        const std::optional<Vector3> second = groundMotion(motionSource(1), at.times[1]);
        if (!second)
            return false;
        // Direction and length are blended separately, so that the blend of two directions is no slower.
        blended =
            VEC3_scaletolength(*blended + m_fraction * (*second - *blended),
                               (1 - m_fraction) * VEC3_length(*blended) + m_fraction * VEC3_length(*second));
    }
    if (!blended)
        return false;
    // Pose and motion share the turn. Whichever is evaluated first in a new cycle advances it, and
    // the other finds the cycle already aligned.
    alignTurn(at.cycle);
    const Vector3 turned = QVGLANIM_rotateVector(m_turn, *blended);
    motion[0] = turned.x;
    motion[1] = turned.z;
    return true;
}

// A channel that stays in the pair keeps its decode state.
void CycleBlendController::openPair(Pair& channels, std::span<const Record* const> records, int pair) const
{
    if (records.empty())
        return;
    Pair old = std::move(channels);
    // m_pair must still be the old pair here. Going from pair 2 to 3, entry 3 moves from the
    // second side to the first. kNoPair is far enough from any valid pair that nothing matches.
    if (pair == m_pair + 1)
        channels[0] = std::move(old[1]);
    if (pair == m_pair - 1)
        channels[1] = std::move(old[0]);
    // Frees the channels that left the pair before new ones are created, so that they do not hold
    // memory at the same time.
    old = {};
    for (std::size_t side = 0; side < channels.size(); ++side)
        if (!channels[side])
            channels[side] = QVGLANIM_createChannel(*records[std::size_t(pair) + side]);
}

void CycleBlendController::SetBlend(float value)
{
    if (const int pair = choosePair(value, clips.size()); pair != m_pair)
    {
        openPair(m_clips, clips, pair);
        openPair(m_motions, motions, pair);
        m_pair = pair;
        // cycle() reads m_pair, so the pair has to be set by now.
        m_steps = {cycle(0).stepLength(), cycle(1).stepLength()};
    }
    updateRate();
}

CycleController::Timing CycleBlendController::timing(float phaseTime) const
{
    // With steps of 10 and 20 frames and an even blend, the rate is 0.075 steps a frame. Phase
    // time 40 is then 3 steps: 30 frames on one side and 60 on the other, plus each clip's start.
    const auto timeOf = [&](std::size_t side) { return inPhase(phaseTime, side) + cycle(side).start(); };
    return {{QVGLANIM_wrapRange(timeOf(0), 0, cycle(0).lastFrame()),
             QVGLANIM_wrapRange(timeOf(1), 0, cycle(1).lastFrame())},
            QVGLANIM_countCycles(timeOf(0), 0, cycle(0).lastFrame())};
}

std::optional<Quaternion> CycleBlendController::GetRootRotation(float timeA, float timeB) const
{
    return blendSides(m_fraction,
                      [&](std::size_t side) -> std::optional<Quaternion>
                      {
                          ScratchPose pose;
                          // This samples the channels that also play the pose, so a stream may
                          // have to restart from key 0 afterwards.
                          if (!evaluateFromRest(poseSource(side), *skeleton, side == 0 ? timeA : timeB, pose))
                              return {};
                          return pose[0].rotation;
                      });
}

std::optional<Quaternion> CycleBlendController::rootRotationAt(CycleEnd end) const
{
    // Without a pair, cycle() would index far outside the list.
    if (m_pair == kNoPair)
        return {};
    return end == CycleEnd::first ? GetRootRotation(0, 0)
                                  : GetRootRotation(cycle(0).lastFrame(), cycle(1).lastFrame());
}

std::optional<float> CycleBlendController::GetMotion(const MotionQuery& query)
{
    // Searches one blended cycle of two steps: steps of 10 and 20 frames at fraction 0.5 make 30
    // frames.
    int frames = QVGLANIM_roundTime(2 * ((m_steps[1] - m_steps[0]) * m_fraction + m_steps[0]));
    if (query.frameLimit > 0 && float(frames) > query.frameLimit)
        frames = QVGLANIM_roundTime(query.frameLimit) + 1;
    float previous = SampleAt(0).value_or(0);
    float nearestFrame = 0, nearestDistance = std::abs(previous - query.wanted);
    for (int frame = 1; frame < frames; ++frame)
    {
        const float value = SampleAt(float(frame)).value_or(0);
        // Interpolates inside the interval: from 2 at frame 4 to 6 at frame 5, a wanted 3 gives
        // 4.25. A flat interval has no slope to divide by, so its middle is taken.
        if (previous <= query.wanted && query.wanted <= value && (value - previous) * query.direction >= 0)
            return float(frame - 1) +
                   (value == previous ? 0.5f : (query.wanted - previous) / (value - previous));
        if (const float distance = std::abs(value - query.wanted); distance < nearestDistance)
        {
            nearestFrame = float(frame);
            nearestDistance = distance;
        }
        previous = value;
    }
    // Without a match the closest whole frame is returned, the earliest one if several are equally
    // close.
    return nearestFrame;
}

void CycleMixController::SetBlend(float value)
{
    if (const int pair = choosePair(value, children.size()); pair != m_pair)
    {
        m_pair = pair;
        // Rates and offsets are read only when the pair changes. The children need their blend set
        // by then, as rate() is 1 until their first SetBlend.
        m_steps = {1 / child(0).rate(), 1 / child(1).rate()};
        m_childOffsets = {child(0).phaseOffset(), child(1).phaseOffset()};
    }
    updateRate();
}

CycleController::Timing CycleMixController::timing(float phaseTime) const
{
    // The child adds its own phase offset when evaluated, so it is subtracted here and the child
    // plays exactly the wrapped time.
    const auto timeOf = [&](std::size_t side)
    { return QVGLANIM_wrapRange(inPhase(phaseTime, side), 0, 2 * m_steps[side]) - m_childOffsets[side]; };
    return {{timeOf(0), timeOf(1)}, QVGLANIM_countCycles(phaseTime, 0, 2 / rate())};
}

std::optional<Quaternion> CycleMixController::rootRotationAt(CycleEnd end) const
{
    // These rotations come from the clips and leave out the turn that the child has accumulated.
    return blendSides(m_fraction, [&](std::size_t side) { return child(side).rootRotationAt(end); });
}

void CycleMixController::reportAlignment(Vector3 firstFacing, Vector3 lastFacing, Quaternion turn) const
{
    static int s_alignments = 0;
    for (const Vector3 facing : {firstFacing, lastFacing})
        QVGL::DebugPrintf(0, "Facing: %g %g\n", double(facing.x), double(facing.z));
    QVGL::DebugPrintf(0, "turn align[%d] Q: %g %g %g %g\n\n", s_alignments++, double(turn.x), double(turn.y),
                      double(turn.z), double(turn.w));
}

void CycleMixController::reportTiming(float phaseTime) const
{
    QVGL::DebugPrintf(0, "currTime: %g  offset: %g   cycle: %g\n", double(phaseTime), double(phaseOffset()),
                      double(1 / rate()));
    QVGL::DebugPrintf(0, "offset0: %g  offset1: %g\n", double(m_childOffsets[0]), double(m_childOffsets[1]));
    QVGL::DebugPrintf(0, "cycle0: %g  cycle1: %g\n", double(m_steps[0]), double(m_steps[1]));
    QVGL::DebugPrintf(0, "before offset t0: %g  t1: %g\n", double(inPhase(phaseTime, 0)),
                      double(inPhase(phaseTime, 1)));
}

} // namespace QVGLAnim
