// Where the offside line lies, for the players who keep to it and the linesmen who follow it. The referee's
// decision is in offside_call.h.
#pragma once

#include "match/core/player.h"
#include "match/core/team.h"

#include <optional>

// Tells whether the settings have offside judged.
bool RULES_isOffsideOn();

// Returns the z up to which the team may go forward: that of the opponents' last outfield player or of the
// ball, whichever is deeper, and at least the halfway line. Returns nothing if the opponents have no outfield
// player.
std::optional<float> TEAM_getOffsideLine(const MatchTeam& team);
// As above, without regard to the ball.
std::optional<float> TEAM_getDefensiveLine(const MatchTeam& team);
// Sets MatchTeam::offsidePosition. Called once a step.
void TEAM_updateOffsidePosition(MatchTeam& team);

// Returns the target, moved back towards the player's own goal if he would stand offside there.
Vector3 TEAM_keepTargetOnside(const MatchPlayer& player, Vector3 target);
