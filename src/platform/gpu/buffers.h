// The vertex and index buffers of an OpenGL device, and ring buffers for data that only one draw uses.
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
    std::uint32_t nameOf(GpuBuffer buffer) const; // OpenGL's name for the buffer; 0 if it was freed

private:
    struct Buffer
    {
        std::uint32_t name;
        std::size_t size;
    };
    std::unordered_map<GpuBuffer, Buffer> m_buffers;
    std::uint32_t m_lastId = 0;
};

// A ring buffer in graphics memory. When it is full, it starts again in new memory, because earlier draws may
// not have read theirs yet.
class GpuStream
{
public:
    explicit GpuStream(std::size_t size); // needs a current OpenGL context
    ~GpuStream();
    GpuStream(const GpuStream&) = delete;
    GpuStream& operator=(const GpuStream&) = delete;

    // Copies the data into the ring and returns its offset, which is a multiple of `step`.
    std::size_t put(const void* data, std::size_t size, std::size_t step);
    std::uint32_t name() const { return m_name; }

private:
    std::uint32_t m_name = 0;
    std::size_t m_size, m_next = 0;
};
