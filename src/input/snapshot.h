// What one match controller gets of its pad for one frame: 24 values by action number. The match keeps the
// last two of each controller and reads nothing else of the players.
#pragma once

#include "input/frame.h"
#include "system/state_hash.h"

// 0, 1    stick: -1, 0, 1 from a cross or keys (style 3), -127..128 from a stick (style 4); right and up are
//         positive
// 2, 3    second stick, alike
// 6..13   1 while held: triangle, circle, cross, square, L2, R1, L1, R2
// 14, 15, 17  select, L3, R3
// 22      what turns the stick's angle into a heading on the pitch, 1/1024 turn, -511..512
// 23      pad style, 3 or 4
// 18 is the setting PAD_STYLE; the others are 0.
struct PadSnapshot
{
    std::array<std::int16_t, 24> values{};

    bool operator==(const PadSnapshot&) const = default;

    void addTo(StateHash& hash) const { hash.add(values); }
};

PadSnapshot PADSNAPSHOT_decode(const PadBlock& pad); // all 0 for a pad that is not there
