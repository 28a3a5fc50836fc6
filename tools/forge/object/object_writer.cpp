/*
 * Collects records in one growing block of data and writes them out as a 32-bit ELF object file
 * that can be relocated. Adding returns an offset into that block, and names and references are
 * kept in lists that use such offsets. Nothing is laid out before write(), which turns the lists
 * into symbol and relocation tables and leaves the writer unchanged.
 */
#include "forge/object/object_writer.h"

#include "qvgl/object/object_file.h"
#include "system/byte_order.h"

using namespace std::literals;

namespace Forge
{

// Symbols 0 and 1 are none and the data's start.
static constexpr std::uint32_t kStart = 1, kFirstNamed = 2;

static constexpr std::string_view kSectionNames = "\0.data\0.rel.data\0.symtab\0.strtab\0.shstrtab\0"sv;

static std::string typed(std::string_view type, std::string_view name)
{
    return type.empty() ? std::string(name) : "__" + std::string(type) + ":::" + std::string(name);
}

ObjectWriter::At ObjectWriter::addBytes(std::span<const std::byte> bytes, std::size_t alignment)
{
    // Rounds the size up to the next multiple, with zeros in the gap: at 20 bytes and alignment
    // 16, the new record starts at 32. The alignment must not be 0.
    m_data.resize((m_data.size() + alignment - 1) / alignment * alignment);
    const At at = At(m_data.size());
    m_data.insert(m_data.end(), bytes.begin(), bytes.end());
    return at;
}

ObjectWriter::At ObjectWriter::addText(std::string_view text)
{
    const At at = addBytes(std::as_bytes(std::span(text)), 1);
    m_data.push_back({});
    return at;
}

void ObjectWriter::name(std::string_view type, std::string_view name, At at)
{
    m_symbols.push_back({typed(type, name), at, true});
}

void ObjectWriter::set(At at, std::uint32_t word)
{
    BYTES_writeLittle<std::uint32_t>(&m_data[at], word);
}

void ObjectWriter::refer(At reference, At to)
{
    set(reference, to);
    // The word holds the offset and the symbol is the start of the data, so the linker gets the
    // final address by adding the two.
    m_references.push_back({reference, kStart});
}

void ObjectWriter::refer(At reference, std::string_view type, std::string_view name)
{
    // A name outside gets one symbol however often it is referred to. Its number counts the two
    // fixed symbols in front, so the first entry of m_symbols is number 2; write() must keep that
    // order.
    const auto [at, isNew] =
        m_outside.emplace(typed(type, name), std::uint32_t(m_symbols.size()) + kFirstNamed);
    if (isNew)
        m_symbols.push_back({at->first, 0, false});
    m_references.push_back({reference, at->second});
}

std::vector<std::byte> ObjectWriter::write() const
{
    constexpr std::uint16_t none = 0, data = 1, pointers = 2, symbols = 3, strings = 4, names = 5, count = 6;
    std::array<ObjectSection, count> sections;
    // Room for the header, which is filled in last because it needs the offset of the section
    // table.
    std::vector<std::byte> file(sizeof(ObjectHeader));
    const auto add = [&](std::uint16_t index, ObjectSection::Type type, std::string_view name,
                         std::span<const std::byte> bytes)
    {
        file.resize((file.size() + 15) / 16 * 16);
        // The search finds the first match, so ".data" must stand before ".rel.data", which
        // contains it.
        sections[index] = {.name = std::uint32_t(kSectionNames.find(name)),
                           .type = type,
                           .offset = std::uint32_t(file.size()),
                           .size = std::uint32_t(bytes.size()),
                           .alignment = 16};
        file.insert(file.end(), bytes.begin(), bytes.end());
    };

    std::vector<ObjectSymbol> table(kFirstNamed);
    // Info 3 marks a local symbol that stands for a section, here the data.
    table[kStart] = {.info = 3, .section = data};
    std::string texts(1, '\0');
    for (const Symbol& symbol : m_symbols)
    {
        // The name's offset is taken before its text is appended. A symbol of another file has
        // section 0, which leaves it undefined for the linker to find.
        table.push_back({.name = std::uint32_t(texts.size()),
                         .value = symbol.at,
                         .info = 0x11, // an object for everybody
                         .section = symbol.own ? data : none});
        texts.append(symbol.name).push_back('\0');
    }
    std::vector<ObjectRelocation> relocations;
    for (const Reference& reference : m_references)
        relocations.push_back({reference.at, reference.symbol << 8 | ObjectRelocation::address});

    add(data, ObjectSection::data, ".data", m_data);
    add(pointers, ObjectSection::relocations, ".rel.data", std::as_bytes(std::span(relocations)));
    add(symbols, ObjectSection::symbols, ".symtab", std::as_bytes(std::span(table)));
    add(strings, ObjectSection::strings, ".strtab", std::as_bytes(std::span(texts)));
    sections[pointers].link = symbols;
    sections[pointers].target = data;
    sections[pointers].entrySize = sizeof(ObjectRelocation);
    sections[symbols].link = strings;
    sections[symbols].target = kFirstNamed; // the first one that others see
    sections[symbols].entrySize = sizeof(ObjectSymbol);
    sections[data].flags = 3; // kept in memory, written to
    add(names, ObjectSection::strings, ".shstrtab", std::as_bytes(std::span(kSectionNames)));
    file.resize((file.size() + 15) / 16 * 16);

    ObjectHeader header;
    header.sections = std::uint32_t(file.size());
    header.sectionCount = count;
    header.nameSection = names;
    std::memcpy(file.data(), &header, sizeof header);
    const auto heads = std::as_bytes(std::span(sections));
    // The section table goes in only now, when links, targets and flags are set.
    file.insert(file.end(), heads.begin(), heads.end());
    return file;
}

} // namespace Forge
