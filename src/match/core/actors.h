// The bodies of the 22 players and the three officials. They are made at match entry and go at its end.
#pragma once

#include "anim/actor/player_actor.h"
#include "match/core/actors_owner.h"
#include "match/core/match.h"

struct MatchActors
{
    static constexpr int kPlayers = 22, kReferee = 22, kFirstLinesman = 23, kCount = 25;

    MatchActors();

    Animation::ActorWorld world;
    std::array<Animation::VORNActor, kCount> all; // the players in the order of Match::players come first
};

// Loads the animation and makes the actors. Returns false, with a message that names the file, when the
// animation is missing or damaged.
bool ACTOR_createAll();
void ACTOR_deleteAll();
// Plays that many frames on every actor: the players, then the referee, then the linesmen.
void BESIM_advanceActors(int frames);

inline Animation::VORNActor& ACTOR_of(const MatchPlayer& player)
{
    const int number = PlayerRef(player).number();
    VORN_ASSERT(number >= 0 && number < MatchActors::kPlayers);
    return match().actors->all[number];
}
inline Animation::VORNActor& ACTOR_ofReferee()
{
    return match().actors->all[MatchActors::kReferee];
}
inline Animation::VORNActor& ACTOR_ofLinesman(int index) // 0 or 1
{
    VORN_ASSERT(index == 0 || index == 1);
    return match().actors->all[MatchActors::kFirstLinesman + index];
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
