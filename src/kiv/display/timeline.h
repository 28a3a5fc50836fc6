// A sprite's frames: one tick after the other, or a jump to any of them. Frames count from 0 here. None of
// this runs a script, but for KivCallFrame: it queues them in the ring.
#pragma once

#include "kiv/display/object.h"

void KivAdvanceClip(KivDisplayObject& object); // one tick, for all below it too
void KivAdvanceAll(const KivDisplayList& list);
// The first tick of the sprites and the first state of the buttons that have been placed since the last call.
void KivStartNewSprites();

// These do nothing with what is no sprite, or with a frame that it has not.
void KivGotoFrame(KivDisplayObject& object, std::int32_t frame);
void KivSetPlaying(KivDisplayObject& object, bool playing);
void KivStepFrame(KivDisplayObject& object, int by);             // and stops there
void KivCallFrame(KivDisplayObject& object, std::int32_t frame); // runs its scripts now, without going there
std::int32_t KivFindFrameLabel(const KivDisplayObject& object, const KivName& label); // in any case; or -1

void KivSetButtonState(KivDisplayObject& object, std::uint32_t state);
