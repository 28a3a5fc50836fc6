/*
 * Keeps each buffer object alive while its device memory comes and goes. The functions in
 * BufferManager enter buffers in s_buffers, and the callbacks in kMember walk that map to release
 * the device memory before a reset and make it again afterwards. Static buffers are then refilled
 * from the caller's data, while RegionVertexBuffer copies its source in again slot by slot as
 * LockSlot is called.
 */
#include "qvgl/state/buffers.h"

#include "qvgl/display/display_manager.h"
#include "system/memory.h"

namespace QVGL
{

namespace
{

// All buffers by the address of their memory block. A reference to a buffer that may have been freed can be
// checked here without reading it.
std::unordered_map<void*, DeviceBuffer*> s_buffers;

void releaseAll()
{
    for (const auto& [block, buffer] : s_buffers)
        buffer->ReleaseDeviceBuffer();
}

void recreateAll()
{
    for (const auto& [block, buffer] : s_buffers)
        buffer->RecreateDeviceBuffer();
}

void init()
{
    // Buffers created before there was a device have no handle yet; they get one here.
    const DisplayManager& limits = *GetDisplayManager();
    s_buffers.reserve(std::size_t(limits.GetVertexBufferLimit() + limits.GetIndexBufferLimit()));
    recreateAll();
}

const DeviceMember kMember(DevicePlace::buffers, {.firstOpen = init,
                                                  .beforeReset = releaseAll,
                                                  .afterReset = recreateAll,
                                                  .close = BufferManager::Shutdown});

template<class Buffer, class... Arguments>
Buffer* create(std::string_view tag, Arguments... arguments)
{
    Buffer* buffer = MEM_new<Buffer>(tag, 0, arguments...);
    if (buffer)
    {
        // The block's address is the key because the DeviceBuffer part need not start where the
        // block does, and MEM_free needs the block.
        s_buffers.emplace(buffer, buffer);
        buffer->RecreateDeviceBuffer();
    }
    return buffer;
}

void destroy(void* block)
{
    // Null or an address that was already destroyed isn't in the map, so nothing happens.
    if (const auto entry = s_buffers.extract(block))
    {
        entry.mapped()->ReleaseDeviceBuffer();
        entry.mapped()->~DeviceBuffer();
        MEM_free(block);
    }
}

} // namespace

std::span<std::byte> DeviceBuffer::Lock(std::size_t offset, std::size_t size, GpuLock mode)
{
    // The sum offset + size is avoided because it could overflow. In a buffer of 100 bytes, 30
    // bytes at 80 are refused, since 30 exceeds the remaining 20.
    if (m_handle == GpuBuffer::none || !size || offset > m_size || size > m_size - offset)
        return {};
    return GetDevice()->lock(m_handle, offset, size, mode);
}

void DeviceBuffer::Unlock()
{
    GetDevice()->unlock(m_handle);
}

void DeviceBuffer::Copy(std::span<const std::byte> data)
{
    const std::span<std::byte> room = Lock(0, data.size(), GpuLock::discard);
    if (room.empty())
        return;
    MEM_copy(room.data(), data.data(), room.size());
    Unlock();
}

std::size_t DeviceBuffer::Grow(std::size_t extra)
{
    // The contents wait here while the device buffer is replaced by a larger one. Without a device
    // only the size grows, and a later recreation uses it.
    std::vector<std::byte> contents;
    if (const std::span<std::byte> old = Lock(0, m_size, GpuLock::keep); !old.empty())
    {
        contents.assign(old.begin(), old.end());
        Unlock();
    }
    ReleaseDeviceBuffer();
    m_size += extra;
    // The call is qualified to bypass the override in RegionVertexBuffer, which would forget the
    // filled slots and the frame in the middle of LockSlot.
    DeviceBuffer::RecreateDeviceBuffer();
    Copy(contents);
    return m_size - extra;
}

void DeviceBuffer::ReleaseDeviceBuffer()
{
    if (m_handle != GpuBuffer::none)
        GetDevice()->freeBuffer(std::exchange(m_handle, GpuBuffer::none));
    ForgetBuffer(m_handle);
}

void DeviceBuffer::RecreateDeviceBuffer()
{
    // Because of this test, repeated calls do no harm to a buffer that already has its device
    // memory.
    if (m_handle != GpuBuffer::none || !m_size || !GetDevice())
        return;
    m_handle = GetDevice()->makeBuffer(m_size);
    // A dynamic buffer has no copy, so its contents stay undefined until someone writes them.
    Copy(m_copy);
}

// The buffer starts with no bytes at all; LockSlot grows it when a slot is first needed.
RegionVertexBuffer::RegionVertexBuffer(int vertexSize, int regions, bool isStatic)
    : VertexBuffer(vertexSize, 0, {}), m_regions(std::size_t(isStatic ? 1 : std::max(regions, 1))),
      m_static(isStatic)
{
}

RegionVertexBuffer::Slot RegionVertexBuffer::LockSlot(std::span<const std::byte> source, int variant)
{
    // A negative variant becomes a huge number here, so it falls back to region 0 like any other
    // that is out of range.
    Region& region = m_regions[std::size_t(variant) < m_regions.size() ? std::size_t(variant) : 0];
    // The first call in a new frame starts again at slot 0. A static buffer does so on every call.
    if (std::exchange(region.frame, gFramesPresented) != gFramesPresented || m_static)
        region.used = 0;
    const std::size_t slot = region.used++;
    // A slot keeps the offset and room it got at first, so a region's sources must all have the
    // same size. That size must also be a multiple of the stride: with 3200 bytes and a stride of
    // 32, the second slot starts at vertex 100.
    if (slot == region.offsets.size())
        region.offsets.push_back(Grow(source.size()));

    // The first write in a frame must wait until the previous frame's draws have read the buffer.
    const std::size_t offset = region.offsets[slot];
    const std::span<std::byte> room = Lock(offset, source.size(), slot ? GpuLock::append : GpuLock::keep);
    // The source is copied into a slot just once. In later frames the slot still holds what was
    // last written, so the caller must write all changing parts each time.
    if (slot == region.filled && !room.empty())
    {
        MEM_copy(room.data(), source.data(), room.size());
        ++region.filled;
    }
    return {int(offset) / stride, room};
}

void RegionVertexBuffer::RecreateDeviceBuffer()
{
    VertexBuffer::RecreateDeviceBuffer();
    for (Region& region : m_regions)
    {
        // The new device memory is empty, so each slot must be filled again, in order from slot 0.
        // The offsets stay valid because the size is unchanged.
        region.frame.reset();
        region.filled = 0;
    }
}

VertexBuffer* BufferManager::CreateDynamicVertexBuffer(std::size_t size, int stride)
{
    return create<VertexBuffer>("QVGL::VertexBuffer", stride, size, std::span<const std::byte>());
}

VertexBuffer* BufferManager::CreateStaticVertexBuffer(std::span<const std::byte> vertices, int stride)
{
    return create<VertexBuffer>("QVGL::VertexBuffer", stride, vertices.size(), vertices);
}

RegionVertexBuffer* BufferManager::CreateRegionVertexBuffer(int stride, int regions, bool isStatic)
{
    return create<RegionVertexBuffer>("QVGL::RegionVertexBuffer", stride, regions, isStatic);
}

IndexBuffer* BufferManager::CreateDynamicIndexBuffer(std::size_t size)
{
    return create<IndexBuffer>("QVGL::IndexBuffer", size, std::span<const std::byte>());
}

IndexBuffer* BufferManager::CreateStaticIndexBuffer(std::span<const std::uint16_t> indices)
{
    return create<IndexBuffer>("QVGL::IndexBuffer", indices.size_bytes(), std::as_bytes(indices));
}

void BufferManager::ReleaseVertexBuffer(VertexBuffer* buffer)
{
    destroy(buffer);
}

void BufferManager::ReleaseIndexBuffer(IndexBuffer* buffer)
{
    destroy(buffer);
}

void BufferManager::Shutdown()
{
    // destroy removes the entry from the map, so the loop takes the first one anew each time and
    // holds no iterator.
    while (!s_buffers.empty())
        destroy(s_buffers.begin()->first);
}

} // namespace QVGL
