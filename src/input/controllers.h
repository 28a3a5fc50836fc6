// This machine's own controllers: which device is which, and what they give to an input frame. The keyboard
// is controller 0; a pad takes the lowest number that is free and keeps it until it is unplugged. Of eight
// the first four play: when one of them goes, a later one takes its place.
#pragma once

#include "input/frame.h"
#include "platform/devices.h"

#include <functional>
#include <span>
#include <string>

constexpr int kControllers = 8;
// A flag of PadBlock: this machine has chosen the second layout, which every linked machine must know of the
// others.
constexpr std::uint8_t kPadStyleFlag = 4;

// Tells whether people here play with the second layout, by the option or by the setting PAD_STYLE.
bool INPUT_hassecondlayout();

void CONTROLLERS_init();
// Reads all devices for the next frame. Signs typed faster than frames pass wait for the next.
MachineBlock CONTROLLERS_read();
// Where devices are read instead: for tools and tests. Null takes the machine's own.
void CONTROLLERS_setdevices(std::function<const DeviceState&()> read);
// From what the camera looks at to the camera, in turns: sticks steer by the picture.
void CONTROLLERS_setcameraheading(float heading);

// Set while a text is typed: of the keyboard's keys, only the arrows, Enter and Escape act as buttons.
inline bool CONTROLLERS_typing = false;

// The rest answers for the last reading.
struct ControllerInfo
{
    bool active = false;
    int deviceClass = 0; // as DeviceClass
    std::string name;
};
ControllerInfo INPUT_getstate(int controller);
// Returns the controller that has this number, from 0, among those that are plugged in. The menus count so.
std::optional<int> INPUT_findcontroller(int number);
std::span<const std::uint8_t, 256> KEYBOARD_getstate(); // 1 while held, by scan code
const MouseState& MOUSE_getstate();

// For developers' tools, which no recording or link repeats: tells whether the key was held at the last
// reading.
bool CONTROLLERS_iskeyheld(int scanCode);
