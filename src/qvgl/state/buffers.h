// Vertices and indices on the device, for render methods. The device loses them in a reset; the manager makes
// them anew, and static ones get their contents back from the caller's copy, which must stay for that.
// They lie in the memory region, so the instructions of a loaded file can refer to them.
#pragma once

#include "qvgl/display/device_state.h"

namespace QVGL
{

// What vertex and index buffers have in common.
class DeviceBuffer
{
public:
    virtual ~DeviceBuffer() = default;
    DeviceBuffer(const DeviceBuffer&) = delete;
    DeviceBuffer& operator=(const DeviceBuffer&) = delete;

    std::size_t GetSize() const { return m_size; }
    // Empty, and not to be unlocked, outside the buffer and while the device has none.
    std::span<std::byte> Lock(std::size_t offset, std::size_t size, GpuLock mode);
    void Unlock();
    void Copy(std::span<const std::byte> data); // in place of all that it held; nothing when it does not fit
    std::size_t Grow(std::size_t extra);        // keeps the contents; returns where the new room begins

    // For the manager.
    void ReleaseDeviceBuffer();
    virtual void RecreateDeviceBuffer();

protected:
    DeviceBuffer(GpuBuffer& handle, std::size_t size, std::span<const std::byte> copy)
        : m_handle(handle), m_size(size), m_copy(copy)
    {
    }

private:
    GpuBuffer& m_handle; // where the draws look for it
    std::size_t m_size;
    std::span<const std::byte> m_copy;
};

class VertexBuffer : public VertexSource, public DeviceBuffer
{
public:
    VertexBuffer(int vertexSize, std::size_t size, std::span<const std::byte> copy)
        : VertexSource{GpuBuffer::none, vertexSize}, DeviceBuffer(vertices, size, copy)
    {
    }
};

class IndexBuffer : public IndexSource, public DeviceBuffer // 16 bits each
{
public:
    IndexBuffer(std::size_t size, std::span<const std::byte> copy) : DeviceBuffer(indices, size, copy) {}
};

// For vertices that the processor bends anew for each draw. Every draw of a frame gets a slot of its own, so
// none waits for the one before. Each variant of a model may have its own region of slots.
class RegionVertexBuffer final : public VertexBuffer
{
public:
    // A static one has a single slot for all draws.
    RegionVertexBuffer(int vertexSize, int regions, bool isStatic);

    struct Slot
    {
        int baseVertex;
        std::span<std::byte> vertices; // locked, as by Lock
    };
    // A new slot begins as a copy of the source, so the caller writes only what moves.
    Slot LockSlot(std::span<const std::byte> source, int variant);

    void RecreateDeviceBuffer() override;

private:
    struct Region
    {
        std::optional<std::uint32_t> frame; // in which `used` was counted
        std::size_t used = 0;
        std::vector<std::size_t> offsets;
        std::size_t filled = 0; // the first so many slots hold the source
    };
    std::vector<Region> m_regions;
    bool m_static;
};

// Null when the memory region is full. All buffers go when the display does.
namespace BufferManager
{
VertexBuffer* CreateDynamicVertexBuffer(std::size_t size, int stride);
VertexBuffer* CreateStaticVertexBuffer(std::span<const std::byte> vertices, int stride);
RegionVertexBuffer* CreateRegionVertexBuffer(int stride, int regions, bool isStatic);
IndexBuffer* CreateDynamicIndexBuffer(std::size_t size);
IndexBuffer* CreateStaticIndexBuffer(std::span<const std::uint16_t> indices);

// Null is ignored, and so is a buffer that went with the display.
void ReleaseVertexBuffer(VertexBuffer* buffer);
void ReleaseIndexBuffer(IndexBuffer* buffer);
void Shutdown();
} // namespace BufferManager

} // namespace QVGL
