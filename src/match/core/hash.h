// A checksum over the whole match state and the random generators. Linked machines and tests compare it.
#pragma once

#include <cstdint>

std::uint64_t MATCH_hash();
