// The players who take no part in the delivery. Task::setPieceStand plays a rehearsed move that ends as the
// ball arrives; Task::cornerStand watches the ball until it is kicked.

#include "ai/player/set_piece/roles.h"
#include "ai/player/set_piece/set_pieces.h"

namespace
{

constexpr float kStandBlend = 10;

enum class StandStep
{
    waitForReferee,
    hold,
    timed,
    moving
};

void AITASK_cornerStand(MatchPlayer& player)
{
    if (SETPIECE_isBrokenUp() || match().state.playState == PlayState::open)
        return AITASK_finish(player);
    AI_faceBall(player);
    ACTOR_of(player).lookAt(match().ball.position);
    if (AITASK_step<StandStep>(player) != StandStep::waitForReferee || !SETPIECE_isReady())
        return;
    SETPIECE_playStand(player, "CORNER_KICK_STAND", PLAYER_angleToBall(player), kStandBlend);
    AITASK_goToStep(player, StandStep::hold);
}

void AITASK_setPieceStand(MatchPlayer& player)
{
    if (SETPIECE_isBrokenUp())
        return AITASK_finish(player);
    const SetPiecePosition& place = SETPIECE_positionOf(player);
    const TimedMove& timing = AITASK_data<TimedMove>(player);
    AI_setHeadingValue(player, place.facing);
    ACTOR_of(player).lookAt(match().ball.position);
    switch (AITASK_step<StandStep>(player))
    {
    case StandStep::waitForReferee:
        if (SETPIECE_isReady())
            AITASK_goToStep(player, StandStep::hold);
        return;
    case StandStep::hold:
        return;
    case StandStep::timed:
        if (player.subStateFrames < timing.delay)
            return;
        ACTOR_of(player).playSequence(SETPIECE_moveOf(player), place.facing, kStandBlend,
                                      {.rate = timing.rate, .mirror = place.mirrored});
        return AITASK_goToStep(player, StandStep::moving);
    case StandStep::moving:
        const PlayerRef partner = SETPIECE_opponentAtSpot(player);
        const bool played = float(player.subStateFrames) * timing.rate >= SETPIECE_moveOf(player).length();
        if (match().state.playState == PlayState::open &&
            (played || (partner && partner->task != player.task)))
            AITASK_finish(player);
        else if (played)
            AI_standStill(player);
        return;
    }
}

const TaskRegistration kCornerStandTask(Task::cornerStand,
                                        {.run = AITASK_cornerStand, .leave = SETPIECE_returnToPhase});
const TaskRegistration kSetPieceStandTask(Task::setPieceStand,
                                          {.run = AITASK_setPieceStand, .leave = SETPIECE_returnToPhase});

} // namespace

void SETPIECE_startCornerStand(MatchPlayer& player)
{
    AITASK_start(player, Task::cornerStand);
    SETPIECE_placeAtPosition(player);
}

void SETPIECE_startSetPieceStand(MatchPlayer& player)
{
    AITASK_start(player, Task::setPieceStand);
    SETPIECE_placeAtPosition(player);
}

void SETPIECE_timeStandMoves(int frames)
{
    SETPIECE_forEachInTask(Task::setPieceStand,
                           [&](MatchPlayer& player)
                           {
                               AITASK_data<TimedMove>(player) =
                                   SETPIECE_timeMove(SETPIECE_moveOf(player), frames);
                               AITASK_goToStep(player, StandStep::timed);
                           });
}
