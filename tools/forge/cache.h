// The cache of forge's outputs, which all build trees of a user share. It lies in $VORN_CACHE, or else in
// vorn/ of the user's cache folder, and may be deleted at any time. Any thread or process may use it.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace Forge
{

// A 64-bit checksum of a sequence of texts.
class Checksum
{
public:
    Checksum& add(std::string_view text);
    std::string hex() const;

private:
    std::uint64_t m_sum = 0xCBF29CE484222325;
};

// Returns the file's bytes, or nothing if it cannot be read.
std::optional<std::string> readFile(const std::filesystem::path& path);

namespace Cache
{

// Returns what was stored under the key, or nothing if the entry is missing or damaged.
std::optional<std::string> load(const Checksum& key);
// A cache that cannot be written is no error: the work is done again next time.
void store(const Checksum& key, std::string_view data);
// Removes the least recently used entries until the cache is within its size limit.
void trim();

} // namespace Cache

} // namespace Forge
