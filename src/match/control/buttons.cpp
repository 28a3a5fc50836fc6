#include "match/control/buttons.h"

#include "input/sides.h"
#include "match/control/bindings.h"
#include "match/control/pad_actions.h"
#include "match/control/stick_run.h"
#include "match/core/match.h"

static void updateButton(ButtonState& button, bool down, MatchController& controller,
                         BindingDispatcher dispatcher)
{
    if (std::exchange(button.skip, false))
        return;
    if (!button.binding.handler && down && !button.wasDown)
        button = {.key = button.key,
                  .binding = dispatcher(controller.context, button.key, *controller.player),
                  .player = controller.player};
    if (const ButtonHandler handler = button.binding.handler)
    {
        if (handler(button, down))
            button.binding.handler = nullptr;
        button.heldFrames += match().state.clock.framesThisStep;
    }
    button.wasDown = down;
}

void CONTROL_updateButtonList(MatchController& controller, BindingDispatcher dispatcher)
{
    const std::int16_t* value = &controller.now().values[std::size_t(PadAction::triangle)];
    for (ButtonState& button : controller.buttons.entries)
        updateButton(button, *value++ != 0, controller, dispatcher);
}

void CONTROL_processButtons(MatchController& controller)
{
    if (controller.context == ControlContext::none)
        CONTROL_resetButtonStates(controller);
    else
        CONTROL_updateButtonList(controller, CONTROL_dispatchBinding);
}

static void abandonAction(ButtonState& button)
{
    button.skip = true;
    button.binding.handler = nullptr;
}

void CONTROL_resetButton(MatchController& controller, ButtonKey key)
{
    abandonAction(*std::ranges::find(controller.buttons.entries, key, &ButtonState::key));
}

void CONTROL_resetButtonStates(MatchController& controller)
{
    std::ranges::for_each(controller.buttons.entries, abandonAction);
}

void CONTROL_ignoreHeldButtons()
{
    for (MatchController& controller : match().controllers)
    {
        if (!controller.player)
            continue;
        PadSnapshot& last = controller.snapshots[controller.current];
        last = INPUTSYS_getsnapshot(ControllerRef(controller).number());
        const std::int16_t* value = &last.values[std::size_t(PadAction::triangle)];
        for (ButtonState& button : controller.buttons.entries)
            button.wasDown = *value++ != 0;
    }
}

bool CONTROL_buttonHandler(ButtonState& button, bool)
{
    button.binding.action(*button.player);
    return true;
}

bool CONTROL_kickHandler(ButtonState& button, bool)
{
    if (CONTROL_waitsForEndOfTackle(*button.player))
        return false;
    button.binding.action(*button.player);
    return true;
}

bool CONTROL_tapOrHoldHandler(ButtonState& button, bool down)
{
    constexpr int longestTap = 10;
    const bool held = button.heldFrames > longestTap;
    if (!held && down)
        return false;
    (held ? button.binding.holdAction : button.binding.action)(*button.player);
    return true;
}
