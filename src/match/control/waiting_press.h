// People press ahead: for whoever will get the pass that they have just asked for, for a ball that an
// opponent has kicked away, while a tackle or a feint still runs, or while the ball is far away. Such a press
// waits for the player and the moment that it was meant for. They also press again until they see that they
// have got what they wanted, which isn't meant for anything that follows. All limits of that are here; the
// buttons, the gauges and whoever moves a controller only ask.
#pragma once

#include "match/control/controller.h"

// --- At the press

// Returns the match frame that the person saw when he did what his controller does now. Over a link his input
// takes some frames until it is played; otherwise, this is the current frame.
int CONTROL_getSeenFrame(const MatchController& controller);
// Tells whether the press only repeats the last kick: the ball has just left, or is about to, and the person
// can't have seen it yet.
bool CONTROL_repeatsKick(const MatchController& controller, ButtonKey key);
// Returns whose kick brings the ball that a press of the button is meant for: a team-mate who has passed or
// has been told to, who may be the steered player himself, or an opponent who has kicked the ball away.
// Returns nobody if the press is meant for the steered player as things are. The button must still be as its
// last press has left it.
PlayerRef CONTROL_findSender(const MatchController& controller, const ButtonState& button);

// A shot that waits is given up for a later press: nothing could follow it.
void CONTROL_dropReplacedShot(MatchController& controller, ButtonKey key);

// --- From when the person has done his part until the action starts

enum class PressVerdict : std::uint8_t
{
    act,
    wait, // ask again in the next step
    drop
};
PressVerdict CONTROL_judgeKick(const ButtonState& button);
PressVerdict CONTROL_judgeCall(const ButtonState& button); // of a call for a run
// Call this when a kick starts. Those that were pressed after it are then meant for the next player. See
// KickRequest for `ignoresArrow`.
void CONTROL_noteKick(MatchController& controller, const ButtonState& button, bool ignoresArrow);

// --- While an action runs

// Tell whether it goes on when its controller has moved to that player, and when his control context changes.
bool CONTROL_outlastsHandOver(const ButtonState& button, const MatchPlayer& to);
bool CONTROL_outlastsContext(const ButtonState& button, ControlContext from, ControlContext to);

// --- The limits themselves

// Tells whether a team-mate has begun to pass to the player, and the ball hasn't left his foot yet.
bool CONTROL_awaitsPass(const MatchPlayer& player);
// Tells whether the ball of the team's kick-off or throw-in has not reached anybody yet.
bool CONTROL_isRestartOnItsWay(const MatchTeam& team);
bool ASSIST_isTooFarFromBall(const MatchPlayer& player);
// Tells whether the loose ball was kicked so recently that a kick can't have been meant for it.
bool CONTROL_isBallJustPlayed(const MatchPlayer& player);
// Tells whether a kick may be planned for the player now: the ball is near enough and was not just played,
// and he has not just been told to pass.
bool CONTROL_acceptsKick(const MatchPlayer& player);
