// Makes a movie's image usable where it lies, and turns it back into the very bytes of its file, so that an
// archive that stays in memory can serve it again. The load requests call these.
#pragma once

#include "kiv/image/records.h"

#include <string_view>

// For images that have passed KivCheckMovie. Asks the host for shapes, sounds and bitmaps, makes the values
// of the scripts, and requests the movies that it imports from.
KivMovie& KivRelocateMovie(std::span<std::byte> movieImage, std::span<const std::byte> constantImage,
                           void* hostData);
bool KivImportsReady(const KivMovie& movie);
// Once they are: fills the imports' slots. One that is not exported stays empty, with a message.
void KivBindMovie(KivMovie& movie, void* hostData);
void KivUnrelocateMovie(KivMovie& movie, std::span<std::byte> movieImage);

const KivCharacter* KivFindExport(const KivMovie& movie, std::string_view symbol); // spelt exactly; or null
