/*
 * Draws boxes, textures and text in pixel coordinates on a Screen's display. Page::show opens the
 * screen, sets up the view and the match font, creates the two batches and then hands one Page to
 * the callback for each frame, between the port's Begin and End. Boxes end up in fill or picture,
 * which send four corners through one of those batches, so they work only after show has created
 * them.
 */
#include "lab/drawing/page.h"

#include "qvgl/font/font_file.h"
#include "qvgl/font/glyph_renderer.h"

namespace Lab
{

using QVGL::GeoPrimState;

// Upper left, upper right, lower left, lower right: in this order a strip's two triangles share
// the diagonal and cover the whole box.
static constexpr std::pair<float, float> kCorners[] = {{0, 0}, {1, 0}, {0, 1}, {1, 1}}; // of a strip

// A pixel reaches half a step to each side of its coordinates.
static Vector4 cornerOf(const Box& box, float right, float down, float z)
{
    // A box at x 10 with width 4 runs from 9.5 to 13.5 and so covers the pixels 10 to 13 whole.
    return {box.x - 0.5f + right * box.width, box.y - 0.5f + down * box.height, z, 1};
}

int Page::show(const Arguments& arguments, std::string_view title, int width, int height,
               const std::function<void(Page&)>& draw)
{
    Screen screen(arguments, title, width, height);
    if (!screen.display())
        return 1;
    QVGL::ViewPort& port = *screen.display()->CreateViewPort();
    port.SetRect(0, 0, float(width), float(height), 0, 1);
    port.SetOrthoProjection(-1, 1);
    port.SetClearColour(0xFF182430);
    FONT_setHooks(FONTRENDER_hooks);
    FONT_prepare(FONT_getMatchFont());
    // Declared after the screen and so destroyed before it, while the display that its batches
    // were created on still exists.
    Page page;
    page.colours.Create();
    page.textures.Create();
    const int result = screen.show(
        [&](float)
        {
            port.Begin();
            port.Clear(QVGL::kClearColour | QVGL::kClearDepth);
            draw(page);
            port.End();
        });
    FONT_release(FONT_getMatchFont());
    FONT_shutdownDefault();
    return result;
}

GeoPrimState Page::plain()
{
    GeoPrimState state;
    state.SetTransparencyMethod(QVGL::Transparency::alpha);
    state.SetAlphaTestEnable(false);
    // With no depth test and no depth written, the order of the calls alone decides what lies on
    // top; a z given to fill matters only with another state.
    state.SetDepthTestMethod(GpuCompare::always);
    state.SetZWritesEnable(false);
    return state;
}

void Page::fill(const Box& box, std::uint32_t colour, const GeoPrimState& state, float z)
{
    colours.SetState(state);
    colours.SetPrimType(GpuPrimitive::triangleStrip);
    for (const auto& [right, down] : kCorners)
        colours.AddVertex(cornerOf(box, right, down, z), colour);
    colours.End();
}

void Page::picture(const Box& box, const QVGL::TAR& texture, const GeoPrimState& state, const Box& part)
{
    textures.SetState(state);
    textures.SetTexture(&texture);
    textures.SetPrimType(GpuPrimitive::triangleStrip);
    // The part is in shares of the texture: {0.5, 0, 0.5, 1} stretches its right half over the
    // box.
    for (const auto& [right, down] : kCorners)
        textures.AddVertex(cornerOf(box, right, down, 0), 0xFFFFFFFF,
                           {part.x + right * part.width, part.y + down * part.height, 1});
    textures.End();
}

void Page::frame(const Box& box, std::uint32_t colour)
{
    // These two rows are 2 wider than the box and take the corners, and the columns below leave
    // them out, so a half clear colour is nowhere blended twice.
    for (const float y : {box.y - 1, box.y + box.height})
        fill({box.x - 1, y, box.width + 2, 1}, colour);
    for (const float x : {box.x - 1, box.x + box.width})
        fill({x, box.y, 1, box.height}, colour);
}

void Page::chequers(const Box& box)
{
    constexpr int kSide = 8;
    for (int y = 0; y < int(box.height); y += kSide)
        for (int x = 0; x < int(box.width); x += kSide)
            fill({box.x + float(x), box.y + float(y), kSide, kSide},
                 (x + y) / kSide % 2 ? 0xFF505050 : 0xFF787878);
}

void Page::label(float x, float y, std::string_view text) const
{
    Font& font = FONT_getDefault();
    font.colour = 0xFFD0D8E0;
    FONT_print(font, x, y, text);
}

void Page::heading(float x, float y, std::string_view text) const
{
    Font& font = FONT_getMatchFont();
    font.colour = 0xFFFFD060;
    FONT_print(font, x, y, text);
}

} // namespace Lab
