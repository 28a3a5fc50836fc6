// The referee's set-up of a restart: the ball on its spot, players and officials in their places, the taker
// given his task, and then the whistle.
#pragma once

// Runs one step of RefereeBehaviour::setUpRestart, for the restart that MatchState::restartKind names.
void REFEREE_setUpRestart();
