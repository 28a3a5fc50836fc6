// Starts a move for several players, such as a tackle with its victim's fall, so that they fit together.
#pragma once

#include "anim/actor/player_actor.h"

namespace Animation
{

struct LinkedPlayback
{
    Vector3 offset;             // added to where each further actor belongs
    float correctionFrames = 0; // in which the further actors slide to their places
    float blend = 0;
    bool mirror = false;
    bool skipFirst = false; // the first actor is playing its part already
    FollowUp followUp;      // for every actor
};

// The first actor plays `first`, from its present place and facing. Each further actor plays the next
// sequence of that chain, turned and moved as the bank lays the chain out. Stops at a null actor or at the
// chain's end.
void ANIM_playLinkedSequences(std::span<VORNActor* const> actors, const Sequence& first,
                              const LinkedPlayback& playback);

} // namespace Animation
