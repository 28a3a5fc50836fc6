// Where a file's bytes lie: on the disk, in an archive, or in an archive inside another. Everything in this
// folder reads through here; a packed file reads as what was packed. Any thread may call.
#pragma once

#include "file/archive.h"

#include <memory>

struct StoredPlace;

class StoredFile
{
public:
    // Nothing when the path leads nowhere, or through a damaged archive.
    static std::optional<StoredFile> open(std::string_view path);
    static std::optional<StoredFile> open(const StoredPlace& place);

    const std::string& name() const { return m_name; }

    std::uint64_t size() const { return m_size; }
    std::uint64_t storedSize() const { return m_storedSize; }

    // The bytes as they are stored; fewer at the file's end. Returns their number.
    std::size_t readStored(std::uint64_t offset, std::span<std::byte> buffer) const;
    // The whole file, unpacked, into size() bytes. False, with one message, when it is cut or damaged.
    bool read(std::span<std::byte> buffer) const;
    // The same file with its packed bytes unpacked in memory, so that pieces of it can be read.
    std::optional<StoredFile> unpacked() const;
    // A file inside this one.
    StoredFile piece(std::uint64_t offset, std::uint64_t size, std::string name) const;

private:
    struct Store;

    std::shared_ptr<const Store> m_store;
    std::uint64_t m_offset = 0, m_storedSize = 0, m_size = 0;
    bool m_packed = false;
    std::string m_name;
};

class StoredArchive
{
public:
    // The archives used last stay open, so that one member after the other is found quickly. Null, with one
    // message when it is damaged.
    static std::shared_ptr<const StoredArchive> open(std::string_view path);

    const StoredFile& file() const { return m_file; }
    const Archive& directory() const { return *m_directory; }
    StoredFile member(std::uint32_t index) const;

private:
    StoredFile m_file;
    std::vector<std::byte> m_bytes;
    std::optional<Archive> m_directory;
};

bool STORAGE_exists(std::string_view path);
// Whether the name alone leads to a member of an archive that is open for that (APP_openresolved).
bool STORAGE_isopenmember(std::string_view name);
