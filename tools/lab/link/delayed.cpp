#include "lab/link/delayed.h"

Lab::DelayedData::DelayedData(const LineFaults& faults)
    : m_faults(faults), m_random(faults.seed), m_lastDue{NetNow(), NetNow()}
{
}

bool Lab::DelayedData::happens(double percent)
{
    return m_random() % 100'000 < percent * 1000;
}

int Lab::DelayedData::travelTime()
{
    const int jitter =
        m_faults.jitter ? int(m_random() % unsigned(2 * m_faults.jitter + 1)) - m_faults.jitter : 0;
    return std::max(m_faults.delay + jitter, 0);
}

// Returns the bytes, perhaps with one of them changed.
std::vector<std::byte> Lab::DelayedData::damage(std::span<const std::byte> bytes)
{
    std::vector<std::byte> result(bytes.begin(), bytes.end());
    if (happens(m_faults.damaged))
        result[m_random() % result.size()] ^= std::byte(1 + m_random() % 255);
    return result;
}

void Lab::DelayedData::add(Towards towards, std::span<const std::byte> datagram)
{
    constexpr int kDetour = 15; // milliseconds; enough for the next datagrams to overtake
    if (happens(m_faults.lost))
        return;
    for (int copies = happens(m_faults.doubled) ? 2 : 1; copies > 0; --copies)
        insert(towards, damage(datagram),
               NetNow() + NetTick(travelTime() + (happens(m_faults.overtaken) ? kDetour : 0)));
}

void Lab::DelayedData::addInOrder(Towards towards, std::span<const std::byte> bytes)
{
    NetTick& last = m_lastDue[int(towards)];
    const NetTick due = NetNow() + NetTick(travelTime());
    last = std::int32_t(due - last) > 0 ? due : last;
    insert(towards, damage(bytes), last);
}

void Lab::DelayedData::insert(Towards towards, std::vector<std::byte> bytes, NetTick due)
{
    const auto place =
        std::ranges::find_if(m_parcels.rbegin(), m_parcels.rend(),
                             [&](const Parcel& parcel) { return std::int32_t(parcel.due - due) <= 0; });
    m_parcels.insert(place.base(), {due, towards, std::move(bytes)});
}

int Lab::DelayedData::deliver(int mostMilliseconds, const Deliver& deliver)
{
    for (; !m_parcels.empty(); m_parcels.pop_front())
    {
        const Parcel& first = m_parcels.front();
        if (const int early = int(first.due - NetNow()); early > 0)
            return std::min(early, mostMilliseconds);
        deliver(first.towards, first.bytes);
    }
    return mostMilliseconds;
}
