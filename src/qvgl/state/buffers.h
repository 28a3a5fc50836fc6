// Vertex and index buffers for render methods. After a device reset the buffer manager recreates them, and
// refills the static ones from the caller's data, which must therefore outlive the buffer. The buffer objects
// lie in the memory region, so that PCode can refer to them.
#pragma once

#include "qvgl/display/device_state.h"

namespace QVGL
{

// The base class of vertex and index buffers.
class DeviceBuffer
{
public:
    virtual ~DeviceBuffer() = default;
    DeviceBuffer(const DeviceBuffer&) = delete;
    DeviceBuffer& operator=(const DeviceBuffer&) = delete;

    std::size_t GetSize() const { return m_size; }
    // Returns an empty span, which needs no Unlock, if the range exceeds the buffer or there is no device.
    std::span<std::byte> Lock(std::size_t offset, std::size_t size, GpuLock mode);
    void Unlock();
    void Copy(std::span<const std::byte> data); // replaces the contents; ignores data that don't fit
    std::size_t Grow(std::size_t extra);        // keeps the contents and returns the old size

    // The buffer manager calls these around a device reset.
    void ReleaseDeviceBuffer();
    virtual void RecreateDeviceBuffer();

protected:
    DeviceBuffer(GpuBuffer& handle, std::size_t size, std::span<const std::byte> copy)
        : m_handle(handle), m_size(size), m_copy(copy)
    {
    }

private:
    GpuBuffer& m_handle; // inside the VertexSource or IndexSource that draws use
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

class IndexBuffer : public IndexSource, public DeviceBuffer // of 16-bit indices
{
public:
    IndexBuffer(std::size_t size, std::span<const std::byte> copy) : DeviceBuffer(indices, size, copy) {}
};

// A buffer for vertices that are skinned on the processor. Every draw of a frame gets a slot of its own, so
// that writing never waits for the device to finish an earlier draw. Each variant of a model may have its own
// region of slots.
class RegionVertexBuffer final : public VertexBuffer
{
public:
    // With `isStatic`, all draws use a single slot.
    RegionVertexBuffer(int vertexSize, int regions, bool isStatic);

    struct Slot
    {
        int baseVertex;
        std::span<std::byte> vertices; // locked; call Unlock unless it is empty
    };
    // Returns the next free slot. A new one starts as a copy of the source, so only changing parts need
    // writing.
    Slot LockSlot(std::span<const std::byte> source, int variant);

    void RecreateDeviceBuffer() override;

private:
    struct Region
    {
        std::optional<std::uint32_t> frame; // the frame in which `used` was counted
        std::size_t used = 0;
        std::vector<std::size_t> offsets;
        std::size_t filled = 0; // the first so many slots hold the source
    };
    std::vector<Region> m_regions;
    bool m_static;
};

// The Create functions return null if the memory region is full. All buffers are freed when the display
// closes.
namespace BufferManager
{
VertexBuffer* CreateDynamicVertexBuffer(std::size_t size, int stride);
VertexBuffer* CreateStaticVertexBuffer(std::span<const std::byte> vertices, int stride);
RegionVertexBuffer* CreateRegionVertexBuffer(int stride, int regions, bool isStatic);
IndexBuffer* CreateDynamicIndexBuffer(std::size_t size);
IndexBuffer* CreateStaticIndexBuffer(std::span<const std::uint16_t> indices);

// These ignore null, and buffers that were already freed with the display.
void ReleaseVertexBuffer(VertexBuffer* buffer);
void ReleaseIndexBuffer(IndexBuffer* buffer);
void Shutdown();
} // namespace BufferManager

} // namespace QVGL
