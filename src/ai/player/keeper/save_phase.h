// Carries out a goalkeeper's planned save or interception: starts its move at the right frame, catches or
// parries the ball at the contact, and gets him back on his feet.
#pragma once

#include "match/core/player.h"

// One frame of waiting for a planned save, in Task::keeperAlert. Returns false if he is free to position
// himself.
bool GOALIE_awaitPlannedSave(MatchPlayer& keeper);
// Starts the planned move as if he stood at `origin`: he slides by the difference until the contact.
void GOALIE_startSaveMove(MatchPlayer& keeper, Vector3 origin);
