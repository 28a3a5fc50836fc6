// The match's parameters (match/core/setup.h) as a block that the host of a linked game sends.
#pragma once

#include "match/core/setup.h"

#include <cstddef>
#include <span>
#include <vector>

std::vector<std::byte> MATCHSETUP_pack(const MatchSetup& setup);
// Returns false, and changes nothing, if the block has another length or a value that no match has.
bool MATCHSETUP_unpack(std::span<const std::byte> block, MatchSetup& setup);
