// The constants that the renderer publishes for render methods, which link to them by name, and the state in
// which flat shadows are drawn.
#pragma once

#include "system/vector.h"

// Each member is published under its name with a capital first letter; the last three are called
// "gShadowColour", "gShadowColour2" and "gFixedZValue".
struct ShaderConstants
{
    Vector4 specularColour, specularmapColour, specularConstants;
    Vector4 detailConstants;
    Vector4 envmapColour;
    Vector4 globalAlphaConstants = {0, 0, 250, 127.0f / 250};
    Vector4 shadowColour; // red, green, blue, alpha
    Vector4 shadowFade;   // alpha at the foot, its change along the shadow, 1 / the length of that change
    Vector4 fixedZValue;
};

void SGR_initShaderConstants();
void SGR_releaseShaderConstants();
ShaderConstants& SGR_getShaderConstants();

// Prepares for drawing flat shadows in this colour (red, green, blue, alpha). The stencil buffer makes sure
// that a pixel is darkened only once in a frame. If both fade values are positive, the shadow's alpha starts
// at `fadeStart` and reaches the colour's alpha after `fadeLength` units. A null colour ends shadow drawing.
void SGR_setShadowColour(const Vector4* colour, float fadeStart, float fadeLength);
