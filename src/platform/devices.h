// Keyboard, mouse and pads, as the machine has them right now. Only src/input/ asks here: the rest of the
// game sees input frames, for which a recording or another machine can stand in.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

struct PadDevice
{
    int id; // until it is unplugged; no other gets the same
    std::string name;
    // The system knows its layout. Then buttons 1 to 4 are the upper, right, lower and left of the four,
    // 5 and 6 the shoulders, 7 and 8 the triggers, 9 and 10 select and start, 11 and 12 the sticks pressed
    // in; axes 1 and 2 are the left stick, 3 and 4 the right.
    bool standard;
    std::uint32_t buttons;            // bit n - 1 for button n
    bool up, down, left, right;       // of its cross
    std::array<std::int16_t, 8> axes; // axis n at n - 1; right and down are positive
};

struct MouseState
{
    int x, y;          // in the main window's picture
    int width, height; // of that picture; 0 without a window
    bool left, right;
};

struct DeviceState
{
    std::array<std::uint8_t, 256> keys{}; // 1 while held, by scan code: set 1, extended keys from 128
    std::u32string typed;                 // since the last reading; keys without a sign as in TypedKey
    MouseState mouse{};
    std::vector<PadDevice> pads; // at most 8, in the order in which they came
};

// As the menus number the keys that write nothing.
enum TypedKey : char32_t
{
    kTypedDelete = 6,
    kTypedBackspace = 8,
    kTypedEnter = 13,
    kTypedTab = 18,
    kTypedEscape = 19
};

void PLATFORM_openDevices(); // pads; keyboard and mouse come with the window
void PLATFORM_closeDevices();
// What was pressed and let go since the last reading counts as held once. The window's message pump brings
// the news.
const DeviceState& PLATFORM_readDevices();

// As printed on the user's keyboard; left and right twins share a name.
std::string PLATFORM_keyName(int scanCode);
