// Timed events: sounds, marks for whoever shows the animation.

#include "qvgl/anim/channel_types.h"

namespace QVGLAnim
{

namespace
{

struct EventRecord : Record
{
    std::uint32_t count;

    std::span<const BankEvent> events() const
    {
        // The events follow the 8-byte header directly.
        return {reinterpret_cast<const BankEvent*>(this + 1), count};
    }
};
static_assert(sizeof(EventRecord) == 8 && sizeof(BankEvent) == 16);

class EventChannel : public Controller
{
public:
    explicit EventChannel(const Record& record) : m_record(static_cast<const EventRecord&>(record)) {}

    std::uint16_t GetDataId() const override { return m_record.dataId; }
    bool UpdateEvents(float from, float to, EventCallbacks callbacks) override;

private:
    const EventRecord& m_record;
};

} // namespace

// Fires what lies after from, up to and including to, so that consecutive updates do not repeat an
// event. With events at 0, 5 and 12, going from 3 to 5 fires 5, and going on from 5 to 8 fires
// nothing.
bool EventChannel::UpdateEvents(float from, float to, EventCallbacks callbacks)
{
    const auto events = m_record.events();
    const auto behind = [&](float time)
    { return std::ranges::upper_bound(events, time, {}, &BankEvent::time) - events.begin(); };
    const auto fire = [&](std::ptrdiff_t first, std::ptrdiff_t last)
    {
        // Events whose slot has no callback are skipped.
        for (; first < last; ++first)
            if (const BankEvent& event = events[first];
                event.slot < callbacks.size() && callbacks[event.slot])
                callbacks[event.slot](event);
    };
    // An empty interval would fire nothing, so equal times fire the events at exactly that time.
    if (from == to)
        fire(std::ranges::lower_bound(events, to, {}, &BankEvent::time) - events.begin(), behind(to));
    else if (from < to)
        fire(behind(from), behind(to));
    else
    {
        // Time going back means the animation has looped: from 10 to 3 fires 12, then 0.
        fire(behind(from), std::ssize(events));
        fire(0, behind(to));
    }
    return true;
}

static std::string check(const Record& head, const DynamicLoader& file)
{
    const auto* record = recordAs<EventRecord>(head, file);
    if (!record || !file.holds(record->events().data(), record->count))
        return "has a list of events that does not end";
    // UpdateEvents searches by bisection and needs ascending times. Equal times are allowed and
    // fire in stored order.
    return std::ranges::is_sorted(record->events(), {}, &BankEvent::time) ? ""
                                                                          : "has events in a wrong order";
}

const ChannelType kEvents = {check, createChannel<EventChannel>};

} // namespace QVGLAnim
