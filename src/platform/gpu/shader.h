// Compiles and links GLSL shaders.
#pragma once

#include <cstdint>
#include <string>

// Returns OpenGL's name of the program, or 0 if a shader is faulty; `problem` then holds the compiler's
// message.
std::uint32_t GPU_link(const std::string& vertices, const std::string& pixels, std::string& problem);
