// Channels of evenly spaced samples: any floats of a pose, or one angle stored as bytes.

#include "qvgl/anim/channel_types.h"

namespace QVGLAnim
{

namespace
{

// Behind the places lie the frames, a float for each place, from the next word on.
struct alignas(float) SamplesRecord : Record
{
    std::uint16_t components;
    std::uint16_t frames;

    // Which of a pose's numbers each component is.
    const std::uint16_t* places() const { return reinterpret_cast<const std::uint16_t*>(this + 1); }
    // An odd number of places is padded to an even one, which keeps the floats aligned: three
    // components take four places, and the frames start 8 bytes behind the head.
    const float* frame(int index) const
    {
        return reinterpret_cast<const float*>(places() + (components + 1) / 2 * 2) + index * components;
    }
};
static_assert(sizeof(SamplesRecord) == 8);

class SampledChannel : public Controller
{
public:
    explicit SampledChannel(const Record& record) : m_record(static_cast<const SamplesRecord&>(record)) {}

    std::uint16_t GetDataId() const override { return m_record.dataId; }
    std::optional<float> GetLength() const override { return float(m_record.frames); }
    // Interpolates each float by itself, whatever it stands for, and leaves the pose's other
    // floats untouched.
    bool EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask) override
    {
        // checkSamples demands at least one frame, so `last` is not negative and the clamp has a
        // valid range.
        const int last = m_record.frames - 1;
        const float at = std::clamp(time, 0.0f, float(last));
        const int frame = QVGLANIM_roundTime(at);
        // At the last frame both pointers name the same row, so nothing behind it is read.
        const float *a = m_record.frame(frame), *b = m_record.frame(std::min(frame + 1, last));
        for (int i = 0; i < m_record.components; ++i)
        {
            // A place counts through the pose as one flat array of floats: kSlotsPerBone + 2 is
            // the third float of bone 1.
            const std::size_t bone = m_record.places()[i] / kSlotsPerBone;
            if (bone >= pose.size() || (mask && !mask->test(bone)))
                continue;
            const float value = a[i] + (b[i] - a[i]) * (at - float(frame));
            std::memcpy(reinterpret_cast<float*>(&pose[bone]) + m_record.places()[i] % kSlotsPerBone, &value,
                        sizeof value);
        }
        return true;
    }

private:
    const SamplesRecord& m_record;
};

struct AnglesRecord : Record
{
    std::uint16_t frames;
    std::uint16_t unused;
    std::uint8_t flags;
    std::uint8_t unusedBytes; // before the keys, at least 2

    // The number of frames from one key to the next. If several of these bits are set, the lowest
    // counts.
    int step() const { return flags & 8 ? 1 : flags & 16 ? 2 : flags & 32 ? 4 : flags & 64 ? 8 : 1; }
    bool wraps() const { return flags & 2; }
    // Rounded up, so that the last frame has a key at or behind it. Ten frames with step 4 give (9
    // + 3) / 4 = 3: keys 0 to 3, at frames 0, 4, 8 and 12.
    int lastKey() const { return (frames - 1 + step() - 1) / step(); }
    const std::uint8_t* keys() const
    {
        // Counted from the start of the record, whose head has 10 bytes. Values of 0 and 1 count
        // as 2.
        return reinterpret_cast<const std::uint8_t*>(this) + 10 + std::max<int>(unusedBytes, 2);
    }
};
static_assert(sizeof(AnglesRecord) == 10);

class AngleChannel : public Controller
{
public:
    explicit AngleChannel(const Record& record) : m_record(static_cast<const AnglesRecord&>(record)) {}

    std::uint16_t GetDataId() const override { return m_record.dataId; }
    std::optional<float> GetLength() const override { return m_record.frames; }
    std::optional<float> SampleAngle(float time) override
    {
        const float length = float(m_record.frames - 1);
        // Brings the time into one period: with 11 frames the length is 10, so 23 becomes 3 and -1
        // becomes 9. A time equal to the length stays there, and a single frame is left out
        // because it would divide by zero.
        if (m_record.wraps() && length > 0 && (time < 0 || time > length))
            time -= std::floor(time / length) * length;
        const float at = std::clamp(time, 0.0f, length) / float(m_record.step());
        // With ten frames and step 4, time 9 gives 2.25, a quarter of the way from key 2 to key 3.
        // The limit matters when the last key itself is reached.
        const int key = int(at), next = std::min(key + 1, m_record.lastKey());
        const float a = m_record.keys()[key], b = m_record.keys()[next];
        // Byte 0 is -180 degrees and 255 is 180. Halfway between 100 and 200 the value is 150,
        // which gives about 31.8 degrees.
        return (a + (b - a) * (at - float(key))) * (360 / 255.0f) - 180;
    }

private:
    const AnglesRecord& m_record;
};

} // namespace

static std::string checkSamples(const Record& head, const DynamicLoader& file)
{
    const auto* record = recordAs<SamplesRecord>(head, file);
    // The product is widened first, since two 16-bit counts can exceed an int.
    return record && record->frames > 0 && file.holds(record->places(), record->components) &&
                   file.holds(record->frame(0), std::uint64_t(record->components) * record->frames)
               ? ""
               : "has samples that do not end";
}

static std::string checkAngles(const Record& head, const DynamicLoader& file)
{
    const auto* record = recordAs<AnglesRecord>(head, file);
    // lastKey is an index, so there is one key more than that.
    return record && record->frames > 0 && file.holds(record->keys(), std::uint64_t(record->lastKey()) + 1)
               ? ""
               : "has angles that do not end";
}

const ChannelType kSamples = {checkSamples, createChannel<SampledChannel>};
const ChannelType kAngles = {checkAngles, createChannel<AngleChannel>};

} // namespace QVGLAnim
