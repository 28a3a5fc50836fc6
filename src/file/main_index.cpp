// The index: "VORN", version, number of archives, number of files, then
//
//     an archive: its name and size
//     a file: its path, archive, offset, stored size, unpacked size
//
// Words have the high byte first; a text is its length in a word, then its bytes.
#include "file/main_index.h"

#include "file/files.h"
#include "file/paths.h"
#include "system/byte_order.h"
#include "system/print.h"

// build writes the index and open reads the same layout back, so neither can change its order of
// words without the other. open takes the words through IndexReader, keeps each archive as a
// StoredFile and checks each entry against its archive's size. find then turns a name into an
// entry, and file turns that entry into a piece of the archive. These two rely on the checks that
// open made.
static constexpr std::uint32_t kMagic = 0x564F524E, kVersion = 1;

namespace
{

// Takes the index apart from front to back. What lies behind the end reads as 0 and "".
class IndexReader
{
public:
    explicit IndexReader(std::string_view index) : m_rest(index) {}

    std::uint32_t word()
    {
        const std::string_view bytes = take(4);
        return bytes.empty() ? 0 : BYTES_readBig<std::uint32_t>(std::as_bytes(std::span(bytes)).data());
    }
    std::string text() { return std::string(take(word())); }
    bool atEnd() const { return m_good && m_rest.empty(); }
    bool good() const { return m_good; }

private:
    // The first read that goes too far clears m_good for the reader's whole life, and later reads
    // yield nothing even if they would fit. With 3 bytes left, word() gives 0 and the 3 bytes
    // stay. So callers can read several values in a row and ask good() or atEnd() afterwards.
    std::string_view take(std::size_t size)
    {
        m_good &= size <= m_rest.size();
        if (!m_good)
            return {};
        const std::string_view bytes = m_rest.substr(0, size);
        m_rest.remove_prefix(size);
        return bytes;
    }

    std::string_view m_rest;
    bool m_good = true;
};

} // namespace

std::shared_ptr<const MainIndex> MainIndex::open(std::string_view path)
{
    const auto text = FILE_readtext(path);
    if (!text)
    {
        PRINT_message("MainIndex::open - %.*s cannot be read\n", int(path.size()), path.data());
        return nullptr;
    }
    const auto refuse = [&](const std::string& why)
    {
        PRINT_message("MainIndex::open - %.*s: %s\n", int(path.size()), path.data(), why.c_str());
        return nullptr;
    };
    IndexReader reader(*text);
    if (reader.word() != kMagic || reader.word() != kVersion)
        return refuse("not an index");
    const std::uint32_t archives = reader.word(), files = reader.word();

    auto index = std::make_shared<MainIndex>();
    // Archives are looked for beside the index: "data/vorn.fat" gives "data/". Without a slash
    // npos + 1 is 0, and the folder is empty.
    const std::string_view folder = path.substr(0, path.find_last_of("/\\") + 1);
    // The count comes from the file and may be anything up to 4294967295; good() ends the loop
    // soon after the bytes run out.
    for (std::uint32_t i = 0; i < archives && reader.good(); ++i)
    {
        const std::string name = reader.text();
        const std::uint32_t size = reader.word();
        const auto archive = StoredFile::open(std::string(folder) + name);
        if (!archive || archive->storedSize() != size)
            return refuse(name + " is missing or of another size");
        index->m_archives.push_back(*archive);
    }
    for (std::uint32_t i = 0; i < files && reader.good(); ++i)
    {
        std::string name = reader.text();
        // Braces make the four reads happen from left to right, in the order of the fields; the
        // arguments of a function call would have no such order.
        const MainFile file{reader.word(), reader.word(), reader.word(), reader.word()};
        // The sum needs 64 bits: offset 0xFFFFFFF0 and size 0x20 would wrap to 0x10 in 32 bits and
        // pass.
        if (file.archive >= index->m_archives.size() ||
            std::uint64_t(file.offset) + file.storedSize > index->m_archives[file.archive].storedSize())
            return refuse(name + " lies outside");
        // When a name occurs twice emplace keeps the first entry, so an earlier archive wins over
        // a later one.
        index->m_files.emplace(std::move(name), file);
    }
    // Bytes left over behind the last file are refused too, not only missing ones.
    return reader.atEnd() ? index : refuse("cut or damaged");
}

// Keys are compared exactly, which works because build stores normal names. The pointer leads into
// m_files and lives as long as the index.
const MainFile* MainIndex::find(std::string_view name) const
{
    const std::string wanted = FILE_normalname(name);
    auto found = m_files.find(wanted);
    if (found == m_files.end())
        found = m_files.find("data/" + wanted);
    return found == m_files.end() ? nullptr : &found->second;
}

StoredFile MainIndex::file(const MainFile& file, std::string_view name) const
{
    // Nothing is checked here: the entry has to come from this same index, where open has tested
    // its archive number and range.
    return m_archives[file.archive].piece(file.offset, file.storedSize, std::string(name));
}

std::vector<std::byte> MainIndex::build(std::span<const std::string> archives)
{
    // The archives' list precedes the files in the index, but one pass over the archives yields
    // both, and the count is known only at the end. Hence two buffers, joined behind the header.
    std::vector<std::byte> names, files;
    std::uint32_t count = 0;
    const auto word = [](std::vector<std::byte>& to, std::uint64_t value)
    {
        to.resize(to.size() + 4);
        BYTES_writeBig<std::uint32_t>(&to[to.size() - 4], std::uint32_t(value));
    };
    const auto text = [&](std::vector<std::byte>& to, std::string_view value)
    {
        word(to, value.size());
        const auto bytes = std::as_bytes(std::span(value));
        to.insert(to.end(), bytes.begin(), bytes.end());
    };
    for (std::size_t number = 0; number < archives.size(); ++number)
    {
        const auto archive = StoredArchive::open(archives[number]);
        if (!archive)
            return {};
        text(names, FILE_filename(archives[number]));
        word(names, archive->file().storedSize());
        for (std::uint32_t i = 0; i < archive->directory().count(); ++i, ++count)
        {
            const ArchiveMember member = archive->directory().member(i);
            text(files, FILE_normalname(member.name));
            // The order of MainFile's fields. The first is the place in `archives`, which is also
            // the place in m_archives after open.
            for (const std::uint64_t value : {std::uint64_t(number), std::uint64_t(member.offset),
                                              std::uint64_t(member.size), archive->member(i).size()})
                word(files, value);
        }
    }
    std::vector<std::byte> index;
    word(index, kMagic);
    word(index, kVersion);
    word(index, archives.size());
    word(index, count);
    index.insert(index.end(), names.begin(), names.end());
    index.insert(index.end(), files.begin(), files.end());
    return index;
}
