#include "render/frame/screen_quads.h"

void SGR_addQuad(const QuadCorners<Vector3>& positions, const QuadCorners<std::uint32_t>& colours,
                 const QuadCorners<TexCoord>& coordinates)
{
    for (const std::size_t corner : {0, 1, 2, 1, 2, 3})
    {
        SGR_setColour(colours[corner]);
        SGR_setTexCoord(coordinates[corner]);
        SGR_addVertex(positions[corner]);
    }
}

void RMSCREENFX_drawQuad(ScreenRect rect, const QuadCorners<std::uint32_t>& colours, SHAPE* shape,
                         const QuadCorners<TexCoord>& coordinates)
{
    const float left = float(rect.x), right = float(rect.x + rect.width);
    const float top = float(rect.y), bottom = float(rect.y + rect.height);
    const QuadCorners<Vector3> positions = {{{left, top}, {right, top}, {left, bottom}, {right, bottom}}};
    SGR_setTexture(shape);
    SGR_beginPrim(PrimitiveKind::triangles);
    SGR_addQuad(positions, colours, coordinates);
    SGR_endPrim();
}

void RMSCREENFX_drawFlatQuad(std::uint32_t colour, ScreenRect rect, SHAPE* shape,
                             const QuadCorners<TexCoord>& coordinates)
{
    RMSCREENFX_drawQuad(rect, {colour, colour, colour, colour}, shape, coordinates);
}

void RMSCREENFX_drawQuadFromCorners(std::uint32_t colour, const QuadCorners<Vector3>& corners, SHAPE* shape,
                                    const QuadCorners<TexCoord>& coordinates)
{
    const auto& [topLeft, topRight, bottomLeft, bottomRight] = corners;
    RMSCREENFX_drawFlatQuad(
        colour,
        {int(topLeft.x), int(topLeft.y), int(topRight.x - topLeft.x), int(bottomRight.y - topRight.y)}, shape,
        coordinates);
}
