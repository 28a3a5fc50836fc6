// The capabilities of the graphics adapter, as PCDisplay::GetCaps returns them. The record is rebuilt
// whenever a display opens or resets the device. Before that, a hidden window is opened to fill it.
#pragma once

#include "platform/gpu/adapter.h"

namespace QVGL
{

struct DeviceCaps
{
    std::string description;
    std::uint32_t adapterId = 0;                   // vendor in the upper half, device in the lower
    GpuMode current;                               // the screen's present mode
    GpuAbilities abilities = {};                   // with the adapter's known faults taken out
    bool negatesFog = false;                       // start and end of fog must be given as negative distances
    std::vector<GpuMode> modes;                    // each size and format once, 256 at most
    std::array<GpuFormat, 36> textureFormats = {}; // supported formats; unsupported entries are `none`
};

// Displays call these two to build and to drop the record.
void BuildDeviceCaps(const GpuAdapter& adapter);
void ForgetDeviceCaps();

// Clears the capabilities that certain adapters report but do not implement correctly.
void ApplyAdapterQuirks(DeviceCaps& caps);

// Return whether the hardware runs vertex shaders, and whether it runs fixed-function transform and lighting.
bool UseHardwareVertexShaders();
bool HasHardwareTnL();

} // namespace QVGL
