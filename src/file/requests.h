// Reading in the background by handle, for libraries that poll (sound, menus). Each device has a thread of
// its own that also runs the completions; game code wants loader.h, whose completions run on the main thread.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string_view>

using AsyncFile = std::uint32_t; // 0 is none

// Whole file into a new block (unpacked), or into the caller's buffer. 0 on failure; 256 requests at most.
AsyncFile ASYNCFILE_load(std::string_view path, std::uint32_t memoryFlags = 0);
AsyncFile ASYNCFILE_loadat(std::string_view name, void* buffer, std::size_t maximum);
// A piece of a file, as stored.
AsyncFile ASYNCFILE_read(std::string_view path, std::uint64_t offset, void* buffer, std::size_t size);

enum class AsyncStatus
{
    unknown = -1,
    pending = 0,
    finished = 1
};
AsyncStatus ASYNCFILE_status(AsyncFile handle);
// Ends a finished request and hands over the block (null when the read failed). False while it is pending.
bool ASYNCFILE_release(AsyncFile handle, void** buffer, std::size_t* size);
// False for a handle that is unknown or already cancelled. The caller's buffer is free to go when it returns.
bool ASYNCFILE_cancel(AsyncFile handle);

// Runs `work` on the thread of a device, in order. The type keeps these workers apart from the loader's
// completions.
struct DeviceWork
{
    std::function<void()> work;
};
void FILE_queueop(int device, DeviceWork operation);
