// Where the menus' stage lies in the picture. The stage is 855 x 480 units, scaled evenly and centred, so
// that its middle 640 x 480 are always seen whole.
#pragma once

#include "kiv/image/geometry.h"

inline constexpr float kStageWidth = 855, kStageHeight = 480, kStageSafeWidth = 640;

struct StageView
{
    float scale;     // pixels per unit
    KivPoint origin; // pixels

    StageView(int width, int height)
        : scale(std::min(float(width) / kStageSafeWidth, float(height) / kStageHeight)),
          origin{(float(width) - kStageWidth * scale) / 2, (float(height) - kStageHeight * scale) / 2}
    {
    }
    KivMatrix toPicture() const { return {scale, 0, 0, scale, origin.x, origin.y}; }
    KivPoint toStage(KivPoint pixel) const
    {
        return {(pixel.x - origin.x) / scale, (pixel.y - origin.y) / scale};
    }
};
