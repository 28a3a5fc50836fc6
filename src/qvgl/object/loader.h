// Links an object file into the running program: models, render methods, skeletons and animation banks come
// as such files. The loader relocates their references, then calls the constructor that is registered for
// each symbol's type (symbols.h). Callers find the objects by type and name:
//
//     DynamicLoader file(image, "data/cmn/model/ball.o");
//     auto* ball = static_cast<Model*>(file.GetAddr("Model", "ball"));
//
// An imported name is looked up in the files loaded earlier, the latest first, then among the program's
// global symbols. A damaged file is refused whole, with one message; it then has no symbols.
#pragma once

#include "system/ref.h"

#include <array>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class DynamicLoader
{
public:
    struct Options
    {
        // The rest of a file that is split in two. If it holds only relocations, symbols and their names, it
        // may be freed after Unload.
        std::span<std::byte> secondBlock;
        bool deferResolve = false; // the caller calls Resolve later
    };

    // The image lies in the memory region, is written to, and must stay while any of its objects is used.
    // `source` names the file in messages.
    DynamicLoader(std::span<std::byte> image, std::string_view source);
    DynamicLoader(std::span<std::byte> firstBlock, std::string_view source, const Options& options);
    ~DynamicLoader();
    DynamicLoader(const DynamicLoader&) = delete;
    DynamicLoader& operator=(const DynamicLoader&) = delete;

    // Looks up the imports, relocates and constructs the objects. Later calls do nothing.
    void Resolve();

    // An import whose name begins so describes an object that the loader makes (symbols.h).
    static constexpr std::string_view kRuntimePrefix = "RUNTIME_ALLOC::";

    struct Symbol
    {
        std::string_view name, type;
        Ref<void> address;       // null for an import that was not found
        bool own;                // defined in one of this file's sections
        bool absolute = false;   // the file gives the address itself, so nothing is known to lie there
        std::uint32_t count = 1; // of the objects made for a "RUNTIME_ALLOC::" name
    };
    std::span<const Symbol> symbols() const { return m_symbols; }

    void* GetAddr(std::string_view type, std::string_view name) const; // null when there is none
    // Returns the next symbol of a type from the index on, and moves the index past it. Null at the end.
    const Symbol* FindSymbol(std::string_view type, std::size_t& index) const;

    // Drops the symbols, so that neither this loader nor later files find them. The objects stay.
    void Unload();

    // Records a place that holds a reference made at load time. Returns its index in patchAddresses().
    std::size_t AddPatchAddress(Ref<void> place);
    std::span<const Ref<void>> patchAddresses() const { return m_patchAddresses; }

    // For constructors: returns whether `count` aligned objects at this address lie inside the file.
    template<class T>
    bool holds(const T* first, std::uint64_t count = 1) const
    {
        return holds(first, count * sizeof(T), alignof(T));
    }
    bool holdsText(const char* text) const; // with its terminator
    // Returns the bytes from this place to the block's end; none outside the file.
    std::span<const std::byte> bytesFrom(const void* place) const;
    // For constructors: reports the file as damaged and unloads it.
    void refuse(std::string_view why);

private:
    struct Prepared
    {
        void* object;
        void (*destruct)(void* object);
    };
    struct Made
    {
        Ref<void> objects;
        std::uint32_t count;
        void (*destruct)(void* objects, std::uint32_t count);
    };
    struct File;
    struct Section;

    bool holds(const void* from, std::uint64_t size, std::size_t alignment) const;
    // These two return what is wrong with the file, or nothing.
    std::string_view readSymbols();
    std::string_view relocate(const Section& relocations, std::span<std::byte> target);
    void findImports();
    void findElsewhere(Symbol& symbol);
    Ref<void> findOwn(std::string_view name) const;
    std::span<const std::uint32_t> named(std::string_view name) const;
    void prepare(bool renderMethods);
    void dispose();

    std::array<std::span<std::byte>, 2> m_blocks;
    std::unique_ptr<File> m_file; // until it is resolved
    std::string m_source;
    bool m_refused = false;
    std::vector<Symbol> m_symbols;
    std::vector<std::uint32_t> m_byName; // indices into m_symbols
    std::vector<Prepared> m_prepared;
    std::vector<Made> m_made;
    std::vector<Ref<void>> m_patchAddresses;
};
