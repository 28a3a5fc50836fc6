// The HUD's letters. Each character is rendered once, at the screen's size, into one texture; texts are then
// drawn as one quad a character, so a changing clock or name uploads nothing.
#pragma once

#include "platform/typeface.h"
#include "pres/hud/layout_file.h"
#include "render/modules/sprite_array.h"

#include <array>
#include <map>
#include <string_view>

// Characters that texts may contain beside those of the font: a pad's upper, right, lower and left button,
// each drawn as four dots of which its own is filled.
inline constexpr std::array<std::string_view, 4> kPadButtonPictures = {"\uE000", "\uE001", "\uE002",
                                                                       "\uE003"};
inline constexpr char32_t kFirstPadButtonPicture = 0xE000;

// In screen pixels, or in those of the HUD where a comment says so.
struct HudBox
{
    float x = 0, y = 0, width = 0, height = 0;
};

struct HudTextAtlas
{
    struct Glyph
    {
        std::size_t sprite = 0;
        int left = 0, top = 0, advance = 0;
    };

    std::string fontFile;
    std::unique_ptr<Typeface> typeface; // null if the font is missing; no text is drawn then
    int pixelSize = 0;
    SGRTEX::Texture* page = nullptr;
    SpriteArray quads;
    std::map<char32_t, Glyph> glyphs;
    int penX = 0, penY = 0, rowHeight = 0; // where the next character goes on the page
    bool dirty = false;                    // the page has changed since it was uploaded
};

// Adds the atlas's texture to the set and loads the font.
void TEXTATLAS_init(HudTextAtlas& atlas, SGRTEX::TextureSet& textures);
void TEXTATLAS_destroy(HudTextAtlas& atlas);
// If the size has changed, the page is emptied and ASCII is rendered into it again.
void TEXTATLAS_setSize(HudTextAtlas& atlas, int pixelSize);
// Renders the characters of a UTF-8 text that the page lacks, so that drawing it later costs nothing extra.
void TEXTATLAS_build(HudTextAtlas& atlas, std::string_view text);
int TEXTATLAS_measure(HudTextAtlas& atlas, std::string_view text); // its width in pixels
// Queues a text, centred vertically in the box and condensed if it is too wide. The colour is 0xAARRGGBB.
void TEXTATLAS_queue(HudTextAtlas& atlas, std::string_view text, HudBox box, HudAlign align,
                     std::uint32_t colour);
void TEXTATLAS_draw(HudTextAtlas& atlas);
