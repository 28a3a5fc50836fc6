/*
 * Implements the font hooks on the graphics device. Preparing a font makes a texture from its
 * atlas, converting the atlas first if the device cannot take it. Begin then sets the device state
 * and notes the font, each glyph adds four corners to a shared buffer, and end draws what has
 * gathered. Buffers and states are created for the first prepared font and dropped when the count
 * of fonts returns to 0, so prepares and releases must balance.
 */
#include "qvgl/font/glyph_renderer.h"

#include "qvgl/display/device_caps.h"
#include "qvgl/display/device_state.h"
#include "qvgl/display/display_manager.h"
#include "qvgl/shape/attachments.h"
#include "qvgl/shape/convert.h"
#include "qvgl/state/prim_state.h"
#include "qvgl/state/stage_block.h"
#include "qvgl/state/tar.h"
#include "system/memory.h"

namespace
{

using namespace QVGL;

struct Corner
{
    float x, y, z, reciprocalW;
    std::uint32_t colour;
    float u, v;
};

// What all fonts share while any is prepared.
struct Renderer
{
    Renderer();

    std::vector<Corner> corners;        // four of each glyph
    std::vector<std::uint16_t> indices; // six of each, the same for every text
    GeoPrimState state;
    TextureStageBlock stages;
    int fonts = 0;

    const Font* font = nullptr; // of the text being drawn; null when it cannot be
    std::size_t glyphs = 0;
};

std::optional<Renderer> s_renderer;
ShapeCode s_textureFormat = ShapeCode::none;

Renderer::Renderer()
{
    // The indices have 16 bits and each glyph takes four corners, so the capacity may be at most
    // 65536 / 4 = 16384. It must also be at least 1, as a glyph is stored even after an empty
    // buffer was flushed.
    const auto capacity = std::size_t(GetDisplayManager()->GetGlyphCapacity());
    corners.resize(capacity * 4);
    // Two triangles per glyph share the diagonal from corner 1 to corner 3: the first glyph gets
    // 0, 1, 3, 3, 1, 2 and the second 4, 5, 7, 7, 5, 6. The corners run clockwise from the upper
    // left, as FONTRENDER_drawGlyph writes them.
    for (std::size_t first = 0; first < corners.size(); first += 4)
        for (const std::size_t corner : {0, 1, 3, 3, 1, 2})
            indices.push_back(std::uint16_t(first + corner));
    state.SetAlphaBlendMode(AlphaBlendMode::blend);
    state.SetTransparencyMethod(Transparency::alpha);
    // Bit n - 1 of the mask stands for operation n.
    const bool modulates =
        PCDisplay::GetCaps()->abilities.operations >> (int(GpuOperation::modulate) - 1) & 1;
    stages = TextureStageBlock::OfOneStage(modulates ? GpuOperation::modulate : GpuOperation::first);
}

// The format must have alpha, because without it every glyph would be drawn as a filled box.
ShapeCode formatLikeDisplay()
{
    const ShapeCode code = ShapeCodeOfFormat(GetCurrentDisplay()->GetBackBufferFormat());
    // a4r4g4b4 takes 16 bits per pixel, just as r5g6b5 does.
    return code == ShapeCode::r5g6b5                              ? ShapeCode::a4r4g4b4
           : code == ShapeCode::r8g8b8 || code == ShapeCode::none ? ShapeCode::a8r8g8b8
                                                                  : code;
}

void dropTexture(Font& font)
{
    // Only the texture and the converted copy belong to the renderer. The original picture lies
    // inside the font's block and is merely forgotten, which makes the next prepare build a new
    // texture.
    MEM_delete(font.prepared.texture.get());
    SHAPE_free(font.prepared.converted.get());
    font.prepared = {};
}

void makeTexture(Font& font, SHAPE& picture)
{
    Font::Prepared& prepared = font.prepared;
    // An atlas 128 rows high can be used as it is if the device accepts it; one of 96 rows is
    // always converted.
    const bool fits = DeviceAccepts(picture) && std::has_single_bit(unsigned(picture.height));
    // Noted before anything can fail, so a later prepare does not repeat a failed attempt. The
    // texture then stays null, and FONTRENDER_begin skips the font.
    prepared.shape = &picture;
    prepared.converted = fits ? nullptr : FONT_convertshapetype(picture).release();
    SHAPE* shape = fits ? &picture : prepared.converted.get();
    if (!shape || !(prepared.texture = MEM_new<TAR>("QVGL::TAR", 0)))
        return;
    prepared.texture->CreateForShape(*shape);
    // Taken from the shape that became the texture, which may be taller than the font's picture.
    // If 96 rows were padded to 128, row 64 lies at 64 / 128 = 0.5.
    prepared.reciprocalWidth = 1 / float(shape->width);
    prepared.reciprocalHeight = 1 / float(shape->height);
}

void FONTRENDER_prepare(Font& font)
{
    if (!s_renderer)
        s_renderer.emplace();
    ++s_renderer->fonts;
    // A font that is prepared again keeps its texture, and only its drawing parameters are reset.
    if (auto& picture = const_cast<SHAPE&>(font.picture()); font.prepared.shape.get() != &picture)
    {
        dropTexture(font);
        makeTexture(font, picture);
    }
    font.z = 0;
    font.reciprocalW = font.scaleX = font.scaleY = 1;
    // The centres of pixels lie at whole coordinates, those of texels at halves.
    font.biasX = font.biasY = 0.5f;
}

void FONTRENDER_release(Font& font)
{
    dropTexture(font);
    if (s_renderer && --s_renderer->fonts == 0)
        s_renderer.reset();
}

void FONTRENDER_begin(Font& font)
{
    using namespace GpuVertexFormat;
    TAR* const texture = font.prepared.texture.get();
    // Returning here leaves renderer.font null, which makes FONTRENDER_drawGlyph ignore the whole
    // text.
    if (!texture || !s_renderer || !GetDevice())
        return;
    Renderer& renderer = *s_renderer;
    renderer.font = &font;
    // All fonts share this state, so any other mode leaves the depth settings of the text before
    // in force.
    if (font.depthMode <= Font::kWithDepth)
    {
        const bool withDepth = font.depthMode == Font::kWithDepth;
        renderer.state.SetZWritesEnable(withDepth);
        renderer.state.SetDepthTestMethod(withDepth ? GpuCompare::lessOrEqual : GpuCompare::always);
    }
    texture->filter = font.filter == Font::kBilinear ? GpuFilter::linear : GpuFilter::point;
    SetVertexShaderCached(GpuVertexShader(kScreenPosition | kDiffuse | kTexture));
    ClearPixelShader();
    TurnOffLightingAndFog();
    renderer.state.Apply();
    renderer.stages.Apply();
    texture->Bind();
}

void drawGlyphs(Renderer& renderer)
{
    // Resetting the count here lets the next glyph start again at corner 0, whether the buffer was
    // full or the text has ended.
    if (const int glyphs = int(std::exchange(renderer.glyphs, 0)))
        DrawIndexedPrimitiveUPCounted(glyphs * 4, renderer.corners.data(), sizeof(Corner), glyphs * 6,
                                      renderer.indices.data());
}

void FONTRENDER_drawGlyph(const FontGlyph& glyph, float x, float y)
{
    if (!s_renderer || !s_renderer->font)
        return;
    Renderer& renderer = *s_renderer;
    // A full buffer is drawn before the glyph is added. With a capacity of 1000, the 1001st glyph
    // sends off the first thousand and takes their place.
    if (renderer.glyphs * 4 == renderer.corners.size())
        drawGlyphs(renderer);
    const Font& font = *renderer.font;
    // Gives left, top, right and bottom as one vector, so position and texture coordinates are
    // each computed in one step.
    const auto edges = [&](int left, int top)
    {
        using Int4 = int __attribute__((vector_size(16)));
        return __builtin_convertvector((Int4{left, top, left + glyph.width, top + glyph.height}), Float4);
    };
    const auto twice = [](float across, float down) { return Float4{across, down, across, down}; };
    // Left, top, right, bottom.
    const Float4 at = twice(x, y) + edges(glyph.offsetX, glyph.offsetY) * twice(font.scaleX, font.scaleY);
    // With a bias of 0.5, a glyph at column 10 of the atlas and 8 wide spans 10.5 to 18.5 texels.
    // Drawn from pixel 31 to 39 at scale 1, pixel 31 samples the centre of texel 10 and pixel 38
    // that of texel 17.
    const Float4 from = (edges(glyph.x, glyph.y) + twice(font.biasX, font.biasY)) *
                        twice(font.prepared.reciprocalWidth, font.prepared.reciprocalHeight);
    const float z = font.z, w = font.reciprocalW;
    const std::uint32_t colour = font.colour;
    Corner* const corners = &renderer.corners[renderer.glyphs++ * 4];
    corners[0] = {at[0], at[1], z, w, colour, from[0], from[1]};
    corners[1] = {at[2], at[1], z, w, colour, from[2], from[1]};
    corners[2] = {at[2], at[3], z, w, colour, from[2], from[3]};
    corners[3] = {at[0], at[3], z, w, colour, from[0], from[3]};
}

void FONTRENDER_end(Font&)
{
    if (!s_renderer)
        return;
    SetBaseVertexIndexPending(0);
    drawGlyphs(*s_renderer);
    // Glyphs that arrive before the next begin are ignored.
    s_renderer->font = nullptr;
}

} // namespace

const FontHooks FONTRENDER_hooks = {FONTRENDER_drawGlyph, FONTRENDER_begin, FONTRENDER_end,
                                    FONTRENDER_prepare, FONTRENDER_release};

void FONTRENDER_setTextureFormat(ShapeCode code)
{
    // Affects only later conversions; textures that exist keep their format.
    s_textureFormat = code;
}

OwnedShape FONT_convertshapetype(const SHAPE& shape)
{
    const ShapeCode format = s_textureFormat == ShapeCode::none ? formatLikeDisplay() : s_textureFormat;
    const OwnedShape converted = SHAPE_converttype(&shape, format, ShapeSwizzle::never, ShapeMips::none);
    // Rounds up, so 96 becomes 128 and 128 stays. The limit is tested before the height is
    // narrowed to 16 bits.
    const unsigned height = converted ? std::bit_ceil(unsigned(converted->height)) : 0;
    if (!converted || height > kShapeLongestSide)
        return nullptr;
    SHAPE head = *converted;
    head.height = std::int16_t(height);
    OwnedShape taller = SHAPE_derive("FONT_convertshapetype - Shape", head, *converted);
    if (taller)
    {
        // The rows are added at the bottom, so the old pixels can be copied as one run and the
        // glyphs keep their places in the atlas. Clearing first leaves the added rows zero instead
        // of undefined.
        MEM_clear(SHAPE_getPixels(*taller), SHAPE_getPixelDataSize(head));
        MEM_copy(SHAPE_getPixels(*taller), SHAPE_getPixels(*converted), SHAPE_getPixelDataSize(*converted));
    }
    return taller;
}
