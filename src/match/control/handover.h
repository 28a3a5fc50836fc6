// Which player a controller steers, and when it moves on to a team mate.
#pragma once

#include "match/control/controller.h"
#include "match/core/player.h"

// Gives a controller to a side (0 or 1): the free outfield player nearest to the ball. Any other side leaves
// it without a player.
void CONTROL_assignController(int controller, int side);

// What becomes of a charging gauge or any other button action when its controller changes player.
enum class RunningActions : bool
{
    abandon,
    keep
};
// Moves the controller to a team-mate of its player. If he has a controller already, the two are swapped.
void CONTROL_transferControl(MatchController& controller, MatchPlayer& to,
                             RunningActions actions = RunningActions::abandon);

// How much the computer helps each side, and every player's top speed with it.
void CONTROL_reassignAll(int team);

PlayerRef CONTROL_findControlledPlayer(int team); // the first one
void CONTROL_giveControlToPlayer(MatchPlayer& player);
// From the team mate who is farthest away; false when no controller may come.
bool CONTROL_takeControlFromFarthest(MatchPlayer& player, PlayerRef excluded);

// Whom a controller moves to in defence: somebody who runs to the ball from his own goal's side.
PlayerRef CONTROL_findSwitchTarget(int team, int excludedPosition);
PlayerRef CONTROL_findSwitchTargetOrNearest(int team, int excludedPosition);
PlayerRef CONTROL_findHandOverTarget(int team);
