// Writes tours that go from one way to play to the next in random order, and compare at each kick-off what
// the match has found, and who leads whom (tours.h).
#pragma once

#include <string>

namespace Lab
{

struct Wander
{
    // Of the machine that wanders, and of its partner, which comes to the network and online matches.
    std::string words, partnerWords;
};

inline constexpr const char* kWanderSettings = "HALF_SECONDS=30";
inline constexpr int kShortWander = 6; // changes

// The same seed gives the same tour. Without a partner, all matches are played at one machine.
Wander planWander(unsigned seed, int changes, bool hasPartner);

} // namespace Lab
