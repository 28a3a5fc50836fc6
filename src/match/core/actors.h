// The bodies of the 22 players. They are made at match entry and go at its end.
#pragma once

#include "anim/actor/actor.h"
#include "match/core/match.h"

#include <memory>

extern std::array<std::unique_ptr<Animation::VORNActor>, 22> ACTOR_all; // as Match::players
inline Animation::VORNActor& ACTOR_of(const MatchPlayer& player)
{
    const int number = PlayerRef(player).number();
    VORN_ASSERT(number >= 0 && number < int(ACTOR_all.size()) && ACTOR_all[number]);
    return *ACTOR_all[number];
}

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
