// The tags of memory blocks. A block stores its tag's number; these functions convert between number and
// text.
#pragma once

#include <cstdint>
#include <string_view>

// Returns the same number for the same text during the whole run. Any thread may call it.
std::uint32_t MEMTAG_number(std::string_view text);
std::string_view MEMTAG_text(std::uint32_t number);
