// How an object file lies on disk: a relocatable file of 32 bits, little-endian. The loader reads it, forge
// writes it with the same records.
//
// A symbol's name carries its type: "__Model:::player" is the Model called player.
#pragma once

#include <array>
#include <cstdint>

struct ObjectHeader
{
    std::array<std::uint8_t, 16> identity = {0x7F, 'E', 'L', 'F', 1, 1, 1};
    std::uint16_t kind = 1, machine = 0;
    std::uint32_t version = 1, entry = 0, programHeaders = 0;
    std::uint32_t sections = 0; // the file offset of the section headers
    std::uint32_t flags = 0;
    std::uint16_t headerSize = 52, programHeaderSize = 0, programHeaderCount = 0, sectionHeaderSize = 40;
    std::uint16_t sectionCount = 0;
    std::uint16_t nameSection = 0; // the section that holds the sections' names
};
static_assert(sizeof(ObjectHeader) == 52);

struct ObjectSection
{
    enum Type : std::uint32_t
    {
        none,
        data,
        symbols, // ".symtab"
        strings, // ".strtab" names the symbols
        relocationsWithAddends,
        hash,
        dynamic,
        note,
        emptyData, // has a size and no bytes
        relocations,
        sharedLibrary,
        dynamicSymbols,
        debugging = 0x70000005, // these four are for other tools, and are ignored
        registers,
        toolNotes = 0x7FFFF420,
        moreToolNotes,
    };
    std::uint32_t name = 0;
    Type type = none;
    std::uint32_t flags = 0, address = 0, offset = 0, size = 0;
    std::uint32_t link = 0;   // the section of a symbol table's names or of the relocations' symbols
    std::uint32_t target = 0; // the section that relocations apply to
    std::uint32_t alignment = 0, entrySize = 0;
};
static_assert(sizeof(ObjectSection) == 40);

struct ObjectSymbol
{
    static constexpr std::uint8_t kAbsolute = 1; // in `other`: the value is an address in the memory region

    std::uint32_t name = 0;
    std::uint32_t value = 0; // the offset within its section
    std::uint32_t size = 0;
    std::uint8_t info = 0, other = 0;
    std::uint16_t section = 0; // 0 for an import from another file or the program
};
static_assert(sizeof(ObjectSymbol) == 16);

struct ObjectRelocation
{
    enum Type : std::uint32_t
    {
        none,
        half,
        address, // adds the symbol's address to the word
        relative,
    };

    std::uint32_t offset = 0;
    std::uint32_t info = 0; // the type in the low byte, and the symbol's number above it

    Type type() const { return Type(info & 0xFF); }
    std::uint32_t symbol() const { return info >> 8; }
};
static_assert(sizeof(ObjectRelocation) == 8);
