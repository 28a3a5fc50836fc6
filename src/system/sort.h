// Sorting where players can notice the order of equals: who comes first among receivers at the same distance.
#pragma once

#include <cstdint>
#include <span>

// The highest key first; each value moves with its key. Equal keys end in an order that only this sort gives:
// matches depend on it.
void SORT_shellpairs(std::span<std::int32_t> keys, std::span<std::int32_t> values);
