// The depth-of-field parameters. Cameras and cut-scenes write them, and the screen effects read them.
#pragma once

#include <array>
#include <cstddef>

enum class DofParam
{
    enabled, // 0 is off
    reserved,
    nearDistance,
    nearBlur,
    farDistance,
    farBlur,
    lens,
    count
};

inline std::array<float, std::size_t(DofParam::count)> gDofParams = {0, 0, 500, 1, 3500, 1, 19.05f};

inline void SGR_setDofParam(DofParam param, float value)
{
    gDofParams[std::size_t(param)] = value;
}

inline float SGR_getDofParam(DofParam param)
{
    return gDofParams[std::size_t(param)];
}
