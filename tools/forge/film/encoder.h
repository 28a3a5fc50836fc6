// Encodes the pictures of a film for the game's video codec (src/snd/video/codec.h).
#pragma once

#include "forge/shape/picture.h"
#include "snd/video/codec.h"

namespace Forge
{

// Luma and chroma of a picture, whose sides must be multiples of 16.
AV::FRAME toFrame(const Picture& picture);

enum class FramePattern
{
    keysAlone, // for comparison: every frame stands by itself
    predicted  // a key frame every two seconds; every second frame between them is disposable
};
struct FilmCoding
{
    int rate = 25;     // frames a second
    int quantiser = 6; // 1 to 127; higher is smaller and coarser
    FramePattern pattern = FramePattern::predicted;
};
// Returns a chunk for each frame. Works on all processors.
std::vector<std::vector<std::byte>> encodeFilm(const std::vector<AV::FRAME>& frames,
                                               const FilmCoding& coding);

} // namespace Forge
