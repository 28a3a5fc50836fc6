#include "platform/devices.h"

#include "platform/window.h"

#include <SDL.h>

static constexpr std::size_t kMostPads = 8;
static constexpr std::size_t kMostAxes = std::tuple_size_v<decltype(PadDevice::axes)>;

namespace
{

struct Key
{
    SDL_Scancode place;
    std::uint8_t scanCode;
};

struct OpenPad
{
    SDL_Joystick* joystick;
    SDL_GameController* controller; // null when the layout is unknown
    std::uint32_t tapped = 0;       // buttons that went down since the last reading
    int tappedDirections = 0;       // of its direction pad, in the same time: SDL_HAT_UP and so on
    std::array<bool, 2> pulled{};   // the left and the right trigger
    std::array<int, kMostAxes> restingReadings{}; // of each axis: readings in a row near its centre
};

} // namespace

static constexpr Key kKeys[] = {
    {SDL_SCANCODE_ESCAPE, 1},
    {SDL_SCANCODE_1, 2},
    {SDL_SCANCODE_2, 3},
    {SDL_SCANCODE_3, 4},
    {SDL_SCANCODE_4, 5},
    {SDL_SCANCODE_5, 6},
    {SDL_SCANCODE_6, 7},
    {SDL_SCANCODE_7, 8},
    {SDL_SCANCODE_8, 9},
    {SDL_SCANCODE_9, 10},
    {SDL_SCANCODE_0, 11},
    {SDL_SCANCODE_MINUS, 12},
    {SDL_SCANCODE_EQUALS, 13},
    {SDL_SCANCODE_BACKSPACE, 14},
    {SDL_SCANCODE_TAB, 15},
    {SDL_SCANCODE_Q, 16},
    {SDL_SCANCODE_W, 17},
    {SDL_SCANCODE_E, 18},
    {SDL_SCANCODE_R, 19},
    {SDL_SCANCODE_T, 20},
    {SDL_SCANCODE_Y, 21},
    {SDL_SCANCODE_U, 22},
    {SDL_SCANCODE_I, 23},
    {SDL_SCANCODE_O, 24},
    {SDL_SCANCODE_P, 25},
    {SDL_SCANCODE_LEFTBRACKET, 26},
    {SDL_SCANCODE_RIGHTBRACKET, 27},
    {SDL_SCANCODE_RETURN, 28},
    {SDL_SCANCODE_LCTRL, 29},
    {SDL_SCANCODE_A, 30},
    {SDL_SCANCODE_S, 31},
    {SDL_SCANCODE_D, 32},
    {SDL_SCANCODE_F, 33},
    {SDL_SCANCODE_G, 34},
    {SDL_SCANCODE_H, 35},
    {SDL_SCANCODE_J, 36},
    {SDL_SCANCODE_K, 37},
    {SDL_SCANCODE_L, 38},
    {SDL_SCANCODE_SEMICOLON, 39},
    {SDL_SCANCODE_APOSTROPHE, 40},
    {SDL_SCANCODE_GRAVE, 41},
    {SDL_SCANCODE_LSHIFT, 42},
    {SDL_SCANCODE_BACKSLASH, 43},
    {SDL_SCANCODE_Z, 44},
    {SDL_SCANCODE_X, 45},
    {SDL_SCANCODE_C, 46},
    {SDL_SCANCODE_V, 47},
    {SDL_SCANCODE_B, 48},
    {SDL_SCANCODE_N, 49},
    {SDL_SCANCODE_M, 50},
    {SDL_SCANCODE_COMMA, 51},
    {SDL_SCANCODE_PERIOD, 52},
    {SDL_SCANCODE_SLASH, 53},
    {SDL_SCANCODE_RSHIFT, 54},
    {SDL_SCANCODE_KP_MULTIPLY, 55},
    {SDL_SCANCODE_LALT, 56},
    {SDL_SCANCODE_SPACE, 57},
    {SDL_SCANCODE_CAPSLOCK, 58},
    {SDL_SCANCODE_F1, 59},
    {SDL_SCANCODE_F2, 60},
    {SDL_SCANCODE_F3, 61},
    {SDL_SCANCODE_F4, 62},
    {SDL_SCANCODE_F5, 63},
    {SDL_SCANCODE_F6, 64},
    {SDL_SCANCODE_F7, 65},
    {SDL_SCANCODE_F8, 66},
    {SDL_SCANCODE_F9, 67},
    {SDL_SCANCODE_F10, 68},
    {SDL_SCANCODE_NUMLOCKCLEAR, 69},
    {SDL_SCANCODE_SCROLLLOCK, 70},
    {SDL_SCANCODE_KP_7, 71},
    {SDL_SCANCODE_KP_8, 72},
    {SDL_SCANCODE_KP_9, 73},
    {SDL_SCANCODE_KP_MINUS, 74},
    {SDL_SCANCODE_KP_4, 75},
    {SDL_SCANCODE_KP_5, 76},
    {SDL_SCANCODE_KP_6, 77},
    {SDL_SCANCODE_KP_PLUS, 78},
    {SDL_SCANCODE_KP_1, 79},
    {SDL_SCANCODE_KP_2, 80},
    {SDL_SCANCODE_KP_3, 81},
    {SDL_SCANCODE_KP_0, 82},
    {SDL_SCANCODE_KP_PERIOD, 83},
    {SDL_SCANCODE_NONUSBACKSLASH, 86},
    {SDL_SCANCODE_F11, 87},
    {SDL_SCANCODE_F12, 88},
    {SDL_SCANCODE_KP_ENTER, 156},
    {SDL_SCANCODE_RCTRL, 157},
    {SDL_SCANCODE_KP_DIVIDE, 181},
    {SDL_SCANCODE_PRINTSCREEN, 183},
    {SDL_SCANCODE_RALT, 184},
    {SDL_SCANCODE_PAUSE, 197},
    {SDL_SCANCODE_HOME, 199},
    {SDL_SCANCODE_UP, 200},
    {SDL_SCANCODE_PAGEUP, 201},
    {SDL_SCANCODE_LEFT, 203},
    {SDL_SCANCODE_RIGHT, 205},
    {SDL_SCANCODE_END, 207},
    {SDL_SCANCODE_DOWN, 208},
    {SDL_SCANCODE_PAGEDOWN, 209},
    {SDL_SCANCODE_INSERT, 210},
    {SDL_SCANCODE_DELETE, 211},
    {SDL_SCANCODE_LGUI, 219},
    {SDL_SCANCODE_RGUI, 220},
    {SDL_SCANCODE_APPLICATION, 221},
};

// Buttons 1 to 12 of a pad whose layout is known; the triggers are axes.
static constexpr SDL_GameControllerButton kStandardButtons[] = {
    SDL_CONTROLLER_BUTTON_Y,
    SDL_CONTROLLER_BUTTON_B,
    SDL_CONTROLLER_BUTTON_A,
    SDL_CONTROLLER_BUTTON_X,
    SDL_CONTROLLER_BUTTON_LEFTSHOULDER,
    SDL_CONTROLLER_BUTTON_RIGHTSHOULDER,
    SDL_CONTROLLER_BUTTON_INVALID,
    SDL_CONTROLLER_BUTTON_INVALID,
    SDL_CONTROLLER_BUTTON_BACK,
    SDL_CONTROLLER_BUTTON_START,
    SDL_CONTROLLER_BUTTON_LEFTSTICK,
    SDL_CONTROLLER_BUTTON_RIGHTSTICK,
};
static constexpr std::pair<SDL_GameControllerButton, int> kStandardDirections[] = {
    {SDL_CONTROLLER_BUTTON_DPAD_UP, SDL_HAT_UP},
    {SDL_CONTROLLER_BUTTON_DPAD_DOWN, SDL_HAT_DOWN},
    {SDL_CONTROLLER_BUTTON_DPAD_LEFT, SDL_HAT_LEFT},
    {SDL_CONTROLLER_BUTTON_DPAD_RIGHT, SDL_HAT_RIGHT},
};
// A trigger that is held near the point at which it counts doesn't press again and again.
static constexpr Sint16 kTriggerPulled = 12000, kTriggerReleased = 8000;
static constexpr int kFirstTrigger = 6; // the number of its bit in PadDevice::buttons

// Written while events are gathered, which happens on the main thread.
static DeviceState s_state;
static std::vector<OpenPad> s_pads;
static std::array<bool, SDL_NUM_SCANCODES> s_tappedKeys;
static std::u32string s_typed;
static Uint32 s_tappedMouse;
static bool s_padsChanged;

static OpenPad* findPad(SDL_JoystickID id)
{
    for (OpenPad& pad : s_pads)
        if (SDL_JoystickInstanceID(pad.joystick) == id)
            return &pad;
    return nullptr;
}

static void type(const char* text)
{
    while (*text)
    {
        const auto lead = static_cast<unsigned char>(*text++);
        char32_t sign = lead < 0x80 ? lead : lead < 0xE0 ? lead & 0x1F : lead < 0xF0 ? lead & 0x0F : lead & 7;
        while ((*text & 0xC0) == 0x80)
            sign = sign << 6 | char32_t(*text++ & 0x3F);
        s_typed += sign;
    }
}

static void typeKey(SDL_Scancode place)
{
    switch (place)
    {
    case SDL_SCANCODE_DELETE:
        s_typed += kTypedDelete;
        break;
    case SDL_SCANCODE_BACKSPACE:
        s_typed += kTypedBackspace;
        break;
    case SDL_SCANCODE_RETURN:
    case SDL_SCANCODE_KP_ENTER:
        s_typed += kTypedEnter;
        break;
    case SDL_SCANCODE_TAB:
        s_typed += kTypedTab;
        break;
    case SDL_SCANCODE_ESCAPE:
        s_typed += kTypedEscape;
        break;
    default:
        break;
    }
}

// Each step reaches the menus in a frame of its own, so a flick of the wheel is cut short.
static void typeWheel(int stepsUp)
{
    constexpr int kMostSteps = 5;
    s_typed.append(std::size_t(std::min(std::abs(stepsUp), kMostSteps)),
                   stepsUp > 0 ? kTypedWheelUp : kTypedWheelDown);
}

// Sees every event of the window system as it arrives, whichever part of the program takes it from the queue
// later.
static int watch(void*, SDL_Event* event)
{
    switch (event->type)
    {
    case SDL_KEYDOWN:
        typeKey(event->key.keysym.scancode);
        s_tappedKeys[event->key.keysym.scancode] |= !event->key.repeat;
        break;
    case SDL_TEXTINPUT:
        type(event->text.text);
        break;
    case SDL_MOUSEBUTTONDOWN:
        s_tappedMouse |= SDL_BUTTON(event->button.button & 7);
        break;
    case SDL_MOUSEWHEEL:
        typeWheel(event->wheel.y);
        break;
    case SDL_JOYBUTTONDOWN:
        if (OpenPad* pad = findPad(event->jbutton.which); pad && !pad->controller)
            pad->tapped |= event->jbutton.button < 32 ? 1u << event->jbutton.button : 0;
        break;
    case SDL_JOYHATMOTION:
        if (OpenPad* pad = findPad(event->jhat.which); pad && !pad->controller && event->jhat.hat == 0)
            pad->tappedDirections |= event->jhat.value;
        break;
    case SDL_CONTROLLERBUTTONDOWN:
        if (OpenPad* pad = findPad(event->cbutton.which))
        {
            for (std::size_t i = 0; i < std::size(kStandardButtons); ++i)
                if (kStandardButtons[i] == event->cbutton.button)
                    pad->tapped |= 1u << i;
            for (const auto& [button, direction] : kStandardDirections)
                pad->tappedDirections |= button == event->cbutton.button ? direction : 0;
        }
        break;
    case SDL_JOYDEVICEADDED:
    case SDL_JOYDEVICEREMOVED:
        s_padsChanged = true;
        break;
    default:
        break;
    }
    return 0;
}

void PLATFORM_openDevices()
{
    // If this fails, the game runs without pads.
    SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER);
    SDL_AddEventWatch(watch, nullptr);
    s_padsChanged = true;
}

static void closePad(const OpenPad& pad)
{
    pad.controller ? SDL_GameControllerClose(pad.controller) : SDL_JoystickClose(pad.joystick);
}

void PLATFORM_closeDevices()
{
    SDL_DelEventWatch(watch, nullptr);
    for (const OpenPad& pad : s_pads)
        closePad(pad);
    s_pads.clear();
    SDL_QuitSubSystem(SDL_INIT_GAMECONTROLLER);
}

static void openAndClosePads()
{
    s_padsChanged = false;
    std::erase_if(s_pads,
                  [](const OpenPad& pad)
                  {
                      const bool gone = !SDL_JoystickGetAttached(pad.joystick);
                      if (gone)
                          closePad(pad);
                      return gone;
                  });
    for (int i = 0; i < SDL_NumJoysticks() && s_pads.size() < kMostPads; ++i)
    {
        if (findPad(SDL_JoystickGetDeviceInstanceID(i)))
            continue;
        OpenPad pad{};
        if (SDL_IsGameController(i) && (pad.controller = SDL_GameControllerOpen(i)))
            pad.joystick = SDL_GameControllerGetJoystick(pad.controller);
        else
            pad.joystick = SDL_JoystickOpen(i);
        if (pad.joystick)
            s_pads.push_back(pad);
    }

    s_state.pads.clear();
    for (const OpenPad& pad : s_pads)
    {
        const char* name = SDL_JoystickName(pad.joystick);
        s_state.pads.push_back({.id = SDL_JoystickInstanceID(pad.joystick),
                                .name = name ? name : "",
                                .standard = pad.controller != nullptr,
                                .buttons = 0,
                                .up = false,
                                .down = false,
                                .left = false,
                                .right = false,
                                .axes = {}});
    }
}

// Tells whether an axis belongs to a stick. Pedals, throttles and unpowered steering wheels can rest
// anywhere, where they would move the menus without end. So an axis that was away from its centre when the
// device was opened doesn't count until it has rested there. Call this once a reading.
static bool isStick(OpenPad& pad, int axis)
{
    constexpr int kNearCentre = 1 << 13, kReadingsAtRest = 30; // a quarter of the way, half a second
    Sint16 first = 0;
    SDL_JoystickGetAxisInitialState(pad.joystick, axis, &first);
    if (std::abs(first) < kNearCentre || axis >= int(kMostAxes))
        return true;
    int& readings = pad.restingReadings[std::size_t(axis)];
    if (readings < kReadingsAtRest)
        readings = std::abs(SDL_JoystickGetAxis(pad.joystick, axis)) < kNearCentre ? readings + 1 : 0;
    return readings >= kReadingsAtRest;
}

static void setDirections(PadDevice& pad, int directions)
{
    pad.up = directions & SDL_HAT_UP;
    pad.down = directions & SDL_HAT_DOWN;
    pad.left = directions & SDL_HAT_LEFT;
    pad.right = directions & SDL_HAT_RIGHT;
}

static void readStandard(OpenPad& open, PadDevice& pad)
{
    SDL_GameController* const controller = open.controller;
    const auto button = [&](SDL_GameControllerButton which)
    { return SDL_GameControllerGetButton(controller, which) != 0; };
    const auto axis = [&](SDL_GameControllerAxis which)
    { return SDL_GameControllerGetAxis(controller, which); };
    const auto stick = [&](SDL_GameControllerAxis which)
    {
        const SDL_GameControllerButtonBind source = SDL_GameControllerGetBindForAxis(controller, which);
        const bool counts =
            source.bindType != SDL_CONTROLLER_BINDTYPE_AXIS || isStick(open, source.value.axis);
        return counts ? axis(which) : Sint16(0);
    };

    for (std::size_t i = 0; i < std::size(kStandardButtons); ++i)
        pad.buttons |= std::uint32_t(button(kStandardButtons[i])) << i;
    for (std::size_t i = 0; i < open.pulled.size(); ++i)
    {
        bool& pulled = open.pulled[i];
        const Sint16 reading = axis(i ? SDL_CONTROLLER_AXIS_TRIGGERRIGHT : SDL_CONTROLLER_AXIS_TRIGGERLEFT);
        pulled = reading > (pulled ? kTriggerReleased : kTriggerPulled);
        pad.buttons |= std::uint32_t(pulled) << (kFirstTrigger + i);
    }
    int directions = std::exchange(open.tappedDirections, 0);
    for (const auto& [source, direction] : kStandardDirections)
        directions |= button(source) ? direction : 0;
    setDirections(pad, directions);
    pad.axes = {stick(SDL_CONTROLLER_AXIS_LEFTX), stick(SDL_CONTROLLER_AXIS_LEFTY),
                stick(SDL_CONTROLLER_AXIS_RIGHTX), stick(SDL_CONTROLLER_AXIS_RIGHTY)};
}

static void readUnknown(OpenPad& open, PadDevice& pad)
{
    SDL_Joystick* const joystick = open.joystick;
    for (int i = 0; i < std::min(SDL_JoystickNumButtons(joystick), 32); ++i)
        pad.buttons |= std::uint32_t(SDL_JoystickGetButton(joystick, i)) << i;
    for (int i = 0; i < std::min(SDL_JoystickNumAxes(joystick), int(kMostAxes)); ++i)
        pad.axes[std::size_t(i)] = isStick(open, i) ? SDL_JoystickGetAxis(joystick, i) : Sint16(0);
    const int held = SDL_JoystickNumHats(joystick) ? SDL_JoystickGetHat(joystick, 0) : 0;
    setDirections(pad, held | std::exchange(open.tappedDirections, 0));
}

static MouseState readMouse()
{
    MouseState mouse{};
    const Uint32 buttons = SDL_GetMouseState(&mouse.x, &mouse.y) | std::exchange(s_tappedMouse, 0);
    mouse.left = buttons & SDL_BUTTON_LMASK;
    mouse.right = buttons & SDL_BUTTON_RMASK;
    if (const Window* window = getmainwindow())
    {
        const PointerPosition position = WINDOW_toPicture(mouse.x, mouse.y);
        mouse.x = position.x;
        mouse.y = position.y;
        mouse.width = window->pictureSize().width;
        mouse.height = window->pictureSize().height;
    }
    return mouse;
}

const DeviceState& PLATFORM_readDevices()
{
    if (s_padsChanged)
        openAndClosePads();
    const Uint8* held = SDL_GetKeyboardState(nullptr);
    for (const Key& key : kKeys)
        s_state.keys[key.scanCode] = held[key.place] || s_tappedKeys[key.place];
    s_tappedKeys.fill(false);
    s_state.typed.clear();
    s_state.typed.swap(s_typed);
    s_state.mouse = readMouse();
    for (std::size_t i = 0; i < s_pads.size(); ++i)
    {
        PadDevice& pad = s_state.pads[i];
        pad.buttons = std::exchange(s_pads[i].tapped, 0);
        s_pads[i].controller ? readStandard(s_pads[i], pad) : readUnknown(s_pads[i], pad);
    }
    return s_state;
}

std::string PLATFORM_keyName(int scanCode)
{
    const int twin = scanCode == 54 ? 42 : scanCode == 157 ? 29 : scanCode == 184 ? 56 : scanCode;
    const auto key = std::ranges::find(kKeys, twin, &Key::scanCode);
    if (key == std::end(kKeys))
        return {};
    std::string name = SDL_GetKeyName(SDL_GetKeyFromScancode(key->place));
    if (name.empty()) // SDL knows no key name before a window is open, nor for keys that print nothing
        name = SDL_GetScancodeName(key->place);
    return name.starts_with("Left ") ? name.substr(5) : name;
}
