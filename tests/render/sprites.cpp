/*
 * Draws quads and sprites through the fake renderer and checks them by its counters and by the
 * vertices written. Field quads collect in a batch that ends with a change of texture or with
 * endBatch. Sprites fill an array between RMDA_begin and RMDA_endScreen.
 */
#include "forge/shape/shape.h"
#include "qvgl/display/device_state.h"
#include "qvgl/object/image.h"
#include "render/fake_renderer.h"
#include "render/frame/projection.h"
#include "render/modules/field_drawing.h"
#include "render/modules/sprite_array.h"

using OverlayDrawing = FakeRenderer;

TEST_F(OverlayDrawing, FieldQuadsShareABatchUntilTheTextureChanges)
{
    const OwnedShape shape = SHAPE_create({.width = 4, .height = 4});
    SGR_beginFrame(FrameClear::no);
    RMDRAWONFIELD_depthWritesOff();
    RMDRAWONFIELD_drawShapeQuad(shape.get(), {0, 0, 10, 10}, ~0u, 0, {});
    RMDRAWONFIELD_drawShapeQuad(shape.get(), {20, 0, 10, 10}, ~0u, 1, {});
    RMDRAWONFIELD_drawFrame({0, 0, 50, 50}, 2, ~0u);
    EXPECT_FALSE(SGR_getDisplay().GetZWriteEnable());
    RMDRAWONFIELD_endBatch();
    EXPECT_TRUE(SGR_getDisplay().GetZWriteEnable());
    // The two quads share one call and the frame needs a second. Two triangles for each quad and
    // eight for the four sides of the frame make 12.
    EXPECT_EQ(QVGL::GetStatDrawCalls(), 2u);
    EXPECT_EQ(QVGL::GetStatPolygons(), 12u);
    SGR_releaseTAR(shape.get());
}

TEST_F(OverlayDrawing, SpritesAreCutPlacedAndRefusedWhenTheArrayIsFull)
{
    const TextureCode code = SGRTEX_code("icon");
    const ObjectImage image(Forge::makeShape(
        {16, 16, std::vector(256, ~0u)}, {.subImages = {{.code = code, .x = 4, .width = 9, .height = 5}}}));
    const SGRTEX::Texture page = {.shape = reinterpret_cast<SHAPE*>(image.bytes.data())};
    SpriteArray array;
    RMDA_createArrays(&page, array, 9, {&code, 1});

    SGR_beginFrame(FrameClear::no);
    RMDA_begin(array);
    RMDA_addFlatSprite(array, {.x = 100, .y = 50, .uFraction = 0.5f}, ~0u);
    for (int i = 0; i < 4; ++i)
        RMDA_addFlatSprite(array, {.width = 20, .height = 10, .turns = 0.25f, .mirrorU = true}, ~0u);
    RMDA_endScreen(array);
    // Five sprites were added, but only four, of two triangles each, fit into the array.
    EXPECT_EQ(QVGL::GetStatPolygons(), 8u);
    EXPECT_FALSE(SGR_isScreenSpace());

    // A sprite's first two vertices are its top left and bottom right corners.
    EXPECT_EQ(array.coordinates[1].x, 109);
    // Without a size of its own a sprite takes that of the image, 9 x 5.
    EXPECT_EQ(array.coordinates[1].y, 55);
    EXPECT_EQ(array.uvs[0].x, 0.5f);
    EXPECT_EQ(array.uvs[1].x, 0.75f);
    // Vertex 6 begins the second sprite. Turned sprites are centred on their position: the corner
    // (-10, -5) goes to (5, -10).
    EXPECT_NEAR(array.coordinates[6].x, 5, 1e-3);
    EXPECT_NEAR(array.coordinates[6].y, -10, 1e-3);
    EXPECT_EQ(array.uvs[6].x, 0.75f);
    RMDA_freeArrays(array);
    SGR_deleteObjects(); // before the page goes
}
