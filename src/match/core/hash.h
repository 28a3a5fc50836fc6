// A number that tells whether two matches are the same: linked machines and tests compare it.
#pragma once

#include <cstdint>

std::uint64_t MATCH_hash();
