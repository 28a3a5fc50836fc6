// Tells OpenGL those states of a device's settings that it does not know yet.
#pragma once

#include "platform/gpu/gpu.h"

class GpuStates
{
public:
    GpuStates(); // once there is a context
    ~GpuStates();
    GpuStates(const GpuStates&) = delete;
    GpuStates& operator=(const GpuStates&) = delete;

    void send(const GpuSettings& settings, bool pictureHasAlpha);
    void forget() { m_known = false; } // somebody else told OpenGL something

private:
    void sendBlending(const GpuSettings& settings);
    void sendStencil(const GpuSettings& settings);
    void sendSampler(std::size_t stage, const GpuSettings::Stage& wanted);

    bool m_known = false;
    GpuSettings m_told;
    std::uint32_t m_samplers[kGpuStages] = {};
};
