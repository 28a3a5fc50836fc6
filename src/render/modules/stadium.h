// The render module RMSTADIUM. It hides the parts of the stadium that lie outside the view or in the main
// camera's way, and runs the advertising boards.
//
// A geometry group joins a cull list by a tag in its name, such as "STDCULLNE_". The tags are the eight
// points of the compass (S is +x and E is +z), L for what the main camera looks over, and X for what is
// always shown.
#pragma once

// Sets the stadium's light from 0, its unlit look, to 1.
void RMSTADIUM_setLightLevel(float level);
// Sets the colour that stands in for the sky in the match's light.
void RMSTADIUM_setClearColour();
// Hides the safety nets behind the goals while the camera would look through them.
void RMSTADIUM_switchCrowdNets();
