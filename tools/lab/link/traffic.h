// Packets that two machines send to each other, as a linked match does, and how they arrive.
#pragma once

#include "lab/link/line.h"

namespace Lab
{

struct Traffic
{
    static constexpr int kMostPackets = 20'000;

    int packets = 1000;  // from each side
    int size = 0;        // bytes; 0 for every size from 1 to 253 in turn
    int perSecond = 0;   // 0 for as many as the line takes
    int seconds = 60;    // after which the machines give up
    bool asMatch = true; // through the game link, 240 bytes at most, instead of the bare transport
};

struct TrafficResult
{
    bool complete = false;            // every packet arrived once, whole and in order
    int arrived[2] = {};              // at the host, at the guest
    std::vector<double> milliseconds; // of all packets on their way, sorted
    int linkLatency = 0;              // the round trip as the guest's game link measures it
    TransportCounters counters[2] = {};
    double secondsTaken = 0;
};

TrafficResult exchangePackets(LinkLine& line, const Traffic& traffic);

// Returns the value below which that part of all sorted values lies.
double quantile(const std::vector<double>& sorted, double part);

} // namespace Lab
