/*
 * Computes checksums of text and keeps finished build outputs in a folder, each in a file named by
 * its key's checksum. A build asks load() first, calls store() after making something that was
 * missing, and ends with trim(). Threads and processes share nothing but the folder, so entries
 * appear by renaming complete files and carry a checksum that load() verifies. Without a usable
 * folder, loading finds nothing and storing does nothing.
 */
#include "forge/cache.h"

#include <fstream>
#include <random>
#include <sstream>

namespace fs = std::filesystem;

namespace Forge
{

Checksum& Checksum::add(std::string_view text)
{
    constexpr std::uint64_t kPrime = 0x100000001B3; // FNV-1a
    // Unsigned, so that bytes above 127 enter as 128 to 255 and not as negative numbers with all
    // high bits set.
    for (const unsigned char c : text)
        m_sum = (m_sum ^ c) * kPrime;
    // With the length mixed in, "ab", "c" differs from "a", "bc".
    m_sum = (m_sum ^ text.size()) * kPrime;
    return *this;
}

std::string Checksum::hex() const
{
    // Sixteen digits and the final zero. The fixed width lets load() split an entry into checksum
    // and data.
    char digits[17];
    std::snprintf(digits, sizeof digits, "%016llx", static_cast<unsigned long long>(m_sum));
    return digits;
}

std::optional<std::string> readFile(const fs::path& path)
{
    const std::ifstream file(path, std::ios::binary);
    if (!file)
        return std::nullopt;
    std::ostringstream bytes;
    // An empty file makes this insertion fail, but the result is still an empty string and not
    // nullopt.
    bytes << file.rdbuf();
    return std::move(bytes).str();
}

static fs::path cacheFolder()
{
    const std::pair<const char*, const char*> kPlaces[] = {
        {"VORN_CACHE", "forge"}, {"XDG_CACHE_HOME", "vorn/forge"}, {"HOME", ".cache/vorn/forge"}};
    for (const auto& [variable, below] : kPlaces)
        if (const char* value = std::getenv(variable); value && *value)
            return fs::path(value) / below;
    return {};
}

// An entry is the checksum of its data, followed by the data.
std::optional<std::string> Cache::load(const Checksum& key)
{
    const fs::path folder = cacheFolder();
    std::optional<std::string> entry = folder.empty() ? std::nullopt : readFile(folder / key.hex());
    const std::size_t sumLength = key.hex().size();
    if (!entry || entry->size() < sumLength ||
        !entry->starts_with(Checksum().add(std::string_view(*entry).substr(sumLength)).hex()))
        return std::nullopt;
    std::error_code ignored;
    // trim() goes by the modification time, so a hit has to renew it.
    fs::last_write_time(folder / key.hex(), fs::file_time_type::clock::now(), ignored);
    entry->erase(0, sumLength);
    return entry;
}

void Cache::store(const Checksum& key, std::string_view data)
{
    const fs::path folder = cacheFolder();
    if (folder.empty())
        return;
    std::error_code ignored;
    fs::create_directories(folder, ignored);
    // The random suffix keeps simultaneous writers of one key out of each other's file.
    const fs::path temporary = folder / (key.hex() + "." + std::to_string(std::random_device()()));
    std::ofstream file(temporary, std::ios::binary);
    file << Checksum().add(data).hex() << data;
    // Closing writes out what is still buffered, so success can be judged only afterwards.
    file.close();
    if (file)
        fs::rename(temporary, folder / key.hex(), ignored);
    else
        fs::remove(temporary, ignored);
}

void Cache::trim()
{
    constexpr std::uintmax_t kMostBytes = 1ull << 30;
    std::vector<std::tuple<fs::file_time_type, std::uintmax_t, fs::path>> entries;
    std::error_code error;
    for (const auto& entry : fs::directory_iterator(cacheFolder(), error))
        if (const std::uintmax_t size = entry.file_size(error); !error)
            entries.emplace_back(entry.last_write_time(error), size, entry.path());
    // Newest first. Removed entries still count towards the total, so everything older than the
    // first one over the limit goes too: of 600, 500 and 10 MiB only the first stays.
    std::sort(entries.rbegin(), entries.rend());
    std::uintmax_t total = 0;
    for (const auto& [used, size, path] : entries)
        if ((total += size) > kMostBytes)
            fs::remove(path, error);
}

} // namespace Forge
