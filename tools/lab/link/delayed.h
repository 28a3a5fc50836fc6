// What is under way on a line of lab link, with the faults of the line.
#pragma once

#include "lab/link/line.h"

#include <random>

namespace Lab
{

enum class Towards
{
    host,
    guest
};

class DelayedData
{
public:
    explicit DelayedData(const LineFaults& faults);

    bool happens(double percent); // by the seed
    std::mt19937& random() { return m_random; }

    // Puts a datagram on its way, or perhaps not.
    void add(Towards towards, std::span<const std::byte> datagram);
    // Puts bytes on their way that can't overtake each other.
    void addInOrder(Towards towards, std::span<const std::byte> bytes);

    // Hands out what has arrived, in the order of arrival. Returns the milliseconds until more will, at most
    // the given ones.
    using Deliver = std::function<void(Towards, std::span<const std::byte>)>;
    int deliver(int mostMilliseconds, const Deliver& deliver);

private:
    struct Parcel
    {
        NetTick due;
        Towards towards;
        std::vector<std::byte> bytes;
    };
    std::vector<std::byte> damage(std::span<const std::byte> bytes);
    void insert(Towards towards, std::vector<std::byte> bytes, NetTick due);
    int travelTime();

    LineFaults m_faults;
    std::mt19937 m_random;
    std::deque<Parcel> m_parcels; // in the order of arrival
    NetTick m_lastDue[2];
};

} // namespace Lab
