// Operations on files that the standard library lacks.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <optional>
#include <string>

// Returns the number of bytes read, which is less than `size` only at the file's end or after an error. Any
// number of threads may read from one open file.
std::size_t PLATFORM_readAt(std::FILE* file, std::uint64_t offset, void* buffer, std::size_t size);

std::uint64_t PLATFORM_sizeOf(std::FILE* file);

// Creates a file that nobody but its owner can ever read. Returns null if there is one already.
std::FILE* PLATFORM_createPrivately(const std::string& path);

// From now on, nobody but their owner can read the files and folders that this program creates.
void PLATFORM_keepNewFilesPrivate();

// Waits until everything written to the file has reached the disk, so that a power cut can't lose it.
bool PLATFORM_settle(std::FILE* file);

// Returns whether this program may create files in the folder.
bool PLATFORM_isWritable(const std::string& folder);

// Returns this process's number, which no other running program has.
int PLATFORM_processId();

// Identifies a version of a file or folder: it changes whenever the file's contents or the folder's list of
// names do.
struct FileStamp
{
    std::uint64_t size;
    std::int64_t written; // nanoseconds since 1970
    std::uint64_t identity;
    bool folder, regular; // neither for a pipe, a socket or a device
    friend bool operator==(const FileStamp&, const FileStamp&) = default;
};
std::optional<FileStamp> PLATFORM_stamp(const std::string& path); // nothing if there is no such file
