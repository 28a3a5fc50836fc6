// The interface between the graphics device (gpu.h) and what draws for it: OpenGL, or a fake for tests
// (fake.h). Gpu stores all settings and checks its callers' requests, so a driver gets only valid ones.
#pragma once

#include "platform/gpu/gpu.h"

struct GpuDraw
{
    GpuPrimitive primitive;
    int first = 0; // the first vertex, or the first index if `indexed`
    int count = 0; // of vertices or indices
    bool indexed = false;
    const void* vertices = nullptr; // the vertices in the caller's memory; null if they lie in the buffers
    int vertexCount = 0, stride = 0;
    const std::uint16_t* indices = nullptr;
};

class GpuDriver
{
public:
    virtual ~GpuDriver() = default;

    virtual GpuStatus status() = 0;
    virtual bool reset(const GpuSetup& setup) = 0; // frees all buffers

    virtual GpuTexture makeTexture(GpuFormat format, int width, int height, int levels) = 0;
    virtual void writeTexture(GpuTexture texture, int level, const GpuArea& area,
                              std::span<const std::byte> pixels, std::size_t pitch,
                              std::span<const std::uint32_t> palette) = 0;
    virtual void freeTexture(GpuTexture texture) = 0;

    virtual GpuBuffer makeBuffer(std::size_t size) = 0;
    virtual std::span<std::byte> lock(GpuBuffer buffer, std::size_t offset, std::size_t size,
                                      GpuLock mode) = 0;
    virtual void unlock(GpuBuffer buffer) = 0;
    virtual void freeBuffer(GpuBuffer buffer) = 0;

    virtual GpuVertexShader makeVertexShader(std::span<const GpuElement> elements, std::string_view body) = 0;
    virtual GpuPixelShader makePixelShader(std::string_view body) = 0;
    virtual void freeShader(GpuVertexShader shader) = 0;
    virtual void freeShader(GpuPixelShader shader) = 0;

    virtual void clear(const GpuViewPort& viewPort, std::uint32_t what, std::uint32_t colour, float depth,
                       std::uint32_t stencil) = 0;
    // Draws by these settings. `changed` has a GpuChange bit for each group of settings that may have changed
    // since the last draw.
    virtual void draw(const GpuSettings& settings, std::uint32_t changed, const GpuDraw& call) = 0;
    virtual void present() = 0;
    virtual void read(std::span<std::byte> pixels, int width, int height) = 0;
    virtual void setGamma(const GpuGamma& gamma) = 0;

    std::string problem;
};
