// Channels play the records of an animation bank; controllers loop, mirror, switch and mix them. A tree of
// both is one character's animation: whoever shows it asks the root for a pose at a time.
//
// Times count frames. A pose keeps what no channel of the tree writes, so it begins as the skeleton's rest
// pose.
#pragma once

#include "qvgl/anim/bank.h"
#include "qvgl/anim/bonepose.h"

#include <array>
#include <functional>
#include <memory>
#include <variant>

namespace QVGLAnim
{

using Pose = std::span<BonePose>;

struct BankEvent
{
    std::uint32_t slot; // which of the callbacks it is for
    float time;
    std::uint32_t data[2];
};
using EventCallbacks = std::span<const std::function<void(float time, const BankEvent& event)>>;

// What a record channel unpacks a key into; its record says where each field goes.
using KeyFields = std::array<std::byte, 80>;

// A channel writes to what its record is made for and leaves any other target alone.
using Target = std::variant<Pose, float*, KeyFields*, EventCallbacks>;

class Controller
{
public:
    Controller() = default;
    virtual ~Controller() = default;
    Controller(const Controller&) = delete;
    Controller& operator=(const Controller&) = delete;

    // The bound record's; 0 without one.
    virtual std::uint16_t GetDataId() const { return 0; }
    virtual const PropertyTable* GetProperties() const { return nullptr; }
    // Whether times count seconds from now on. Only clips and what they hold know the rate.
    virtual void SetTimeInSeconds(bool) {}
    virtual std::optional<float> GetLength() const { return {}; }

    // These answer whether they had anything to give.
    virtual bool Update(float from, float to,
                        const Target& target); // what lies between, or stands at the end
    virtual bool EvaluateMasked(float, Pose, const BoneMask*) { return false; }
    virtual bool UpdateEvents(float, float, EventCallbacks) { return false; }
    virtual bool SampleRecord(float, KeyFields&) { return false; }
    // When the first key after the time comes that the caller accepts.
    using KeyTest = std::function<bool(const KeyFields&)>;
    virtual std::optional<float> FindNextKey(float, const KeyTest&) { return {}; }

    // Out of the layer's own pool: null when it is used up.
    static void* operator new(std::size_t size) noexcept;
    static void operator delete(void* block);
};

// The channel that plays a record of this bank. Null, with a message, when there is no room.
std::unique_ptr<Controller> QVGLANIM_createChannel(const Record& record);

} // namespace QVGLAnim
