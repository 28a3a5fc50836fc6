// The one graphics device of the program, and what else happens when it opens, is reset or closes. A display
// opens it (display.h); everything that keeps something on the device joins the list below:
//
//     static const QVGL::DeviceMember kMember(QVGL::DevicePlace::buffers, {.beforeReset = release});
#pragma once

#include "platform/gpu/adapter.h"

namespace QVGL
{

// The order in which the members are called, whatever happens.
enum class DevicePlace
{
    renderMethods,
    buffers,
    vertexShaders,
    pixelShaders,
    textures,
    deviceState,
    stageBlocks
};

// Null where a member has nothing to do.
struct DeviceHooks
{
    void (*firstOpen)() = nullptr;   // of a display
    void (*open)() = nullptr;        // each time, resets by a new mode included
    void (*beforeReset)() = nullptr; // let go of buffers: they do not survive it
    void (*afterReset)() = nullptr;  // and make them anew
    void (*forget)() = nullptr;      // the device has its first settings again
    void (*close)() = nullptr;
};

class DeviceMember
{
public:
    DeviceMember(DevicePlace place, const DeviceHooks& hooks);
    ~DeviceMember();
    DeviceMember(const DeviceMember&) = delete;
    DeviceMember& operator=(const DeviceMember&) = delete;

    const DevicePlace place;
    const DeviceHooks hooks;
};

// For displays: calls that hook of every member.
void DEVICE_run(void (*DeviceHooks::*hook)());

// For the display manager and its displays.
inline std::unique_ptr<GpuSystem> gGpuSystem;
inline std::unique_ptr<Gpu> gDevice;
inline Gpu* GetDevice() // null while no display is open
{
    return gDevice.get();
}

} // namespace QVGL
