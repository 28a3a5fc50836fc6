// What a match step or a menu step gets to see of the players: the input of all linked machines for one frame
// of 1/60 s. It travels over links and lies in recordings as it is, little-endian.
#pragma once

#include <array>
#include <cstdint>
#include <string>

// Of every pad; keys stand for them too.
namespace Button
{
enum Mask : std::uint16_t
{
    triangle = 0x0001,
    circle = 0x0002,
    cross = 0x0004,
    square = 0x0008,
    L1 = 0x0010,
    R1 = 0x0020,
    L2 = 0x0040,
    R2 = 0x0080,
    start = 0x0100,
    select = 0x0200,
    L3 = 0x0400,
    R3 = 0x0800,
    up = 0x1000,
    down = 0x2000,
    right = 0x4000,
    left = 0x8000,
    directions = up | down | right | left
};
}

std::string BUTTONS_name(std::uint16_t buttons); // " cross left", for whoever wants to see them

constexpr int kMachines = 4, kPadsOfMachine = 4;
constexpr std::uint8_t kStickCentre = 127;

struct PadBlock
{
    enum Flag : std::uint8_t
    {
        present = 1,
        analogue = 2 // moved with the stick; else with the cross or keys
    };
    std::uint8_t flags;
    std::uint8_t unused;
    std::uint16_t buttons; // as the player has mapped them
    // Right and up are above kStickCentre.
    std::uint8_t stickX, stickY, secondX, secondY;
    std::int16_t cameraHeading; // from what the camera looks at to the camera, 1/1024 turn, -511..512
    std::uint16_t ownButtons;   // as the pad numbers them, unmapped
};
static_assert(sizeof(PadBlock) == 12);

// 32 bits that lie at any even address: the blocks of a frame follow each other without a gap.
struct EvenWord
{
    std::uint16_t low, high;

    operator std::uint32_t() const { return low | std::uint32_t(high) << 16; }
    EvenWord& operator=(std::uint32_t word)
    {
        low = std::uint16_t(word);
        high = std::uint16_t(word >> 16);
        return *this;
    }
};

struct MachineBlock
{
    EvenWord pointer;  // as InputPointer::packed
    EvenWord typed;    // the sign that was typed in this frame, 0 for none
    std::uint16_t age; // in match frames, since the machine read it: 0 unless it came over a link
    std::array<PadBlock, kPadsOfMachine> pads;
};
static_assert(sizeof(MachineBlock) == 58);

struct InputFrame
{
    std::array<MachineBlock, kMachines> machines;
};
static_assert(sizeof(InputFrame) == 58 * 4);

// The mouse on the menus' screen of 640 by 480, in steps of 1/2047 of its width and height.
struct InputPointer
{
    enum Change
    {
        none,
        released,
        pressed
    };
    int x = 0, y = 0;
    Change change = none;

    // Bits 0 to 11 x, 12 to 23 y, 26 to 29 the change; all signed.
    std::uint32_t packed() const;
    static InputPointer unpack(std::uint32_t word);
};

// Brings every field into its range, whatever a file or another machine has sent. A pad that is not present
// is all zero.
void INPUTFRAME_clamp(InputFrame& frame);
