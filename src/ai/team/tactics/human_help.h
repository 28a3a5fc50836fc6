// The help that a human gets in defence: a team-mate comes when he calls for a second defender, and his
// control moves to whoever is best placed to defend.
#pragma once

#include "match/core/team.h"

// Helps each human of the defending team in both ways. Called once a step, in open play.
void TACTICS_helpHumanDefence(const MatchTeam& team);

enum class SwitchKind
{
    manual,
    automatic
};
// Moves the player's controller to the team-mate who can best defend, and returns whether it moved. The
// greater the strength, the sooner an automatic switch happens; at 0 it never does.
bool TACTICS_autoSwitch(MatchPlayer& player, SwitchKind kind = SwitchKind::manual, float strength = 1);
// Tells whether the player got his controller by a switch so recently that the stick was not yet meant for
// him.
bool TACTICS_recentAutoSwitch(const MatchPlayer& player);
