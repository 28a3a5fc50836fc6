// The orders for the defenders who go for the ball's owner, and the decision whether one of them may tackle.
#pragma once

#include "ai/team/tactics/state.h"

#include <optional>

// Returns how far the defender stands off the owner. It shrinks the longer the owner keeps the ball.
float TACTICS_closingDistance(const MatchPlayer& defender, const MatchPlayer& owner);
// Returns where a pass will arrive, while nobody has the ball.
std::optional<Vector3> TACTICS_passInFlight();

// Tells whether the defender should tackle now. It draws random numbers.
bool TACTICS_tackleGate(MatchPlayer& defender, MatchPlayer& attacker);
// Clears the defender to tackle if he is near enough to the ball and the gate agrees.
void TACTICS_tackleIfInReach(MatchPlayer& defender, MatchPlayer& attacker);

void TACTICS_pressOwner(MatchPlayer& presser, const TacticalRole& role);
void TACTICS_secondDefender(MatchPlayer& second, const TacticalRole& role, PlayerRef presser);
// For a team that is set to press: while the owner is in his own third, two players go for him.
void TACTICS_closeDownOwner(PlayerRef presser);
