// The recent directions of a shielding human's stick, and the patterns in them that start a shield move.
#pragma once

#include "anim/bank/sequence.h"

#include <optional>

// Relative to the player's facing.
enum StickDirection : std::uint16_t
{
    kStickAtRest = 0x01,
    kStickLeft = 0x02,
    kStickBack = 0x04,
    kStickRight = 0x08,
    kStickAhead = 0x10
};

class ShieldInput
{
public:
    // Adds an entry without a direction, unless this frame has one. The oldest of 30 gives way.
    void addFrame(int frame);
    // Sets this frame's entry from the stick's angle to the player's facing, in turns.
    void setDirection(int frame, float turn);
    void clear() { m_count = 0; }

    // Returns the frame in which the stick began the move's pattern, if it has completed it.
    std::optional<int> match(const Animation::Sequence& move) const;

private:
    static constexpr int kEntries = 30;
    std::size_t slot(int index) const { return std::size_t((m_first + index) % kEntries); }

    std::array<int, kEntries> m_frames{};
    std::array<StickDirection, kEntries> m_directions{};
    int m_first = 0, m_count = 0;
};
