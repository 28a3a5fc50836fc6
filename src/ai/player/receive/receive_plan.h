// What the reception task keeps for its player, and what the marking and dribble nodes ask and tell it. For a
// player in another task the functions do nothing and return false or 0.
#pragma once

#include "ai/player/receive/feints.h"

// The layout of the reception task's scratch block.
struct ReceivePlan
{
    FeintRecord feint;
};

// Returns whether somebody else kicked the ball in the previous frame.
bool AI_wasKickedByAnother(const MatchPlayer& player);
bool AI_isReceiverSprinting(const MatchPlayer& player);
// Returns whether the player, at this point and running this way, should leave the ball alone.
bool AI_letBallRunOut(const MatchPlayer& player, Vector3 position, float moveDirection);

// Reports where the first touch of a move with two touches meets the ball; nothing for any other move.
void AI_setReceiveTarget(MatchPlayer& player, std::optional<Vector3> point);
// The frame before which the player cannot play the ball away.
int AI_getReceiveValue(const MatchPlayer& player);
void AI_setReceiveValue(MatchPlayer& player, int frame);

// Plays the defender's part of a feint on him.
void AI_startReceiveMove(MatchPlayer& defender, const Feint& feint, const MatchPlayer& dribbler, float facing,
                         float blendFrames);
