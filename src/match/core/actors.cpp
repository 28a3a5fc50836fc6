#include "match/core/actors.h"

#include "match/core/match.h"

static std::array<std::unique_ptr<Animation::VORNActor>, 22> g_actors;

void ACTOR_set(PlayerRef player, std::unique_ptr<Animation::VORNActor> actor)
{
    g_actors[std::size_t(player.number())] = std::move(actor);
}

Animation::VORNActor& ACTOR_of(const MatchPlayer& player)
{
    return *g_actors[std::size_t(PlayerRef(player).number())];
}

void ACTOR_deleteAll()
{
    g_actors = {};
}
