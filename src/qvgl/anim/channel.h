// Channels play the records of an animation bank; controllers (controllers.h) loop, mirror, switch and mix
// them. A tree of both is one character's animation: whoever shows it asks the root for a pose at a time.
//
// Times count frames. A pose keeps what no channel of the tree writes, so it begins as the skeleton's rest
// pose.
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
    std::uint32_t slot; // whose callback it is for
    float time;
    std::uint32_t data[2];
};
using EventCallbacks = std::span<const std::function<void(const BankEvent& event)>>;

// What a record channel unpacks a key into; the record says where each field goes.
using KeyFields = std::array<std::byte, 80>;

class Controller
{
public:
    Controller() = default;
    virtual ~Controller() = default;
    Controller(const Controller&) = delete;
    Controller& operator=(const Controller&) = delete;

    virtual std::uint16_t GetDataId() const { return 0; } // the played record's
    virtual const PropertyTable* GetProperties() const { return nullptr; }
    virtual std::optional<float> GetLength() const { return {}; }
    // Whether times count seconds from now on. Only clips know their rate.
    virtual void SetTimeInSeconds(bool) {}

    // Each kind of record gives one of these. False or nothing: not this one.
    virtual bool EvaluateMasked(float, PoseSpan, const BoneMask*) { return false; }
    virtual std::optional<float> SampleAngle(float) { return {}; } // in degrees
    virtual bool SampleRecord(float, KeyFields&) { return false; }
    // The time of the first key behind this one that the caller accepts.
    using KeyTest = std::function<bool(const KeyFields&)>;
    virtual std::optional<float> FindNextKey(float, const KeyTest&) { return {}; }
    // Calls for every event after the first time, up to the second; for those at the time when both are one.
    // An earlier second time: the animation began again.
    virtual bool UpdateEvents(float, float, EventCallbacks) { return false; }

    // Out of the layer's own pool: null, with a message, when it is used up.
    static void* operator new(std::size_t size) noexcept;
    static void operator delete(void* block);

private:
    friend class Clip;
    std::unique_ptr<Controller> m_next; // of the same clip
};

} // namespace QVGLAnim

// Plays a record of a bank. Null, with a message, when the pool has no room.
std::unique_ptr<QVGLAnim::Controller> QVGLANIM_createChannel(const QVGLAnim::Record& record);

// The frame that a time falls into. A time that only rounding keeps below a frame counts as that frame.
int QVGLANIM_roundTime(float time);
