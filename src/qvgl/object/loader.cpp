/*
 * Links an ELF object file in place: sections, names and addresses refer to the caller's blocks,
 * and relocation writes into them. The constructor reads the section heads and symbols and enters
 * the loader in s_loaded, where other loaders look for definitions. Resolve then finds imports,
 * relocates and constructs objects, in that order, since each step uses the results of the one
 * before. Faults end in refuse, which drops the symbols; objects constructed by then stay until
 * the destructor.
 */
#include "qvgl/object/loader.h"

#include "qvgl/object/debug_print.h"
#include "qvgl/object/object_file.h"
#include "qvgl/object/symbols.h"
#include "system/byte_order.h"

#include <numeric>
#include <optional>
#include <ranges>

using namespace std::literals;

// Never destroyed: loaders that static objects of other files own are unloaded at exit, in any order.
static auto& s_loaded = *new std::vector<const DynamicLoader*>;

// The head is a copy, but the data is a view, so what relocate writes through it changes the
// file's image.
struct DynamicLoader::Section
{
    ObjectSection head;
    std::span<std::byte> data; // inside the file

    template<class T>
    std::size_t count() const
    {
        // Rounds down, so an incomplete record at the end is ignored.
        return data.size() / sizeof(T);
    }
    template<class T>
    T at(std::size_t index) const
    {
        // Copied out because a record may lie at an unaligned place. The index is not tested here:
        // callers stay below count() or have checked the size before.
        T record;
        std::memcpy(&record, data.data() + index * sizeof(T), sizeof(T));
        return record;
    }
};

struct DynamicLoader::File
{
    std::string_view read(std::span<std::byte> image, std::span<std::byte> secondBlock); // what is wrong
    std::string_view sort(const Section& section, std::size_t index, std::string_view name);

    std::vector<Section> sections;
    // These point into `sections`, so they may be set only once that vector has stopped growing.
    const Section *symbols = nullptr, *strings = nullptr;
};

// Nothing when the text does not end inside the section.
static std::optional<std::string_view> textAt(std::span<const std::byte> data, std::uint32_t offset)
{
    if (offset >= data.size())
        return {};
    const auto* text = reinterpret_cast<const char*>(data.data()) + offset;
    // strnlen stops at the section's end, and a length equal to the rest means that no terminator
    // was found. In "abc" with its terminator, offset 1 gives "bc" and offset 4 gives nothing.
    const std::size_t length = strnlen(text, data.size() - offset);
    return length < data.size() - offset ? std::optional(std::string_view(text, length)) : std::nullopt;
}

std::string_view DynamicLoader::File::read(std::span<std::byte> image, std::span<std::byte> secondBlock)
{
    // Treats the two blocks as one file whose offsets run on. With blocks of 1000 and 500 bytes,
    // offset 1200 is byte 200 of the second. A range must lie within one block: 200 bytes from
    // offset 900 are refused. Subtracting the offset from the block size, instead of adding it to
    // the range's size, avoids an overflow.
    const auto part = [&](std::uint64_t offset, std::uint64_t size) -> std::optional<std::span<std::byte>>
    {
        const bool inSecond = offset >= image.size() && !secondBlock.empty();
        const std::span<std::byte> block = inSecond ? secondBlock : image;
        offset -= inSecond ? image.size() : 0;
        if (offset > block.size() || size > block.size() - offset)
            return {};
        return block.subspan(offset, size);
    };
    if (image.size() < sizeof(ObjectHeader))
        return "is too short";
    const auto header = Section{{}, image}.at<ObjectHeader>(0);
    const auto heads = part(header.sections, header.sectionCount * std::uint64_t(sizeof(ObjectSection)));
    // The second test also refuses a file with no sections, as no index is below 0.
    if (!heads || header.nameSection >= header.sectionCount)
        return "has no sections";

    for (std::size_t i = 0; i < header.sectionCount; ++i)
    {
        const auto head = Section{{}, *heads}.at<ObjectSection>(i);
        // These two types take up no bytes in the file, so their size is not held against the
        // block.
        const bool hasBytes = head.type != ObjectSection::none && head.type != ObjectSection::emptyData;
        const auto data = part(head.offset, hasBytes ? head.size : 0);
        // Resolve uses `target` as an index without testing it again. For other section types the
        // field is not used, so it may hold anything.
        if (!data || head.link >= header.sectionCount ||
            (head.type == ObjectSection::relocations && head.target >= header.sectionCount))
            return "has a section outside the file";
        sections.push_back({head, *data});
    }
    // A second pass, because the section that holds the names may come after the sections that it
    // names.
    for (std::size_t i = 0; i < sections.size(); ++i)
    {
        const auto name = textAt(sections[header.nameSection].data, sections[i].head.name);
        if (const auto fault = sort(sections[i], i, name.value_or("")); !fault.empty())
            return fault;
    }
    if (!symbols || !strings)
    {
        QVGL::DebugPrintf(0, "dlopen: Failed to find a symbol table. Aborting\n");
        return "cannot be linked";
    }
    return {};
}

// Picks out the symbol table and its strings by type and exact name, so other string tables are
// passed over. Most unsupported types are merely reported, and loading goes on.
std::string_view DynamicLoader::File::sort(const Section& section, std::size_t index, std::string_view name)
{
    const auto unsupported = [](const char* what)
    { QVGL::DebugPrintf(0, "dlopen: %s seen. Not supported.\n", what); };

    switch (section.head.type)
    {
    case ObjectSection::none:
    case ObjectSection::data:
    case ObjectSection::relocations:
    case ObjectSection::debugging:
    case ObjectSection::registers:
    case ObjectSection::toolNotes:
    case ObjectSection::moreToolNotes:
        break;
    case ObjectSection::symbols:
        if (name == ".symtab")
            symbols = &section;
        break;
    case ObjectSection::strings:
        if (name == ".strtab")
            strings = &section;
        break;
    // relocate reads records without addends. A section of the other kind that is not empty would
    // leave its pointers unrelocated, so the file is refused.
    case ObjectSection::relocationsWithAddends:
        if (section.head.size == 0)
            break;
        unsupported("non empty SHT_RELA section");
        return "cannot be linked";
    // Such a section has an empty data span, so readSymbols refuses a symbol that lies beyond its
    // start.
    case ObjectSection::emptyData:
        if (section.head.size != 0)
            unsupported("SHT_NOBITS section with data");
        break;
    case ObjectSection::hash:
    case ObjectSection::dynamic:
        unsupported("SHT_HASH section");
        break;
    case ObjectSection::sharedLibrary:
        unsupported("SHT_SHLIB section");
        break;
    case ObjectSection::dynamicSymbols:
        unsupported("SHT_DYNSYM section");
        break;
    default:
        QVGL::DebugPrintf(0, "Unknown section type %d (section %d). Aborting dynamic loading.\n",
                          int(section.head.type), int(index));
    }
    return {};
}

DynamicLoader::DynamicLoader(std::span<std::byte> image, std::string_view source)
    : DynamicLoader(image, source, Options())
{
}

DynamicLoader::DynamicLoader(std::span<std::byte> firstBlock, std::string_view source, const Options& options)
    : m_blocks{firstBlock, options.secondBlock}, m_file(std::make_unique<File>()), m_source(source)
{
    const auto isInRegion = [](std::span<std::byte> block)
    { return MEM_contains(block.data(), block.size()); };
    // Relocated words and Ref hold 32-bit offsets rather than full pointers, so both blocks must
    // lie in the memory region.
    auto fault = isInRegion(m_blocks[0]) && (m_blocks[1].empty() || isInRegion(m_blocks[1]))
                     ? m_file->read(m_blocks[0], m_blocks[1])
                     : "lies outside the region"sv;
    if (fault.empty())
        fault = readSymbols();
    if (!fault.empty())
    {
        refuse(fault);
        return;
    }
    // Entered before Resolve, so that files loaded while this one is deferred can already find its
    // definitions.
    s_loaded.push_back(this);
    if (!options.deferResolve)
        Resolve();
}

void DynamicLoader::Resolve()
{
    // Taking the file out of the member makes later calls return at once. It also keeps the
    // sections alive in the loop below when refuse calls Unload, which resets m_file.
    const std::unique_ptr<File> file = std::move(m_file);
    if (!file)
        return;
    findImports();
    // The whole file is relocated before the first constructor runs, as constructors follow
    // references into other sections.
    for (const Section& section : file->sections)
        if (section.head.type == ObjectSection::relocations)
            if (const auto fault = relocate(section, file->sections[section.head.target].data);
                !fault.empty())
                return refuse(fault);
    prepare(true); // render methods first, as the others refer to them
    prepare(false);
}

DynamicLoader::~DynamicLoader()
{
    // The symbols go first, so that no other loader can find an object that is being destroyed.
    Unload();
    dispose();
}

void DynamicLoader::refuse(std::string_view why)
{
    // Several checks may fail in turn, but the first one is reported and the others are silent.
    if (!std::exchange(m_refused, true))
        QVGL::ReportRefusal("DynamicLoader", m_source, why);
    Unload();
}

void DynamicLoader::Unload()
{
    // Clears the symbols but keeps m_blocks, m_prepared and m_made: holds still works, and dispose
    // can still destroy the objects. Spans from symbols() and pointers from FindSymbol are invalid
    // afterwards.
    std::erase(s_loaded, this);
    m_symbols.clear();
    m_byName.clear();
    m_file.reset();
}

std::size_t DynamicLoader::AddPatchAddress(Ref<void> place)
{
    m_patchAddresses.push_back(place);
    return m_patchAddresses.size() - 1;
}

bool DynamicLoader::holds(const void* from, std::uint64_t size, std::size_t alignment) const
{
    const std::span<const std::byte> rest = bytesFrom(from);
    // The test of data() matters for a size of 0, which would otherwise pass for a place outside
    // the file. Null is refused too, so callers skip the check when a count is 0.
    return reinterpret_cast<std::uintptr_t>(from) % alignment == 0 && rest.data() && size <= rest.size();
}

bool DynamicLoader::holdsText(const char* text) const
{
    return textAt(bytesFrom(text), 0).has_value();
}

std::span<const std::byte> DynamicLoader::bytesFrom(const void* place) const
{
    const auto* begin = static_cast<const std::byte*>(place);
    // A block's end counts as inside, with no bytes left. If the second block directly follows the
    // first, that place is also the second's start, so the second is tried first and gives its
    // bytes.
    for (const std::span<std::byte> block : m_blocks | std::views::reverse)
        if (!block.empty() && begin >= block.data() && begin <= block.data() + block.size())
            return block.subspan(std::size_t(begin - block.data()));
    return {};
}

// "__Type:::name"
static DynamicLoader::Symbol parseName(std::string_view text)
{
    // "__Model:::ball" becomes the name "ball" of type "Model". Text without both marks is kept
    // whole as a name without a type.
    const std::size_t end = text.starts_with("__") ? text.find(":::", 2) : text.npos;
    if (end == text.npos)
        return {text, {}, {}, true};
    return {text.substr(end + 3), text.substr(2, end - 2), {}, true};
}

std::string_view DynamicLoader::readSymbols()
{
    const File& file = *m_file;
    const auto read = [&](const ObjectSymbol& entry) -> std::string_view
    {
        const auto text = textAt(file.strings->data, entry.name);
        if (!text)
            return "has a symbol without a name";
        m_symbols.push_back(parseName(*text));
        Symbol& symbol = m_symbols.back();
        // Section 0 marks an import, and an index past the table is one of ELF's reserved numbers,
        // so neither names a section of this file.
        symbol.own = entry.section > 0 && entry.section < file.sections.size();
        symbol.absolute = !symbol.own && entry.other == ObjectSymbol::kAbsolute;
        if (symbol.absolute)
            symbol.address = Ref<void>::fromOffset(entry.value);
        if (!symbol.own)
            return {};
        const std::span<std::byte> data = file.sections[entry.section].data;
        symbol.address = data.data() + entry.value;
        // A value equal to the size is accepted, as a label may mark a section's end: in 64 bytes,
        // 64 passes and 65 does not.
        return entry.value <= data.size() ? ""sv : "has a symbol outside its section"sv;
    };
    const std::size_t count = file.symbols->count<ObjectSymbol>();
    m_symbols.reserve(count);
    for (std::size_t i = 0; i < count; ++i)
        if (const auto fault = read(file.symbols->at<ObjectSymbol>(i)); !fault.empty())
            return fault;

    // Sorts indices and leaves m_symbols in file order, because relocations refer to symbols by
    // their position.
    m_byName.resize(count);
    std::iota(m_byName.begin(), m_byName.end(), 0);
    // If several symbols have the same name, the last one comes first.
    std::ranges::sort(m_byName, [&](std::uint32_t a, std::uint32_t b)
                      { return std::pair(m_symbols[a].name, b) < std::pair(m_symbols[b].name, a); });
    return {};
}

void DynamicLoader::findImports()
{
    constexpr std::size_t kMostShown = 32;
    std::vector<std::string_view> missing;
    for (Symbol& symbol : m_symbols)
    {
        // The first entry of an ELF symbol table has no name, and absolute symbols got their
        // address in readSymbols.
        if (symbol.own || symbol.absolute || symbol.name.empty())
            continue;
        findElsewhere(symbol);
        // Lists a name once and at most 32 names. A missing import does not refuse the file;
        // relocate turns the references to it into null.
        if (!symbol.address && missing.size() < kMostShown &&
            std::ranges::find(missing, symbol.name) == missing.end())
            missing.push_back(symbol.name);
    }
    if (missing.empty())
        return;
    std::string names;
    for (const std::string_view name : missing)
        names += "   " + std::string(name) + "\n";
    QVGL::DebugPrintf(0,
                      "\n------------------------------------\n"
                      "ERROR: DynamicLoader::Resolve - Failed to resolve the following undefined\n"
                      "relocation symbol(s):\n\n%s"
                      "\nPossible causes:\n"
                      "    - You forgot to add the symbol to the global symbol pool before loading\n"
                      "      this ELF.\n"
                      "    - You forgot to provide an address if using an address callback function.\n"
                      "    - You forgot to load another ELF that contains the symbol before loading\n"
                      "      this ELF.\n"
                      "      ie. forgot to load qvglrm.o before a model ELF.\n"
                      "    - There is a problem with the ELF file\n"
                      "------------------------------------\n\n",
                      names.c_str());
}

void DynamicLoader::findElsewhere(Symbol& symbol)
{
    // Compares names without types. findOwn passes over the other file's own imports, so an object
    // that was made for one file is not handed to another here.
    for (const DynamicLoader* other : s_loaded | std::views::reverse)
        if (other != this && !symbol.address)
            symbol.address = other->findOwn(symbol.name);
    if (!symbol.address)
        symbol.address = HASHTABLE_find(QVGL::gGlobalSymbols, symbol.name);

    const QVGL::RuntimeType type = HASHTABLE_find(QVGL::gRuntimeTypes, symbol.type);
    // Makes an object as the last resort. For "__T:::RUNTIME_ALLOC::x" the constructor registered
    // for "T" gets "x".
    if (symbol.address || !symbol.name.starts_with(kRuntimePrefix) || !type.construct)
        return;
    const auto made = type.construct(symbol.name.substr(kRuntimePrefix.size()), *this);
    // If nothing was made, there is nothing to destroy later, and the address stays null, so
    // findImports lists the name as missing.
    if (made.objects)
        m_made.push_back({made.objects, made.count, type.destruct});
    symbol.address = made.objects;
    symbol.count = made.count;
}

std::string_view DynamicLoader::relocate(const Section& relocations, std::span<std::byte> target)
{
    for (std::size_t i = 0; i < relocations.count<ObjectRelocation>(); ++i)
    {
        const auto relocation = relocations.at<ObjectRelocation>(i);
        if (relocation.type() != ObjectRelocation::address)
        {
            if (relocation.type() <= ObjectRelocation::relative)
                continue; // the others of the first four change nothing
            QVGL::DebugPrintf(0, "dlopen: Cannot deal with relocation type %d yet\n", int(relocation.type()));
            return "cannot be linked";
        }
        // The size is tested first because `target.size() - 4` would wrap for a shorter section.
        if (relocation.symbol() >= m_symbols.size() || target.size() < 4 ||
            relocation.offset > target.size() - 4)
            return "has a pointer outside its section";
        std::byte* word = target.data() + relocation.offset;
        const std::uint32_t base = m_symbols[relocation.symbol()].address.offset();
        // The word already holds the distance from the symbol: a symbol at offset 4096 and a word
        // of 8 give 4104. For a null base the distance is dropped too, or the result would look
        // like a real reference.
        const std::uint32_t behind = BYTES_readLittle<std::uint32_t>(word);
        // An import that nobody defines becomes null.
        BYTES_writeLittle<std::uint32_t>(word, base ? base + behind : 0);
    }
    return {};
}

std::span<const std::uint32_t> DynamicLoader::named(std::string_view name) const
{
    // The binary search relies on the order that readSymbols made. The result points into
    // m_byName, so Unload invalidates it.
    const auto found =
        std::ranges::equal_range(m_byName, name, {}, [&](std::uint32_t i) { return m_symbols[i].name; });
    return {found.begin(), found.end()};
}

Ref<void> DynamicLoader::findOwn(std::string_view name) const
{
    // Among equal names the later symbol comes first, so the last definition in the file is used.
    for (const std::uint32_t i : named(name))
        if (m_symbols[i].own)
            return m_symbols[i].address;
    return {};
}

void* DynamicLoader::GetAddr(std::string_view type, std::string_view name) const
{
    // Imports count as well once they have an address, so a caller can get an object that another
    // file defines.
    for (const std::uint32_t i : named(name))
        if (m_symbols[i].type == type && m_symbols[i].address)
            return m_symbols[i].address.get();
    return nullptr;
}

const DynamicLoader::Symbol* DynamicLoader::FindSymbol(std::string_view type, std::size_t& index) const
{
    // Start with index 0 and pass the same variable again to go on: a match at 4 leaves 5. Without
    // a match the index stays as it was. Imports are returned too, so the address may be null.
    for (std::size_t i = index; i < m_symbols.size(); ++i)
        if (m_symbols[i].type == type)
        {
            index = i + 1;
            return &m_symbols[i];
        }
    return nullptr;
}

void DynamicLoader::prepare(bool renderMethods)
{
    for (std::size_t i = 0; i < m_symbols.size(); ++i) // stops if a constructor refuses the file
    {
        // A copy, because a constructor that calls refuse clears m_symbols while the symbol is
        // still in use.
        const Symbol symbol = m_symbols[i];
        if (!symbol.own || (symbol.type == "RenderMethod") != renderMethods)
            continue;
        const QVGL::LoadableType type = HASHTABLE_find(QVGL::gLoadableTypes, symbol.type);
        if (!type.construct)
            continue;
        type.construct(symbol.address.get(), *this, symbol.name);
        // An object whose constructor refused the file is not listed, so its destructor will not
        // run. Those constructed before it stay listed.
        if (!m_refused)
            m_prepared.push_back({symbol.address.get(), type.destruct});
    }
}

void DynamicLoader::dispose()
{
    // Goes backwards, so that objects are destroyed before the render methods that they refer to.
    // The made objects come last, since they existed before the first constructor ran and prepared
    // objects may refer to them.
    for (const Prepared& prepared : m_prepared | std::views::reverse)
        if (prepared.destruct)
            prepared.destruct(prepared.object);
    for (const Made& made : m_made | std::views::reverse)
        if (made.destruct)
            made.destruct(made.objects.get(), made.count);
}
