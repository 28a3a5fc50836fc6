// Finds the lunges whose foot would meet the ball's predicted path. Shared by the test for a conservative
// tackle and by the tackle itself.
#pragma once

#include "anim/bank/sequence.h"
#include "match/core/player.h"

// Lists the ball contacts of the lunging moves. Part of AI_resetTackleTables().
void LUNGE_indexMoves();

struct Lunge
{
    const Animation::Sequence* move;
    bool mirrored;
    int contactFrame;
    float facing;  // at which the move starts
    Vector3 slide; // that brings the foot onto the ball
};

enum class LungeChoice
{
    first,        // the first that reaches the ball
    beforeTouch,  // the first that also arrives before a receiver's touch
    firstOrSooner // the first, or a quicker one that arrives before a receiver's touch
};
// `slideSpeed` is the most that the player may be slid in a frame to fit the move.
std::optional<Lunge> LUNGE_find(const MatchPlayer& player, float slideSpeed, LungeChoice choice);
// Returns the move with which the player lunges in vain, or null if the bank lacks it.
const Animation::Sequence* LUNGE_missMove(const MatchPlayer& player);
