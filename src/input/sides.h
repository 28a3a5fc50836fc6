// Who plays for whom: the controllers of all machines on the home side, the away side or neither. At most ten
// play on a side. Main thread only.
#pragma once

#include "input/snapshot.h"

#include <functional>

enum class InputSide : std::uint8_t
{
    home,
    away,
    none
};

InputSide INPUTSYS_getside(int machine, int pad);
bool INPUTSYS_assignside(int machine, InputSide side, int pad); // false when ten are there already
void INPUTSYS_unassignall(int machine);
void INPUTSYS_resetsides();
void INPUTSYS_unassigninactive(); // takes pads that are gone off their side
void INPUTSYS_swapsides();
// One step of the screen where sides are chosen: left and right move a controller between home, none and
// away.
void INPUTSYS_updatesideselect();
int INPUTSYS_countside(InputSide side);
// The side of all the machine's controllers that play; none also when they are on both.
InputSide INPUTSYS_getcommonside(int machine);

// The match has 20 controllers; each stands for one pad of a machine.
constexpr int kMatchControllers = 20;
// Tells the match of each controller's side, at its start and after every change.
void INPUTSYS_recordsides(const std::function<void(int controller, InputSide side)>& attach);
PadSnapshot INPUTSYS_getsnapshot(int controller); // of the current frame
int INPUTSYS_getage(int controller);              // of that snapshot, in match frames; see MachineBlock::age
bool INPUTSYS_ismissing(int controller);          // its pad is not plugged in
