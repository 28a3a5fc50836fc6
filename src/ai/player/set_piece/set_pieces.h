// Rehearsed corners and free kicks, as the rest of the match sees them. docs/set_pieces.md tells their
// course.
#pragma once

#include "match/core/player.h"
#include "match/core/team.h"

struct SetPlay;

// Reads the library of plays and the settings. Call at match entry, with the animation loaded.
void SETPIECE_initForMatch();

// Sets the corner up from the library, or else as a short kick.
void SETPIECE_startCorner(MatchTeam& team);
// Sets the free kick up from the library. Returns false, and changes nothing, if there is no play for it.
bool SETPIECE_startFreeKick(MatchTeam& team);
// Gives both sides their places in the play and starts their tasks. Returns false, and starts nothing, if the
// play has no taker.
bool SETPIECE_startPlay(const SetPlay& play, MatchTeam& team);

// Tells whether a rehearsed set play is being set up or played.
bool SETPIECE_isActive();
// Tells whether a player is on his run to finish a set play, so that nobody else is sent after the ball.
bool SETPIECE_anyFinishingRun();
// Returns the receiver that the taker of a set play has chosen, if any. The camera turns towards him.
PlayerRef SETPIECE_receiverTarget();
// Returns the text ids of the four set plays that a person can choose from at the coming restart; -1 for
// none.
std::array<int, 4> SETPIECE_offeredPlayTexts();

// --- What a person's buttons do

// Tells whether the taker of a cross has still to choose his receiver.
bool SETPIECE_isChoosingReceiver();
// Chooses the runner (0 to 2) who gets the cross. Only the first choice counts.
void SETPIECE_pickKickReceiver(int index);
// Asks a runner or his marker to play the cross along this heading, unless the stick says otherwise by then.
// In a jostle he shoves that way instead, or else where he looks. Without a heading a runner keeps his aim at
// the goal, and his marker clears up the pitch.
void SETPIECE_requestFinish(MatchPlayer& player, std::optional<float> heading);
// One of the three presses that take a direct free kick.
void SETPIECE_pressFreeKickButton(MatchPlayer& taker);

enum class WallAction : std::uint8_t
{
    none,
    jump,
    stepLeft,
    stepRight
};
// Orders the whole wall to act, unless it is acting already. The initiator leads.
void SETPIECE_wallAction(WallAction action, const MatchPlayer& initiator);
// Tells whether somebody in the wall still has to end his step to the side.
bool SETPIECE_isWallStepping();
