// An OpenGL device's buffers, and room for the data of single draws.
#pragma once

#include "platform/gpu/gpu.h"

#include <unordered_map>

class GpuBuffers
{
public:
    GpuBuffers() = default;
    ~GpuBuffers() { freeAll(); }
    GpuBuffers(const GpuBuffers&) = delete;
    GpuBuffers& operator=(const GpuBuffers&) = delete;

    GpuBuffer make(std::size_t size);
    std::span<std::byte> lock(GpuBuffer buffer, std::size_t offset, std::size_t size, GpuLock mode);
    void unlock(GpuBuffer buffer);
    void free(GpuBuffer buffer);
    void freeAll();
    std::uint32_t nameOf(GpuBuffer buffer) const; // OpenGL's; 0 for one that is gone

private:
    struct Buffer
    {
        std::uint32_t name;
        std::size_t size;
    };
    std::unordered_map<GpuBuffer, Buffer> m_buffers;
    std::uint32_t m_lastId = 0;
};

// Filled from front to end, then begun anew: older draws may still read theirs.
class GpuStream
{
public:
    explicit GpuStream(std::size_t size); // once there is a context
    ~GpuStream();
    GpuStream(const GpuStream&) = delete;
    GpuStream& operator=(const GpuStream&) = delete;

    // Returns where the data lies: at a multiple of `step`.
    std::size_t put(const void* data, std::size_t size, std::size_t step);
    std::uint32_t name() const { return m_name; }

private:
    std::uint32_t m_name = 0;
    std::size_t m_size, m_next = 0;
};
