/*
 * Keeps the fonts of the overlays in slots and draws and measures text with them. A slot owns its
 * font only if it has a file name; otherwise it is empty or points to the default font, which is
 * prepared on first use. Drawing goes through the current slot and falls back to the default one.
 * Colour is stored in the font itself, so it carries over to later texts and to all slots that
 * share the font.
 */
#include "render/frame/font_buffers.h"

#include "qvgl/font/font_file.h"
#include "render/format/binding_table.h"
#include "render/frame/projection.h"
#include "render/frame/renderer.h"
#include "system/assert.h"
#include "system/memory.h"

namespace
{

constexpr std::uint32_t kFontWhite = 0xFFFFFFFF;

struct FontSlot
{
    Font* font = nullptr;
    std::string fileName; // empty unless the slot owns its font
    bool inUse = false;
};
std::array<FontSlot, kDefaultFontSlot + 1> s_fontSlots;
int s_currentFontSlot = kDefaultFontSlot;

FontSlot& fontSlot(int slot)
{
    VORN_ASSERT(slot >= 0 && slot <= kDefaultFontSlot);
    return s_fontSlots[slot];
}

// A slot can lose its font while it is current, through RMFONTBUFFER_freeSlot or a failed load.
// The selection then moves to the default slot for good, not just for this text.
Font& currentFont()
{
    if (!fontSlot(s_currentFontSlot).font)
        s_currentFontSlot = kDefaultFontSlot;
    return RMFONTBUFFER_getFont(s_currentFontSlot);
}

const ShellStep kEndFontBuffers(RendererEnd::fonts, "font buffers", RMFONTBUFFER_shutdown);

// Texts are always drawn at once, so the module has nothing to do at its place in a scene.
void holdNoTextBack(SGR::ModelSet&, void*) {}
const SceneModule kFontBufferModule({{"RMFONTBUFFER_init", holdNoTextBack},
                                     {"RMFONTBUFFER_render", holdNoTextBack}});

} // namespace

void RMFONTBUFFER_reset()
{
    RMFONTBUFFER_releaseAll();
    // The default font may exist already and hold the colour of the last text, so white is set
    // again here.
    RMFONTBUFFER_getDefaultFont().colour = kFontWhite;
}

void RMFONTBUFFER_shutdown()
{
    // Slots that share the default font are emptied first, so none keeps a pointer to it after its
    // release.
    RMFONTBUFFER_releaseAll();
    if (Font* font = std::exchange(fontSlot(kDefaultFontSlot), {}).font)
        FONT_release(*font);
}

void RMFONTBUFFER_loadFont(int slot, std::string_view fileName)
{
    VORN_ASSERT(slot != kDefaultFontSlot);
    FontSlot& target = fontSlot(slot);
    // A different name empties the slot first. The same name keeps the font, and the branches
    // below then load nothing.
    if (fileName != target.fileName)
        RMFONTBUFFER_freeSlot(slot);
    if (fileName.empty())
        target.font = &RMFONTBUFFER_getDefaultFont();
    else if (target.fileName.empty())
    {
        target.font = FONT_loadFile(fileName);
        // After a failed load the name stays empty, so the next call with this name tries again.
        // The slot still becomes current and in use, and its texts appear in the default font.
        if (target.font)
        {
            FONT_prepare(*target.font).colour = kFontWhite;
            target.fileName = fileName;
        }
    }
    target.inUse = true;
    s_currentFontSlot = slot;
}

void RMFONTBUFFER_freeSlot(int slot)
{
    VORN_ASSERT(slot != kDefaultFontSlot);
    // Only a font loaded from a file is released; a shared default font just loses this pointer.
    // The release needs the Font, so its memory is freed last.
    if (const FontSlot freed = std::exchange(fontSlot(slot), {}); !freed.fileName.empty())
    {
        FONT_release(*freed.font);
        MEM_free(freed.font);
    }
}

void RMFONTBUFFER_releaseAll()
{
    for (int slot = 0; slot < kDefaultFontSlot; ++slot)
        RMFONTBUFFER_freeSlot(slot);
    s_currentFontSlot = kDefaultFontSlot;
}

void RMFONTBUFFER_clearInUse()
{
    for (int slot = 0; slot < kDefaultFontSlot; ++slot)
        fontSlot(slot).inUse = false;
}

void RMFONTBUFFER_freeUnused()
{
    // A slot that shares the default font has nothing to free and is left as it is.
    for (int slot = 0; slot < kDefaultFontSlot; ++slot)
        if (!fontSlot(slot).inUse && RMFONTBUFFER_isSlotLoaded(slot))
            RMFONTBUFFER_freeSlot(slot);
}

void RMFONTBUFFER_selectSlot(int slot)
{
    s_currentFontSlot = fontSlot(slot).inUse ? slot : kDefaultFontSlot;
}

int RMFONTBUFFER_getCurrentSlot()
{
    return s_currentFontSlot;
}

bool RMFONTBUFFER_isSlotLoaded(int slot)
{
    return !fontSlot(slot).fileName.empty();
}

Font& RMFONTBUFFER_getFont(int slot)
{
    Font* const font = fontSlot(slot).font;
    return font ? *font : RMFONTBUFFER_getDefaultFont();
}

Font& RMFONTBUFFER_getDefaultFont()
{
    FontSlot& slot = fontSlot(kDefaultFontSlot);
    if (!slot.font)
    {
        // The file name stays empty, so the default slot never counts as loaded and its font is
        // never freed as a file's font.
        slot = {.font = &FONT_prepare(FONT_getMatchFont()), .inUse = true};
        slot.font->colour = kFontWhite;
    }
    return *slot.font;
}

int RMFONTBUFFER_getFontHeight(int slot)
{
    return RMFONTBUFFER_getFont(slot).lineHeight;
}

std::uint32_t RMFONTBUFFER_getSlotColour(int slot)
{
    return RMFONTBUFFER_getFont(slot).colour;
}

void RMFONTBUFFER_setSlotColour(int slot, std::uint32_t colour)
{
    // Without this check an empty slot would recolour the default font. A slot that shares the
    // default font does recolour it.
    if (Font* font = fontSlot(slot).font)
        font->colour = colour;
}

void RMFONTBUFFER_drawText(std::u16string_view text, std::uint32_t colour, int x, int y)
{
    currentFont().colour = colour;
    RMFONTBUFFER_drawTextKeepColour(text, x, y);
}

void RMFONTBUFFER_drawTextKeepColour(std::u16string_view text, int x, int y)
{
    FONT_printWide(currentFont(), float(x), float(y), text);
}

void RMFONTBUFFER_drawScreenText(std::string_view text, std::uint32_t colour, int x, int y)
{
    currentFont().colour = colour;
    RMFONTBUFFER_drawScreenTextKeepColour(text, x, y);
}

void RMFONTBUFFER_drawScreenTextKeepColour(std::string_view text, int x, int y)
{
    const Matrix44& view = SGR_get2DViewMatrix();
    const Vector3 pixel = MAT4_transformpoint({float(x), float(y)}, view);
    Font& font = currentFont();
    // The matrix's scale replaces the font's own only for this text, since the same Font also
    // serves the texts placed in pixels. With a scale of 2 and no offset, (10, 20) is drawn at
    // (20, 40).
    const float scaleX = std::exchange(font.scaleX, view[0][0]);
    const float scaleY = std::exchange(font.scaleY, view[1][1]);
    FONT_print(font, pixel.x, pixel.y, text);
    font.scaleX = scaleX;
    font.scaleY = scaleY;
}

int RMFONTBUFFER_measureText(int slot, std::u16string_view text)
{
    // The fraction is cut off, not rounded: 57.9 gives 57.
    return int(FONT_measureTextWide(RMFONTBUFFER_getFont(slot), text).width);
}

int RMFONTBUFFER_measureNarrowText(int slot, std::string_view text)
{
    return int(FONT_measureText(RMFONTBUFFER_getFont(slot), text).width);
}
