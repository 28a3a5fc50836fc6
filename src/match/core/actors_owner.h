// Holds the actors as a state of the match, so that match.cpp doesn't depend on the animation's headers.
// Whoever uses the actors includes actors.h.
#pragma once

#include "system/assert.h"
#include "system/state_hash.h"

#include <memory>

struct MatchActors;

struct MatchActorsOwner
{
    struct Deleter
    {
        void operator()(MatchActors* actors) const;
    };
    std::unique_ptr<MatchActors, Deleter> owned; // null outside a match

    MatchActors* operator->() const
    {
        VORN_ASSERT(owned);
        return owned.get();
    }
    void addTo(StateHash& hash) const;
};
