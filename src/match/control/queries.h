// The questions that tasks, tactics and the pass assistance ask about a human's pad. For a player without a
// controller every answer is false or 0. The numbers in the names are those of PadAction.
#pragma once

#include "match/control/pad_actions.h"

bool CONTROL_isActionHeld(const MatchPlayer& player, PadAction action);

inline bool CONTROL_isAction10Held(const MatchPlayer& player)
{
    return CONTROL_isActionHeld(player, PadAction::L2);
}
// Tells whether the sprint button is held.
inline bool CONTROL_isAction11Active(const MatchPlayer& player)
{
    return CONTROL_isActionHeld(player, PadAction::R1);
}
inline bool CONTROL_isAction12Held(const MatchPlayer& player)
{
    return CONTROL_isActionHeld(player, PadAction::L1);
}
inline bool CONTROL_isAction13Held(const MatchPlayer& player)
{
    return CONTROL_isActionHeld(player, PadAction::R2);
}

// These ask the player's own human, or if nobody steers him the first one of his team.
bool CONTROL_teamAction10(const MatchPlayer& player);
bool CONTROL_teamAction12(const MatchPlayer& player);

// Tells whether one of the three kick buttons came up in this frame.
bool CONTROL_isKickoffButtonReleased(const MatchPlayer& player);
// Tells whether a player in organic defence is asked to press, which is refused while a keeper holds the
// ball.
bool CONTROL_isAction8Requested(const MatchPlayer& player);
// Tells whether the player is to defend: he may challenge, and L2 is held or an opponent controls the ball.
bool CONTROL_isAction10Requested(const MatchPlayer& player);
// Tells whether the tackle button is held, or the player lunged at the ball less than 15 frames ago.
bool CONTROL_isAction7OrRecent(const MatchPlayer& player);
// Would tell whether a shielding human is offered turns and steps. He never is.
bool CONTROL_checkKeeperPossession(const MatchPlayer& player);

// Tells whether L1 and R2 are held, which opens the tactics menu. Only in open play, at throw-ins and at goal
// kicks, and not for a player in sniper mode, whose R2 and stick choose and steer a receiver.
bool CONTROL_isRestartActionPressed(const MatchPlayer& player);
enum class StickAxis
{
    horizontal,
    vertical
};
// Returns the stick's choice in that menu: -1, 0 or 1.
int CONTROL_getActionAxis(const MatchPlayer& player, StickAxis axis);

// Tell whether the point lies on a wing from which the team would cross, in open play.
bool CONTROL_isInCrossingZone(Vector3 point, const MatchTeam& team);
bool CONTROL_isInDeepCrossingZone(Vector3 point, const MatchTeam& team);
