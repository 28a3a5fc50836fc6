// An adapter and a device that draw nothing, for tests and benchmarks. A test can describe any adapter and
// have the device lost. Gpu::counts tells what would have been drawn.
#pragma once

#include "platform/gpu/adapter.h"
#include "platform/gpu/driver.h"

#include <functional>
#include <string>

class FakeGpuSystem final : public GpuSystem
{
public:
    FakeGpuSystem(); // begins with the abilities of the real one
    const GpuAdapter& adapter() override { return described; }
    std::unique_ptr<Gpu> open(const GpuSetup& setup) override;

    GpuAdapter described;
    GpuStatus status = GpuStatus::ready; // of the open device
    bool opens = true, resets = true;
    int openDevices = 0, buffers = 0, textures = 0; // those that exist now
    std::function<void(const GpuDraw&)> onDraw;
    // If this is set, every draw is checked, and each one that a real driver could not do is reported here.
    std::function<void(const std::string& fault)> onFault;
};
