// The text service of the match's overlays: five font slots, and a current slot through which texts are
// drawn. The default slot holds the built-in match font, which also stands in for a slot without a font.
// Colours are 0xAARRGGBB.
#pragma once

#include "qvgl/font/font.h"

inline constexpr int kDefaultFontSlot = 4; // slots 0 to 3 can be loaded

// Prepares the default font and empties the other slots. The renderer must be initialised.
void RMFONTBUFFER_reset();
void RMFONTBUFFER_shutdown();

// Loads a font file into the slot, unless the slot holds it already, and makes the slot current and in use.
// With an empty name the slot shares the default font.
void RMFONTBUFFER_loadFont(int slot, std::string_view fileName);
void RMFONTBUFFER_freeSlot(int slot);
void RMFONTBUFFER_releaseAll(); // all but the default slot
// To change the set of fonts, clear the marks, load the wanted fonts and free those that stay unmarked.
void RMFONTBUFFER_clearInUse();
void RMFONTBUFFER_freeUnused();

void RMFONTBUFFER_selectSlot(int slot); // selects the default slot if this one is not in use
int RMFONTBUFFER_getCurrentSlot();
bool RMFONTBUFFER_isSlotLoaded(int slot); // whether it has a font of its own
Font& RMFONTBUFFER_getFont(int slot);
Font& RMFONTBUFFER_getDefaultFont();
int RMFONTBUFFER_getFontHeight(int slot);
std::uint32_t RMFONTBUFFER_getSlotColour(int slot);
void RMFONTBUFFER_setSlotColour(int slot, std::uint32_t colour); // does nothing for a slot without a font

// Draw at pixels from the top left of the screen.
void RMFONTBUFFER_drawText(std::u16string_view text, std::uint32_t colour, int x, int y);
void RMFONTBUFFER_drawTextKeepColour(std::u16string_view text, int x, int y);
// Draw in units of the virtual screen: the 2D view matrix moves the text and scales its glyphs.
void RMFONTBUFFER_drawScreenText(std::string_view text, std::uint32_t colour, int x, int y);
void RMFONTBUFFER_drawScreenTextKeepColour(std::string_view text, int x, int y);

// Return the text's width in whole pixels.
int RMFONTBUFFER_measureText(int slot, std::u16string_view text);
int RMFONTBUFFER_measureNarrowText(int slot, std::string_view text);
