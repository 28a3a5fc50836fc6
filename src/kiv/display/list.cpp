/*
 * Keeps the children of each container sorted by depth, at most one to a depth, and takes objects
 * through their life. KivPlace creates or updates a child, KivUnload strips one that leaves, and
 * KivMergeDisplayLists fits a freshly built list into the present one. What an object shows lies
 * in its replaceable instance, so the object itself can outlive its content or receive another's.
 * The lists of buttons, listeners and new sprites in the runtime have to follow each of these
 * changes.
 */
#include "kiv/display/list.h"

#include "kiv/display/events.h"
#include "kiv/display/text_field.h"
#include "kiv/display/timeline.h"
#include "kiv/host/runtime.h"

// A sprite may place itself.
static constexpr int kDeepestNesting = 64;
static constexpr std::size_t kMostObjects = 20'000;

// Gives the first child at this depth or above it, which is also where a new one belongs. A caller
// that wants an exact match has to test for the end and compare the depth.
KivDisplayList::iterator KivFindAtDepth(KivDisplayList& list, std::int32_t depth)
{
    return std::ranges::lower_bound(list, depth, {},
                                    [](const KivDisplayPtr& object) { return object->depth; });
}

// ---- Leaving

void KivReset(KivDisplayObject& object)
{
    KivRuntime& runtime = kiv();
    // The instance has to go last: the children and the clip's movie are reached through it.
    if (KivContainer* container = object.container())
    {
        (object.button() ? runtime.buttons : runtime.listeners).remove(object);
        KivUnloadAll(container->children);
    }
    if (const KivClip* clip = object.clip())
        KivClearTimersOf(clip->movie());
    if (runtime.input.focus == &object)
        runtime.input.focus = nullptr;
    // Without an instance the object must not keep its former type, or it would still pass for a
    // sprite or button.
    object.type = KivType::level;
    ++object.generation;
    object.instance.reset();
}

// The caller takes it out of its list. It lives on, undefined, while scripts hold it.
static void KivUnload(KivDisplayObject& object)
{
    kiv().movies.forget(object);
    KivDropName(object);
    KivReset(object);
    // KivMergeDisplayLists reads this to leave out objects that were unloaded on the way.
    object.defined = false;
}

void KivUnloadAll(KivDisplayList& list)
{
    // The list is emptied before the first object is unloaded, while the exchanged copy keeps them
    // alive until the loop ends.
    for (const KivDisplayPtr& object : std::exchange(list, {}))
        KivUnload(*object);
}

void KivRemoveAtDepth(KivDisplayObject& parent, std::int32_t depth)
{
    KivDisplayList& list = parent.container()->children;
    if (const auto found = KivFindAtDepth(list, depth); found != list.end() && (*found)->depth == depth)
    {
        // Unloaded before it is erased, because the list may hold the last reference.
        KivUnload(**found);
        list.erase(found);
    }
}

void KivRemoveCharacter(KivDisplayObject& object)
{
    // Objects below the script depth, where the timeline places its own, are left alone.
    if (object.parent && object.depth >= kKivScriptDepth)
        KivRemoveAtDepth(*object.parent, object.depth);
}

// ---- Coming

// `level` for what cannot be shown.
static KivType typeFor(const KivCharacter& character)
{
    switch (character.type)
    {
    case KivCharacterType::shape:
        return KivType::shape;
    case KivCharacterType::editText:
        return KivType::textField;
    case KivCharacterType::button:
        return KivType::button;
    case KivCharacterType::sprite:
        return KivType::sprite;
    case KivCharacterType::morph:
        return KivType::morph;
    case KivCharacterType::movie:
        return KivType::clip;
    case KivCharacterType::staticText:
        return KivType::staticText;
    default:
        return KivType::level;
    }
}

static KivInstance* newInstance(KivType type)
{
    switch (type)
    {
    case KivType::sprite:
        return new KivSprite;
    case KivType::clip:
        return new KivClip;
    case KivType::button:
        return new KivButton;
    case KivType::textField:
        return new KivTextField;
    default:
        return new KivInstance;
    }
}

void KivShow(KivDisplayObject& object, const KivCharacter& character)
{
    object.type = typeFor(character);
    object.instance.reset(newInstance(object.type));
    object.instance->character = &character;
    // The frame of the parent at this moment; stillBelongs later compares it to tell whether two
    // objects come from the same placement.
    if (const KivSprite* parent = object.parent ? object.parent->sprite() : nullptr)
        object.instance->placedAt = parent->frame;
    if (KivClip* clip = object.clip())
        clip->request = KivLoadRequests::Holding(&character);
    if (object.textField())
        KivSetUpTextField(object);
}

static void KivRegisterCharacter(KivDisplayObject& object, bool newlyPlaced)
{
    using namespace KivEvent;
    constexpr std::uint32_t kInput = kMouseMove | kMouseDown | kMouseUp | kKeyDown | kKeyUp | kKeyPress;

    // Sprites and buttons alike wait here until KivStartNewSprites is called.
    if (object.container())
        kiv().newSprites.emplace_back(&object);
    if (object.button())
        kiv().buttons.add(object);
    const KivSprite* sprite = object.sprite();
    if (!sprite || !sprite->clipActions)
        return;
    // Skipped when takeOver registers an old object again, which is not a new placement.
    if (newlyPlaced)
        KivDispatchClipEvent(object, kPlaced, kiv().script.event);
    // Clips with input actions become listeners here; those with stored functions do so through
    // KivUpdateHandlers.
    if (std::ranges::any_of(sprite->clipActions->all(), [](auto& action) { return action.events & kInput; }))
        kiv().listeners.add(object);
}

static void update(KivDisplayObject& object, const KivPlacement& placement)
{
    // Once an object has `properties`, placements no longer move or colour it, but clip actions
    // and the morph ratio still get through.
    if (!object.properties && placement.matrix)
        object.matrix = *placement.matrix;
    if (!object.properties && placement.colour)
        object.colour = *placement.colour;
    if (object.sprite() && placement.clipActions)
        object.sprite()->clipActions = placement.clipActions;
    if (object.is(KivType::morph))
        object.instance->ratio = placement.ratio;
}

static bool hasRoomBelow(const KivDisplayObject& parent)
{
    if (parent.nesting >= kDeepestNesting)
        KivReport("clips lie too deep in each other");
    else if (KivDisplayObject::howMany() >= kMostObjects)
        KivReport("the stage is full");
    else
        return true;
    return false;
}

void KivPlace(KivDisplayObject& parent, const KivPlacement& placement)
{
    if (placement.replace)
        KivRemoveAtDepth(parent, placement.depth);
    KivDisplayList& list = parent.container()->children;
    const auto place = KivFindAtDepth(list, placement.depth);
    // An occupied depth is only updated: the character and name of the placement are ignored
    // unless `replace` has cleared the place first.
    if (place != list.end() && (*place)->depth == placement.depth)
        return update(**place, placement);
    // Room is checked last, so that a full stage is reported only for something that could be
    // shown.
    if (!placement.character || typeFor(*placement.character) == KivType::level || !hasRoomBelow(parent))
        return;

    // Inserting at the place found keeps the list sorted, and the list owns the new object. A
    // reference to the object, unlike `place`, stays good when the list changes.
    KivDisplayObject& object = **list.insert(place, new KivDisplayObject(&parent, placement.depth));
    KivShow(object, *placement.character);
    KivSetName(object, placement.name);
    object.instance->clipDepth = placement.clipDepth;
    // Must come before registering, which reads the clip actions that this stores.
    update(object, placement);
    KivRegisterCharacter(object, true);
}

// The highest byte comes first: 0xFF800000 gives 1, 128 / 255 or about 0.5, 0 and 0.
static std::array<float, 4> channelsOf(std::uint32_t packed)
{
    const auto channel = [&](int shift) { return float(packed >> shift & 0xFF) / 255; };
    return {channel(24), channel(16), channel(8), channel(0)};
}

void KivApplyPlaceRecord(KivDisplayObject& parent, const KivPlaceRecord& record)
{
    using Record = KivPlaceRecord;
    const auto has = [&](std::uint32_t flag) { return (record.flags & flag) != 0; };
    const KivCharacter* character =
        has(Record::kCharacter) ? parent.instance->movie().character(record.character) : nullptr;
    // A record that names a character needs it to be found; one without must be a move, which then
    // changes what stands at that depth or does nothing if it is empty.
    if (has(Record::kCharacter) ? !character : !has(Record::kMove))
        return;
    const KivColourTransform colour = {channelsOf(record.multiply), channelsOf(record.add)};
    KivPlace(parent, {.depth = record.depth,
                      .character = character,
                      .name = has(Record::kName) && record.name ? KivMakeString(record.name.get()) : nullptr,
                      .clipDepth = record.clipDepth,
                      .matrix = has(Record::kMatrix) ? &record.matrix : nullptr,
                      .colour = has(Record::kColour) ? &colour : nullptr,
                      .clipActions = has(Record::kClipActions) ? record.clipActions.get() : nullptr,
                      .ratio = record.ratio});
}

void KivCloneSprite(KivDisplayObject& source, KivStringPtr name, std::int32_t depth)
{
    if (!source.parent || !source.instance)
        return;
    const KivDisplayPtr held = &source; // it may be cloned onto its own depth
    // `replace` may unload the source in the middle of this call. Its character, clip actions and
    // ratio are read beforehand, and the matrix and colour lie in the object that `held` keeps
    // alive.
    KivPlace(*source.parent, {.depth = depth,
                              .character = source.instance->character,
                              .name = std::move(name),
                              .replace = true,
                              .matrix = &source.matrix,
                              .colour = &source.colour,
                              .clipActions = source.sprite() ? source.sprite()->clipActions : nullptr,
                              .ratio = source.instance->ratio});
    KivStartNewSprites();
}

// ---- Merging

static bool stillBelongs(const KivDisplayObject& old, const KivDisplayObject& fresh)
{
    // Clips, and whatever stands at a script depth, stay whatever the fresh list holds there.
    if (old.clip() || old.depth >= kKivScriptDepth)
        return true;
    // Sprites and buttons go on with their state if the same character was placed in the same
    // frame. A shape or text is no container and is always renewed.
    return old.container() && old.instance->character == fresh.instance->character &&
           old.instance->placedAt == fresh.instance->placedAt;
}

// Scripts that hold the old object hold the new thing afterwards. A fresh one has no children yet.
static void takeOver(KivDisplayObject& old, KivDisplayObject& fresh)
{
    KivDropName(old);
    KivReset(old);
    // The fresh object loses its instance below, so it must leave the lists first; the old one is
    // registered in its stead.
    kiv().buttons.remove(fresh);
    kiv().listeners.remove(fresh);
    std::swap(old.type, fresh.type);
    // After KivReset the old object has no instance, so the fresh one ends up empty and unloading
    // it in merge cannot tear down what was just handed over.
    std::swap(old.instance, fresh.instance);
    // With these gone, merge goes on to copy the fresh matrix and colour.
    old.properties.reset();
    KivSetName(old, fresh.name);
    KivRegisterCharacter(old, false);
}

static void merge(KivDisplayObject& old, KivDisplayObject& fresh)
{
    if (!stillBelongs(old, fresh))
        takeOver(old, fresh);
    if (!old.properties && old.depth < kKivScriptDepth)
    {
        old.matrix = fresh.matrix;
        old.colour = fresh.colour;
    }
    KivUnload(fresh);
}

void KivMergeDisplayLists(KivDisplayObject& parent, KivDisplayList fresh)
{
    KivDisplayList& merged = parent.container()->children;
    auto next = fresh.begin();
    const auto moveIn = [&]
    {
        KivSetName(**next, (*next)->name);
        merged.push_back(*next++);
    };
    // Both lists are sorted, so one pass is enough. With old depths 1 and 3 and fresh 2 and 3, all
    // below the script depth, 1 is unloaded, 2 moves in and 3 is merged.
    for (KivDisplayPtr& old : std::exchange(merged, {}))
    {
        while (next != fresh.end() && (*next)->depth < old->depth)
            moveIn();
        if (next != fresh.end() && (*next)->depth == old->depth)
            merge(*old, **next++);
        else if (old->depth < kKivScriptDepth)
            KivUnload(*old);
        if (old->defined)
            merged.push_back(std::move(old));
    }
    // What is left lies deeper than the last old object, so appending keeps the order.
    while (next != fresh.end())
        moveIn();
}
