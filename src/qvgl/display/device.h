// The program's one graphics device, which a display opens (display.h). A module that keeps resources on the
// device registers hooks here, which are called when the device opens, is reset or closes:
//
//     static const QVGL::DeviceMember kMember(QVGL::DevicePlace::buffers, {.beforeReset = release});
#pragma once

#include "platform/gpu/adapter.h"

namespace QVGL
{

// The order in which the members' hooks are called. It is the same for every kind of hook.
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

// Any hook may be null.
struct DeviceHooks
{
    void (*firstOpen)() = nullptr;   // when a display opens for the first time
    void (*open)() = nullptr;        // at each opening, also when a new mode resets the device
    void (*beforeReset)() = nullptr; // releases buffers, which do not survive a reset
    void (*afterReset)() = nullptr;  // creates those buffers again
    void (*forget)() = nullptr;      // drops cached states, since the device has its defaults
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

// Calls the given hook of every member. Only displays use this.
void DEVICE_run(void (*DeviceHooks::*hook)());

// Only the display manager and its displays write these two.
inline std::unique_ptr<GpuSystem> gGpuSystem;
inline std::unique_ptr<Gpu> gDevice;
inline Gpu* GetDevice() // null while no display is open
{
    return gDevice.get();
}

} // namespace QVGL
