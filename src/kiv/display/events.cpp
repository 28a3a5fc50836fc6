/*
 * Turns events into queued script calls from two sources: the action lists that came with a
 * placement or button record, and functions stored as members. The bit mask `handlers` in a
 * container records which events have such a function, so dispatch tests a bit before it looks up
 * a name. KivUpdateHandlers keeps that mask and must run after a member changes. Dispatch to a
 * sprite just queues, while a button transition also runs the queue.
 */
#include "kiv/display/events.h"

#include "kiv/host/runtime.h"

namespace
{

using namespace KivEvent;

struct Handler
{
    KivName name;
    std::uint32_t event;
};

// The handlers that the player ever calls on a sprite.
constexpr Handler kSpriteCalls[] = {{"onEnterFrame", kEnterFrame},
                                    {"onPress", kPress},
                                    {"onRelease", kRelease},
                                    {"onReleaseOutside", kReleaseOutside},
                                    {"onMouseDown", kMouseDown},
                                    {"onMouseUp", kMouseUp},
                                    {"onMouseMove", kMouseMove},
                                    {"onKeyUp", kKeyUp},
                                    {"onKeyDown", kKeyDown},
                                    {"onLoad", kLoad},
                                    {"onData", kData}};
// Kept apart because dispatch walks kSpriteCalls alone: these names mark bits in the mask but are
// not looked up there.
constexpr Handler kSpriteOthers[] = {{"onRollOut", kRollOut}, {"onRollOver", kRollOver}, {"onDragOut", kAll},
                                     {"onDragOver", kAll},    {"onKillFocus", kAll},     {"onSetFocus", kAll},
                                     {"onUnload", kAll}};

struct ButtonHandler
{
    KivName name;
    std::uint32_t event, transition;
    int keyState; // of the input word that its function sees
    // Null for a transition without a sound of its own; tested before the record is read through
    // it.
    std::int32_t KivButtonSounds::*sound = nullptr;
};

// Needs a row for each transition that KivButtonTransition is given, since the result of its
// search is used without a test for the end.
constexpr ButtonHandler kButtonCalls[] = {
    {"onRelease", kRelease, KivTransition::kRelease, 1, &KivButtonSounds::release},
    {"onPress", kPress, KivTransition::kPress, 0, &KivButtonSounds::press},
    {"onReleaseOutside", kReleaseOutside, KivTransition::kReleaseOutside, 1},
    {"onRollOver", kRollOver, KivTransition::kRollOver, 1, &KivButtonSounds::rollOver},
    {"onRollOut", kRollOut, KivTransition::kRollOut, 1, &KivButtonSounds::rollOut},
    {"onDragOver", kDragOver, KivTransition::kDragOver, 0},
    {"onDragOut", kDragOut, KivTransition::kDragOut, 0}};

// Gives 0 for a name that is no handler. Button names match in any case, sprite names only as
// written.
std::uint32_t eventsOf(const KivDisplayObject& object, const KivName& name)
{
    if (object.button())
    {
        const ButtonHandler* handler = KivFindRow(kButtonCalls, name, KivCase::any);
        return handler ? handler->event : 0;
    }
    const Handler* handler = KivFindRow(kSpriteCalls, name, KivCase::exact);
    handler = handler ? handler : KivFindRow(kSpriteOthers, name, KivCase::exact);
    return handler ? handler->event : 0;
}

} // namespace

// The object must be a sprite: its sprite() is used without a test.
bool KivDispatchClipEvent(KivDisplayObject& object, std::uint32_t event, std::uint32_t word)
{
    const KivSprite& sprite = *object.sprite();
    if (sprite.clipActions)
        for (const KivClipAction& action : sprite.clipActions->all())
        {
            // A key press must also match the action's own key, not just the event bit.
            if (!(action.events & event) || (event == kKeyPress && action.key != KivInputWord{word}.key()))
                continue;
            const bool first = event == kEnterFrame || event == kKeyPress;
            (first ? KivQueueActionsFirst : KivQueueActions)(action.actions.get(), object, word);
        }
    if (sprite.handlers & event)
        for (const Handler& handler : kSpriteCalls)
            if (handler.event == event)
                KivQueueCallFirst(object, sprite.members.Find(handler.name), word);
    return sprite.clipActions || sprite.handlers & event;
}

void KivButtonTransition(KivDisplayObject& object, std::uint32_t transition)
{
    const KivButton* button = object.button();
    if (!button)
        return; // the script of the transition before has removed it
    const KivButtonRecord& record = button->record();
    for (const KivButtonCondition& condition : record.conditions.all())
        if (condition.transitions & transition)
            KivQueueActions(condition.actions.get(), *object.parent, kiv().script.event);

    // A button has no members: its handlers lie in its parent.
    const ButtonHandler& handler = *std::ranges::find(kButtonCalls, transition, &ButtonHandler::transition);
    // The function sees a made-up key word of key 0 and source 1: state 1 for onRelease gives 1 <<
    // 10 | 1 << 2 | 1 = 1029, state 0 for onPress gives 5.
    if (const KivSprite* parent = object.parent->sprite(); parent && button->handlers & handler.event)
        KivQueueCallFirst(object, parent->members.Find(handler.name),
                          KivInputWord::ofKey(0, handler.keyState, 1).bits);

    if (record.sounds && handler.sound)
        if (const auto* sound =
                button->movie().character<KivSoundRecord>(record.sounds.get()->*handler.sound))
            KivHost.playSound(sound->handle);
    // Scripts run before this returns and may remove the button, so a caller has to hold the
    // object and look at it afresh.
    KivRunActions();
}

void KivUpdateHandlers(KivDisplayObject& object, const KivName& name, bool removing)
{
    KivContainer* container = object.container();
    if (!container || KivNameCompare(name.text.substr(0, 2), "on") != 0)
        return;
    const std::uint32_t events = eventsOf(object, name);
    container->handlers = removing ? container->handlers & ~events : container->handlers | events;
    // Removing a handler clears its bits but leaves the sprite among the listeners; KivReset takes
    // it out.
    if (events && !removing && object.sprite())
        kiv().listeners.add(object);
}
