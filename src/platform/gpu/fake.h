// An adapter and a device that draw nothing, for tests and benchmarks: the adapter can be described as any,
// the device can be lost. Gpu::counts tells what would have been drawn.
#pragma once

#include "platform/gpu/adapter.h"
#include "platform/gpu/driver.h"

#include <functional>
#include <string>

class FakeGpuSystem final : public GpuSystem
{
public:
    FakeGpuSystem(); // as able as the real one
    const GpuAdapter& adapter() override { return described; }
    std::unique_ptr<Gpu> open(const GpuSetup& setup) override;

    GpuAdapter described;
    GpuStatus status = GpuStatus::ready; // of the open device
    bool opens = true, resets = true;
    int openDevices = 0, buffers = 0, textures = 0; // now
    std::function<void(const GpuDraw&)> onDraw;
    // Once this is set, every draw is checked, and what a real driver could not draw is told here.
    std::function<void(const std::string& fault)> onFault;
};
