// Who will meet the ball next, when and where; and how a player enters and leaves the reception task
// (Task::receiveBall), which lasts from his run to the ball until the touch that plays it away.
#pragma once

#include "ai/player/receive/receive_plan.h"
#include "match/core/state.h"

// Returns the next expected touch; nothing when nobody is expected, or when his moment has passed.
std::optional<ExpectedReception> AI_pendingReception();
// Records that the player will meet the ball in that frame of the match. The earliest of this and the two
// teams' announced receptions becomes the pending one, and its receiver, who is returned, the ball's control
// player.
PlayerRef AI_announceReception(MatchPlayer& player, int arrivalFrame, Vector3 point);
// Does nothing unless the player is the pending receiver.
void AI_cancelPendingReception(const MatchPlayer& player);
// Returns the team's first player who is in the reception task.
PlayerRef AI_teamReceiver(int team);

// Sends the player to the loose ball, or plans his way to it anew. He meets it no sooner than `horizon`
// frames from now.
void AI_startReception(MatchPlayer& player, int horizon = 0);
// The task's handler.
void AITASK_receiveBall(MatchPlayer& player);
// Starts the task afresh without running it, and returns the new plan; null when an injury holds the player
// down.
ReceivePlan* AI_enterReceiveTask(MatchPlayer& player);
// Ends the task and the possession. With `waitFrames` the player first plays his move out for that long.
void AI_endReceiveTask(MatchPlayer& player, int waitFrames);
// The same, waiting for the end of the present move. Does nothing for a player in another task.
void AI_abortReception(MatchPlayer& player);
// Ends the reception of everybody else, except the player's opponent in a header duel.
void AI_claimBall(MatchPlayer& player);
// Tells whether the player is in a move that a run to the ball must not interrupt.
bool AI_mustFinishMove(const MatchPlayer& player);
// Takes the player out of the plans of those who want to pass to him.
void AI_clearPartnerLinks(const MatchPlayer& receiver);
// Calls off the receiver of a pass that has been begun but will not be played.
void AI_releasePartner(MatchPlayer& passer);
// Replaces a node that handles the ball by plain running.
void MOVEGROUP_startDefault(MatchPlayer& player);
