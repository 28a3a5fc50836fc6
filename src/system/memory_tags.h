// The names under which memory is allocated. A block holds its name's number; memory.cpp asks for both ways.
#pragma once

#include <cstdint>
#include <string_view>

// The same number for the same text, from any thread, for the whole run.
std::uint32_t MEMTAG_number(std::string_view text);
std::string_view MEMTAG_text(std::uint32_t number);
