/*
 * Moves sprites through their timelines by replaying frame records. KivGotoFrame applies
 * placements, removals, background and sounds at once, then queues the actions of the frame it has
 * reached. KivAdvanceClip goes through it on a tick and then passes the tick on to the children,
 * while KivStartNewSprites starts what has been placed in between. KivGotoFrame and KivCallFrame
 * check that a frame exists, and the helpers rely on that check.
 */
#include "kiv/display/timeline.h"

#include "kiv/display/events.h"
#include "kiv/display/list.h"
#include "kiv/host/runtime.h"
#include "kiv/script/interpreter.h"
#include "kiv/value/convert.h"

// Indexes without a check, so the frame must have passed hasFrame first.
static std::span<Ref<KivFrameRecord>> recordsOf(const KivSprite& sprite, std::int32_t frame)
{
    return sprite.timeline().frames.items[frame].all();
}

// Frame -1, the answer for an unknown label, fails here, so a jump to it does nothing.
static bool hasFrame(const KivSprite* sprite, std::int32_t frame)
{
    return sprite && frame >= 0 && frame < sprite->frameCount();
}

// Passes over action records, because rebuild also runs this for frames on the way, whose scripts
// are not to be queued.
static void KivApplyFrame(KivDisplayObject& object, std::int32_t frame)
{
    KivSprite& sprite = *object.sprite();
    sprite.frame = frame;
    for (const Ref<KivFrameRecord> record : recordsOf(sprite, frame))
        if (record->kind == KivRecordKind::place)
            KivApplyPlaceRecord(object, record->as<KivPlaceRecord>());
        else if (record->kind == KivRecordKind::remove)
            KivRemoveAtDepth(object, record->as<KivWordRecord>().word);
        else if (record->kind == KivRecordKind::background)
            KivHost.setBackgroundColour(record->as<KivWordRecord>().word);
        else if (record->kind == KivRecordKind::sound)
            if (const auto* sound =
                    sprite.movie().character<KivSoundRecord>(record->as<KivWordRecord>().word))
                KivHost.playSound(sound->handle);
}

static void KivQueueFrameActions(KivDisplayObject& object)
{
    for (const Ref<KivFrameRecord> record : recordsOf(*object.sprite(), object.sprite()->frame))
        if (record->kind == KivRecordKind::actions)
            KivQueueActions(record->as<KivActionRecord>().actions.get(), object, kiv().script.event);
}

// Frames only say what changes, so the way to any other than the next is from the start, on an empty stage.
static void rebuild(KivDisplayObject& object, std::int32_t frame)
{
    KivSprite& sprite = *object.sprite();
    KivDisplayList children;
    KivMemberTable members;
    // The first exchange gives the sprite an empty stage and an empty table. The second puts the
    // old ones back and leaves the new children in the local list for the merge. Members set
    // during the replay go away with the local table, so the sprite keeps its own variables across
    // a jump.
    const auto exchange = [&]
    {
        std::swap(children, sprite.children);
        std::swap(members, sprite.members);
    };
    exchange();
    // Going from frame 5 to 3 replays 0, 1, 2 and 3.
    for (std::int32_t i = 0; i <= frame; ++i)
        KivApplyFrame(object, i);
    exchange();
    KivMergeDisplayLists(object, std::move(children));
}

void KivGotoFrame(KivDisplayObject& object, std::int32_t frame)
{
    const KivSprite* sprite = object.sprite();
    // A jump to the current frame ends here, so its actions are not queued a second time.
    if (!hasFrame(sprite, frame) || frame == sprite->frame)
        return;
    if (frame == sprite->frame + 1)
        KivApplyFrame(object, frame);
    else
        rebuild(object, frame);
    KivQueueFrameActions(object);
}

void KivSetPlaying(KivDisplayObject& object, bool playing)
{
    if (KivSprite* sprite = object.sprite())
        sprite->playing = playing;
}

void KivStepFrame(KivDisplayObject& object, int by)
{
    if (const KivSprite* sprite = object.sprite())
        KivGotoFrame(object, sprite->frame + by);
    // Stops the sprite even if the step led outside the timeline and the frame stayed as it was.
    KivSetPlaying(object, false);
}

void KivAdvanceClip(KivDisplayObject& object)
{
    if (KivSprite* sprite = object.sprite())
    {
        // A sprite that was stopped before its first tick still shows its first frame.
        if (sprite->playing || sprite->frame < 0)
        {
            // After its last frame a sprite returns to frame 0, and that ends the tick without an
            // event or a tick for the children. A sprite with a single frame stays on it and goes
            // on below.
            if (sprite->frame + 1 < sprite->frameCount())
                KivGotoFrame(object, sprite->frame + 1);
            else if (sprite->frame > 0)
                return KivGotoFrame(object, 0);
        }
        // Cleared as it is read, so the load event comes once and takes the place of enterFrame in
        // that tick.
        const bool isFirst = std::exchange(sprite->newlyPlaced, false);
        KivDispatchClipEvent(object, isFirst ? KivEvent::kLoad : KivEvent::kEnterFrame, kiv().script.event);
    }
    // Comes after the change of frame, so children that the new frame has placed are ticked as
    // well.
    if (const KivContainer* container = object.container())
        KivAdvanceAll(container->children);
}

void KivAdvanceAll(const KivDisplayList& list)
{
    // Loops by index, because a text that looks for its variable can add a level to the list.
    for (std::size_t i = 0; i < list.size(); ++i)
        KivAdvanceClip(*list[i]);
}

// A waiting sprite may have had its first tick through its parent by now; the test for a negative
// frame passes over it.
void KivStartNewSprites()
{
    KivDisplayList& waiting = kiv().newSprites;
    for (std::size_t i = 0; i < waiting.size(); ++i) // it grows meanwhile
    {
        // Refers to the object and not to its entry, because the entries may move when the list
        // grows.
        KivDisplayObject& object = *waiting[i];
        if (object.button() && object.button()->state == KivButtonState::kNew)
            KivSetButtonState(object, KivButtonState::kUp);
        else if (object.sprite() && object.sprite()->frame < 0)
            KivAdvanceClip(object);
    }
    waiting.clear();
}

void KivCallFrame(KivDisplayObject& object, std::int32_t frame)
{
    // The scope is asked again before an action record runs, as the script before it may have
    // changed the answer.
    const KivScope scope(object);
    if (hasFrame(object.sprite(), frame))
        for (const Ref<KivFrameRecord> record : recordsOf(*object.sprite(), frame))
            if (record->kind == KivRecordKind::actions && scope.get())
                KivInterpret(record->as<KivActionRecord>().actions.get(), object);
}

std::int32_t KivFindFrameLabel(const KivDisplayObject& object, const KivName& label)
{
    const KivMemberTable* labels = object.sprite() ? object.sprite()->timeline().labels.get() : nullptr;
    KivValue* frame = labels ? labels->Find(label) : nullptr;
    return frame ? KivToInteger(*frame) : -1;
}

void KivSetButtonState(KivDisplayObject& object, std::uint32_t state)
{
    KivButton* button = object.button();
    // Stores the state while comparing it, so setting the same state again leaves the parts alone.
    if (!button || std::exchange(button->state, state) == state)
        return;
    KivUnloadAll(button->children);
    // Depth counts the skipped parts too, so a part has the same depth in whichever state shows
    // it. With parts for states 1, 2 and 3 (both bits), state 2 places the second at depth 1 and
    // the third at depth 2.
    std::int32_t depth = 0;
    for (const KivButtonPart& part : button->record().parts.all())
    {
        if (part.states & state)
            KivPlace(object, {.depth = depth,
                              .character = button->movie().character(part.character),
                              .matrix = &part.matrix,
                              .colour = &part.colour});
        ++depth;
    }
}
