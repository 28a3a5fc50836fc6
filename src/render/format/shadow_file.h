// The text file that describes the shadows of people and the ball in one light. `forge shadows` writes it.
// Each line holds a name and a value, in a fixed order. Lengths are units.
#pragma once

#include "system/vector.h"

#include <array>
#include <string>
#include <string_view>

struct ShadowFile
{
    static constexpr int kLights = 4;

    // A flat copy of the model.
    struct Hard
    {
        Vector4 colour; // w is the alpha, from 0 to 1
        float toeAlpha = 0, fade = 0;
        Vector3 light; // a direction by day, a position at night
    };
    // A blot that stretches away from a light.
    struct Soft
    {
        float widthFactor = 0, lengthFactor = 0, strength = 0;
        Vector3 light;
    };
    // From the least to the most: of a soft shadow's stretch, or of a foot's height.
    struct Range
    {
        float least = 0, most = 0;
    };

    int hardCount = 1, softCount = 1, footShadows = 1;
    Range softAlpha;                       // 0 to 255
    Range footHeight, footAlpha, footSize; // alpha from 0 to 255
    std::array<Hard, kLights> hard;
    std::array<Soft, kLights> soft;
};

// Reads the values over those that `file` has, and keeps the counts within 0 to 4. Returns false if the text
// ends early; what was read until then stays.
bool SHADOWFILE_read(std::string_view text, ShadowFile& file);
std::string SHADOWFILE_write(ShadowFile file);
