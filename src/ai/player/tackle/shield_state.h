// What the two players of a shielding duel keep in their scratch blocks. Shared by the holder's and the
// challenger's halves of the task and by the paired contact that takes over from them.
#pragma once

#include "ai/player/receive/receive_plan.h"
#include "ai/player/tackle/shield.h"
#include "ai/player/tackle/shield_input.h"

enum class HolderStep
{
    begin,
    touchBall,  // a move runs that has touches to make
    finishMove, // it has made them
    control,    // he keeps behind the ball
    engage,
    jostle,
    resistTackle,
    turnAway // he dribbles on when the move ends
};

enum class ChallengerStep
{
    begin,
    closeIn,
    push,
    winBall = 4,
    failTackle
};

// A ground pass out of the shield.
struct ShieldPass
{
    MoveRef move; // none: no pass is planned
    Vector3 target;
    int frames;
    PlayerRef receiver;
    bool endsContact;
};

struct ShieldState
{
    ShieldMode mode;
    PlayerRef opponent;
    float push;
    int kickCount; // the ball's, after the holder's last touch
    int touchCount;

    // The move that runs.
    MoveRef move;
    Vector3 moveStart;
    float moveFacing;
    int moveStartFrame, nextTouchFrame, moveEndFrame;
    ShieldPass pass;

    ShieldInput input;

    // The challenger's.
    int tackleFrame, failedTackles;
};

// Returns the pass with the move that suits its direction.
ShieldPass SHIELD_planPass(const MatchPlayer& holder, Vector3 target, int frames, PlayerRef receiver);
// Switches the player to the task without running it. Returns false if an injury holds him down.
bool SHIELD_enter(MatchPlayer& player, ShieldMode mode);
void SHIELD_stepChallenger(MatchPlayer& challenger);
// Makes the holder of a locked pair pass out of it, in Task::jostleTest.
void JOSTLE_startPass(MatchPlayer& holder, MatchPlayer& challenger, const ShieldPass& pass);
bool JOSTLE_isPassing(const MatchPlayer& player);
