// A line of TrueType text as a grey-scale image, to be painted at any place, size and angle.
#pragma once

#include "forge/paint/canvas.h"

#include <string_view>

namespace Forge
{

// Lengths are in ems, with the origin at the start of the base line and y downwards.
class Lettering
{
public:
    // `pixelsPerEm` is the size at which the text will be painted. Throws if the file is no font.
    Lettering(std::span<const std::byte> typefaceFile, std::string_view utf8, double pixelsPerEm);

    double width() const { return m_advance / m_em; }
    // Returns a rectangle that holds all of the text.
    Outline bounds() const;
    // Returns how much of a pixel centred at the point is covered, from 0 to 1.
    float coverage(CanvasPoint point) const;

private:
    double m_em = 0, m_advance = 0; // in samples of the image
    int m_width = 0, m_height = 0;
    int m_samplesPerPixel = 0;
    CanvasPoint m_origin{};
    std::vector<std::uint8_t> m_samples;
};

} // namespace Forge
