#include "render/modules/field_drawing.h"

#include "render/format/binding_table.h"
#include "render/scene/model_textures.h"

namespace
{

struct FieldDrawing
{
    std::optional<const SHAPE*> batchTexture; // nothing while no batch is open
    const SGRTEX::Texture* markerTexture = nullptr;
    TexRect markerCoordinates;
    SGRTEX::TextureSet* textures = nullptr;
};
FieldDrawing s_fieldDrawing;

void closeFieldBatch()
{
    if (std::exchange(s_fieldDrawing.batchTexture, std::nullopt))
        SGR_endPrim();
}

void openFieldBatch(SHAPE* texture)
{
    if (s_fieldDrawing.batchTexture == texture)
        return;
    closeFieldBatch();
    SGR_setTexture(texture);
    SGR_beginPrim(PrimitiveKind::triangles);
    s_fieldDrawing.batchTexture = texture;
}

void RMDRAWONFIELD_init(SGR::ModelSet& set, void*)
{
    s_fieldDrawing.textures = SGSM_getTextureSet(set, 0);
}

void RMDRAWONFIELD_cleanup(SGR::ModelSet&, void*)
{
    s_fieldDrawing = {};
}

const SceneModule kFieldDrawingModule({{"RMDRAWONFIELD_init", RMDRAWONFIELD_init},
                                       {"RMDRAWONFIELD_cleanup", RMDRAWONFIELD_cleanup}});

} // namespace

void RMDRAWONFIELD_addQuad(int quarterTurns, FieldRect rect, std::uint32_t colour, TexRect coordinates)
{
    const auto [left, right, top, bottom] = coordinates;
    QuadCorners<TexCoord> turned = {{{left, top}, {right, top}, {left, bottom}, {right, bottom}}};
    for (int turn = 0; turn < (quarterTurns & 3); ++turn)
        turned = {turned[2], turned[0], turned[3], turned[1]};
    const float farX = rect.x + rect.width, farZ = rect.z + rect.depth;
    SGR_addQuad({{{rect.x, 0, rect.z}, {farX, 0, rect.z}, {rect.x, 0, farZ}, {farX, 0, farZ}}},
                {colour, colour, colour, colour}, turned);
}

void RMDRAWONFIELD_drawShapeQuad(SHAPE* shape, FieldRect rect, std::uint32_t colour, int quarterTurns,
                                 TexRect coordinates)
{
    openFieldBatch(shape);
    RMDRAWONFIELD_addQuad(quarterTurns, rect, colour, coordinates);
}

void RMDRAWONFIELD_drawSceneQuad(const SGRTEX::Texture* texture, FieldRect rect, std::uint32_t colour,
                                 int quarterTurns, TexRect coordinates)
{
    RMDRAWONFIELD_drawShapeQuad(texture ? texture->shape : nullptr, rect, colour, quarterTurns, coordinates);
}

void RMDRAWONFIELD_drawSceneQuadFull(const SGRTEX::Texture* texture, FieldRect rect, std::uint32_t colour)
{
    RMDRAWONFIELD_drawSceneQuad(texture, rect, colour, 0, {});
}

void RMDRAWONFIELD_drawCornerQuad(const SGRTEX::Texture* texture, const QuadCorners<Vector3>& corners,
                                  const QuadCorners<std::uint32_t>& colours)
{
    openFieldBatch(texture ? texture->shape : nullptr);
    SGR_addQuad(corners, colours, kWholeTexture);
}

void RMDRAWONFIELD_drawTriangle(const std::array<Vector3, 3>& corners, std::uint32_t colour)
{
    openFieldBatch(nullptr);
    SGR_setColour(colour);
    std::ranges::for_each(corners, SGR_addVertex);
}

// The bars do not overlap, so a translucent frame has no darker corners.
void RMDRAWONFIELD_drawFrame(FieldRect rect, float thickness, std::uint32_t colour)
{
    const auto [x, z, width, depth] = rect;
    const float between = depth - 2 * thickness;
    for (const FieldRect bar : {FieldRect{x, z, width, thickness},
                                {x, z + depth - thickness, width, thickness},
                                {x, z + thickness, thickness, between},
                                {x + width - thickness, z + thickness, thickness, between}})
        RMDRAWONFIELD_drawSceneQuadFull(nullptr, bar, colour);
}

void RMDRAWONFIELD_setMarker(const SGRTEX::Texture* texture, TexRect coordinates)
{
    s_fieldDrawing.markerTexture = texture;
    s_fieldDrawing.markerCoordinates = coordinates;
}

void RMDRAWONFIELD_drawMarker(float x, float z, float radius, std::uint32_t colour)
{
    RMDRAWONFIELD_drawSceneQuad(s_fieldDrawing.markerTexture,
                                {x - radius, z - radius, 2 * radius, 2 * radius}, colour, 0,
                                s_fieldDrawing.markerCoordinates);
}

SGRTEX::TextureSet* RMDRAWONFIELD_getTextureSet()
{
    return s_fieldDrawing.textures;
}

void RMDRAWONFIELD_depthWritesOff()
{
    closeFieldBatch(); // the shapes that wait in it still write their depth
    SGR_setDepthWrite(false);
}

void RMDRAWONFIELD_endBatch()
{
    closeFieldBatch();
    SGR_setDepthWrite(true);
}
