// Links an object file into the running program: models, render methods, skeletons and animation banks come
// as such files. Their pointers are made true, then each object is prepared as its type asks for (symbols.h),
// and callers find it by type and name.
//
//     DynamicLoader file(image, "data/cmn/model/ball.o");
//     auto* ball = static_cast<Model*>(file.GetAddr("Model", "ball"));
//
// A name that a file lacks is looked for in the files loaded before it, the latest first, then among the
// program's own variables. A damaged file is refused whole, with one message: then it has no symbols.
#pragma once

#include "system/ref.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

class DynamicLoader
{
public:
    // The image lies in the memory region, is written to, and stays as long as anything of it is used.
    DynamicLoader(std::span<std::byte> image, std::string_view source);
    ~DynamicLoader();
    DynamicLoader(const DynamicLoader&) = delete;
    DynamicLoader& operator=(const DynamicLoader&) = delete;

    struct Symbol
    {
        std::string_view name, type;
        Ref<void> address; // null when nobody has it
        bool own;          // not another file's or the program's
    };
    std::span<const Symbol> symbols() const { return m_symbols; }

    void* GetAddr(std::string_view type, std::string_view name) const; // null when there is none
    // The next symbol of a type; the index goes behind it. Null at the end.
    const Symbol* FindSymbol(std::string_view type, std::size_t& index) const;

    // Files loaded later do not find these symbols any more, nor does anybody here. The objects stay.
    void Unload();

    // For those that prepare an object: whether so many of them lie there, inside this file, and what to say
    // of a damaged one.
    template<class T>
    bool holds(const T* first, std::uint64_t count = 1) const
    {
        return holds(first, count * sizeof(T), alignof(T));
    }
    std::span<const std::byte> bytesFrom(const void* place) const; // to the file's end; none outside it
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
    std::string_view link(const File& file); // what is wrong
    std::string_view relocate(const Section& relocations, std::span<std::byte> target);
    void resolve();
    Ref<void> findElsewhere(const Symbol& symbol);
    Ref<void> findOwn(std::string_view name) const;
    std::span<const std::uint32_t> named(std::string_view name) const;
    void prepare(bool renderMethods);
    void dispose();

    std::span<std::byte> m_image;
    std::string m_source;
    bool m_refused = false;
    std::vector<Symbol> m_symbols;
    std::vector<std::uint32_t> m_byName; // their numbers
    std::vector<Prepared> m_prepared;
    std::vector<Made> m_made;
};
