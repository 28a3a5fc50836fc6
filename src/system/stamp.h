// Makes ids for saved files.
#pragma once

#include <cstdint>

// Returns an id with the local time in the low word and a random number from RAND_next() in the high one. It
// can't serve as a date, because its 6 bits for the year wrap round.
std::uint64_t TIME_stamp();
