// Paints a picture from a text in the paint language, which README.md in this folder describes. Formats call
// this for their own pictures; `forge paint` does it by hand.
#pragma once

#include "forge/forge.h"
#include "forge/paint/statement.h"
#include "forge/shape/picture.h"

namespace Forge
{

inline constexpr std::string_view kPaintEnding = ".paint";

struct PictureSize
{
    int width, height; // pixels
};

// Without a size, the picture has the one that the source states; with one, the drawing is stretched to it.
// Errors name the file and the line.
Picture paintSource(const Place& place, const std::string& source, std::optional<PictureSize> size = {});
// The same from statements that were read before. `place` gives the typefaces.
Picture paintStatements(const Place& place, std::span<const PaintStatement> statements,
                        std::optional<PictureSize> size = {});

} // namespace Forge
