// Clips: several records that play together, such as a body's poses and its events.

#include "qvgl/anim/channel_types.h"

namespace QVGLAnim
{

namespace
{

// The head of a clip in the file. The references to its child records follow directly after these
// 12 bytes.
struct ClipRecord : Record
{
    Ref<const PropertyTable> properties;
    std::uint16_t childCount;
    std::uint16_t frames;

    std::span<const Ref<const Record>> children() const
    {
        return {reinterpret_cast<const Ref<const Record>*>(this + 1), childCount};
    }
};
static_assert(sizeof(ClipRecord) == 12);

} // namespace

class Clip : public Controller
{
public:
    explicit Clip(const Record& record) : m_record(static_cast<const ClipRecord&>(record)) {}
    static std::unique_ptr<Controller> create(const Record& record);

    std::uint16_t GetDataId() const override { return m_record.dataId; }
    const PropertyTable* GetProperties() const override { return m_record.properties.get(); }
    // With 60 frames and a rate of 30 the length is 2 seconds; with a rate of 1 it stays 60
    // frames.
    std::optional<float> GetLength() const override { return m_record.frames / m_rate; }
    // The switch is not passed on to the children. They go on counting frames, and the clip
    // multiplies each time by the rate before it calls them.
    void SetTimeInSeconds(bool on) override { m_rate = on ? framesPerSecond(GetProperties()) : 1; }

    bool Evaluate(float time, std::span<float> target) override
    {
        return all([&](Controller& child) { return child.Evaluate(time * m_rate, target); });
    }
    std::optional<float> SampleAt(float time) override
    {
        return first([&](Controller& child) { return child.SampleAt(time * m_rate); });
    }
    bool EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask) override
    {
        return all([&](Controller& child) { return child.EvaluateMasked(time * m_rate, pose, mask); });
    }
    bool SampleRecord(float time, KeyFields& fields) override
    {
        return all([&](Controller& child) { return child.SampleRecord(time * m_rate, fields); });
    }
    bool UpdateEvents(float from, float to, EventCallbacks callbacks) override
    {
        return all([&](Controller& child)
                   { return child.UpdateEvents(from * m_rate, to * m_rate, callbacks); });
    }
    std::optional<float> SampleAngle(float time) override
    {
        return first([&](Controller& child) { return child.SampleAngle(time * m_rate); });
    }
    std::optional<float> FindNextKey(float time, const KeyTest& accepts) override
    {
        // The child answers in frames, so its result is divided by the rate to return to the
        // caller's unit. The answer is that of the first child in the list that has one, not the
        // earliest among all children.
        const auto found =
            first([&](Controller& child) { return child.FindNextKey(time * m_rate, accepts); });
        return found ? std::optional(*found / m_rate) : std::nullopt;
    }

private:
    // Calls every child and returns whether any of them succeeded.
    template<class Call>
    bool all(Call call)
    {
        // The call is made even when an earlier child has succeeded, since |= does not
        // short-circuit. A body's poses and its events therefore both get their turn.
        bool any = false;
        for (Controller* child = m_children.get(); child; child = child->m_next.get())
            any |= call(*child);
        return any;
    }
    // Stops at the first child that returns a value. The list is reversed, so the record's last
    // child is asked first.
    template<class Call>
    std::optional<float> first(Call call)
    {
        for (Controller* child = m_children.get(); child; child = child->m_next.get())
            if (const std::optional<float> found = call(*child))
                return found;
        return {};
    }

    // Only a reference is kept, so the loaded record must outlive the clip.
    const ClipRecord& m_record;
    std::unique_ptr<Controller> m_children; // in reverse order, so the first child overwrites the others
    float m_rate = 1;
};

std::unique_ptr<Controller> Clip::create(const Record& record)
{
    std::unique_ptr<Clip> clip(new Clip(record));
    // The pool may be used up, in which case new gives null and the children must not be touched.
    if (!clip)
        return nullptr;
    for (const Ref<const Record> child : clip->m_record.children())
    {
        std::unique_ptr<Controller> channel = QVGLANIM_createChannel(*child);
        // A clip is created whole or not at all. Returning here also frees the clip and the
        // children linked so far, as each is owned by a unique_ptr.
        if (!channel)
            return nullptr;
        // Each child goes to the front, so A, B, C are linked as C, B, A and A writes last. The
        // old head must move into the new child before m_children is replaced, or the earlier
        // children would be lost.
        channel->m_next = std::move(clip->m_children);
        clip->m_children = std::move(channel);
    }
    return clip;
}

static std::string check(const Record& head, const DynamicLoader& file)
{
    const auto* record = recordAs<ClipRecord>(head, file);
    // The head is tested first, because childCount can be read only if the head lies in the file.
    if (!record || !file.holds(record->children().data(), record->childCount))
        return "has a clip that does not end";
    if (!holdsProperties(record->properties.get(), file))
        return "has a clip with a broken property table";
    for (const Ref<const Record> child : record->children())
    {
        if (file.holds(child.get()) && child->type == head.type)
            return "has a clip in a clip"; // a clip in a clip could contain itself
        // This also reports a child that lies outside the file, which the test above merely skips.
        // As nested clips are refused, the recursion ends after one level.
        if (const auto fault = checkRecord(child.get(), file); !fault.empty())
            return fault;
    }
    return "";
}

const ChannelType kClip = {check, Clip::create};

} // namespace QVGLAnim
