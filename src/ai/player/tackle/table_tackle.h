// Tackles that are moves for two players: the tackler's move (Task::tackle) and the victim's are laid out
// together in the bank, and both players are slid to where those moves fit the ball.
#pragma once

#include "ai/player/tackle/tackle_state.h"
#include "ai/player/tackle/tackling.h"
#include "anim/bank/sequence.h"

// The flags of the tackler's move, and of the exits of the victim's.
enum TackleFlag : std::uint32_t
{
    kTackleTakesBall = 0x001,
    kTackleTakesMan = 0x002,
    kTackleReckless = 0x004,
    kTackleExitPlain = 0x008,    // the tackle goes on
    kTackleExitBreakOut = 0x010, // the victim escapes with the ball
    kTackleExitSkilful = 0x020,  // only for a victim who dribbles as well as the tackler tackles
    kTackleInNormalTable = 0x040,
    kTackleInNoTable = 0x080,
    kTackleInAggressiveTable = 0x100,
    kTackleInConservativeTable = 0x200
};

struct TacklePair
{
    const Animation::Sequence* move = nullptr;
    const Animation::Sequence* partner = nullptr; // the victim's
};

// A cell of a table. Bearings 0 to 4 go from the ball's side round the victim's left to his back, 5 to 9 on
// round his right. Distances go from 0 (close) to 2.
struct TackleCell
{
    int bearing, distance;

    bool operator==(const TackleCell&) const = default;
};
TackleCell AI_classifyTackleOffset(float bearing, float distance);
// Returns the table's moves for the place where the tackler stands; none if the ball would be out of reach.
TacklePair AI_selectTackleMove(const MatchPlayer& tackler, const MatchPlayer& target, TackleTable table);

// Starts both moves. A move that takes the man is reported to the referee, as a blatant foul if the attempt
// is a hard one. Returns false, and changes nothing, if a move or the victim is missing.
bool AI_startJostleTackle(MatchPlayer& tackler, PlayerRef victim, TacklePair moves, TackleAttempt attempt);
// Starts the conservative table's tackle for the place where the tackler stands. Returns false, and changes
// nothing, if there is none, or if the victim has only just won the ball.
bool AI_canTackle(MatchPlayer& tackler, PlayerRef victim);
