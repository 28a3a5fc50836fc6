// The bodies on the pitch: of the 22 players, the referee and the linesmen. They are made at match entry and
// go at its end.
#pragma once

#include "anim/actor.h"
#include "match/core/player.h"

#include <memory>

void ACTOR_set(PlayerRef player, std::unique_ptr<Animation::VORNActor> actor);
Animation::VORNActor& ACTOR_of(const MatchPlayer& player);
void ACTOR_deleteAll();

inline Vector3 PLAYER_getPosition(const MatchPlayer& player)
{
    return ACTOR_of(player).getPosition();
}
inline float PLAYER_getFacing(const MatchPlayer& player)
{
    return ACTOR_of(player).getFacing();
}
inline float PLAYER_getSpeed(const MatchPlayer& player)
{
    return ACTOR_of(player).getSpeed();
}
