// The state of one simulation step, as far as the renderer needs it. The renderer captures it after every
// step and draws between two of them (render/match/frame_capture.h); the replay store records it.
#pragma once

#include "anim/node/node_record.h"
#include "system/quaternion.h"

struct ReplayFrameState
{
    // Home players 0 to 10 in their team's order, away players 11 to 21, the referee, the two linesmen.
    static constexpr int kActors = 25, kActorsOfSide = 11;

    struct Placement
    {
        Vector3 position;
        float facing = 0; // turns
    };
    struct Holder
    {
        std::int8_t team = -1, slot = 0; // team -1: nobody has the ball
    };
    using NetState = std::array<std::byte, 28>;

    // The entries of players who have left the pitch stay zero.
    std::array<Animation::FrameRecord, kActors> poses;
    std::array<Placement, kActors> placements;
    std::array<std::uint8_t, 2> playerCounts{};

    Vector3 ballPosition;
    Quaternion ballOrientation;
    std::uint8_t netContact = 0, netPart = 0; // of the ball
    Holder holder;

    std::int32_t frame = 0; // of the match clock
    NetState nets{};
    std::array<bool, 2> crowdExcited{}; // by side

    bool isPresent(int actor) const
    {
        return actor >= 2 * kActorsOfSide || actor % kActorsOfSide < playerCounts[actor / kActorsOfSide];
    }
};

// A moment between two steps.
struct StatePair
{
    const ReplayFrameState &older, &newer;
    float fraction; // 0 at the older state, 1 at the newer
};
