// The render module RMSCREENFX: the haze of the night's sky, and what closes the picture before the HUD, such
// as film grain. A stadium's file scfxN.txt sets them:
//
//     0 108 114 128 0.172 0.763 0.283 0    fog: enabled, red, green, blue, and its four parameters
//     1 40 190 190 190 0 0 0 0 0           film grain: enabled, two colours (alpha, red, green, blue) and
//                                          the blend mode
//     1 30 10 14 30 90 40 48 64 0          sky fog: the same, with the colours at the top and the bottom
//     2.5 1.75                             how often the grain repeats across and down the screen
#pragma once

#include "qvgl/state/screen_fx.h"
#include "render/frame/immediate.h"

struct ScreenLayer
{
    bool enabled = false;
    std::array<std::uint32_t, 2> colours = {}; // 0xAARRGGBB
    BlendMode blend = BlendMode::alpha;
};

struct ScreenEffects
{
    bool fogEnabled = false;
    ScreenFxSettings fog;
    ScreenLayer grain = {.colours = {0x00808080, 0x00808080}};
    ScreenLayer skyFog = {.enabled = true, .colours = {0x88404040, 0x88404040}};
    TexCoord grainRepeat = {2.5f, 1.75f};
};
inline ScreenEffects gScreenEffects;

// At scene load: asks for the stadium's file. Without one, the light decides.
void RMSCREENFX_requestParameters();
// Changes what the text sets. Lines that are incomplete change nothing.
void RMSCREENFX_parseParameters(std::string_view text, ScreenEffects& effects);
