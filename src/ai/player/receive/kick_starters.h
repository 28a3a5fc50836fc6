// The one way in which a player is made to kick the ball. A starter does not touch the ball: it writes a plan
// for the player who has the ball or is about to get it, and the reception task carries the plan out in the
// frame in which a kicking move meets the ball's path. A starter may do nothing: during a feint, once a
// planned kick has begun, or while a kick of another kind is planned.
//
// Directions are headings in turns. `frames` is the ball's flight time to the target.
#pragma once

#include "ai/player/receive/receive_plan.h"

void AI_startGroundPass(MatchPlayer& player, Vector3 target, int frames, PlayerRef receiver = nullptr,
                        ReceiverMode mode = ReceiverMode::none, LeadForcing forcing = LeadForcing::none);
void AI_startLoftedKick(MatchPlayer& player, Vector3 target, int frames, float curl = 0,
                        PlayerRef receiver = nullptr, CrossKind kind = CrossKind::plain);
// Plans a shot with a power (the "loft") of about 0 to 1. Far from the goal it is refused during the first 40
// frames of a possession.
void AI_startPoweredKick(MatchPlayer& player, float direction, float loft);
// Asks a dribbler for a feint or cut towards the direction; with `useController`, towards the stick's.
void AI_requestDribbleTurn(MatchPlayer& player, float direction, bool useController = false,
                           FeintId kind = FeintId::none);

// Plays the ball at once, so that it is at the target after that many frames. For the takers of restarts, who
// bring foot or hand to the ball themselves. The receiver may be none.
void AI_startFirstTouch(MatchPlayer& player, Vector3 target, int frames, PlayerRef receiver, KickKind kind);

// Return the flight time of a pass over that distance from that point, and of a lob whose apex is a fifth of
// its length. Both draw a random number.
int AI_passFrames(float distance, Vector3 from);
int AI_loftFrames(Vector3 from, Vector3 to);

// Tells whether a starter can plan a kick for the player: he has the ball or goes for it, and plays no feint.
bool AI_mayPlanKick(const MatchPlayer& player);
// Tell whether the player is in the middle of a feint: as a move of its own, or within a dribble.
bool AI_isPlayingKickMove(const MatchPlayer& player);
bool AI_isDribbleKicking(const MatchPlayer& player);
