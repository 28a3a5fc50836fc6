/*
 * Gives the formats their shared services: a list in which they register, a parallel loop, and the
 * Place through which they find, read, cache and write files. Sources are listed and read by way
 * of sourcePath, which throws for a name outside the format's declared sources. Targets are noted
 * under a lock, so items of the parallel loop may write at the same time.
 */
#include "forge/forge.h"

#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

namespace Forge
{

static std::vector<std::byte> toBytes(std::string_view text)
{
    const auto* bytes = reinterpret_cast<const std::byte*>(text.data());
    return {bytes, bytes + text.size()};
}

static std::string_view toText(std::span<const std::byte> bytes)
{
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// The list is built on the first call, so a static Registration can use it whatever the order in
// which files are initialised.
std::vector<const Format*>& formats()
{
    static std::vector<const Format*> all;
    return all;
}

Registration::Registration(Format format, std::source_location place) : m_format(std::move(format))
{
    m_format.definedAt = place;
    // The list keeps a pointer into this object, which must therefore stay alive and in its place.
    formats().push_back(&m_format);
}

void forEachInParallel(std::size_t count, const std::function<void(std::size_t)>& work)
{
    // One slot for each item, so threads never share one. A failure doesn't stop the other items,
    // and the error of the lowest index is the one thrown.
    std::vector<std::exception_ptr> errors(count);
    std::atomic<std::size_t> next = 0;
    const auto takeItems = [&]
    {
        for (std::size_t index; (index = next++) < count;)
        {
            try
            {
                work(index);
            }
            catch (...)
            {
                errors[index] = std::current_exception();
            }
        }
    };
    const char* jobs = std::getenv("VORN_JOBS");
    // Text that is no number counts as 1. An unknown hardware count is 0, which starts no workers
    // and leaves all items to the caller.
    const std::size_t threads = jobs ? std::max(std::atoi(jobs), 1) : std::thread::hardware_concurrency();
    {
        // The block's end joins the workers, so the errors are complete before they are looked at.
        std::vector<std::jthread> workers;
        // The caller takes items too: 8 threads and 3 items start 2 workers.
        while (workers.size() + 1 < std::min(threads, count))
            workers.emplace_back(takeItems);
        takeItems();
    }
    for (const std::exception_ptr& error : errors)
        if (error)
            std::rethrow_exception(error);
}

std::string Place::sourcePath(std::string_view name) const
{
    // The closing slash makes whole folder names match: the source "art" admits "art/a.txt" but
    // not "art2/a.txt".
    const std::string normal = fs::path(name).lexically_normal().string() + "/";
    const auto holdsIt = [&](const std::string& source)
    { return normal.starts_with(fs::path(source + "/").lexically_normal().string()); };
    if (m_allowed && std::ranges::none_of(*m_allowed, holdsIt))
        throw Error(std::string(name) + ": is read, but is not among the format's sources");
    return name.starts_with('/') ? std::string(name) : m_source + "/" + std::string(name);
}

std::vector<std::byte> Place::remember(std::string_view input,
                                       const std::function<std::vector<std::byte>()>& make) const
{
    if (!m_code)
        return make();
    // The key covers the code and the input only, so `make` must depend on nothing else. If it
    // throws, nothing is stored.
    const Checksum key = Checksum(*m_code).add("item").add(input);
    if (const std::optional<std::string> stored = Cache::load(key))
        return toBytes(*stored);
    std::vector<std::byte> made = make();
    Cache::store(key, toText(made));
    return made;
}

std::vector<std::string> Place::list(std::string_view folder, std::string_view ending) const
{
    std::vector<std::string> found;
    // Names are compared as written, so that a folder may be a symbolic link.
    if (const fs::path top = sourcePath(folder); fs::is_directory(top))
        for (const auto& entry : fs::recursive_directory_iterator(top))
            if (entry.is_regular_file() && entry.path().string().ends_with(ending))
                found.push_back((folder / entry.path().lexically_relative(top)).lexically_normal().string());
    // Directories are walked in no fixed order. Sorting gives the same list on each machine.
    std::sort(found.begin(), found.end());
    return found;
}

void Place::forEachFile(std::string_view folder, std::string_view ending,
                        const std::function<void(const std::string&)>& work) const
{
    const std::vector<std::string> files = list(folder, ending);
    forEachInParallel(files.size(), [&](std::size_t i) { work(files[i]); });
}

std::string Place::readText(std::string_view source) const
{
    std::optional<std::string> text = readFile(sourcePath(source));
    if (!text)
        throw Error(std::string(source) + ": cannot be read");
    return std::move(*text);
}

std::vector<std::byte> Place::read(std::string_view source) const
{
    return toBytes(readText(source));
}

void Place::write(std::string_view target, std::span<const std::byte> data) const
{
    write(target, toText(data));
}

void Place::write(std::string_view target, std::string_view text) const
{
    {
        const std::lock_guard guard(m_lock);
        m_written.emplace(target);
    }
    const fs::path path = targetPath(target);
    // An unchanged file keeps its time stamp, though its name has been noted as written.
    if (readFile(path) == text)
        return;
    fs::create_directories(path.parent_path());
    const fs::path fresh = path.string() + ".new";
    std::ofstream file(fresh, std::ios::binary);
    file.write(text.data(), std::streamsize(text.size()));
    // Closing flushes the last bytes, so the check after it also catches a full disk.
    file.close();
    if (!file)
        throw Error(path.string() + ": cannot be written");
    // The old file stays whole until the new one is complete.
    fs::rename(fresh, path);
}

} // namespace Forge
