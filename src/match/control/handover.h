// Which player a controller steers, and when it moves on to a team mate.
#pragma once

#include "match/control/controller.h"
#include "match/core/player.h"

// Assigns a controller to a side (0 or 1) and gives it the uncontrolled outfield player nearest to the ball.
// Any other value of `side` leaves the controller without a player.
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

// Recomputes the team's level of computer assistance and, from it, every player's top speed.
void CONTROL_reassignAll(int team);

PlayerRef CONTROL_findControlledPlayer(int team); // the first in the team's order
void CONTROL_giveControlToPlayer(MatchPlayer& player);
// Moves the controller of the farthest controlled team-mate to the player. Returns false if none may move.
bool CONTROL_takeControlFromFarthest(MatchPlayer& player, PlayerRef excluded);

// Returns the player to switch to in defence: one who approaches the ball from the side of his own goal.
PlayerRef CONTROL_findSwitchTarget(int team, int excludedPosition);
PlayerRef CONTROL_findSwitchTargetOrNearest(int team, int excludedPosition);
// Returns the player nearest to the ball whom nobody steers, the keeper only if there is nobody else.
PlayerRef CONTROL_findHandOverTarget(int team);
