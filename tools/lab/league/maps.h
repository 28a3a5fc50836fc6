// Where on the pitch things happened, as seen from the side that did them: lab league --png draws it.
#pragma once

#include "match/statistics/statistics.h"

#include <span>
#include <string>

namespace Lab
{

// In units of the pitch from the centre spot: x to the right, z towards the goal that the side attacks.
struct MapSpot
{
    float x = 0, z = 0;
};

enum class ShotEnd
{
    wide,
    blocked,
    saved,
    scored
};

struct MatchMap
{
    struct Pass
    {
        MapSpot from, to;
        bool completed = false;
    };
    struct Shot
    {
        MapSpot from;
        ShotEnd end{};
        bool headed = false, setPiece = false;
    };
    float halfWidth = 0, halfLength = 0; // of the pitch
    // The oldest are dropped when a log is full.
    MatchLog<MapSpot, 1000> touches;
    MatchLog<Pass, 400> passes;
    MatchLog<Shot, 60> shots;
};

struct MatchCounts;
// Draws the touches, passes, shots and goals of all matches. Returns false, with a message, if the file
// cannot be written.
bool drawMaps(const std::string& file, std::span<const MatchCounts> matches);

} // namespace Lab
