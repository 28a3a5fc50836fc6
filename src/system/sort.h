// The sort for cases where players can notice the order of equal elements, such as receivers of a pass at the
// same distance.
#pragma once

#include <cstdint>
#include <span>

// Sorts by descending key; each value moves with its key. Matches depend on the order that this very
// algorithm gives to equal keys.
void SORT_shellpairs(std::span<std::int32_t> keys, std::span<std::int32_t> values);
