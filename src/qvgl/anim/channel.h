// Channels play the records of an animation bank; controllers (controllers.h, cycle_blend.h) loop, mirror,
// switch and blend them. A tree of both is one character's animation, and its root is asked for the pose.
//
// Times are in frames. A channel writes only the values that it animates, so the caller first fills the pose,
// as a rule with the skeleton's rest pose.
#pragma once

#include "qvgl/anim/bank.h"
#include "qvgl/anim/bone_pose.h"

#include <array>
#include <functional>
#include <memory>
#include <span>

namespace QVGLAnim
{

struct BankEvent
{
    std::uint32_t slot; // the index of the callback that receives it
    float time;
    std::uint32_t data[2];
};
using EventCallbacks = std::span<const std::function<void(const BankEvent& event)>>;

// What a record channel unpacks a key into; the record says where each field goes.
using KeyFields = std::array<std::byte, 80>;

// Asks at which frame a sampled value passes a wanted one.
struct MotionQuery
{
    float wanted;
    float direction;  // the passage counts if the value's change times this is not negative
    float frameLimit; // the last frame to search; 0 for no limit
};

class Controller
{
public:
    Controller() = default;
    virtual ~Controller() = default;
    Controller(const Controller&) = delete;
    Controller& operator=(const Controller&) = delete;

    // Returns the data id of the record that is played.
    virtual std::uint16_t GetDataId() const { return 0; }
    virtual const PropertyTable* GetProperties() const { return nullptr; }
    virtual std::optional<float> GetLength() const { return {}; }
    // Switches between times in frames and in seconds. It affects only records with a frame rate property.
    virtual void SetTimeInSeconds(bool) {}

    // Each class implements those of the following that suit its record. The others return false or nothing.

    // Writes the pose at this time, limited to the bones of the mask.
    virtual bool EvaluateMasked(float, PoseSpan, const BoneMask*) { return false; }
    // Writes values that are no pose, such as a ground motion, to the indices that the record names.
    virtual bool Evaluate(float, std::span<float>) { return false; }
    // Returns the single value at this time, and the frame at which that value passes a wanted one.
    virtual std::optional<float> SampleAt(float) { return {}; }
    virtual std::optional<float> GetMotion(const MotionQuery&) { return {}; }
    // Returns the angle at this time, in degrees.
    virtual std::optional<float> SampleAngle(float) { return {}; }
    // Unpacks the last key that is not later than this time.
    virtual bool SampleRecord(float, KeyFields&) { return false; }
    // Returns the time of the first key after this time that passes the test.
    using KeyTest = std::function<bool(const KeyFields&)>;
    virtual std::optional<float> FindNextKey(float, const KeyTest&) { return {}; }
    // Fires the events after the first time, up to and including the second. Equal times fire the events at
    // that time. A second time before the first means that the animation has looped.
    virtual bool UpdateEvents(float, float, EventCallbacks) { return false; }

    // Controllers live in the layer's pool (pool.h). `new` returns null, with a message, if it is used up.
    static void* operator new(std::size_t size) noexcept;
    static void operator delete(void* block);

private:
    friend class Clip;
    std::unique_ptr<Controller> m_next; // the next child of the same clip
};

} // namespace QVGLAnim

// Returns a channel that plays a bank's record, or null, with a message, if the pool has no room.
std::unique_ptr<QVGLAnim::Controller> QVGLANIM_createChannel(const QVGLAnim::Record& record);

// Truncates a time to its frame. A time within a millionth below a whole frame counts as that frame.
int QVGLANIM_roundTime(float time);
