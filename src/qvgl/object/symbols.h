// The tables against which object files are linked. Models, skeletons, render methods and animation banks are
// object files whose pointers the DynamicLoader fills in: it looks here for variables of the program that a
// file names, and for the constructor and destructor of each type of object.
//
// A source file registers its own types:
//
//     static const QVGL::SymbolEntry kModel(QVGL::gLoadableTypes, "Model", {prepareModel, disposeOfModel});
//
// A variable that files may name lies in the memory region, since their pointers have 32 bits:
//
//     SymbolEntry viewMatrix(gGlobalSymbols, "QVGL::ViewPort::gpViewMatrix", &state->view);
#pragma once

#include "system/hash_table.h"
#include "system/print.h"
#include "system/ref.h"

class DynamicLoader;

namespace QVGL
{

using SymbolPool = System::HASHTABLE<Ref<void>>;

// A type whose objects are stored in the file. They are constructed in place once the whole file is
// relocated, and destructed before it is freed.
struct LoadableType
{
    void (*construct)(void* object, DynamicLoader& loader, std::string_view name);
    void (*destruct)(void* object);
};

// A type whose objects a file only describes by a text. They are allocated while the file is linked, and
// destroyed with its loader.
struct RuntimeType
{
    struct Made
    {
        Ref<void> objects;
        std::uint32_t count = 1;
    };
    Made (*construct)(std::string_view description, DynamicLoader& loader);
    void (*destruct)(void* objects, std::uint32_t count);
};

template<class Type>
using TypeRegistry = System::HASHTABLE<Type>;

inline SymbolPool gGlobalSymbols;
inline TypeRegistry<LoadableType> gLoadableTypes;
inline TypeRegistry<RuntimeType> gRuntimeTypes;

// Keeps a name registered in one of these tables for as long as the entry lives.
template<class Value>
class SymbolEntry
{
public:
    SymbolEntry(System::HASHTABLE<Value>& table, std::string_view name, std::type_identity_t<Value> value)
        : m_table(table), m_name(name)
    {
        if (!table.emplace(name, value).second)
            ERROR_report("QVGL::SymbolEntry - two owners of the name %s\n", m_name.c_str());
    }
    ~SymbolEntry() { m_table.erase(m_name); }
    SymbolEntry(const SymbolEntry&) = delete;
    SymbolEntry& operator=(const SymbolEntry&) = delete;

private:
    System::HASHTABLE<Value>& m_table;
    const std::string m_name;
};

} // namespace QVGL
