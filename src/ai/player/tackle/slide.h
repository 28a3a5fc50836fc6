// The slide tackle, and the strip with which a goalkeeper takes the ball from an attacker's feet. Both run in
// Task::tackleContact. A strip that wins the ball ends in Task::keeperWithBall.
#pragma once

#include "ai/player/tackle/tackle_state.h"
#include "match/core/player.h"

// Starts a slide or a strip at the opponent who has the ball, if the player may tackle now, and returns
// whether it did. A computer player must then pause before his next slide.
bool AI_startTackleAttempt(MatchPlayer& player, TackleAttempt kind);
// Returns the ball's possessor, unless he is a team-mate of the player.
PlayerRef AI_opponentBallHolder(PlayerRef player);
// Starts a slide at the target without any of those tests, and without a pause afterwards.
void AI_startSlideAt(MatchPlayer& player, const MatchPlayer& target);
