// What the set-piece tasks share, and how the set-up starts and times each of them. Times are frames.
#pragma once

#include "ai/player/move_groups.h"
#include "ai/player/set_piece/state.h"
#include "ai/player/steering.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "match/core/movement.h"

inline int SETPIECE_now()
{
    return match().state.clock.frame;
}
inline const SetPiecePosition& SETPIECE_positionOf(const MatchPlayer& player)
{
    return match().setPiece.positions[PlayerRef(player).number()];
}
inline const Animation::Sequence& SETPIECE_sequence(std::uint32_t id)
{
    return *Animation::ANIM_getGlobalBank().getSequence(id);
}
// Returns the move that the player has rehearsed.
inline const Animation::Sequence& SETPIECE_moveOf(const MatchPlayer& player)
{
    return SETPIECE_sequence(SETPIECE_positionOf(player).move);
}
// Returns the frame in which the move meets the ball, or 0 if it never does.
int SETPIECE_contactFrame(const Animation::Sequence& move);

// Calls `visit` with every player of both teams who is in the task.
template<class Visit>
void SETPIECE_forEachInTask(Task task, Visit visit)
{
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
            if (player->task == task)
                visit(*player);
}

// Returns the opponent whose place belongs to the same spot, if any.
PlayerRef SETPIECE_opponentAtSpot(const MatchPlayer& player);
// Tells whether everybody is in place and the referee lets the restart be taken.
bool SETPIECE_isReady();
// Tells whether the ball is no longer waiting for the delivery or flying from it.
bool SETPIECE_isBrokenUp();
// Notes that the ball's present flight is the delivery.
void SETPIECE_setKickFrame();

void SETPIECE_placeAtPosition(const MatchPlayer& player);
// Plays a looping stand, unless the player is in it already.
void SETPIECE_playStand(const MatchPlayer& player, std::string_view name, float facing, float blend);
// Changes to the move group, unless the player is in it already.
void SETPIECE_runInGroup(const MatchPlayer& player, std::string_view group, float blend);
// Replaces a stand, a jostle or a special gait by ordinary running. Any other move is left to play out.
void SETPIECE_returnToPhase(MatchPlayer& player);

struct TimedMove
{
    int delay = 0;
    float rate = 1;
};
// Returns when and how fast to play the move so that it ends in that many frames.
TimedMove SETPIECE_timeMove(const Animation::Sequence& move, int frames);

void SETPIECE_startSetPieceStand(MatchPlayer& player);
void SETPIECE_startCornerStand(MatchPlayer& player);
void SETPIECE_startWall(MatchPlayer& player);
void SETPIECE_startRun(MatchPlayer& player);
void AI_startSetPlayKicker(MatchPlayer& player);
void AI_startSetPlaySecondTaker(MatchPlayer& player);
void AI_startFreeKickTaker(MatchPlayer& player);

// The taker calls these once he knows in how many frames he will kick.
void SETPIECE_timeStandMoves(int frames); // in which the moves are to end
void SETPIECE_timeRuns(int framesToKick, int flightFrames);
void SETPIECE_releaseSecondTaker(int framesToKick);
