// Sends the render states and samplers of a device's settings to OpenGL, but only those that have changed.
#pragma once

#include "platform/gpu/gpu.h"

class GpuStates
{
public:
    GpuStates(); // needs a current OpenGL context
    ~GpuStates();
    GpuStates(const GpuStates&) = delete;
    GpuStates& operator=(const GpuStates&) = delete;

    void send(const GpuSettings& settings, bool pictureHasAlpha);
    void forget() { m_known = false; } // to be called after other code has changed OpenGL's states

private:
    void sendBlending(const GpuSettings& settings);
    void sendStencil(const GpuSettings& settings);
    void sendSampler(std::size_t stage, const GpuSettings::Stage& wanted);

    bool m_known = false;
    GpuSettings m_told;
    std::uint32_t m_samplers[kGpuStages] = {};
};
