// Where a pass into a receiver's run meets him, and whether a human passer asks for such a pass.
// Angles are turns, times are frames, speeds are units per frame.
#pragma once

#include "ai/player/receive/control_move.h"

struct LeadRequest
{
    Vector3 from;                // where the ball is kicked
    float direction = 0;         // in which the passer wants to play it
    float ballSpeed = 0;         // 0: that of an ordinary pass
    bool mayRunStraight = false; // up the pitch, instead of towards the goal
    bool fast = false;           // a sprint, and a long one
};

struct LeadPoint
{
    Vector3 point;
    float runDirection = 0;
    int frames = 0; // of the ball's flight
};

// Returns the point on the receiver's run towards the goal at which he meets the ball with that move.
LeadPoint AI_computeLeadPoint(const MatchPlayer& receiver, const ControlMove& move,
                              const LeadRequest& request);

// Tells from the passer's stick and the receiver's place whether the pass should go to the lead point.
bool AI_humanWantsLead(const MatchPlayer& passer, Vector3 leadPoint, const MatchPlayer& receiver);
