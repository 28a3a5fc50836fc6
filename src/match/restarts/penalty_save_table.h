// The keeper's move for every pairing of a penalty's direction with the direction of his dive.
#pragma once

#include "ai/player/keeper/keeper_state.h"

#include <string_view>

struct PenaltyBlock
{
    std::string_view move; // empty: the keeper does not reach this ball
    int saveValue = 0;
};

struct PenaltyPairing
{
    std::string_view miss;                // his move when he is beaten or the ball goes wide
    std::array<PenaltyBlock, 3> blocks{}; // by PenaltyOutcome: soft, hard, unstoppable
};

// By the shot's direction, then by the dive's, both in the order of PenaltyDirection.
inline constexpr PenaltyPairing kPenaltyPairings[kPenaltyDirections][kPenaltyDirections] = {
    // The shot goes high left.
    {{"PK_AA_MISS", {{{"PK_AA_BLOCK_1", 3}, {"PK_AA_BLOCK", 5}}}},
     {"PK_AB_MISS", {{{"PK_AA_BLOCK_2", 1}}}},
     {"PK_LC_MISS"},
     {"PK_LR_MISS"},
     {"PK_LR_MISS"}},
    // The shot goes low left.
    {{"PK_BA_MISS", {{{"PK_BB_BLOCK_1", 0}}}},
     {"PK_BB_MISS", {{{"PK_BB_BLOCK_2", 5}, {"PK_BB_BLOCK", 0}}}},
     {"PK_LC_MISS"},
     {"PK_LR_MISS"},
     {"PK_LR_MISS"}},
    // The shot goes down the middle.
    {{"PK_CL_MISS"},
     {"PK_CL_MISS"},
     {"PK_CC_MISS", {{{"PK_CC_BLOCK", 5}, {"PK_CC_BLOCK_1", 5}, {"PK_CC_BLOCK_2", 5}}}},
     {"PK_CR_MISS"},
     {"PK_CR_MISS"}},
    // The shot goes high right.
    {{"PK_RL_MISS"},
     {"PK_RL_MISS"},
     {"PK_RC_MISS"},
     {"PK_DD_MISS", {{{"PK_DD_BLOCK_1", 1}, {"PK_DD_BLOCK", 1}}}},
     {"PK_DE_MISS", {{{"PK_DD_BLOCK_2", 0}}}}},
    // The shot goes low right.
    {{"PK_RL_MISS"},
     {"PK_RL_MISS"},
     {"PK_RC_MISS"},
     {"PK_ED_MISS", {{{"PK_EE_BLOCK_2", 0}}}},
     {"PK_EE_MISS", {{{"PK_EE_BLOCK_1", 5}, {"PK_EE_BLOCK", 0}}}}},
};
