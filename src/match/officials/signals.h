// What the referee's and the linesmen's actors have in common: their signals, and being put in place.
#pragma once

#include "match/core/actors.h"

inline Vector3 REFEREE_getPosition()
{
    return ACTOR_ofReferee().getPosition();
}

// Turns the official to this heading (in turns) and plays a signal once; he runs on afterwards.
void OFFICIAL_playSignal(Animation::VORNActor& actor, std::string_view move, float heading,
                         bool mirrored = false);
// Breaks off any signal and puts the official at his move target at once, facing this way.
void OFFICIAL_jumpToTarget(Animation::VORNActor& actor, float heading);
