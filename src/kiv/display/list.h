// How things come onto the stage and leave it: by a timeline's records, by a script, or by the merge after a
// jump. Every sprite and button has a list of what it shows.
#pragma once

#include "kiv/display/object.h"

// The first at this depth or above it.
KivDisplayList::iterator KivFindAtDepth(KivDisplayList& list, std::int32_t depth);

// What is null stays as it is.
struct KivPlacement
{
    std::int32_t depth;
    const KivCharacter* character = nullptr; // null only changes what is there
    KivStringPtr name;
    bool replace = false; // else an object that is there stays, and takes the rest
    std::int32_t clipDepth = -1;
    const KivMatrix* matrix = nullptr;
    const KivColourTransform* colour = nullptr;
    const KivClipActions* clipActions = nullptr;
    float ratio = 0;
};
// Into a sprite or button. Sprites and buttons start with KivStartNewSprites or their parent's tick.
void KivPlace(KivDisplayObject& parent, const KivPlacement& placement);
void KivApplyPlaceRecord(KivDisplayObject& parent, const KivPlaceRecord& record);
void KivCloneSprite(KivDisplayObject& source, KivStringPtr name, std::int32_t depth);

void KivRemoveAtDepth(KivDisplayObject& parent, std::int32_t depth);
void KivRemoveCharacter(KivDisplayObject& object); // only what a script has placed
void KivUnloadAll(KivDisplayList& list);

// Takes its instance away, with all below it: it stays in its list as an empty level.
void KivReset(KivDisplayObject& object);
// Gives an empty one an instance.
void KivShow(KivDisplayObject& object, const KivCharacter& character);

// After a jump: `fresh` is what the timeline would show had it played to there. What stood there before and
// still belongs keeps its state.
void KivMergeDisplayLists(KivDisplayObject& parent, KivDisplayList fresh);
