// What the renderer knows about the graphics adapter: its capabilities, and the limits of some old adapters
// that are recognised by their description. The application reads this when it chooses the display mode.
#pragma once

#include "qvgl/display/device_caps.h"

struct AdapterQuirks
{
    bool noTripleBuffering = false;
    bool lowEnd = false; // keep to 480 lines and the lowest render quality
    bool reducedMatchFeatures = false;
    bool halfSizeTextures = false;

    friend bool operator==(AdapterQuirks, AdapterQuirks) = default;
};

struct AdapterInfo
{
    AdapterQuirks quirks;
    bool programmable = false; // has vertex and pixel shaders, which irradiance lighting needs
    bool compressedTextures = false;
    bool trueColourTextures = false; // 32 bits with alpha
    int videoMegabytes = 0;          // 0 if unknown
};

AdapterQuirks SGR_findAdapterQuirks(std::string_view description);
AdapterInfo SGR_describeAdapter(const QVGL::DeviceCaps& caps, std::size_t videoBytes);
