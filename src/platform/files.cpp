#include "platform/files.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

std::size_t PLATFORM_readAt(std::FILE* file, std::uint64_t offset, void* buffer, std::size_t size)
{
    std::size_t done = 0;
    while (done < size)
    {
        const ssize_t read =
            pread(fileno(file), static_cast<char*>(buffer) + done, size - done, off_t(offset + done));
        if (read > 0)
            done += std::size_t(read);
        else if (read == 0 || errno != EINTR)
            break;
    }
    return done;
}

std::uint64_t PLATFORM_sizeOf(std::FILE* file)
{
    struct stat found;
    return fstat(fileno(file), &found) == 0 ? std::uint64_t(found.st_size) : 0;
}

std::FILE* PLATFORM_createPrivately(const std::string& path)
{
    const int descriptor = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR);
    return descriptor >= 0 ? fdopen(descriptor, "wb") : nullptr;
}

void PLATFORM_keepNewFilesPrivate()
{
    umask(S_IRWXG | S_IRWXO);
}

bool PLATFORM_settle(std::FILE* file)
{
    return std::fflush(file) == 0 && fsync(fileno(file)) == 0;
}

bool PLATFORM_isWritable(const std::string& folder)
{
    const auto found = PLATFORM_stamp(folder);
    return found && found->folder && access(folder.c_str(), W_OK | X_OK) == 0;
}

int PLATFORM_processId()
{
    return getpid();
}

std::optional<FileStamp> PLATFORM_stamp(const std::string& path)
{
    struct stat found;
    if (stat(path.c_str(), &found) != 0)
        return std::nullopt;
    return FileStamp{std::uint64_t(found.st_size),
                     std::int64_t(found.st_mtim.tv_sec) * 1'000'000'000 + found.st_mtim.tv_nsec,
                     std::uint64_t(found.st_ino), S_ISDIR(found.st_mode), S_ISREG(found.st_mode)};
}
