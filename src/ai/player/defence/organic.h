// Organic defence: pressing the opponent who has the ball, and covering for the team-mate who does.
#pragma once

#include "match/core/player.h"

// Switches the player to Task::organicDefence if it is for him to defend. Returns whether it did.
bool AI_organicDefenceCheck(MatchPlayer& player);
