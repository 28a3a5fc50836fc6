// What the standard library cannot say about files.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <optional>
#include <string>

// Bytes read; fewer only at the file's end or after an error. Any number of threads may share one open file.
std::size_t PLATFORM_readAt(std::FILE* file, std::uint64_t offset, void* buffer, std::size_t size);

std::uint64_t PLATFORM_sizeOf(std::FILE* file);

// Waits until what was written lies on the disk: a power cut cannot take it back.
bool PLATFORM_settle(std::FILE* file);

// Whether files can be made in a folder.
bool PLATFORM_isWritable(const std::string& folder);

// No other running program has this number.
int PLATFORM_processId();

// Changes whenever the file, or a folder's list of names, does.
struct FileStamp
{
    std::uint64_t size;
    std::int64_t written; // nanoseconds since 1970
    std::uint64_t identity;
    bool folder, regular; // neither for a pipe, a socket or a device
    friend bool operator==(const FileStamp&, const FileStamp&) = default;
};
std::optional<FileStamp> PLATFORM_stamp(const std::string& path); // nothing when there is no such file
