// The HUD: score and clock, the marks over the controlled players, name bars, gauges and the panels of set
// pieces. It is the scene's render module RMINDICATOR. All geometry comes from its file
// (content/hud/README.md); the code only decides which elements are drawn, and their handlers change the
// primitives by id.
#pragma once

#include "pres/hud/layout.h"
#include "pres/hud/text_atlas.h"

struct ScenePlayer;

// What an element's handler is told.
struct HudCall
{
    int playerSlot = -1; // AIMSG_playerSlot()
    float p1 = 0, p2 = 0, p3 = 0, p4 = 0;
    std::string_view text;          // of a notice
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
// Returns where the element's plate lies, which is its first primitive, in the HUD's pixels.
HudBox HUD_findPlate(HudElementId element);
// Reads the handlers' settings and registers their listeners, when the scene starts.
void HUD_initElements();
// Applies the element's rules to one primitive.
void HUD_handlePrimitive(HudElementId element, HudItem& item, const HudCall& call);
void HUD_handleFreeKick(HudItem& item);
// Draws what the simulation's messages ask for, the gauges and the mode's text.
void HUD_drawMessageElements();
// Draws a text on a plate that is as wide as the text needs. `place` is the top of the plate and, by the
// alignment, the left end, the middle or the right end of the text, which is condensed where the picture
// leaves too little room.
void HUD_drawNotice(std::string_view text, HudPoint place, HudAlign align);
// Returns the line that tells a person at this machine how to play the restart that waits for him, and which
// keys or buttons of his device that takes. Empty if nobody needs it.
std::string HUD_findRestartHint();
void HUD_drawRestartHint();
// Returns where the top of a popup has to lie so that it hides neither the hint nor the gauge of a restart,
// nor the player who takes it. `usual` is where the popup lies if nothing is in its way. All lengths are the
// HUD's pixels.
float HUD_findPopupTop(const HudBox& usual);
// Returns the line that says how to skip a match's first cut-scene, or nothing at any other time.
std::string HUD_findSkipHint();
// Prepares the characters of the name in this record of the match set-up, when a substitute has come on.
void HUD_refreshPlayerName(int record);

const HudScreen& HUD_getScreen();                     // of the frame that is being drawn
HudPoint HUD_project(Vector3 point);                  // into the HUD's pixels
Vector3 HUD_findTopOfHead(const ScenePlayer& player); // or a point just above it
// Tells whether people at this machine play for the player's team. True for no player.
bool HUD_isLocalPlayer(int playerSlot);
// Where the free-kick display wants its ball, and how large, in screen pixels.
inline Vector3 gHudAimBallPlace;
inline float gHudAimBallRadius = 0;

// For tools: called with everything that is drawn, and its box on the screen.
inline void (*gHudObserver)(HudElementId element, const HudItem& item, HudBox box) = nullptr;
