// Archives: many files in one, in the order in which they were packed. tools/forge writes them with the
// same records. An archive lies in memory whole, or as its directory alone.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct ArchiveMember
{
    std::string_view name; // as it was packed
    std::uint32_t offset;  // from the archive's start
    std::uint32_t size;    // as stored
};

// A checked view of an archive's directory. Every name, offset and size was tested when it was opened.
class Archive
{
public:
    static constexpr std::size_t kHeadSize = 16;
    // From the first 16 bytes: how many bytes the directory takes, these included. 0 when it is no archive.
    static std::uint32_t directorySize(std::span<const std::byte> head);

    // Nothing, with one message that names the source, when the directory is damaged. `archiveSize` is the
    // whole archive's size when `data` holds the directory alone.
    static std::optional<Archive> open(std::span<const std::byte> data, std::string_view source,
                                       std::uint64_t archiveSize = 0);

    std::uint32_t count() const { return std::uint32_t(m_byName.size()); }
    ArchiveMember member(std::uint32_t index) const;
    std::optional<std::uint32_t> find(std::string_view name) const; // in any case, with either slash

private:
    std::span<const std::byte> m_data;
    std::vector<std::uint32_t> m_byName;
};

// For callers that hold an archive in memory as plain bytes. Null, 0 or "" for what is not there. Names are
// compared exactly. The first two give the same number.
std::uint32_t BIG_getheadersize(std::span<const std::byte> directory);
std::uint32_t BIG_getfilecount(std::span<const std::byte> directory);
std::optional<ArchiveMember> BIG_find(std::span<const std::byte> directory, std::string_view name);
std::optional<ArchiveMember> BIG_find(std::span<const std::byte> directory, std::uint32_t index);
std::span<const std::byte> BIG_getdata(std::span<const std::byte> archive, std::string_view name);
std::span<const std::byte> BIG_getdatabyindex(std::span<const std::byte> archive, std::uint32_t index);
std::string BIG_getname(std::span<const std::byte> archive, std::uint32_t index);

// Writing, for tools and tests. Nothing, with a message, when a name is longer than 127 bytes or the archive
// than 4 GB.
struct ArchiveSource
{
    std::string name;
    std::vector<std::byte> data;
};
std::vector<std::byte> BIG_build(std::span<const ArchiveSource> members);
