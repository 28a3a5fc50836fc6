#include "match/control/buttons.h"

#include "input/sides.h"
#include "match/control/aim.h"
#include "match/control/bindings.h"
#include "match/control/pad_actions.h"
#include "match/core/match.h"
#include "match/core/movement.h"

static void beginAction(ButtonState& button, MatchController& controller, BindingDispatcher dispatcher)
{
    if (CONTROL_repeatsKick(controller, button.key))
        return;
    const PlayerRef sender = CONTROL_findSender(controller, button);
    CONTROL_dropReplacedShot(controller, button.key);
    button = {.key = button.key,
              .binding = dispatcher(controller.context, button.key, *controller.player),
              .player = controller.player,
              .sender = sender,
              .pressFrame = CONTROL_getSeenFrame(controller),
              .tackleFrame = button.tackleFrame};
}

// Tells whether L1 or L2 has come down just after the kick's own button. Two buttons that are meant together
// hardly ever come down in the same frame.
static bool isJoinedByModifier(const ButtonState& button, const MatchController& controller)
{
    constexpr int togetherFrames = 4;
    return button.heldFrames <= togetherFrames && controller.context == ControlContext::ballCarrier &&
           (CONTROL_isActionPressed(controller, PadAction::L1) ||
            CONTROL_isActionPressed(controller, PadAction::L2));
}

static void updateButton(ButtonState& button, bool down, MatchController& controller,
                         BindingDispatcher dispatcher)
{
    if (std::exchange(button.skip, false))
        return;
    const bool isRunning = button.binding.handler && !button.waits;
    if (down && !button.wasDown && !isRunning)
        beginAction(button, controller, dispatcher);
    else if (down && isRunning && isJoinedByModifier(button, controller))
        if (const ButtonBinding both = dispatcher(controller.context, button.key, *controller.player);
            both.handler)
            button.binding = both;
    if (const ButtonHandler handler = button.binding.handler)
    {
        if (handler(button, down))
            button.binding.handler = nullptr;
        if (!button.waits)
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

static void abandonAction(ButtonState& button)
{
    button.skip = true;
    button.binding.handler = nullptr;
}

void CONTROL_processButtons(MatchController& controller)
{
    // Whoever holds a button while somebody pauses the match goes on afterwards.
    if (match().state.flags & kMatchHalted)
        return;
    if (controller.context != ControlContext::none)
        return CONTROL_updateButtonList(controller, CONTROL_dispatchBinding);
    for (ButtonState& button : controller.buttons.entries)
        if (!CONTROL_outlastsContext(button, controller.context, controller.context))
            abandonAction(button);
}

void CONTROL_resetButton(MatchController& controller, ButtonKey key)
{
    abandonAction(*std::ranges::find(controller.buttons.entries, key, &ButtonState::key));
}

void CONTROL_resetButtonStates(MatchController& controller)
{
    std::ranges::for_each(controller.buttons.entries, abandonAction);
}

static std::int16_t* buttonValuesOf(PadSnapshot& snapshot)
{
    return &snapshot.values[std::size_t(PadAction::triangle)];
}

void CONTROL_ignoreHeldButtons()
{
    for (MatchController& controller : match().controllers)
    {
        PadSnapshot& last = controller.snapshots[controller.current];
        PadSnapshot now = INPUTSYS_getsnapshot(ControllerRef(controller).number());
        const std::int16_t *before = buttonValuesOf(last), *value = buttonValuesOf(now);
        for (ButtonState& button : controller.buttons.entries)
        {
            button.wasDown = *value != 0;
            // Whoever wants to run on at once already holds the sprint button down.
            button.closedMenu = *value && !*before && !CONTROL_isShoulderButton(button.key);
            if (!*value && !button.waits)
                button.binding.handler = nullptr; // let go in the menu
            before++;
            value++;
        }
        last = now;
        CONTROL_hideMenuPresses(controller);
    }
}

void CONTROL_hideMenuPresses(MatchController& controller)
{
    std::int16_t* value = buttonValuesOf(controller.snapshots[controller.current]);
    for (ButtonState& button : controller.buttons.entries)
    {
        button.closedMenu = button.closedMenu && *value;
        if (button.closedMenu)
            *value = 0;
        value++;
    }
}

bool CONTROL_buttonHandler(ButtonState& button, bool)
{
    button.binding.action(*button.player);
    return true;
}

bool CONTROL_tackleHandler(ButtonState& button, bool down)
{
    button.tackleFrame = button.pressFrame;
    return CONTROL_buttonHandler(button, down);
}

// Tells whether the button shoots at a pass, while the arrow is still down from that pass.
static bool isShotWithPassArrow(const ButtonState& button)
{
    const MatchPlayer& player = *button.player;
    const PlayerRef passer = player.controller->lastKick.kicker;
    const bool shootsAtPass =
        button.key == ButtonKey::circle && button.sender && button.sender == passer && passer != player;
    return shootsAtPass && button.heading && CONTROL_isArrowLeftOver(player, *button.heading);
}

PressVerdict CONTROL_readyKick(ButtonState& button, std::optional<float> heading)
{
    if (!button.waits)
        button.heading = heading;
    const PressVerdict verdict = CONTROL_judgeKick(button);
    button.waits = verdict == PressVerdict::wait;
    if (const ControllerRef controller = button.player->controller;
        controller && verdict == PressVerdict::act)
    {
        const MatchPlayer& player = *button.player;
        const bool ignoresArrow = isShotWithPassArrow(button);
        if (ignoresArrow)
            CONTROL_steerTowards(*controller, PLAYER_angleToPoint(player, TEAM_attackedGoal(*player.team)));
        else if (button.heading)
            CONTROL_steerTowards(*controller, *button.heading);
        CONTROL_noteKick(*controller, button, ignoresArrow);
    }
    return verdict;
}

bool CONTROL_kickHandler(ButtonState& button, bool)
{
    const ControllerRef controller = button.player->controller;
    const std::optional<float> stick = CONTROL_getStickDirection(controller);
    const PressVerdict verdict = CONTROL_readyKick(button, stick ? stick : CONTROL_getAimHeading(controller));
    if (verdict == PressVerdict::act)
        button.binding.action(*button.player);
    return verdict != PressVerdict::wait;
}

bool CONTROL_callHandler(ButtonState& button, bool)
{
    const PressVerdict verdict = CONTROL_judgeCall(button);
    button.waits = verdict == PressVerdict::wait;
    if (verdict == PressVerdict::act)
        button.binding.action(*button.player);
    return !button.waits;
}

bool CONTROL_tapOrHoldHandler(ButtonState& button, bool down)
{
    constexpr int longestTap = 10;
    if (button.heldFrames <= longestTap)
        return !down && CONTROL_callHandler(button, down);
    button.binding.holdAction(*button.player);
    return true;
}
