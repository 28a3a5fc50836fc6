// Organic defence (Task::organicDefence): a defender contains the opponent who controls the ball. He holds a
// point between that opponent and his own goal, and tackles, jostles or blocks when the chance comes.
#pragma once

#include "anim/bank/sequence.h"
#include "match/core/player.h"
#include "match/core/team.h"

// Switches the player to the task if an opponent controls the ball and the player may challenge. Returns
// whether it did. A human must also hold the button for containing, or be at the point of a challenge.
bool AI_organicDefenceCheck(MatchPlayer& player);
void AI_organicDefenceLeave(MatchPlayer& player);
// Returns the team's first player in the task.
PlayerRef AI_organicDefenderOf(const MatchTeam& team);

// Tell the defender who faces the ball's controller where that player will next touch the ball, which holds
// for that many frames, and that the touch has been made.
void AI_organicDefenceSetGuard(Vector3 point, int frames);
void AI_organicDefenceClearGuard();

// Makes a defender in this task play his reaction to a feint or shield move of the dribbler, and then go on
// containing. With `mayWinBall` the ball can strike him from the move's ball contact on.
void AI_organicDefenceReact(MatchPlayer& defender, const Animation::Sequence& reaction,
                            const MatchPlayer& dribbler, float facing, float blend, bool mayWinBall);
