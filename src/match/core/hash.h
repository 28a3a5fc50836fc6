// A checksum over the whole match state and the random generators. Linked machines and tests compare it.
#pragma once

#include <cstdint>
#include <vector>

std::uint64_t MATCH_hash();
// One checksum for each state of the match, in the order of match.cpp, and a last one for the random
// generators: they show what differs first.
std::vector<std::uint64_t> MATCH_hashStates();
