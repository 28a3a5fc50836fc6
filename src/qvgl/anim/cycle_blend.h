// Controllers that blend locomotion cycles of different lengths. They keep the cycles in step by running them
// on a common phase, extract the blended ground motion, and turn each new cycle to face where the last ended.
// The user fills the public fields and keeps what they point to alive.
#pragma once

#include "qvgl/anim/channel.h"
#include "qvgl/anim/skeleton.h"

// Returns the time wrapped into the range from low to high.
float QVGLANIM_wrapRange(float time, float low, float high);
// Returns how many whole ranges the time lies above the range, or below it as a negative number.
int QVGLANIM_countCycles(float time, float low, float high);
// Returns the rotation about the vertical axis from one direction on the ground (y is ignored) to another.
Quaternion QVGLANIM_turnBetween(Vector3 from, Vector3 to);

namespace QVGLAnim
{

// Describes a clip's cycle of two steps, in frames.
struct CycleRecord : Record
{
    static constexpr std::uint8_t kStartsAtFirstFrame = 1; // else it starts one step later

    std::uint16_t frames;
    std::uint16_t firstFrame;
    std::uint8_t flags;
    std::uint8_t unused;
    std::uint8_t firstStep, secondStep;

    float start() const { return float(firstFrame + (flags & kStartsAtFirstFrame ? 0 : firstStep)); }
    float stepLength() const { return float(firstStep + secondStep) / 2; }
    float lastFrame() const { return float(frames - 1); }
};
static_assert(sizeof(CycleRecord) == 12);

// What both controllers share: the choice of a pair from a list, the phase and the accumulated turn.
class CycleController : public Controller
{
public:
    const Skeleton* skeleton = nullptr;

    // Blends the entries floor(value) and the next one. Values outside the list extrapolate. The phase does
    // not jump.
    virtual void SetBlend(float value) = 0;
    // The mask is ignored.
    bool EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask) override;
    // Writes the blended ground motion, x and z. Returns false without motion tracks.
    bool Evaluate(float time, std::span<float> motion) override;

    float rate() const { return m_rate; } // in steps a frame
    float phaseOffset() const { return m_phaseOffset; }

protected:
    static constexpr int kNoPair = -100;

    // The times at which the pair's two sides play, and how many cycles have passed.
    struct Timing
    {
        std::array<float, 2> times;
        int cycle;
    };
    enum class CycleEnd
    {
        first,
        last,
    };

    int choosePair(float value, std::size_t count);
    void updateRate();
    // Returns the side's time that is in phase with this one, before it is wrapped.
    float inPhase(float time, std::size_t side) const { return time * m_steps[side] * m_rate; }

    virtual Timing timing(float phaseTime) const = 0;
    virtual Controller* poseSource(std::size_t side) const = 0;
    virtual Controller* motionSource(std::size_t side) const = 0;
    virtual std::optional<Quaternion> rootRotationAt(CycleEnd end) const = 0;
    virtual void reportAlignment(Vector3 /*firstFacing*/, Vector3 /*lastFacing*/, Quaternion /*turn*/) const
    {
    }
    virtual void reportTiming(float /*phaseTime*/) const {}

    int m_pair = kNoPair;
    float m_fraction = 0;           // the second side's share
    std::array<float, 2> m_steps{}; // each side's step length in frames

private:
    float startEvaluation(float time);
    void alignTurn(int cycle);

    float m_rate = 1, m_lastTime = 0, m_phaseOffset = 0;
    std::optional<int> m_turnCycle; // the cycle that the turn was last aligned for
    Quaternion m_turn;
};

// Blends two neighbours from a list of at least two clips.
class CycleBlendController : public CycleController
{
public:
    std::span<const Record* const> clips;
    std::span<const CycleRecord> cycles;    // one for each clip
    std::span<const Record* const> motions; // one for each clip, or none

    void SetBlend(float value) override;
    std::optional<float> GetMotion(const MotionQuery& query) override;
    // Returns the first clip's root rotation at one time, blended with the second clip's at another.
    std::optional<Quaternion> GetRootRotation(float timeA, float timeB) const;

private:
    friend class CycleMixController;
    using Pair = std::array<std::unique_ptr<Controller>, 2>;

    void openPair(Pair& channels, std::span<const Record* const> records, int pair) const;
    const CycleRecord& cycle(std::size_t side) const { return cycles[std::size_t(m_pair) + side]; }

    Timing timing(float phaseTime) const override;
    Controller* poseSource(std::size_t side) const override { return m_clips[side].get(); }
    Controller* motionSource(std::size_t side) const override { return m_motions[side].get(); }
    std::optional<Quaternion> rootRotationAt(CycleEnd end) const override;

    Pair m_clips, m_motions;
};

// Blends two neighbours from a list of at least two cycle blends. It logs its timing and its alignments.
class CycleMixController : public CycleController
{
public:
    std::span<CycleBlendController* const> children;

    void SetBlend(float value) override;

private:
    CycleBlendController& child(std::size_t side) const { return *children[std::size_t(m_pair) + side]; }

    Timing timing(float phaseTime) const override;
    Controller* poseSource(std::size_t side) const override { return &child(side); }
    Controller* motionSource(std::size_t side) const override { return &child(side); }
    std::optional<Quaternion> rootRotationAt(CycleEnd end) const override;
    void reportAlignment(Vector3 firstFacing, Vector3 lastFacing, Quaternion turn) const override;
    void reportTiming(float phaseTime) const override;

    std::array<float, 2> m_childOffsets{};
};

} // namespace QVGLAnim
