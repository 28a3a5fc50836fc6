// Reading and writing at once. Paths are resolved as in paths.h; members of open archives are found by name.
// For a match or a menu that goes on meanwhile, see loader.h and requests.h.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

bool FILE_exists(std::string_view path);
std::int64_t FILE_sizeof(std::string_view path); // -1 when absent; the unpacked size of what is packed

// Until it is closed again, the archive's members are found by their names alone; the last opened is asked
// first. Null when it cannot be opened.
class StoredArchive;
const StoredArchive* APP_openresolved(std::string_view path);
void FILE_closebig(const StoredArchive* archive);

enum class FileMode
{
    read,
    write,
    append
};
class FileHandle;
FileHandle* FILE_open(std::string_view path, FileMode mode = FileMode::read); // null when it cannot be opened
std::size_t FILE_read(FileHandle* file, void* buffer, std::size_t size);
std::size_t FILE_write(FileHandle* file, const void* data, std::size_t size);
int FILE_print(FileHandle* file, const char* format, ...) __attribute__((format(printf, 2, 3)));
bool FILE_flush(FileHandle* file);
bool FILE_close(FileHandle* file); // false when something could not be written

// Who may read a saved file.
enum class FileReaders
{
    usual, // as the system sets it for new files
    owner  // only the user who runs the program; for passwords
};
// Writes to a temporary name, then renames: the old file stays whole when the new one cannot be written.
bool FILE_save(std::string_view path, const void* data, std::size_t size,
               FileReaders readers = FileReaders::usual);
// The whole file, unpacked. A pipe or a device is refused, since a read from it might never end.
std::optional<std::string> FILE_readtext(std::string_view path);

// The whole file, unpacked, as a block in the memory region; the caller frees it. Null when it cannot be
// read.
struct LoadOptions
{
    std::uint32_t flags = 0;    // of the allocation
    std::size_t extraBytes = 0; // cleared room behind the file
    std::size_t alignment = 0;
    bool fatal = false; // end the program when it fails
    bool unpack = true;
};
struct LoadedFile
{
    void* data = nullptr;
    std::size_t size = 0;
    explicit operator bool() const { return data != nullptr; }
};
LoadedFile APP_loadfile(std::string_view scope, std::string_view path, const LoadOptions& options = {});
// Into the caller's buffer; the size read, or nothing when the file is missing, damaged or larger.
std::optional<std::size_t> APP_loadintobuffer(std::string_view path, std::span<std::byte> buffer);

// Names in a folder or an archive that match "*" and "?" in the last part of the pattern, sorted, in any
// case.
std::vector<std::string> FILE_find(std::string_view pattern);
