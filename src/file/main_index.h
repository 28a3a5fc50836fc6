// The main archive: all files of data/ in a few archives, and one index that says where each lies. forge
// packs it, the background loader reads it. Nothing changes once it is open: any thread may ask.
#pragma once

#include "file/storage.h"

#include <unordered_map>

struct MainFile
{
    std::uint32_t archive, offset, storedSize;
    std::uint32_t size; // unpacked
};

class MainIndex
{
public:
    // Null, with one message, when the index or an archive that it names is missing or damaged.
    static std::shared_ptr<const MainIndex> open(std::string_view path);

    // Looks the name up as it is, then below data/; capitals and small letters are the same. Returns null for
    // a file that is in no archive.
    const MainFile* find(std::string_view name) const;
    StoredFile file(const MainFile& file, std::string_view name) const;

    // The index for archives that lie in one folder, which is to be the index's. Their members are named by
    // whole paths. Nothing, with one message, when an archive cannot be read.
    static std::vector<std::byte> build(std::span<const std::string> archives);

private:
    std::vector<StoredFile> m_archives;
    std::unordered_map<std::string, MainFile> m_files;
};
