// The front end's file memory pool: an arena that holds one loaded file. While none is loaded it lends its
// room to the menus, which ask for its arena and largest free block themselves.
#pragma once

#include <cstdint>
#include <span>
#include <string>

class FileMemPoolReuser
{
public:
    explicit FileMemPoolReuser(std::string path) : m_path(std::move(path)) {}
    ~FileMemPoolReuser();
    FileMemPoolReuser(const FileMemPoolReuser&) = delete;
    FileMemPoolReuser& operator=(const FileMemPoolReuser&) = delete;

    // Empties the pool and loads the file again. The first call sets the room aside. False when there is no
    // such file or no memory.
    bool Load();
    // Throws out the file and whatever else lies in the arena.
    void Reset();

    std::uint32_t arena() const { return m_arena; } // for the flags of an allocation; 0 before the first Load
    std::span<std::byte> range() const { return m_range; }
    void* file() const { return m_file; } // null while none is loaded

private:
    std::string m_path;
    std::span<std::byte> m_range;
    std::uint32_t m_arena = 0;
    void* m_file = nullptr;
};
