// Keyboard, mouse and pads, as the machine has them right now. Only src/input/ reads them: the rest of the
// game sees input frames, which can also come from a recording or from another machine.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

struct PadDevice
{
    int id; // identifies the pad until it is unplugged; no other pad gets the same number
    std::string name;
    // Whether the system knows the pad's layout. Then buttons 1 to 4 are the upper, right, lower and left one
    // of the four, 5 and 6 the shoulders, 7 and 8 the triggers, 9 and 10 select and start, 11 and 12 the
    // sticks pressed in; axes 1 and 2 are the left stick, 3 and 4 the right one.
    bool standard;
    std::uint32_t buttons;      // bit n - 1 for button n
    bool up, down, left, right; // of its direction pad
    // Axis n is element n - 1; right and down are positive. Stays 0 for an axis that isn't a stick's, such as
    // that of a pedal.
    std::array<std::int16_t, 8> axes;
};

struct MouseState
{
    int x, y;          // in pixels of the picture that the main window shows
    int width, height; // of that picture; 0 without a window
    bool left, right;
};

struct DeviceState
{
    std::array<std::uint8_t, 256> keys{}; // 1 while held, by scan code: set 1, extended keys from 128
    std::u32string typed; // characters typed since the last reading; keys that write none give a TypedKey
    MouseState mouse{};
    std::vector<PadDevice> pads; // at most 8, in the order in which they came
};

// Numbers by which the menus know the keys that write no character, such as the arrow keys, and the steps of
// the mouse wheel.
enum TypedKey : char32_t
{
    kTypedDelete = 6,
    kTypedBackspace = 8,
    kTypedEnter = 13,
    kTypedTab = 18,
    kTypedEscape = 19,
    kTypedWheelUp = 20,
    kTypedWheelDown = 21
};

void PLATFORM_openDevices(); // opens the pads; keyboard and mouse come with the window
void PLATFORM_closeDevices();
// Returns the state as of the last WINDOW_pump(). A button that was pressed and released since the last call
// of this function counts as held in this one, so that no short press is lost.
const DeviceState& PLATFORM_readDevices();

// Returns the key's name as it is printed on the user's keyboard. The left and the right Shift, Control and
// Alt share a name.
std::string PLATFORM_keyName(int scanCode);
