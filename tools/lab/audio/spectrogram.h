// Pictures of sounds: frequencies over time, the louder the brighter.
#pragma once

#include "lab/drawing/board.h"

#include <span>
#include <string>

namespace Lab
{

struct SpectrogramPlace
{
    int x, y, width, height;
};
void drawSpectrogram(Board& board, const SpectrogramPlace& place, std::span<const float> samples, int rate,
                     const std::string& title);

} // namespace Lab
