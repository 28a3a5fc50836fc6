// Devices that a test holds and presses, with the game's own mappings.
#pragma once

#include "file/files.h"
#include "input/controllers.h"
#include "input/input_system.h"
#include "input/mapping.h"

class TestDevices
{
public:
    TestDevices()
    {
        CONTROLLERS_setdevices([this]() -> const DeviceState& { return state; });
        ButtonMap map;
        map.pads = MAPPING_readclasses(FILE_readtext("data/system/config.csv").value()).classes;
        INPUTSYS_setmappings(map);
        INPUTSYS_setexchange(nullptr);
        INPUTSYS_setmode(InputMode::menu);
        INPUTSYS_fetch();
    }
    // Releases everything, or the last frame would steer the players of a later test's match.
    ~TestDevices()
    {
        state = {};
        INPUTSYS_setexchange(nullptr);
        INPUTSYS_fetch();
        CONTROLLERS_setdevices(nullptr);
    }
    TestDevices(const TestDevices&) = delete;
    TestDevices& operator=(const TestDevices&) = delete;

    void plug(int id, const std::string& name = "pad")
    {
        PadDevice pad{};
        pad.id = id;
        pad.name = name;
        pad.standard = true;
        state.pads.push_back(pad);
    }
    void unplug(int id)
    {
        std::erase_if(state.pads, [id](const PadDevice& pad) { return pad.id == id; });
    }

    DeviceState state;
};
