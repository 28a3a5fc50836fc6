#include "platform/gpu/buffers.h"

#include <epoxy/gl.h>

#include <algorithm>
#include <cstring>

GpuBuffer GpuBuffers::make(std::size_t size)
{
    Buffer buffer = {0, size};
    glGenBuffers(1, &buffer.name);
    glBindBuffer(GL_COPY_WRITE_BUFFER, buffer.name);
    glBufferData(GL_COPY_WRITE_BUFFER, GLsizeiptr(size), nullptr, GL_DYNAMIC_DRAW);
    const auto id = GpuBuffer(++m_lastId);
    m_buffers.emplace(id, buffer);
    return id;
}

std::span<std::byte> GpuBuffers::lock(GpuBuffer id, std::size_t offset, std::size_t size, GpuLock mode)
{
    const auto found = m_buffers.find(id);
    if (found == m_buffers.end() || !size || offset > found->second.size ||
        size > found->second.size - offset)
        return {};
    GLbitfield access = GL_MAP_WRITE_BIT;
    if (mode == GpuLock::keep)
        access |= GL_MAP_READ_BIT;
    else if (mode == GpuLock::discard)
        access |= GL_MAP_INVALIDATE_BUFFER_BIT;
    else
        access |= GL_MAP_UNSYNCHRONIZED_BIT;
    glBindBuffer(GL_COPY_WRITE_BUFFER, found->second.name);
    void* room = glMapBufferRange(GL_COPY_WRITE_BUFFER, GLintptr(offset), GLsizeiptr(size), access);
    return {static_cast<std::byte*>(room), room ? size : 0};
}

void GpuBuffers::unlock(GpuBuffer buffer)
{
    if (const std::uint32_t name = nameOf(buffer))
    {
        glBindBuffer(GL_COPY_WRITE_BUFFER, name);
        glUnmapBuffer(GL_COPY_WRITE_BUFFER);
    }
}

void GpuBuffers::free(GpuBuffer buffer)
{
    if (const auto found = m_buffers.extract(buffer))
        glDeleteBuffers(1, &found.mapped().name);
}

void GpuBuffers::freeAll()
{
    for (const auto& [id, buffer] : m_buffers)
        glDeleteBuffers(1, &buffer.name);
    m_buffers.clear();
}

std::uint32_t GpuBuffers::nameOf(GpuBuffer buffer) const
{
    const auto found = m_buffers.find(buffer);
    return found == m_buffers.end() ? 0 : found->second.name;
}

GpuStream::GpuStream(std::size_t size) : m_size(size)
{
    glGenBuffers(1, &m_name);
}

GpuStream::~GpuStream()
{
    glDeleteBuffers(1, &m_name);
}

std::size_t GpuStream::put(const void* data, std::size_t size, std::size_t step)
{
    std::size_t place = (m_next + step - 1) / step * step;
    glBindBuffer(GL_COPY_WRITE_BUFFER, m_name);
    if (m_next == 0 || place + size > m_size)
    {
        m_size = std::max(m_size, size);
        glBufferData(GL_COPY_WRITE_BUFFER, GLsizeiptr(m_size), nullptr, GL_STREAM_DRAW);
        place = 0;
    }
    void* room = glMapBufferRange(GL_COPY_WRITE_BUFFER, GLintptr(place), GLsizeiptr(size),
                                  GL_MAP_WRITE_BIT | GL_MAP_UNSYNCHRONIZED_BIT | GL_MAP_INVALIDATE_RANGE_BIT);
    if (room)
        std::memcpy(room, data, size);
    glUnmapBuffer(GL_COPY_WRITE_BUFFER);
    m_next = place + size;
    return place;
}
