/*
 * Follows a path to bytes and reads them the same way whether they lie on the disk, in an archive
 * or in memory. findPlace turns a path into a StoredPlace, StoredFile::open turns that into a
 * StoredFile, and member() cuts further ones out of an archive. A StoredFile is a window on a
 * Store that its copies and pieces share. One lock guards two lists, the archives used last and
 * those opened for look-up by bare name; code that holds it must not call findPlace or
 * StoredArchive::open, which can take it themselves.
 */
#include "file/storage.h"

#include "file/files.h"
#include "file/paths.h"
#include "platform/files.h"
#include "system/pack.h"
#include "system/print.h"

// An open file of the disk, or bytes that were unpacked.
struct StoredFile::Store
{
    // Only one of the two is set, and readStored picks by this one. The last StoredFile that
    // shares the Store closes or frees it.
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> file{nullptr, std::fclose};
    std::unique_ptr<std::byte[]> bytes;
};

// Where a path leads: to a member of an archive, or to a file of the disk.
struct StoredPlace
{
    std::shared_ptr<const StoredArchive> archive;
    std::uint32_t member = 0;
    std::string diskPath;
    // Part of the comparison, so a disk file whose stamp has changed counts as another place, and
    // StoredArchive::open reads it anew.
    FileStamp stamp;
    friend bool operator==(const StoredPlace&, const StoredPlace&) = default;
};

static constinit std::mutex s_lock; // held for look-ups only, never while a file is read
static std::vector<std::shared_ptr<const StoredArchive>> s_openForNames;

static std::optional<StoredPlace> findOpenMember(std::string_view name)
{
    const std::lock_guard guard(s_lock);
    for (auto archive = s_openForNames.rbegin(); archive != s_openForNames.rend(); ++archive)
        if (const auto member = (*archive)->directory().find(name))
            return StoredPlace{*archive, *member, {}, {}};
    return std::nullopt;
}

static std::optional<StoredPlace> findPlace(std::string_view path)
{
    std::string diskPath = APP_resolvepath(path);
    if (diskPath.empty())
        return std::nullopt;
    // The last bar splits: "a|b|c" is member "c" of the archive "a|b", and StoredArchive::open
    // comes back here for "a|b".
    if (const std::size_t bar = path.rfind('|'); bar != std::string_view::npos)
    {
        const auto archive = StoredArchive::open(path.substr(0, bar));
        const auto member = archive ? archive->directory().find(path.substr(bar + 1)) : std::nullopt;
        return member ? std::optional(StoredPlace{archive, *member, {}, {}}) : std::nullopt;
    }
    // The disk goes before the archives opened for names. A folder ends the search, even if such
    // an archive has a member of that name.
    if (const auto stamp = PLATFORM_stamp(diskPath))
        return stamp->folder ? std::nullopt
                             : std::optional(StoredPlace{nullptr, 0, std::move(diskPath), *stamp});
    return findOpenMember(path);
}

bool STORAGE_exists(std::string_view path)
{
    return findPlace(path).has_value();
}

bool STORAGE_isopenmember(std::string_view name)
{
    return findOpenMember(name).has_value();
}

std::optional<StoredFile> StoredFile::open(std::string_view path)
{
    const auto place = findPlace(path);
    if (!place)
        return std::nullopt;
    return open(*place);
}

std::optional<StoredFile> StoredFile::open(const StoredPlace& place)
{
    if (place.archive)
        return place.archive->member(place.member);
    auto store = std::make_shared<Store>();
    store->file.reset(std::fopen(place.diskPath.c_str(), "rb"));
    if (!store->file)
        return std::nullopt;
    // The size is read from the open file, not from the stamp, because the file may have been replaced in the
    // meantime.
    const std::uint64_t size = PLATFORM_sizeOf(store->file.get());
    StoredFile disk;
    disk.m_store = std::move(store);
    disk.m_storedSize = size;
    // piece() also finds out whether the file is packed.
    return disk.piece(0, size, place.diskPath);
}

StoredFile StoredFile::piece(std::uint64_t offset, std::uint64_t size, std::string name) const
{
    StoredFile piece;
    piece.m_store = m_store;
    // Offsets add up: a piece at 100 of a file that begins at 2000 begins at 2100 of the Store.
    // They count stored bytes, so a packed file must go through unpacked() before pieces are cut
    // from it.
    piece.m_offset = m_offset + offset;
    piece.m_storedSize = piece.m_size = size;
    piece.m_name = std::move(name);

    std::array<std::byte, 16> start;
    const std::size_t unpacked = PACK_unpackedsize(std::span(start).first(piece.readStored(0, start)));
    if (unpacked)
    {
        piece.m_size = unpacked;
        piece.m_packed = true;
    }
    return piece;
}

std::size_t StoredFile::readStored(std::uint64_t offset, std::span<std::byte> buffer) const
{
    if (offset >= m_storedSize)
        return 0;
    // Keeps the read inside this window, as the Store may go on behind it: 16 bytes wanted at 90
    // of 100 give 10.
    const std::size_t size = std::min<std::uint64_t>(buffer.size(), m_storedSize - offset);
    if (m_store->file)
        return PLATFORM_readAt(m_store->file.get(), m_offset + offset, buffer.data(), size);
    std::memcpy(buffer.data(), &m_store->bytes[m_offset + offset], size);
    return size;
}

bool StoredFile::read(std::span<std::byte> buffer) const
{
    bool good;
    if (m_packed)
    {
        const auto packed = std::make_unique_for_overwrite<std::byte[]>(m_storedSize);
        const std::span stored(packed.get(), m_storedSize);
        // Both lengths must match: the stored bytes may be cut, and the unpacked ones may not come
        // to the size that the start promised.
        good = readStored(0, stored) == m_storedSize && PACK_decode(stored, buffer) == m_size;
    }
    else
        good = readStored(0, buffer) == m_size;
    if (!good)
        PRINT_message("FILE_read - %s is cut or damaged\n", m_name.c_str());
    return good;
}

std::optional<StoredFile> StoredFile::unpacked() const
{
    if (!m_packed)
        return *this;
    // The size is the file's own word: it may be more than there is memory.
    auto store = std::make_shared<Store>();
    store->bytes.reset(new (std::nothrow) std::byte[m_size]);
    if (!store->bytes || !read({store->bytes.get(), m_size}))
        return std::nullopt;
    StoredFile file = *this;
    file.m_store = std::move(store);
    file.m_offset = 0;
    file.m_storedSize = m_size;
    file.m_packed = false;
    return file;
}

StoredFile StoredArchive::member(std::uint32_t index) const
{
    const ArchiveMember member = m_directory->member(index);
    return m_file.piece(member.offset, member.size, m_file.name() + "|" + std::string(member.name));
}

std::shared_ptr<const StoredArchive> StoredArchive::open(std::string_view path)
{
    struct Recent
    {
        StoredPlace place;
        std::shared_ptr<const StoredArchive> archive;
    };
    static constexpr std::size_t kMostRecent = 16;
    static std::vector<Recent> s_recent; // the last used at the end

    const auto place = findPlace(path);
    if (!place)
        return nullptr;
    {
        const std::lock_guard guard(s_lock);
        const auto known = std::find_if(s_recent.begin(), s_recent.end(),
                                        [&](const Recent& recent) { return recent.place == *place; });
        if (known != s_recent.end())
        {
            // Moves the hit to the end: with A, B, C, a hit on A leaves B, C, A. So the front is
            // what was used longest ago, and goes first when the list is full.
            std::rotate(known, known + 1, s_recent.end());
            return s_recent.back().archive;
        }
    }

    const auto stored = StoredFile::open(*place);
    const auto file = stored ? stored->unpacked() : std::nullopt;
    if (!file)
        return nullptr;
    auto archive = std::make_shared<StoredArchive>();
    archive->m_file = *file;
    archive->m_bytes.resize(Archive::kHeadSize);
    archive->m_bytes.resize(file->readStored(0, archive->m_bytes));
    // The head tells how long the whole directory is. A length beyond the file's own is not read,
    // so a damaged head cannot ask for more memory than the file is long; Archive::open then gets
    // the head alone.
    if (const std::uint64_t size = Archive::directorySize(archive->m_bytes); size <= file->storedSize())
    {
        archive->m_bytes.resize(std::max<std::uint64_t>(size, archive->m_bytes.size()));
        archive->m_bytes.resize(file->readStored(0, archive->m_bytes));
    }
    archive->m_directory = Archive::open(archive->m_bytes, file->name(), file->storedSize());
    if (!archive->m_directory)
        return nullptr;

    const std::lock_guard guard(s_lock);
    if (s_recent.size() == kMostRecent)
        s_recent.erase(s_recent.begin());
    s_recent.push_back({*place, archive});
    return archive;
}

const StoredArchive* APP_openresolved(std::string_view path)
{
    auto archive = StoredArchive::open(path);
    const std::lock_guard guard(s_lock);
    // The list holds a share of the archive, so the pointer stays good until FILE_closebig, even
    // when s_recent has dropped the archive.
    return archive ? s_openForNames.emplace_back(std::move(archive)).get() : nullptr;
}

void FILE_closebig(const StoredArchive* archive)
{
    const std::lock_guard guard(s_lock);
    const auto open = std::find_if(s_openForNames.rbegin(), s_openForNames.rend(),
                                   [&](const auto& known) { return known.get() == archive; });
    // The base() of a reverse iterator is one element further on, so next(open).base() is the
    // entry itself. With A, B, A, closing A leaves A, B: a close undoes one opening, the latest.
    if (open != s_openForNames.rend())
        s_openForNames.erase(std::next(open).base());
}
