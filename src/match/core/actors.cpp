#include "match/core/actors.h"

#include "anim/match_animation.h"
#include "match/body/dribble_tables.h"

template<std::size_t... kNumbers>
static auto makeActors(Animation::ActorWorld& world, std::index_sequence<kNumbers...>)
{
    return std::array{(void(kNumbers), Animation::VORNActor(world))...};
}

MatchActors::MatchActors() : all(makeActors(world, std::make_index_sequence<kCount>())) {}

void MatchActorsOwner::Deleter::operator()(MatchActors* actors) const
{
    delete actors;
}

void MatchActorsOwner::addTo(StateHash& hash) const
{
    if (owned)
        hash.add(owned->world, owned->all);
}

bool ACTOR_createAll()
{
    ACTOR_deleteAll();
    if (!Animation::ANIM_initMatchAnimation())
        return false;
    if (!Animation::ANIM_buildDribbleTables(Animation::ANIM_getGlobalBank()))
    {
        ACTOR_deleteAll();
        return false;
    }
    match().actors.owned.reset(new MatchActors);
    return true;
}

void ACTOR_deleteAll()
{
    match().actors = {};
    Animation::ANIM_shutdownMatchAnimation();
}

void BESIM_advanceActors(int frames)
{
    match().actors->world.awaitsKickOff = match().state.playState == PlayState::kickOff;
    for (Animation::VORNActor& actor : match().actors->all)
        actor.advance(float(frames));
}
