/*
 * Puts a fake GPU in the real one's place: useFakeDevice just sets a flag, which the start-up step
 * reads later.
 */
#include "lab/fake_device.h"

#include "platform/gpu/fake.h"
#include "render/frame/renderer.h"
#include "shell/moments.h"
#include "system/print.h"

#include <set>

static bool s_wanted = false;

void Lab::useFakeDevice()
{
    s_wanted = true;
}

static void openFakeDevice()
{
    if (!s_wanted)
        return;
    auto system = std::make_unique<FakeGpuSystem>();
    system->onFault = [](const std::string& fault)
    {
        static std::set<std::string> told;
        // Each different fault is told once, or one that recurs in every frame would flood the
        // log.
        if (told.insert(fault).second)
            PRINT_message("WARNING: the device was given %s\n", fault.c_str());
    };
    SGR_detectAdapter(std::move(system));
}

static const ShellStep kDevice(StartUp::device, "a fake device", openFakeDevice);
