#include "gui/host/pad_input.h"

#include "gui/host/cursor.h"
#include "gui/host/integration.h"
#include "gui/host/screen_guard.h"
#include "input/input_system.h"
#include "input/machines.h"
#include "input/recording.h"
#include "input/sides.h"
#include "kiv/host/player.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "render/frame/renderer.h"
#include "shell/clock.h"
#include "shell/state.h"
#include "system/settings.h"

namespace
{

constexpr std::pair<Button::Mask, MenuKey> kMenuKeys[] = {{Button::up, MenuKey::up},
                                                          {Button::down, MenuKey::down},
                                                          {Button::left, MenuKey::left},
                                                          {Button::right, MenuKey::right},
                                                          {Button::triangle, MenuKey::triangle},
                                                          {Button::circle, MenuKey::circle},
                                                          {Button::cross, MenuKey::cross},
                                                          {Button::square, MenuKey::square},
                                                          {Button::L1, MenuKey::L1},
                                                          {Button::R1, MenuKey::R1},
                                                          {Button::L2, MenuKey::L2},
                                                          {Button::R2, MenuKey::R2},
                                                          {Button::start, MenuKey::start},
                                                          {Button::select, MenuKey::select}};

int s_reportedControllers = 0;
std::array<InputPointer, kMachines> s_lastPointers; // in the last frame that the menus have taken

MenuSource controllerSource(int compactNumber)
{
    return MenuSource(int(MenuSource::firstController) + compactNumber);
}

int sendButtons(std::uint16_t buttons, MenuSource source)
{
    if (buttons & Button::triangle) // Escape is both triangle and start, and must act once
        buttons &= std::uint16_t(~Button::start);
    int sent = 0;
    for (const auto& [button, key] : kMenuKeys)
        if (buttons & button)
        {
            FE_sendKey(key, source);
            ++sent;
        }
    return sent;
}

// Tells whether the window has just changed its size or gone full screen, which moves the picture under a
// resting pointer.
bool isWindowSettling()
{
    constexpr int kFramesToSettle = 15;
    static std::array<int, 3> s_window{};
    static int s_framesLeft = 0;
    const std::array now = {SGR_getScreenWidth(), SGR_getScreenHeight(), VAR_getint("DISPLAY/WINDOWED")};
    s_framesLeft = std::exchange(s_window, now) != now ? kFramesToSettle : std::max(s_framesLeft - 1, 0);
    return s_framesLeft > 0;
}

// Returns whether all linked machines share this input, as they do after the game has started.
bool isShared()
{
    return CLOCK_islinked() && MATCH_hooks.link.isActive();
}

constexpr float kPointerSteps = 2047;

// Where on the stage another machine's pointer is (FE_pointerOnStage).
KivPoint linkedPointOf(InputPointer pointer)
{
    return {float(pointer.x) * kStageWidth / kPointerSteps, float(pointer.y) * kStageHeight / kPointerSteps};
}

KivPoint stagePointOf(InputPointer pointer)
{
    return FE_getStageView().toStage({float(pointer.x * SGR_getScreenWidth()) / kPointerSteps,
                                      float(pointer.y * SGR_getScreenHeight()) / kPointerSteps});
}

// Tells for each machine whether its pointer moves in this frame. Linked machines must agree on it.
std::array<bool, kMachines> findMovingPointers()
{
    // When a link begins or ends, the same numbers mean other places. In a room, a guest gets another number.
    constexpr int kFramesToSettle = 3, kAllMachines = -1;
    static int s_source = 0, s_framesLeft = 0;
    const int source = isShared() ? kAllMachines : FE_menuMachine;
    s_framesLeft =
        std::exchange(s_source, source) != source ? kFramesToSettle : std::max(s_framesLeft - 1, 0);
    std::array<bool, kMachines> moving;
    for (std::size_t machine = 0; machine < moving.size(); ++machine)
    {
        const auto now = InputPointer::unpack(INPUTSYS_getframe().machines[machine].pointer);
        const InputPointer last = std::exchange(s_lastPointers[machine], now);
        moving[machine] = s_framesLeft == 0 && (now.x != last.x || now.y != last.y);
    }
    return moving;
}

// A resting pointer sends nothing, or it would take the focus on every new screen.
int sendPointer(InputPointer pointer, bool moves)
{
    constexpr int kKeyboard = 0; // the mouse belongs to whoever has it
    if (pointer.change == InputPointer::pressed && SCREENGUARD_stops(kKeyboard))
        pointer.change = InputPointer::none;
    const bool linked = isShared(), settling = !linked && isWindowSettling();
    if ((settling || !moves) && pointer.change == InputPointer::none)
        return 0;
    const KivPoint point = linked ? linkedPointOf(pointer) : stagePointOf(pointer);
    if (FE_menuMachine == INPUTSYS_thisMachine || VAR_getint("ONLINE_SHOW_MOUSE_ON_CLIENT"))
        CURSOR_moveTo(point);
    KivInputPointer(std::max(int(std::lround(point.x)), 0), std::max(int(std::lround(point.y)), 0));
    if (pointer.change == InputPointer::none)
        return 1;
    KivInputButton(int(MenuKey::pointer),
                   pointer.change == InputPointer::pressed ? KivKeyState::pressed : KivKeyState::released,
                   int(MenuSource::pointer));
    return 2;
}

// While linked machines choose sides, everybody has a pointer. The screen's function `onOtherClick(machine,
// x, y)` hears of clicks on machines that don't have the menus; x and y are on the stage.
void sendOtherPointers(const std::array<bool, kMachines>& moving)
{
    for (int machine = 0; machine < kMachines; ++machine)
    {
        if (machine == FE_menuMachine)
            continue;
        const auto pointer = InputPointer::unpack(INPUTSYS_getframe().machines[machine].pointer);
        const KivPoint point = linkedPointOf(pointer);
        if (machine == INPUTSYS_thisMachine && moving[std::size_t(machine)])
            CURSOR_moveTo(point);
        if (pointer.change != InputPointer::released)
            continue;
        constexpr std::string_view kScreen = "holder.slide.content";
        const std::string words[] = {std::to_string(machine), std::to_string(int(point.x)),
                                     std::to_string(int(point.y))};
        const std::string_view values[] = {words[0], words[1], words[2]};
        KivCallFunction(std::string(kScreen) + ".onOtherClick", kScreen, values);
    }
}

int sendController(int pad, int compactNumber)
{
    if (SCREENGUARD_stops(pad))
        return 0;
    const ControlValue value = INPUTSYS_getcontrol(FE_menuMachine, pad);
    int sent = 0;
    if (const InputSide side = INPUTSYS_getside(FE_menuMachine, pad); side != InputSide::none)
        sent += sendButtons(value.buttons, side == InputSide::home ? MenuSource::home : MenuSource::away);
    if (!FE_mappingScreen)
        sent += sendButtons(value.buttons, MenuSource::any);
    sent += sendButtons(value.ownButtons, MenuSource::unmapped);
    sent += sendButtons(value.buttons, controllerSource(compactNumber));
    if (sent > 0)
        CURSOR_hide();
    return sent;
}

// A pause belongs to the machine that has asked for it. Any other screen over a match that was linked without
// menus is driven by whoever presses something.
void chooseMenuMachine()
{
    if (FE_inFrontEnd || !isShared() || VAR_getint("IS_ONLINE_FLOW") || !match().flow.screen ||
        match().flow.screen == MatchScreen::pause || SCREENGUARD_isOn())
        return;
    const auto presses = [](int machine)
    {
        return std::ranges::any_of(std::views::iota(0, kPadsOfMachine),
                                   [&](int pad) { return INPUTSYS_getcontrol(machine, pad).buttons != 0; });
    };
    for (int machine = 0; machine < kMachines && !presses(FE_menuMachine); ++machine)
        if (presses(machine))
        {
            FE_menuMachine = machine;
            SCREENGUARD_end();
        }
}

// Controllers are numbered without gaps, so it is always the highest numbers that come and go.
void reportConnections(int count)
{
    for (; s_reportedControllers < count; ++s_reportedControllers)
        FE_sendKey(MenuKey::padPluggedIn, controllerSource(s_reportedControllers));
    while (s_reportedControllers > count)
        FE_sendKey(MenuKey::padUnplugged, controllerSource(--s_reportedControllers));
}

} // namespace

ControllerList FE_listControllers()
{
    // Linked machines must agree on what the menus do, so they all see the controllers of the same one. So
    // must a recorded session and its playback.
    const bool fromFrame = isShared() || RECORDING_isActive();
    const auto& pads = INPUTSYS_getframe().machines[FE_menuMachine].pads;
    ControllerList list;
    for (int slot = 0; slot < (fromFrame ? kPadsOfMachine : kControllers); ++slot)
        list.count += list.active[slot] =
            fromFrame ? pads[slot].flags & PadBlock::present : INPUT_getstate(slot).active;
    return list;
}

int FE_findController(int menuNumber)
{
    const ControllerList controllers = FE_listControllers();
    for (int controller = 0; controller < kPadsOfMachine; ++controller)
        if (controllers.active[std::size_t(controller)] && menuNumber-- == 0)
            return controller;
    return 0;
}

int FE_menuNumberOf(int controller)
{
    return int(std::ranges::count(FE_listControllers().active | std::views::take(controller), true));
}

void FE_followLastControllers()
{
    for (int machine = 0; machine < kMachines; ++machine)
        for (int pad = 0, compactNumber = 0; pad < kPadsOfMachine; ++pad)
        {
            const PadBlock& block = INPUTSYS_getframe().machines[std::size_t(machine)].pads[std::size_t(pad)];
            if (INPUTSYS_getcontrol(machine, pad).buttons != 0)
                FE_lastControllers[std::size_t(machine)] = compactNumber;
            compactNumber += (block.flags & PadBlock::present) != 0;
        }
}

void FE_sendKey(MenuKey key, MenuSource source)
{
    KivInputButton(int(key), KivKeyState::released, int(source));
}

Button::Mask FE_buttonOf(MenuKey key)
{
    const auto found = std::ranges::find(kMenuKeys, key, &std::pair<Button::Mask, MenuKey>::second);
    return found == std::end(kMenuKeys) ? Button::Mask{} : found->first;
}

InputPointer FE_pointerOnStage(InputPointer pointer)
{
    const KivPoint point = stagePointOf(pointer);
    const auto steps = [](float share)
    { return int(std::lround(std::clamp(share, 0.0f, 1.0f) * kPointerSteps)); };
    return {steps(point.x / kStageWidth), steps(point.y / kStageHeight), pointer.change};
}

bool FE_isPointerActive()
{
    // Where chooseMenuMachine() may give the menus to another machine in this frame, any of them counts.
    const bool followsAll = FE_choosingSides || !VAR_getint("IS_ONLINE_FLOW");
    for (int machine = 0; machine < kMachines; ++machine)
    {
        const auto now = InputPointer::unpack(INPUTSYS_getframe().machines[machine].pointer);
        const InputPointer last = s_lastPointers[std::size_t(machine)];
        if ((followsAll || machine == FE_menuMachine) &&
            (now.change != InputPointer::none || now.x != last.x || now.y != last.y))
            return true;
    }
    return false;
}

int KIVINTEGRATION_Input()
{
    SCREENGUARD_step();
    chooseMenuMachine();
    const MachineBlock& machine = INPUTSYS_getframe().machines[FE_menuMachine];
    const ControllerList controllers = FE_listControllers();
    const std::array<bool, kMachines> moving = findMovingPointers();
    int sent = sendPointer(InputPointer::unpack(machine.pointer), moving[std::size_t(FE_menuMachine)]);
    std::uint16_t allButtons = 0;
    for (int pad = 0, compactNumber = 0; pad < kPadsOfMachine; ++pad)
    {
        sent += sendController(pad, compactNumber);
        compactNumber += controllers.active[pad];
        allButtons |= INPUTSYS_getcontrol(FE_menuMachine, pad).buttons;
    }
    if (FE_choosingSides)
    {
        INPUTSYS_updatesideselect();
        if (isShared())
            sendOtherPointers(moving);
    }
    FE_runInputAids(allButtons);
    if (const std::uint32_t typed = machine.typed; typed != 0)
    {
        FE_sendKey(MenuKey(typed), MenuSource::keyboard);
        ++sent;
    }
    reportConnections(controllers.count);
    return sent;
}
