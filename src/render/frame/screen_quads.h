// Axis-aligned rectangles for menus and overlays. They are drawn at depth 0 in the current projection,
// usually screen space, with the render states that the caller has set (immediate.h).
#pragma once

#include "render/frame/immediate.h"
#include "render/frame/renderer.h"

// One value for each corner: top left, top right, bottom left, bottom right.
template<class Value>
using QuadCorners = std::array<Value, 4>;

inline constexpr QuadCorners<TexCoord> kWholeTexture = {{{0, 0}, {1, 0}, {0, 1}, {1, 1}}};

// Adds a quad's two triangles to the list of triangles that SGR_beginPrim has opened.
void SGR_addQuad(const QuadCorners<Vector3>& positions, const QuadCorners<std::uint32_t>& colours,
                 const QuadCorners<TexCoord>& coordinates);

// Colours are 0xAARRGGBB. Without a shape the quad is untextured.
void RMSCREENFX_drawQuad(ScreenRect rect, const QuadCorners<std::uint32_t>& colours, SHAPE* shape = nullptr,
                         const QuadCorners<TexCoord>& coordinates = kWholeTexture);
void RMSCREENFX_drawFlatQuad(std::uint32_t colour, ScreenRect rect, SHAPE* shape = nullptr,
                             const QuadCorners<TexCoord>& coordinates = kWholeTexture);
// Reads x and y of the corners, and cuts position and size to whole pixels.
void RMSCREENFX_drawQuadFromCorners(std::uint32_t colour, const QuadCorners<Vector3>& corners,
                                    SHAPE* shape = nullptr,
                                    const QuadCorners<TexCoord>& coordinates = kWholeTexture);
