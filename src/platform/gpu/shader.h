// Compiles GLSL.
#pragma once

#include <cstdint>
#include <string>

// OpenGL's name of the program; 0 when a text is wrong, and `problem` then says where.
std::uint32_t GPU_link(const std::string& vertices, const std::string& pixels, std::string& problem);
