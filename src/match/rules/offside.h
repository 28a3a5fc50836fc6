// Where the offside line lies, and who stands beyond it while the ball is played. The rules judge by it
// (rules/), players keep to it.
#pragma once

#include "match/core/player.h"
#include "match/core/team.h"

#include <optional>

// Tells whether the settings have offside judged.
bool RULES_isOffsideOn();

// How far forward the team may go. Nothing when the opponents have no outfield player.
std::optional<float> TEAM_getOffsideLine(const MatchTeam& team);
std::optional<float> TEAM_getDefensiveLine(const MatchTeam& team); // the same without regard to the ball
void TEAM_updateOffsidePosition(MatchTeam& team);                  // once a step

// A place that the player may go to, near the one that he was meant to take.
Vector3 TEAM_keepTargetOnside(const MatchPlayer& player, Vector3 target);
