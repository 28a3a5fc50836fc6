// Rooms, people and rankings by their names. "Ann", "ANN" and "a n n" are one name: case, blanks and all
// characters outside ASCII make no difference.
#pragma once

#include "system/text.h"

#include <string>
#include <unordered_map>

struct KeyTableHash
{
    using is_transparent = void;
    std::size_t operator()(std::string_view name) const;
};

struct KeyTableEqual
{
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const;
};

// An item stays at its address until it is removed.
template<class Item>
using KeyTable = std::unordered_map<std::string, Item, KeyTableHash, KeyTableEqual>;

// The same for items with a number.
template<class Item>
using NumberTable = std::unordered_map<std::int32_t, Item>;

// Works with both. Returns null if there is no such item.
template<class Table, class Key>
typename Table::mapped_type* KeyTableFind(Table& table, const Key& key)
{
    const auto at = table.find(key);
    return at == table.end() ? nullptr : &at->second;
}
