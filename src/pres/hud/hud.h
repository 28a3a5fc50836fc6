// The HUD: score and clock, the marks over the controlled players, name bars, gauges and the panels of set
// pieces. It is the scene's render module RMINDICATOR. All geometry comes from its file
// (content/hud/README.md); the code only decides which elements are drawn, and their handlers change the
// primitives by id.
#pragma once

#include "pres/hud/layout.h"
#include "pres/hud/text_atlas.h"

// What an element's handler is told.
struct HudCall
{
    int playerSlot = -1; // AIMSG_playerSlot()
    float p1 = 0, p2 = 0, p3 = 0, p4 = 0;
    std::optional<HudPoint> place;  // replaces the element's anchor
    std::optional<float> edgeAngle; // set if the place was moved to the screen's edge; turns from the right
};

// The copy of a primitive that a handler works on.
struct HudItem : HudPrimitive
{
    std::string_view text; // must stay valid until the element is drawn

    void showIf(bool shown) { flags = shown ? flags & ~kHudHidden : flags | kHudHidden; }
    void fade(float alpha); // multiplies the corners' alpha
};

void HUD_drawElement(HudElementId element, const HudCall& call = {});
// Reads the handlers' settings and registers their listeners, when the scene starts.
void HUD_initElements();
// Applies the element's rules to one primitive.
void HUD_handlePrimitive(HudElementId element, HudItem& item, const HudCall& call);
void HUD_handleFreeKick(HudItem& item);
// Draws what the simulation's messages ask for, the gauges and the mode's text.
void HUD_drawMessageElements();
// Draws a text on a plate; `place` is the text's top left, centre or right.
void HUD_drawNotice(std::string_view text, HudPoint place, HudAlign align);
// Returns the line that tells a person at this machine how to play the restart that waits for him, and which
// keys or buttons of his device that takes. Empty if nobody needs it.
std::string HUD_findRestartHint();
// Returns the share of the picture's height, from the top, that hints, gauges and the taker of a restart
// leave free for popups.
float HUD_findRoomAboveHints();
void HUD_drawRestartHint();
// Returns the line that says how to skip a match's first cut-scene, or nothing at any other time.
std::string HUD_findSkipHint();
// Prepares the characters of the name in this record of the match set-up, when a substitute has come on.
void HUD_refreshPlayerName(int record);

const HudScreen& HUD_getScreen(); // of the frame that is being drawn
// Tells whether people at this machine play for the player's team. True for no player.
bool HUD_isLocalPlayer(int playerSlot);
// Where the free-kick display wants its ball, and how large, in screen pixels.
inline Vector3 gHudAimBallPlace;
inline float gHudAimBallRadius = 0;

// For tools: called with everything that is drawn, and its box on the screen.
inline void (*gHudObserver)(HudElementId element, const HudItem& item, HudBox box) = nullptr;
