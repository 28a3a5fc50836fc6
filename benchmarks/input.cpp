#include "hot_path.h"
#include "input/controllers.h"
#include "input/input_system.h"

// What every step pays before it begins: the keyboard and three pads.
HOT_PATH("input: devices to the frame of a step", at_most(2, "us"))
{
    DeviceState devices;
    for (int id = 1; id < 4; ++id)
    {
        PadDevice pad{};
        pad.id = id;
        devices.pads.push_back(pad);
    }
    CONTROLLERS_setdevices([&]() -> const DeviceState& { return devices; });
    for (auto _ : state)
        benchmark::DoNotOptimize(INPUTSYS_fetch());
    CONTROLLERS_setdevices(nullptr);
}
