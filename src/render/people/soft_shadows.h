// The render module RMSOFTSHADOW: soft shadows that stretch away from the lights, and spots under the feet
// and the ball. It also decides how many hard shadows are drawn, and gives them their colours and lights.
#pragma once

// At scene load: asks the loader for the shadow file of the stadium or, failing that, of the light.
void RMSOFTSHADOW_loadShadowFile();
// Works out from the file and the render configuration which shadows are drawn.
void RMSOFTSHADOW_applyConfig();

bool RMSOFTSHADOW_hasFootShadows();

// A hard shadow has the opacity `toeAlpha` at the feet, and reaches that of its colour `length` units further
// on.
struct ShadowFade
{
    float toeAlpha, length;
};
ShadowFade RMSOFTSHADOW_getFade();
