/*
 * Runs a player's task and then his condition update, and sets a player down with position, facing
 * and move target renewed together.
 */
#include "match/core/playerframe.h"

#include "ai/player/tasks.h"
#include "match/core/actors.h"
#include "match/core/attributes.h"
#include "match/core/match.h"
#include "match/core/measure.h"

void PLAYER_chooseDefaultTask(MatchPlayer&) {}

void PLAYER_updateFrame(MatchPlayer& player)
{
    match().state.runningPlayer = player;
    AITASK_runFrame(player);
    PLAYER_updateConditionFrame(player);
}

void PLAYER_updatePhysics(MatchPlayer&) {}

void PLAYER_place(MatchPlayer& player, Vector3 position)
{
    Animation::VORNActor& actor = ACTOR_of(player);
    actor.setPosition(position);
    actor.setFacing(MATCHMATH_heading(position, match().ball.position));
    // Moves the target along with him, so that no earlier one remains in force.
    actor.setMoveTarget(position, true);
}
