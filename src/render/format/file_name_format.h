// File names in a scene may hold fields that are filled with the values of scene variables, as in
// "kit_%d_%02d.fsh". A field is written as for printf: %d, %i, %u, %x or %X, with an optional 0 and a width
// of one digit. "%%" is a per cent sign.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

// Returns nothing if the format holds any other field, or if the numbers of fields and values differ. Without
// values the format is the name as it stands.
std::optional<std::string> SGSM_formatFileName(std::string_view format, std::span<const std::int32_t> values);
