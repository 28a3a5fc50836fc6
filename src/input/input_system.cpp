#include "input/input_system.h"

#include "input/controllers.h"
#include "input/mapping.h"

// A direction that is held in a menu moves on after 0.4 s, then ten times a second. After a quarter of a
// minute it no longer does: then it is a throttle that somebody has pushed, and not a thumb.
static constexpr int kRepeatAfter = 24, kRepeatEvery = 6, kRepeatUntil = 900;
static constexpr int kStickPushed = 64;

namespace
{

struct MenuPad
{
    std::uint16_t held = 0, counting = 0;       // counting: what the menus get in this frame
    std::uint16_t stick = 0;                    // the direction in which the stick is pushed
    int framesHeld = 0;                         // how long the same directions
    std::uint16_t ownHeld = 0, ownCounting = 0; // the same for the unmapped buttons
};

} // namespace

static InputFrame s_frame;
static std::array<std::array<MenuPad, kPadsOfMachine>, kMachines> s_menuPads;
static InputMode s_mode = InputMode::menu;
static InputExchange s_exchange;
static std::function<void(const InputFrame&)> s_observer;

void INPUTSYS_init()
{
    CONTROLLERS_init();
    INPUTSYS_loadmappings();
}

// Returns the direction in which the stick is pushed farther. Pushed down a little aslant, it would otherwise
// also change the option in that line. The last direction ends nearer to the centre than it began, so that an
// unsteady thumb doesn't press twice.
static std::uint16_t stickDirection(const PadBlock& pad, std::uint16_t last)
{
    constexpr int kSteady = 16;
    if (!(pad.flags & PadBlock::analogue))
        return 0;
    const int x = pad.stickX - kStickCentre, y = pad.stickY - kStickCentre;
    const int across = std::abs(x) + (last & (Button::left | Button::right) ? kSteady : 0);
    const int along = std::abs(y) + (last & (Button::up | Button::down) ? kSteady : 0);
    if (std::max(across, along) < kStickPushed)
        return 0;
    return across > along ? (x > 0 ? Button::right : Button::left) : (y > 0 ? Button::up : Button::down);
}

// A thumb that rolls over a direction pad presses two directions for a moment. Only the one that was there
// first counts; if both come at once, neither does until one of them is alone.
static std::uint16_t withoutDiagonal(std::uint16_t held, std::uint16_t last)
{
    constexpr std::uint16_t across = Button::left | Button::right, along = Button::up | Button::down;
    return held & across && held & along ? std::uint16_t(held & (~Button::directions | last)) : held;
}

static void advance(MenuPad& menu, const PadBlock& pad, bool meansDiagonals)
{
    menu.stick = stickDirection(pad, menu.stick);
    const std::uint16_t pressed = pad.buttons | menu.stick;
    const std::uint16_t held = meansDiagonals ? pressed : withoutDiagonal(pressed, menu.held);
    const bool same = (held & Button::directions) == (menu.held & Button::directions);
    menu.framesHeld = same ? menu.framesHeld + 1 : 0;
    const int repeating = menu.framesHeld - kRepeatAfter;
    menu.counting = std::uint16_t(held & ~menu.held);
    if (repeating >= 0 && repeating % kRepeatEvery == 0 && menu.framesHeld < kRepeatUntil)
        menu.counting |= held & Button::directions;
    menu.held = held;
    menu.ownCounting = std::uint16_t((pad.ownButtons & ~menu.ownHeld & ~Button::directions) |
                                     (menu.counting & Button::directions));
    menu.ownHeld = pad.ownButtons;
}

bool INPUTSYS_fetch()
{
    std::optional<InputFrame> frame =
        s_exchange ? s_exchange(CONTROLLERS_read) : InputFrame{{CONTROLLERS_read()}};
    if (!frame)
        return false;
    INPUTFRAME_clamp(*frame);
    s_frame = *frame;
    for (std::size_t machine = 0; machine < kMachines; ++machine)
        for (std::size_t pad = 0; pad < kPadsOfMachine; ++pad)
        {
            // Whoever presses two arrow keys means both, and so does whoever runs in a match.
            const bool meansDiagonals = pad == 0 || s_mode == InputMode::match;
            advance(s_menuPads[machine][pad], s_frame.machines[machine].pads[pad], meansDiagonals);
        }
    if (s_observer)
        s_observer(s_frame);
    return true;
}

const InputFrame& INPUTSYS_getframe()
{
    return s_frame;
}

void INPUTSYS_setexchange(InputExchange exchange)
{
    s_exchange = std::move(exchange);
}

void INPUTSYS_setobserver(std::function<void(const InputFrame&)> observer)
{
    s_observer = std::move(observer);
}

void INPUTSYS_setmode(InputMode mode)
{
    // Whoever pauses while his player runs still holds that direction. It must not run through the menu.
    if (mode == InputMode::menu && s_mode == InputMode::match)
        for (auto& machine : s_menuPads)
            for (MenuPad& pad : machine)
                pad.framesHeld = kRepeatUntil;
    s_mode = mode;
}

InputMode INPUTSYS_getmode()
{
    return s_mode;
}

static const PadBlock& padBlock(int machine, int pad)
{
    return s_frame.machines[machine].pads[pad];
}

ControlValue INPUTSYS_getcontrol(int machine, int pad)
{
    const PadBlock& block = padBlock(machine, pad);
    const MenuPad& menu = s_menuPads[machine][pad];
    return s_mode == InputMode::menu ? ControlValue{menu.counting, menu.ownCounting}
                                     : ControlValue{block.buttons, block.ownButtons};
}

std::uint16_t INPUTSYS_readpad(int pad, int machine)
{
    return padBlock(machine, pad).buttons;
}

std::uint16_t INPUTSYS_anybutton()
{
    int buttons = 0;
    for (const MachineBlock& machine : s_frame.machines)
        for (const PadBlock& pad : machine.pads)
            buttons |= pad.buttons;
    return std::uint16_t(buttons);
}

std::uint16_t INPUTSYS_anynewbutton()
{
    int buttons = 0;
    for (const auto& machine : s_menuPads)
        for (const MenuPad& pad : machine)
            buttons |= pad.counting;
    return std::uint16_t(buttons & ~Button::directions);
}

int INPUTSYS_countpressed(int machine)
{
    return int(std::ranges::count_if(s_frame.machines[machine].pads,
                                     [](const PadBlock& pad) { return pad.flags & PadBlock::present; }));
}

int INPUTSYS_getpadaxis(int pad, int axis, int machine)
{
    const PadBlock& block = padBlock(machine, pad);
    if (!(block.flags & PadBlock::present))
        return kStickCentre;
    return std::array{block.stickX, block.stickY, block.secondX, block.secondY}[axis];
}

int INPUTSYS_getpadbuttons(int pad)
{
    return INPUTSYS_readpad(pad) / Button::L1 & 15;
}
