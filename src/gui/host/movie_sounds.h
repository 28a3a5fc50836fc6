// The sounds of a movie: a sound bank, and a table that tells which of its sounds each sound character of the
// movie is. They lie in the movie's archive as NAME.asf and NAME_lut.
#pragma once

#include "gui/host/movie_files.h"

#include <span>
#include <string_view>

// Without a bank, or while nothing can be heard, the movie is silent. Damaged sounds are refused with a
// message.
void KivAuxLoadSound(KivAuxMovieSlot& slot, std::span<std::byte> bank, std::span<const std::byte> table,
                     std::string_view movie);
void KivAuxReleaseSounds(KivAuxMovieSlot& slot);

// The player's callbacks.
KivHandle KivAuxImportSound(void* slot, int character);
void KivAuxPlaySound(KivHandle sound); // nothing for 0
void KivAuxPlaySoundById(void* slot, int negatedId);
