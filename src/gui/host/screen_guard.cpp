#include "gui/host/screen_guard.h"

#include "input/controllers.h"
#include "input/input_system.h"
#include "input/machines.h"
#include "shell/clock.h"
#include "shell/requests/handlers.h"

namespace
{

constexpr int kFramesToSee = 45, kNobody = -1;

struct ScreenGuard
{
    int machine = 0; // whose people have the menus
    int framesLeft = 0;
    int asker = kNobody;    // the controller that is let through
    bool isWriting = false; // as they did when the screen came
    std::uint32_t lastSign = 0;
};
ScreenGuard s_guard;

const DataHandler kIsOn("data_screen_guard",
                        [](const FeArgs&) { return FEREPLY_withInt("isGuarded", SCREENGUARD_isOn()); });
const CommandHandler kBegin("screen_comes_by_itself", [](const FeArgs&) { SCREENGUARD_begin(); });

} // namespace

void SCREENGUARD_begin()
{
    // Linked machines must agree on the guard, and only this one knows whether somebody writes here. The
    // screens that they share have no texts.
    s_guard = {.machine = FE_menuMachine,
               .framesLeft = kFramesToSee,
               .isWriting = CONTROLLERS_typing && !CLOCK_islinked()};
}

void SCREENGUARD_end()
{
    s_guard = {.machine = FE_menuMachine};
}

void SCREENGUARD_letThrough(int controller)
{
    s_guard.asker = controller;
}

// Tells whether the turn has come to people who have only looked on so far.
static bool isNewTurn()
{
    return s_guard.machine != FE_menuMachine;
}

bool SCREENGUARD_isOn()
{
    return s_guard.framesLeft > 0 || isNewTurn();
}

bool SCREENGUARD_stops(int controller)
{
    return SCREENGUARD_isOn() && controller != s_guard.asker;
}

void SCREENGUARD_step()
{
    if (isNewTurn())
        SCREENGUARD_begin();
    if (s_guard.framesLeft == 0)
        return;
    --s_guard.framesLeft;
    const std::uint32_t sign = INPUTSYS_getframe().machines[std::size_t(FE_menuMachine)].typed;
    const bool isText = sign >= U' ' || sign == kTypedBackspace;
    // The same letter again and again is somebody who has seen the screen and wants to press its button.
    if (s_guard.isWriting && isText && std::exchange(s_guard.lastSign, sign) != sign)
        s_guard.framesLeft = kFramesToSee;
}
