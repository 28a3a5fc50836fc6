// The players' input, one frame for every step of menus and match. Whatever steers the game reads it here and
// never a device, so that a recording or other machines can stand in. Main thread only.
//
// Machines are 0 to 3 (0 is this one without a link), the pads of each 0 to 3.
#pragma once

#include "input/frame.h"
#include "input/snapshot.h"

#include <functional>
#include <optional>

void INPUTSYS_init(); // opens the devices and loads the player's mappings

// Takes the next frame: asked once before every step. False when it has not come yet; no step may run then.
bool INPUTSYS_fetch();
const InputFrame& INPUTSYS_getframe();

// Stands between this machine's devices and the frame that everybody plays: a link reads and sends a block
// for each step that is due and hands out merged frames, a recording drops it. Null takes one block as it is.
using InputExchange = std::function<std::optional<InputFrame>(MachineBlock (*readOwn)())>;
void INPUTSYS_setexchange(InputExchange exchange);
void INPUTSYS_setobserver(std::function<void(const InputFrame&)> observer); // sees every frame that was taken

enum class InputMode : std::uint8_t
{
    menu = 0, // a button counts when it goes down; directions repeat while held, and sticks give them too
    match = 2 // a button counts as long as it is held
};
void INPUTSYS_setmode(InputMode mode);
InputMode INPUTSYS_getmode();

struct ControlValue
{
    std::uint16_t buttons = 0, ownButtons = 0; // as in PadBlock
};
ControlValue INPUTSYS_getcontrol(int machine, int pad);
std::uint16_t INPUTSYS_readpad(int pad, int machine = 0); // held buttons, in either mode
std::uint16_t INPUTSYS_anybutton();                       // of all pads together
std::uint16_t INPUTSYS_anynewbutton();                    // those of them that went down in this frame
int INPUTSYS_countpressed(int machine);                   // its pads that are there
int INPUTSYS_getpadbuttons(int pad);                      // L1, R1, L2, R2 in bits 0 to 3
// 0 and 1 the stick's x and y, 2 and 3 the second's; as in PadBlock.
int INPUTSYS_getpadaxis(int pad, int axis, int machine = 0);
