// Hash tables by name, for scene bindings, animations, sequences and cameras. They grow as needed; a look-up
// doesn't allocate.
#pragma once

#include "system/name_hash.h"

#include <functional>
#include <string>
#include <type_traits>
#include <unordered_map>

namespace System
{

struct NameHash
{
    using is_transparent = void;
    std::size_t operator()(std::string_view name) const { return NAME_hash(name); }
};

template<class Value>
using HASHTABLE = std::unordered_map<std::string, Value, NameHash, std::equal_to<>>;

} // namespace System

// Replaces the value if the name exists.
template<class Value>
void HASHTABLE_insert(System::HASHTABLE<Value>& table, std::string_view name,
                      std::type_identity_t<Value> value)
{
    table.insert_or_assign(std::string(name), std::move(value));
}

// Returns a default-constructed Value (0, null) if the name doesn't exist.
template<class Value>
Value HASHTABLE_find(const System::HASHTABLE<Value>& table, std::string_view name)
{
    const auto at = table.find(name);
    return at == table.end() ? Value{} : at->second;
}

template<class Value>
bool HASHTABLE_remove(System::HASHTABLE<Value>& table, std::string_view name)
{
    const auto at = table.find(name);
    if (at == table.end())
        return false;
    table.erase(at);
    return true;
}
