// Short notes about players that the display shows: who is steered, where a pass goes. They go by themselves
// after their time.
#pragma once

#include "match/core/player.h"

enum class AiMessageType
{
    playerPanel = 0,
    controlled = 2,
    controlledWithBall = 3,
    aimLine = 4,
    aimPoint = 9,
    flightNote = 10, // ends with every kick
    teammate = 12,
    offsideLine = 23,
    fieldProjection1 = 24,
    fieldProjection2 = 25,
    passChoiceSelected = 27,
    tacticsMenu1 = 32,
    tacticsMenu2 = 33,
    penaltyAim = 36,
    freeKickAim = 38,
    kickTarget = 39,
    passChoice = 40
};

void AIMSG_reset();
void AIMSG_tick(); // once a step
// About a player, or about nobody. The lifetime is in steps. False when there is no room.
bool AIMSG_post(PlayerRef player, int lifetime, AiMessageType type, float p1 = 0, float p2 = 0, float p3 = 0,
                float p4 = 0);
bool AIMSG_cancel(PlayerRef player, AiMessageType type);
