// Stores the scene's fog parameters, which the renderer's screen effects hand to the graphics library.
#pragma once

#include <array>
#include <cstdint>

struct ScreenFxSettings
{
    std::int32_t red = 0, green = 0, blue = 0; // 0 to 255
    std::array<float, 3> values = {};
    std::int32_t mode = 0;
};
static_assert(sizeof(ScreenFxSettings) == 28);

struct ScreenFxState
{
    ScreenFxSettings settings;
    bool pending = true; // until the first update
    bool copyEnable = true;
};
inline ScreenFxState gScreenFx;

inline void SGR_setScreenFxCopyEnable(bool on)
{
    gScreenFx.copyEnable = on;
}

inline bool SGR_isScreenFxPending()
{
    return gScreenFx.pending;
}

inline void SGR_updateScreenFx(const ScreenFxSettings& settings, bool enable)
{
    if (gScreenFx.copyEnable && enable)
        gScreenFx.settings = settings;
    gScreenFx.pending = false;
}
