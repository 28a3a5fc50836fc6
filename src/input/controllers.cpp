#include "input/controllers.h"

#include "input/mapping.h"
#include "system/angle.h"
#include "system/print.h"
#include "system/settings.h"
#include "system/shutdown.h"

static constexpr int kNobody = -1;
static constexpr std::pair<std::uint8_t, Button::Mask> kArrowKeys[] = {
    {200, Button::up}, {208, Button::down}, {203, Button::left}, {205, Button::right}};
static constexpr int kFirstFixedButton = 10; // start, and the sticks pressed in, are the same on every pad
static constexpr Button::Mask kFixedButtons[] = {Button::start, Button::L3, Button::R3};

namespace
{

// A stick that is let go swings past its centre for a moment. That isn't a push to the other side.
struct StickPush
{
    int x = 0, y = 0, farthest = 0; // the last push, and the square of how far it went
    int framesSince = 0, framesOpposite = 0;

    // Takes the stick's deflection, once a frame, and returns whether the stick only swings back.
    bool swingsBack(int nowX, int nowY)
    {
        constexpr int soon = 8, longestSwing = 4; // frames
        const int squaredLength = nowX * nowX + nowY * nowY;
        const bool isOpposite = nowX * x + nowY * y < 0;
        const bool isOver = ++framesSince > soon;
        // No stick swings back by two thirds of its push. A thumb pushes farther than that, or for longer.
        if (isOver || squaredLength * 9 >= farthest * 4)
        {
            *this = {nowX, nowY, isOver || isOpposite ? squaredLength : std::max(squaredLength, farthest)};
            return false;
        }
        return isOpposite && ++framesOpposite <= longestSwing;
    }
};

} // namespace

static std::function<const DeviceState&()> s_readDevices = PLATFORM_readDevices;
static const DeviceState* s_devices = nullptr;
static std::array<int, kControllers> s_padOf; // device ids; that of the keyboard is not used
static std::array<std::array<StickPush, 2>, kControllers> s_pushes; // of each controller's two sticks
static std::u32string s_typed;
static std::array<bool, 256> s_keyTypes; // by scan code
static InputPointer s_pointer;
static bool s_pointerPressed;
static std::int16_t s_cameraHeading;

void CONTROLLERS_init()
{
    PLATFORM_openDevices();
    SHUTDOWN_add(PLATFORM_closeDevices);
    CONTROLLERS_setdevices(nullptr);
}

void CONTROLLERS_setdevices(std::function<const DeviceState&()> read)
{
    s_readDevices = read ? std::move(read) : PLATFORM_readDevices;
    s_devices = nullptr;
    s_padOf.fill(kNobody);
    s_pushes = {};
    s_typed.clear();
    s_keyTypes = {};
}

void CONTROLLERS_setcameraheading(float heading)
{
    const int steps = int(std::lround(MATCHMATH_wrapTurn(heading) * 1024));
    s_cameraHeading = std::int16_t(steps == -512 ? 512 : steps);
}

static const PadDevice* findPad(int id)
{
    const auto pad = std::ranges::find(s_devices->pads, id, &PadDevice::id);
    return pad != s_devices->pads.end() ? &*pad : nullptr;
}

static void assignPads()
{
    for (int controller = 1; controller < kControllers; ++controller)
        if (int& id = s_padOf[controller]; id != kNobody && !findPad(id))
        {
            PRINT_channelmessage(PrintChannel::input, "CONTROLLERS_read - controller %d is gone\n",
                                 controller + 1);
            id = kNobody;
        }
    const auto first = s_padOf.begin() + 1, waiting = s_padOf.begin() + kPadsOfMachine;
    for (const PadDevice& pad : s_devices->pads)
    {
        const auto now = std::find(first, s_padOf.end(), pad.id);
        if (now < waiting)
            continue; // plays already
        // One that waits moves only to where it can play.
        const auto end = now == s_padOf.end() ? now : waiting;
        const auto place = std::find(first, end, kNobody);
        if (place == end)
            continue;
        if (now != s_padOf.end())
            *now = kNobody;
        *place = pad.id;
        PRINT_channelmessage(PrintChannel::input, "CONTROLLERS_read - controller %d is %s\n",
                             int(place - s_padOf.begin()) + 1, pad.name.c_str());
    }
}

// A key that types isn't a button until it comes up: the last letter may still be held when the text has
// ended and the next screen is there.
static void dropTypedKeys(std::array<std::uint8_t, 256>& keys)
{
    constexpr std::size_t kNotTyped[] = {1, 28, 200, 203, 205, 208}; // Escape, Enter and the arrows
    for (std::size_t scanCode = 0; scanCode < keys.size(); ++scanCode)
    {
        const bool types = CONTROLLERS_typing && !std::ranges::count(kNotTyped, scanCode);
        s_keyTypes[scanCode] = keys[scanCode] && (types || s_keyTypes[scanCode]);
        if (s_keyTypes[scanCode])
            keys[scanCode] = 0;
    }
}

static PadBlock readKeyboard(std::array<std::uint8_t, 256> keys)
{
    dropTypedKeys(keys);
    const auto held = [&](const auto& bindings)
    {
        std::uint16_t buttons = 0;
        for (const auto& [scanCode, button] : bindings)
            buttons |= keys[scanCode] ? button : 0;
        return buttons;
    };
    const std::uint16_t arrows = held(kArrowKeys);
    return {.flags = PadBlock::present,
            .unused = 0,
            .buttons = std::uint16_t(arrows | held(INPUTSYS_getmappings().keys)),
            .stickX = kStickCentre,
            .stickY = kStickCentre,
            .secondX = kStickCentre,
            .secondY = kStickCentre,
            .cameraHeading = s_cameraHeading,
            .ownButtons = std::uint16_t(arrows | held(kDefaultKeys))};
}

// -32768..32767 as 0..255 around kStickCentre.
static std::uint8_t axisOf(const PadDevice& pad, int number)
{
    if (number == 0)
        return kStickCentre;
    const int value = pad.axes[std::abs(number) - 1];
    return std::uint8_t(std::clamp(kStickCentre + (number < 0 ? -value : value) * 128 / 32767, 0, 255));
}

static PadBlock readPad(const PadDevice& pad)
{
    const PadClass& mapping = INPUTSYS_getmappings().pads[INPUTSYS_findclass(pad)];
    const auto held = [&](int number) { return number && (pad.buttons >> (number - 1) & 1); };

    const int cross = (pad.up ? Button::up : 0) | (pad.down ? Button::down : 0) |
                      (pad.left ? Button::left : 0) | (pad.right ? Button::right : 0);
    int fixed = cross;
    for (int i = 0; i < int(std::size(kFixedButtons)); ++i)
        fixed |= held(kFirstFixedButton + i) ? kFixedButtons[i] : 0;
    int mapped = fixed, own = fixed;
    for (std::size_t i = 0; i < kMappedButtons.size(); ++i)
    {
        mapped |= held(mapping.buttons[i]) ? kMappedButtons[i] : 0;
        own |= held(int(i) + 1) ? kMappedButtons[i] : 0;
    }
    // A pad whose cross is at rest is steered with the stick.
    return {.flags = std::uint8_t(PadBlock::present | (cross ? 0 : PadBlock::analogue)),
            .unused = 0,
            .buttons = std::uint16_t(mapped),
            .stickX = axisOf(pad, mapping.axes[0]),
            .stickY = axisOf(pad, mapping.axes[1]),
            .secondX = axisOf(pad, mapping.axes[2]),
            .secondY = axisOf(pad, mapping.axes[3]),
            .cameraHeading = s_cameraHeading,
            .ownButtons = std::uint16_t(own)};
}

// Returns whether the stick is as near to its centre as a worn one may come to rest. In a match, each push
// beyond an eighth of the way is a run.
static bool isAtRest(int deviationX, int deviationY)
{
    constexpr int kFarthestRest = kStickCentre / 5;
    return deviationX * deviationX + deviationY * deviationY <= kFarthestRest * kFarthestRest;
}

// Centres the stick in the pad's block unless a thumb pushes it.
static void centreUnlessPushed(StickPush& push, std::uint8_t& x, std::uint8_t& y)
{
    const int deviationX = x - kStickCentre, deviationY = y - kStickCentre;
    if (push.swingsBack(deviationX, deviationY) || isAtRest(deviationX, deviationY))
        x = y = kStickCentre;
}

static std::uint32_t readPointer(const MouseState& mouse)
{
    if (mouse.width > 0 && mouse.height > 0)
    {
        s_pointer.x = std::clamp(mouse.x, 0, mouse.width) * 2047 / mouse.width;
        s_pointer.y = std::clamp(mouse.y, 0, mouse.height) * 2047 / mouse.height;
    }
    const bool pressed = mouse.left;
    s_pointer.change = pressed == s_pointerPressed ? InputPointer::none
                       : pressed                   ? InputPointer::pressed
                                                   : InputPointer::released;
    s_pointerPressed = pressed;
    return s_pointer.packed();
}

MachineBlock CONTROLLERS_read()
{
    s_devices = &s_readDevices();
    assignPads();
    MachineBlock block{};
    block.pointer = readPointer(s_devices->mouse);
    s_typed += s_devices->typed;
    if (!s_typed.empty())
    {
        block.typed = s_typed.front();
        s_typed.erase(0, 1);
    }
    block.pads[0] = readKeyboard(s_devices->keys);
    for (std::size_t i = 1; i < block.pads.size(); ++i)
        if (const PadDevice* pad = findPad(s_padOf[i]))
        {
            PadBlock& read = block.pads[i] = readPad(*pad);
            centreUnlessPushed(s_pushes[i][0], read.stickX, read.stickY);
            centreUnlessPushed(s_pushes[i][1], read.secondX, read.secondY);
        }
    if (INPUT_hassecondlayout())
        for (PadBlock& pad : block.pads)
            pad.flags |= pad.flags ? kPadStyleFlag : 0;
    return block;
}

bool INPUT_hassecondlayout()
{
    return VAR_getint("PAD_STYLE") || VAR_getint("OPTIONS/PAD_STYLE");
}

ControllerInfo INPUT_getstate(int controller)
{
    if (controller == 0)
        return {true, kKeyboardClass, "keyboard"};
    const PadDevice* pad = s_devices ? findPad(s_padOf[controller]) : nullptr;
    return pad ? ControllerInfo{true, INPUTSYS_findclass(*pad), pad->name} : ControllerInfo{};
}

std::optional<int> INPUT_findcontroller(int number)
{
    for (int controller = 0; controller < kControllers; ++controller)
        if (INPUT_getstate(controller).active && number-- == 0)
            return controller;
    return std::nullopt;
}

std::span<const std::uint8_t, 256> KEYBOARD_getstate()
{
    static constexpr std::array<std::uint8_t, 256> kNone{};
    return s_devices ? s_devices->keys : kNone;
}

const MouseState& MOUSE_getstate()
{
    static constexpr MouseState kNone{};
    return s_devices ? s_devices->mouse : kNone;
}

bool CONTROLLERS_iskeyheld(int scanCode)
{
    return s_devices && s_devices->keys[scanCode];
}
