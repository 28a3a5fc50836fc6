// Reading in the background by handle, for libraries that poll (sound, menus). Each device has a thread of
// its own that also runs the completions; game code wants loader.h, whose completions run on the main thread.
// Any thread may call.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string_view>

using AsyncFile = std::uint32_t; // 0 is none

// The whole file, unpacked, into a new block or into the caller's buffer. 0 when 256 requests are open: each
// is open until it is released or cancelled. A file that cannot be read finishes without data.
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
// False for a handle that is unknown or already cancelled. The caller's buffer is free to go when it returns:
// a read that has begun is waited for.
bool ASYNCFILE_cancel(AsyncFile handle);

// Runs `work` on the thread of a device (0..31), in order. The type keeps these workers apart from the
// loader's completions. The end of the program does not wait for them.
struct DeviceWork
{
    std::function<void()> work;
};
inline constexpr int kDevices = 32;
inline constexpr int kRequestDevice = 0; // the requests above
inline constexpr int kStreamDevice = 31; // stream buffers
void FILE_queueop(int device, DeviceWork operation);
