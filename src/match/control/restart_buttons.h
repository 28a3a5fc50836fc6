// What the buttons do at restarts. Each hands the press to the task of the controlled player, and does
// nothing for a player in another task.
#pragma once

#include "match/control/button_state.h"

// Starts the action of a throw, or of the keeper's punt, a moment after the press, so that a stick that is
// pushed together with the button counts. A direct free kick starts at once: its meter needs the exact frame.
bool CONTROL_throwHandler(ButtonState& button, bool down);
// Starts the action at the press, or as soon as the wall has ended its step to the side.
bool CONTROL_wallHandler(ButtonState& button, bool down);
// Takes a throw-in or a direct free kick.
void ASSIST_takeRestart(MatchPlayer& player);
// These take a goal kick or a short free kick with the gauge's power: the first and third as a high ball, the
// second (despite its name) along the ground.
void ASSIST_takeSetPieceKick(MatchPlayer& player);
void ASSIST_takeSetPieceLob(MatchPlayer& player);
void ASSIST_takeFreeKick(MatchPlayer& player);
// Starts the penalty taker's run-up.
void CONTROL_penaltyAimCallback(MatchPlayer& player, PenaltyAim aim);
// Makes the wall jump in which the player stands.
void CONTROL_restartMateCallback(MatchPlayer& player);

// Tells whether the player takes a set play and is offered its three receivers.
bool CONTROL_isChoosingReceiver(const MatchPlayer& player);
void ASSIST_pickSetPieceReceiver(int receiver); // 0 to 2
// Asks the runner of a set play to play the ball where the person aims.
void ASSIST_faceRunDirection(MatchPlayer& player);
