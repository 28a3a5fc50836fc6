// What the takers of a set play share: the choice of a run-up, and the place from which it meets the ball.
#pragma once

#include "ai/player/set_piece/roles.h"

// The flags of a run-up, as it is played unmirrored.
enum RunUpFlag : std::uint32_t
{
    kRunUpCurlsRight = 0x1,
    kRunUpCurlsLeft = 0x2,
    kRunUpLeftFoot = 0x400
};

struct RunUp
{
    std::uint32_t move;
    bool mirrored;
    Vector3 start;
    float facing;  // turns
    int kickFrame; // of the match; known once the move has started
};

// Returns the run-up of the chain for this foot, with these curl flags if there is one.
const Animation::Sequence& SETPIECE_pickKickSequence(const Animation::Sequence& head, bool leftFoot,
                                                     std::uint32_t curl);
// Returns the run-up with which the taker plays the ball from `kickPoint` towards `aim`.
RunUp SETPIECE_placeTaker(const MatchPlayer& taker, std::uint32_t curl, Vector3 kickPoint, Vector3 aim);
// Starts the move, and slides the taker so that his foot lands exactly on the kick point.
void SETPIECE_playRunUp(const MatchPlayer& taker, RunUp& runUp, Vector3 kickPoint);
// Returns where the ball will be struck: where it lies, or where a second taker is going to roll it.
Vector3 SETPIECE_kickPoint();

// Makes the player the restart's taker in this task, and holds the clock.
void SETPIECE_becomeTaker(MatchPlayer& taker, Task task);
// Starts the run-up of the restart's taker, and lets the clock run again.
void SETPIECE_beginRunUp(MatchPlayer& taker, RunUp& runUp);
// Takes the taker's displays away, and the ball if the kick was never made.
void SETPIECE_endTakerTask(MatchPlayer& taker);
