// What the library may ask of the graphics adapter. The record is made anew whenever a display opens or
// resets the device; who asks before gets it from a hidden window.
#pragma once

#include "platform/gpu/adapter.h"

namespace QVGL
{

struct DeviceCaps
{
    std::string description;
    std::uint32_t adapterId = 0;                   // vendor in the upper half, device in the lower
    GpuMode current;                               // of the screen
    GpuAbilities abilities = {};                   // as far as they can be relied on
    bool negatesFog = false;                       // start and end of fog must be given as negative distances
    std::vector<GpuMode> modes;                    // each size and format once, 256 at most
    std::array<GpuFormat, 36> textureFormats = {}; // none where a texture cannot have it
};

// For displays, which hand the record out (PCDisplay::GetCaps).
void BuildDeviceCaps(const GpuAdapter& adapter);
void ForgetDeviceCaps();

// Takes back what some adapters promise and do not keep.
void ApplyAdapterQuirks(DeviceCaps& caps);

// Whether the device itself runs programs for vertices, and transforms and lights without them.
bool UseHardwareVertexShaders();
bool HasHardwareTnL();

} // namespace QVGL
