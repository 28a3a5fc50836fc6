// A charging goalkeeper takes a loose ball that lies at his feet.
#pragma once

#include "match/core/player.h"

// Starts the pick-up that fits the ball's path best, if any does, and tells whether it did. He gathers the
// ball where he may use his hands, and otherwise kicks it clear. Task::keeperDistribute carries the move out.
bool GOALIE_tryPickUp(MatchPlayer& keeper);
