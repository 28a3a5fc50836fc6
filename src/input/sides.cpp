#include "input/sides.h"

#include "input/input_system.h"

static constexpr int kMostOnSide = 10;
static_assert(kMachines * kPadsOfMachine <= kMatchControllers);

using MachineSides = std::array<InputSide, kPadsOfMachine>;
static std::array<MachineSides, kMachines> s_sides = []
{
    std::array<MachineSides, kMachines> sides;
    for (MachineSides& machine : sides)
        machine.fill(InputSide::none);
    return sides;
}();

InputSide INPUTSYS_getside(int machine, int pad)
{
    return s_sides[machine][pad];
}

int INPUTSYS_countside(InputSide side)
{
    int count = 0;
    for (const MachineSides& machine : s_sides)
        count += int(std::ranges::count(machine, side));
    return count;
}

bool INPUTSYS_assignside(int machine, InputSide side, int pad)
{
    InputSide& now = s_sides[machine][pad];
    if (now != side && side != InputSide::none && INPUTSYS_countside(side) >= kMostOnSide)
        return false;
    now = side;
    return true;
}

void INPUTSYS_unassignall(int machine)
{
    s_sides[machine].fill(InputSide::none);
}

void INPUTSYS_resetsides()
{
    for (int machine = 0; machine < kMachines; ++machine)
        INPUTSYS_unassignall(machine);
}

static bool isPresent(int machine, int pad)
{
    const MachineBlock& block = INPUTSYS_getframe().machines[machine];
    return block.pads[pad].flags & PadBlock::present;
}

void INPUTSYS_unassigninactive()
{
    for (int machine = 0; machine < kMachines; ++machine)
        for (int pad = 0; pad < kPadsOfMachine; ++pad)
            if (!isPresent(machine, pad))
                INPUTSYS_assignside(machine, InputSide::none, pad);
}

void INPUTSYS_swapsides()
{
    for (MachineSides& machine : s_sides)
        for (InputSide& side : machine)
            side = side == InputSide::home   ? InputSide::away
                   : side == InputSide::away ? InputSide::home
                                             : InputSide::none;
}

void INPUTSYS_updatesideselect()
{
    static constexpr InputSide kFromLeft[] = {InputSide::home, InputSide::none, InputSide::away};
    for (int machine = 0; machine < kMachines; ++machine)
        for (int pad = 0; pad < kPadsOfMachine; ++pad)
        {
            const int buttons = INPUTSYS_getcontrol(machine, pad).buttons;
            const auto now = std::ranges::find(kFromLeft, INPUTSYS_getside(machine, pad));
            const auto place = now - std::begin(kFromLeft) + ((buttons & Button::right) != 0) -
                               ((buttons & Button::left) != 0);
            INPUTSYS_assignside(machine, kFromLeft[std::clamp<std::ptrdiff_t>(place, 0, 2)], pad);
        }
}

InputSide INPUTSYS_getcommonside(int machine)
{
    const MachineSides& sides = s_sides[machine];
    const bool home = std::ranges::count(sides, InputSide::home),
               away = std::ranges::count(sides, InputSide::away);
    return home == away ? InputSide::none : home ? InputSide::home : InputSide::away;
}

void INPUTSYS_recordsides(const std::function<void(int controller, InputSide side)>& attach)
{
    for (int controller = 0; controller < kMatchControllers; ++controller)
        attach(controller, controller < kMachines * kPadsOfMachine
                               ? INPUTSYS_getside(controller / kPadsOfMachine, controller % kPadsOfMachine)
                               : InputSide::none);
}

PadSnapshot INPUTSYS_getsnapshot(int controller)
{
    if (controller >= kMachines * kPadsOfMachine)
        return {};
    const MachineBlock& machine = INPUTSYS_getframe().machines[controller / kPadsOfMachine];
    return PADSNAPSHOT_decode(machine.pads[controller % kPadsOfMachine]);
}

int INPUTSYS_getage(int controller)
{
    const int machine = controller / kPadsOfMachine;
    return machine < kMachines ? INPUTSYS_getframe().machines[machine].age : 0;
}

bool INPUTSYS_ismissing(int controller)
{
    return INPUTSYS_getsnapshot(controller) == PadSnapshot{};
}
