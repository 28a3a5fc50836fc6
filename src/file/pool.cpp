/*
 * Keeps one range of memory, sized by the file at the first Load, and builds an arena over it
 * afresh before each load. Reset destroys the old arena with all that lies in it, so pointers from
 * before a Load or Reset are dead afterwards.
 */
#include "file/pool.h"

#include "file/files.h"
#include "system/memory.h"

static constexpr std::size_t kRoomForArena = 512; // its ends, the file's header and its alignment

FileMemPoolReuser::~FileMemPoolReuser()
{
    // The arena lies inside m_range and must go before its memory does.
    if (m_arena)
        MEM_destroyarena(int(m_arena));
    MEM_free(m_range.data());
}

bool FileMemPoolReuser::Load()
{
    if (m_range.empty())
    {
        const std::int64_t size = FILE_sizeof(m_path);
        if (size < 0)
            return false;
        const std::size_t room = std::size_t(size) + kRoomForArena;
        auto* range = static_cast<std::byte*>(MEM_alloc("FileMemPoolReuser", room, kMemData));
        if (!range)
            return false;
        m_range = {range, room};
    }
    Reset();
    if (m_arena)
        m_file = APP_loadfile("UGLYMEM", m_path, {.flags = m_arena | kMemSecondAlignment}).data;
    return m_file != nullptr;
}

void FileMemPoolReuser::Reset()
{
    m_file = nullptr;
    if (m_range.empty())
        return;
    if (m_arena)
        MEM_destroyarena(int(m_arena));
    // The old number is used again, so it stays valid in the menus' allocation flags.
    const int number = m_arena ? int(m_arena) : MEM_findfreearena();
    const bool open = MEM_createarena(number, "FileMemPoolReuser", m_range.data(), m_range.size());
    m_arena = open ? std::uint32_t(number) : 0;
}
