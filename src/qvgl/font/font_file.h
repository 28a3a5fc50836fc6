// Loads font files (.fnt), which `forge font` writes, and provides the two built-in fonts.
#pragma once

#include "qvgl/font/font.h"

#include <span>

// These return an unprepared font, or null, with one message that names the source, for a damaged file.
Font* FONT_openFile(std::span<std::byte> image, std::string_view source); // image in the memory region
Font* FONT_loadFile(std::string_view path);                               // freed with MEM_free

// The two built-in fonts. The program ends when their files are missing. Each is read at its first use and
// stays until the shutdown.
Font& FONT_getDefault(); // small, for figures and messages; prepared by the hooks that are set at first use
void FONT_shutdownDefault();
Font& FONT_getMatchFont(); // has all letters of the players' names; the font buffers prepare it
