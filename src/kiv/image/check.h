// The door for a movie's two images. What passes here is trusted: every offset, index and jump leads to what
// it should, and no word belongs to two records, so that relocating one cannot spoil another.
#pragma once

#include <cstddef>
#include <span>

// What is wrong with them, or null. Changes nothing.
const char* KivCheckMovie(std::span<std::byte> movieImage, std::span<const std::byte> constantImage);
