// The defenders' roles. In the first frame of a cycle the jobs are listed, the most urgent first; in the
// second each is priced for each defender and the cheapest matching is found; in the third the defenders get
// their orders. Keeping a role is cheaper than taking it, so that two defenders do not swap back and forth.
#pragma once

#include "ai/team/tactics/state.h"
#include "match/core/team.h"

// Lists the team's defenders and their possible roles in TacticsState::assignment.
void TACTICS_buildRoles(const MatchTeam& team);
// Returns false if the solver reached its step limit before every defender had a role.
bool TACTICS_solveRoles();
// Gives all defenders their roles and orders.
void TACTICS_applyRoles(const MatchTeam& team);

// A cost runs from 0 to 2, or is this for a role that is out of the question. As a weight it means the same.
inline constexpr float kRoleOutOfRange = 100000;
inline constexpr int kRoleSolverSteps = 50;

// Returns the role's cost for the defender. For a role on the ball it also notes in his entry where he would
// stand.
float TACTICS_roleCost(DefenderEntry& defender, const TacticalRole& role);
