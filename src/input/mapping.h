// Which key and which button of a pad does what, and the player's changes to it. They last in the file
// user/mappings.dat of the save folder.
#pragma once

#include "input/frame.h"

#include <span>
#include <string>
#include <string_view>

// The buttons that a player can map, by action number.
constexpr std::array<Button::Mask, 9> kMappedButtons = {Button::triangle, Button::circle, Button::cross,
                                                        Button::square,   Button::L1,     Button::R1,
                                                        Button::L2,       Button::R2,     Button::select};

struct KeyBinding
{
    std::uint8_t scanCode; // 0 for none
    std::uint16_t button;

    bool operator==(const KeyBinding&) const = default;
};
constexpr std::array<KeyBinding, 19> kDefaultKeys = {{{30, Button::triangle},
                                                      {31, Button::circle},
                                                      {32, Button::cross},
                                                      {16, Button::L1},
                                                      {17, Button::square},
                                                      {18, Button::R1},
                                                      {44, Button::L2},
                                                      {46, Button::R2},
                                                      {38, Button::R3},
                                                      {1, Button::start},
                                                      {1, Button::triangle},
                                                      {28, Button::cross},
                                                      {48, Button::square},
                                                      {47, Button::circle},
                                                      {19, Button::L1},
                                                      {20, Button::R1},
                                                      {33, Button::L2},
                                                      {34, Button::R2},
                                                      {57, Button::select}}};

// The keys that can be given to a button. The arrows always steer; Escape and Enter keep what they do.
constexpr std::array<std::uint8_t, 38> kMappableKeys = {16, 17, 18, 19, 20, 21, 22,  23, 24,  25,  30, 31, 32,
                                                        33, 34, 35, 36, 37, 38, 44,  45, 46,  47,  48, 49, 50,
                                                        15, 29, 57, 39, 40, 26, 157, 56, 184, 210, 51, 52};

enum DeviceClass
{
    kKeyboardClass = 1,
    kStandardPadClass = 2, // the system knows the pad's layout
    kOtherPadClass = 3,
    kDeviceClasses = 14 // from 4 on: pads that a player has named in user/config.csv
};

using PadButtons = std::array<std::uint16_t, kMappedButtons.size()>;

struct PadClass
{
    std::string name;                // part of the names of its pads, for classes from 4 on
    PadButtons buttons;              // the pad's button for each of kMappedButtons; 0 for none
    std::array<std::int8_t, 4> axes; // stick x and y, second x and y; negative when turned round
};

struct ButtonMap
{
    bool changed = false; // by the player
    std::array<KeyBinding, kDefaultKeys.size()> keys = kDefaultKeys;
    std::array<PadClass, kDeviceClasses> pads{};
};

// The map as it lies in files and profiles: 1351 bytes, the first of them the changed flag.
using InputMappingBlock = std::array<std::byte, 1351>;
InputMappingBlock MAPPING_pack(const ButtonMap& map);
// Classes of pads that have no buttons in the bytes stay as they are in the map. Returns false, and leaves
// the map as it was, if the bytes aren't a map.
bool MAPPING_unpack(std::span<const std::byte> bytes, ButtonMap& map);

// Gives a key to a button. Other keys lose the button, and the key loses its other buttons. If that leaves
// one of them without a key, it gets one that this button had.
void MAPPING_setkey(ButtonMap& map, int scanCode, std::uint16_t button);
// Gives the pad's button `number` to an action, which hands its own to whoever had that one.
void MAPPING_swappad(PadClass& pad, int number, int action);

// The mappings in use. Changes take effect at once; INPUTSYS_savemappings stores them.
void INPUTSYS_loadmappings(); // the game's own, then what the player has saved
const ButtonMap& INPUTSYS_getmappings();
void INPUTSYS_setmappings(const ButtonMap& map);
// What a file or a profile keeps of them: the keys, and the buttons of those classes of pads in which the
// player has changed something. For all others, user/config.csv and the game's own list count, also after a
// change.
InputMappingBlock INPUTSYS_packmappings();
bool INPUTSYS_unpackmappings(std::span<const std::byte> bytes); // false, and no change, if they aren't a map
int INPUTSYS_getmapping(int action);                            // the scan code of its key, 0 for none
void INPUTSYS_setmapping(int scanCode, std::uint16_t button);
void INPUTSYS_swappadmapping(int number, int action, int deviceClass);
void INPUTSYS_restorekeys();
void SYSDEVICE_readconfig(int deviceClass); // takes the class anew from the game's list and the player's
std::string INPUTSYS_getmappingspath();
bool INPUTSYS_savemappings(); // false, with a message, when it cannot be written

struct PadDevice;
int INPUTSYS_findclass(const PadDevice& pad);

// One line a device class: its number and name, nine buttons, four axes. Invalid lines are left out.
struct PadClasses
{
    std::array<PadClass, kDeviceClasses> classes{}; // without a name where no line describes the class
    std::vector<int> badLines;                      // the numbers of the invalid lines, from 1
};
PadClasses MAPPING_readclasses(std::string_view text);
