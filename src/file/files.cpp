#include "file/files.h"

#include "file/paths.h"
#include "file/storage.h"
#include "platform/files.h"
#include "system/memory.h"
#include "system/print.h"
#include "system/text.h"

#include <cstdarg>
#include <filesystem>

namespace fs = std::filesystem;

using DiskFile = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;

static DiskFile createFile(const std::string& path, const char* mode,
                           FileReaders readers = FileReaders::usual)
{
    // A "|" leads into an archive, and those are written whole.
    const bool refused = path.empty() || path.find('|') != std::string::npos;
    return {refused                         ? nullptr
            : readers == FileReaders::owner ? PLATFORM_createPrivately(path)
                                            : std::fopen(path.c_str(), mode),
            std::fclose};
}

bool FILE_exists(std::string_view path)
{
    return STORAGE_exists(path);
}

std::int64_t FILE_sizeof(std::string_view path)
{
    const auto file = StoredFile::open(path);
    return file ? std::int64_t(file->size()) : -1;
}

// Open for reading or for writing, never both.
class FileHandle
{
public:
    std::optional<StoredFile> stored;
    std::uint64_t position = 0;
    DiskFile written{nullptr, std::fclose};
};

FileHandle* FILE_open(std::string_view path, FileMode mode)
{
    auto handle = std::make_unique<FileHandle>();
    if (mode == FileMode::read)
    {
        if (const auto file = StoredFile::open(path))
            handle->stored = file->unpacked();
        return handle->stored ? handle.release() : nullptr;
    }
    handle->written = createFile(APP_resolvepath(path), mode == FileMode::append ? "ab" : "wb");
    return handle->written ? handle.release() : nullptr;
}

std::size_t FILE_read(FileHandle* file, void* buffer, std::size_t size)
{
    if (!file->stored)
        return 0;
    const std::size_t read =
        file->stored->readStored(file->position, {static_cast<std::byte*>(buffer), size});
    file->position += read;
    return read;
}

std::size_t FILE_write(FileHandle* file, const void* data, std::size_t size)
{
    return file->written ? std::fwrite(data, 1, size, file->written.get()) : 0;
}

int FILE_print(FileHandle* file, const char* format, ...)
{
    if (!file->written)
        return -1;
    va_list arguments;
    va_start(arguments, format);
    const int written = std::vfprintf(file->written.get(), format, arguments);
    va_end(arguments);
    return written;
}

bool FILE_flush(FileHandle* file)
{
    return file->written && std::fflush(file->written.get()) == 0;
}

bool FILE_close(FileHandle* file)
{
    const std::unique_ptr<FileHandle> handle(file);
    if (!handle || !handle->written)
        return handle != nullptr;
    const bool good = !std::ferror(handle->written.get());
    return std::fclose(handle->written.release()) == 0 && good;
}

bool FILE_save(std::string_view path, const void* data, std::size_t size, FileReaders readers)
{
    // Written beside the target under a name that nobody else has, then put in its place.
    static std::atomic<unsigned> saves = 0;
    const std::string target = APP_resolvepath(path), folder = target.substr(0, target.find_last_of('/') + 1);
    std::string fresh;
    DiskFile file{nullptr, std::fclose};
    std::error_code error;
    do
        fresh = folder + ".saving-" + std::to_string(PLATFORM_processId()) + "-" + std::to_string(++saves);
    while (!target.empty() && !(file = createFile(fresh, "wbx", readers)) && fs::exists(fresh, error));
    if (file)
    {
        if (std::fwrite(data, 1, size, file.get()) == size && PLATFORM_settle(file.get()) &&
            std::fclose(file.release()) == 0)
        {
            fs::rename(fresh, target, error);
            if (!error)
                return true;
        }
        fs::remove(fresh, error);
    }
    PRINT_message("FILE_save - %.*s cannot be written\n", int(path.size()), path.data());
    return false;
}

std::optional<std::string> FILE_readtext(std::string_view path)
{
    if (const auto stamp = PLATFORM_stamp(APP_resolvepath(path)); stamp && !stamp->regular && !stamp->folder)
    {
        PRINT_message("FILE_readtext - %.*s is no regular file; it is left alone\n", int(path.size()),
                      path.data());
        return std::nullopt;
    }
    const auto stored = StoredFile::open(path);
    const auto file = stored ? stored->unpacked() : std::nullopt;
    if (!file)
        return std::nullopt;
    std::string text(file->size(), '\0');
    if (!file->read(std::as_writable_bytes(std::span(text))))
        return std::nullopt;
    return text;
}

static LoadedFile loadFile(std::string_view scope, std::string_view path, const LoadOptions& options)
{
    const auto file = StoredFile::open(path);
    if (!file)
        return {};
    const std::uint64_t size = options.unpack ? file->size() : file->storedSize();
    void* block = MEM_allocscoped(scope, path, size + options.extraBytes, options.flags, options.alignment);
    if (!block)
        return {};
    const std::span data(static_cast<std::byte*>(block), size);
    if (options.unpack ? !file->read(data) : file->readStored(0, data) != size)
    {
        MEM_free(block);
        return {};
    }
    MEM_clear(data.data() + size, options.extraBytes);
    return {block, size};
}

LoadedFile APP_loadfile(std::string_view scope, std::string_view path, const LoadOptions& options)
{
    const LoadedFile loaded = loadFile(scope, path, options);
    if (!loaded && options.fatal)
        ERROR_report("APP_loadfile - couldn't load %.*s\n", int(path.size()), path.data());
    return loaded;
}

std::optional<std::size_t> APP_loadintobuffer(std::string_view path, std::span<std::byte> buffer)
{
    const auto file = StoredFile::open(path);
    if (!file || file->size() > buffer.size() || !file->read(buffer.first(file->size())))
        return std::nullopt;
    return file->size();
}

std::vector<std::string> FILE_find(std::string_view pattern)
{
    // The members of an archive lie in one list: a folder is a part of their names.
    const std::size_t bar = pattern.rfind('|');
    const bool inArchive = bar != std::string_view::npos;
    const std::size_t last = inArchive ? bar + 1 : pattern.find_last_of("/\\") + 1;
    const std::string wanted = FILE_normalname(pattern.substr(last));
    std::vector<std::string> found;
    const auto offer = [&](std::string name)
    {
        if (System::matchesWildcard(wanted, FILE_normalname(name)))
            found.push_back(std::move(name));
    };

    if (inArchive)
    {
        if (const auto archive = StoredArchive::open(pattern.substr(0, bar)))
            for (std::uint32_t index = 0; index < archive->directory().count(); ++index)
                offer(std::string(archive->directory().member(index).name));
    }
    else
    {
        std::error_code error;
        const std::string folder = APP_resolvepath(last ? pattern.substr(0, last) : ".");
        for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
            if (entry->is_regular_file(error))
                offer(entry->path().filename().string());
    }
    std::sort(found.begin(), found.end());
    return found;
}
