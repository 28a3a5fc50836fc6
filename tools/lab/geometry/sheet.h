// The picture of lab geometry --png.
#pragma once

#include <cstdint>
#include <string>

namespace Lab
{

// Draws a field for each two classes. False, with a message, if the file cannot be written.
bool drawGeometrySheet(const std::string& file, std::uint32_t seed);

} // namespace Lab
