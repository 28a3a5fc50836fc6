// The identity of a saved file.
#pragma once

#include <cstdint>

// The local time in the low word, a random number in the high one. An identity, never a date: its years wrap.
// It draws from RAND_next.
std::uint64_t TIME_stamp();
