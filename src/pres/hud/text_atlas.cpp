#include "pres/hud/text_atlas.h"

#include "file/files.h"
#include "system/byte_order.h"
#include "system/print.h"
#include "system/text.h"

namespace
{

constexpr const char* kHudFont = "data/fonts/RobotoCondensed-Bold.ttf";
constexpr int kAtlasWidth = 1024, kAtlasHeight = 512;
constexpr std::size_t kMostCharactersInFrame = 400;
constexpr std::uint16_t kClearWhite = 0x0FFF; // so that filtering does not darken the edges

// Draws a dot for one of a pad's buttons and rings for the others, which can be told apart even over a crowd.
// `filled` counts clockwise from the upper one.
Typeface::Glyph drawPadButton(int filled, int pixelSize)
{
    constexpr float kOrbit = 0.31f, kRadius = 0.17f, kFilledRadius = 0.2f, kRingWidth = 0.07f; // of its side
    constexpr float kRingCoverage = 190, kDotCoverage = 255;
    constexpr float kAcross[] = {0, 1, 0, -1}, kDown[] = {-1, 0, 1, 0};
    constexpr int kGap = 1; // pixels on either side
    const int side = pixelSize;
    Typeface::Glyph picture{.width = side,
                            .height = side,
                            .left = kGap,
                            .top = side * 6 / 7,
                            .advance = side + 2 * kGap,
                            .coverage = std::vector<std::uint8_t>(std::size_t(side * side))};
    for (int y = 0; y < side; y++)
        for (int x = 0; x < side; x++)
            for (int dot = 0; dot < std::ssize(kAcross); dot++)
            {
                const float dx = float(x) + 0.5f - float(side) * (0.5f + kOrbit * kAcross[dot]);
                const float dy = float(y) + 0.5f - float(side) * (0.5f + kOrbit * kDown[dot]);
                const float inside =
                    float(side) * (dot == filled ? kFilledRadius : kRadius) - std::hypot(dx, dy);
                const float disc = std::clamp(inside + 0.5f, 0.0f, 1.0f),
                            hole = std::clamp(inside - float(side) * kRingWidth + 0.5f, 0.0f, 1.0f);
                std::uint8_t& coverage = picture.coverage[x + y * side];
                coverage = std::max(coverage, std::uint8_t(dot == filled ? disc * kDotCoverage
                                                                         : (disc - hole) * kRingCoverage));
            }
    return picture;
}

Typeface::Glyph drawCharacter(const HudTextAtlas& atlas, char32_t character)
{
    const char32_t button = character - kFirstPadButtonPicture;
    return button < kPadButtonPictures.size() ? drawPadButton(int(button), atlas.pixelSize)
                                              : atlas.typeface->draw(character);
}

// Copies the picture to the page, with a clear border. Returns an empty sprite if the page is full.
SpriteArray::Sprite storeGlyph(HudTextAtlas& atlas, const Typeface::Glyph& picture)
{
    if (atlas.penX + picture.width + 2 > kAtlasWidth)
    {
        atlas.penX = 0;
        atlas.penY += std::exchange(atlas.rowHeight, 0);
    }
    if (picture.width == 0 || atlas.penY + picture.height + 2 > kAtlasHeight)
        return {};
    const int left = atlas.penX + 1, top = atlas.penY + 1;
    for (int y = 0; y < picture.height; y++)
        for (int x = 0; x < picture.width; x++)
            SHAPE_setPixel(*atlas.page->shape, left + x, top + y, 0,
                           picture.coverage[x + y * picture.width] >> 4 << 12 | kClearWhite);
    atlas.penX += picture.width + 1;
    atlas.rowHeight = std::max(atlas.rowHeight, picture.height + 1);
    atlas.dirty = true;
    return {picture.width,
            picture.height,
            float(left) / kAtlasWidth,
            float(top) / kAtlasHeight,
            float(picture.width) / kAtlasWidth,
            float(picture.height) / kAtlasHeight};
}

const HudTextAtlas::Glyph& findGlyph(HudTextAtlas& atlas, char32_t character)
{
    const auto [glyph, isNew] = atlas.glyphs.try_emplace(character);
    if (isNew)
    {
        const Typeface::Glyph picture = drawCharacter(atlas, character);
        glyph->second = {atlas.quads.sprites.size(), picture.left, picture.top, picture.advance};
        atlas.quads.sprites.push_back(storeGlyph(atlas, picture));
    }
    return glyph->second;
}

template<class Visit>
void forEachGlyph(HudTextAtlas& atlas, std::string_view text, Visit visit)
{
    if (atlas.typeface)
        while (const char32_t character = System::utf8Decode(text))
            visit(findGlyph(atlas, character));
}

void resizeAtlas(HudTextAtlas& atlas, int pixelSize)
{
    atlas.pixelSize = pixelSize;
    atlas.typeface = Typeface::open(std::as_bytes(std::span(atlas.fontFile)), pixelSize);
    if (!atlas.typeface)
        return PRINT_message("TEXTATLAS_build - %s is missing or damaged\n", kHudFont);
    atlas.glyphs.clear();
    atlas.quads.sprites.clear();
    atlas.penX = atlas.penY = atlas.rowHeight = 0;
    std::byte* const pixels = SHAPE_getPixels(*atlas.page->shape);
    for (std::size_t i = 0; i < kAtlasWidth * kAtlasHeight; i++)
        BYTES_writeLittle<std::uint16_t>(pixels + 2 * i, kClearWhite);
    for (char32_t character = ' '; character <= '~'; character++)
        findGlyph(atlas, character);
}

} // namespace

void TEXTATLAS_init(HudTextAtlas& atlas, SGRTEX::TextureSet& textures)
{
    atlas.fontFile = FILE_readtext(kHudFont).value_or("");
    atlas.page = SGRTEX_createTextTexture(textures, kAtlasWidth, kAtlasHeight, false);
    if (atlas.page)
        RMDA_createArrays(atlas.page, atlas.quads, 2 * kMostCharactersInFrame);
}

void TEXTATLAS_destroy(HudTextAtlas& atlas)
{
    RMDA_freeArrays(atlas.quads);
    atlas.typeface.reset();
    atlas = {};
}

void TEXTATLAS_setSize(HudTextAtlas& atlas, int pixelSize)
{
    if (atlas.page && pixelSize != atlas.pixelSize)
        resizeAtlas(atlas, pixelSize);
}

void TEXTATLAS_build(HudTextAtlas& atlas, std::string_view text)
{
    TEXTATLAS_measure(atlas, text);
}

int TEXTATLAS_measure(HudTextAtlas& atlas, std::string_view text)
{
    int width = 0;
    forEachGlyph(atlas, text, [&](const HudTextAtlas::Glyph& glyph) { width += glyph.advance; });
    return width;
}

void TEXTATLAS_queue(HudTextAtlas& atlas, std::string_view text, HudBox box, HudAlign align,
                     std::uint32_t colour)
{
    constexpr float kCapitalHeight = 0.71f; // of the font's size
    const float width = float(TEXTATLAS_measure(atlas, text));
    if (width == 0)
        return;
    const float squeeze = std::min(box.width / width, 1.0f), spare = std::max(box.width - width, 0.0f);
    float pen = std::round(box.x + (align == HudAlign::right    ? spare
                                    : align == HudAlign::centre ? spare / 2
                                                                : 0));
    const float baseLine = std::round(box.y + (box.height + kCapitalHeight * float(atlas.pixelSize)) / 2);
    forEachGlyph(atlas, text,
                 [&](const HudTextAtlas::Glyph& glyph)
                 {
                     if (const int pixels = atlas.quads.sprites[glyph.sprite].width)
                         RMDA_addFlatSprite(atlas.quads,
                                            {glyph.sprite, pen + float(glyph.left) * squeeze,
                                             baseLine - float(glyph.top), float(pixels) * squeeze},
                                            colour);
                     pen += float(glyph.advance) * squeeze;
                 });
}

void TEXTATLAS_draw(HudTextAtlas& atlas)
{
    if (std::exchange(atlas.dirty, false))
        SGRTEX_touchTexture(*atlas.page);
    RMDA_endScreen(atlas.quads);
}
