// What the taker and the goalkeeper of a penalty have decided. It is cleared at the start of every penalty.
#pragma once

#include "ai/player/keeper/keeper_state.h"

// How well the ball is struck.
enum class PenaltyOutcome : std::uint8_t
{
    soft,
    hard,
    unstoppable, // except straight at a keeper who stays
    offTarget
};

enum class PenaltySaveType : std::uint8_t
{
    none,
    saved,
    offTarget,
    pastKeeper
};

struct PenaltyState
{
    PenaltyDirection shotDirection = PenaltyDirection::middle, diveDirection = PenaltyDirection::middle;
    PenaltyOutcome outcome = PenaltyOutcome::soft;
    PenaltySaveType saveType = PenaltySaveType::none;
    int saveValue = 0;        // tells the crowd and the commentary what kind of save it was
    std::uint32_t saveId = 0; // of the keeper's sequence in the bank
    int saveStartFrame = 0;
    float saveFacing = 0; // with which the keeper started it, in turns
    Vector3 target;       // where the ball meets or passes the keeper
    int targetFrame = 0;

    void addTo(StateHash& hash) const
    {
        hash.add(shotDirection, diveDirection, outcome, saveType, saveValue, saveId, saveStartFrame,
                 saveFacing, target, targetFrame);
    }
};
