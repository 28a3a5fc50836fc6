/*
 * Builds small shape files in memory, makes texture sets of them and reads the pixels back. A page
 * is either composed in a pool from the layers of several files or used where it lies in its file.
 * Sets with equal pages share them, so an update must split or join pages without changing what
 * another set shows. The tests follow this through pixels, reference counts, the size of the pool
 * and the number of device textures.
 */
#include "render/scene/textures.h"
#include "forge/shape/shape.h"
#include "qvgl/shape/mips.h"
#include "render/fake_renderer.h"
#include "render/scene/draw_arrays.h"
#include "system/memory.h"

#include <random>

namespace
{

constexpr TextureCode kPage = SGRTEX_code("page");
constexpr std::uint32_t kRed = 0xFFFF0000, kGreen = 0xFF00FF00, kBlue = 0xFF0000FF;

SGRTEX::TextureFile textureFile(const std::string& name, std::uint32_t colour,
                                const Forge::ShapeRecipe& recipe, bool mayBeKept = false)
{
    const Forge::NamedShape shape = {name, Forge::makeShape({4, 4, std::vector(16, colour)}, recipe)};
    const std::vector<std::byte> bytes = Forge::writeShapeFile({&shape, 1});
    // The deleter has to match MEM_alloc. Shared ownership also lets a test see from the use count
    // whether a texture set still holds the file.
    const std::shared_ptr<std::byte> data(static_cast<std::byte*>(MEM_alloc("test", bytes.size())), MEM_free);
    std::ranges::copy(bytes, data.get());
    return {{name, data, bytes.size()}, mayBeKept};
}

// A layer of 4 x 4 pixels in a page of 8 x 4.
SGRTEX::TextureFile layerFile(const std::string& name, std::uint32_t colour, int x,
                              ShapeCode format = ShapeCode::a8r8g8b8)
{
    return textureFile(name, colour,
                       {.format = format, .x = x, .layer = {{kPage, PageMode::compose, true, 8, 4}}});
}

std::uint32_t pixelOf(const SGRTEX::TextureSet& set, int x, int level = 0)
{
    return SHAPE_getPixel(*SGRTEX_getTexture(set, kPage)->shape, x, 0, level);
}

} // namespace

using SceneTextures = FakeRenderer;

TEST_F(SceneTextures, ComposesLayersOfSeveralFilesAndFormats)
{
    // Red covers x 1 to 4 and blue x 4 to 7. They meet at 4, and x 0 stays empty.
    const SGRTEX::TextureSet& set = SGRTEX_createTextureSet(
        "kit", std::array{layerFile("aaaa", kRed, 1), layerFile("bbbb", kBlue, 4, ShapeCode::r5g6b5)});
    EXPECT_EQ(pixelOf(set, 0), 0u);
    EXPECT_EQ(pixelOf(set, 4), kRed); // the lower code is on top
    EXPECT_EQ(pixelOf(set, 5), kBlue);
    // Pixel 2 of the half-size level averages x 4 and 5, one red and one blue: 255 / 2 gives 0x7F
    // in both channels. It also shows that the layers are composed before the levels are made.
    EXPECT_EQ(pixelOf(set, 2, 1), 0xFF7F007Fu);
}

TEST_F(SceneTextures, SharesEqualPagesAndSplitsThemWhenOneChanges)
{
    // Counted first, as the renderer may hold textures of its own.
    const int deviceTextures = system->textures;
    const auto create = []
    {
        return &SGRTEX_createTextureSet("kit",
                                        std::array{layerFile("left", kRed, 0), layerFile("rite", kBlue, 4)});
    };
    SGRTEX::TextureSet &first = *create(), &second = *create();
    EXPECT_EQ(first.textures, second.textures);
    EXPECT_EQ(first.textures[0]->references, 2);
    const std::size_t onePage = SGRTEX_getPoolSize();

    auto* const vertices = MEM_new<std::array<Vector4, 3>>("test", 0);
    auto* const colours = MEM_new<std::array<std::uint32_t, 3>>("test", 0);
    // This array draws with the page of the second set. It must follow when that set moves to
    // another page, or it would be left with a shape that is gone.
    const SGRDA::DrawArray& array = *SGRDA_createTextured(second.textures[0], *vertices, *vertices, *colours);

    // Only the left layer is given, and the right one is kept from before. The page was shared, so
    // the first set gets a new one and the second keeps its red.
    SGRTEX_updateTextureSet(first, std::array{layerFile("left", kGreen, 0)});
    EXPECT_EQ(pixelOf(first, 0), kGreen);
    EXPECT_EQ(pixelOf(first, 4), kBlue);
    EXPECT_EQ(pixelOf(second, 0), kRed);
    EXPECT_EQ(SGRTEX_getPoolSize(), 2 * onePage);

    // Now both sets have the same content again. The second joins the first's page, the old page
    // leaves the pool and the device, and the array is pointed at the new shape.
    SGRTEX_updateTextureSet(second, std::array{layerFile("left", kGreen, 0)});
    EXPECT_EQ(first.textures, second.textures);
    EXPECT_EQ(array.record.GetShape(), second.textures[0]->shape);
    EXPECT_EQ(SGRTEX_getPoolSize(), onePage);
    EXPECT_EQ(system->textures, deviceTextures + 1);

    // The draw array goes before the memory of its vertices and colours is freed.
    SGR_deleteObjects();
    EXPECT_EQ(system->textures, deviceTextures);
    MEM_free(vertices);
    MEM_free(colours);
}

TEST_F(SceneTextures, UsesAShapeInPlaceOnlyIfItsFileMayBeKept)
{
    const Forge::ShapeRecipe recipe = {.layer = {{kPage, PageMode::inPlace}},
                                       .subImages = {{SGRTEX_code("mark"), 0, 1, 2, 2, 2}}};
    SGRTEX::TextureSet& set =
        SGRTEX_createTextureSet("hud", std::array{textureFile("page", kRed, recipe, true)});
    // Nothing was copied: the set uses the page inside the file's own memory.
    EXPECT_EQ(SGRTEX_getPoolSize(), 0u);
    EXPECT_EQ(pixelOf(set, 0), kRed);

    const std::array released = {textureFile("page", kBlue, recipe)};
    SGRTEX_updateTextureSet(set, released);
    // This file may not be kept. The set must have copied what it needs, so the caller is the sole
    // owner again.
    EXPECT_EQ(released[0].file.data.use_count(), 1);
    EXPECT_EQ(pixelOf(set, 0), kBlue);

    const TexCoord bottomRight = RMSCREENFX_getTextureUVRect(*set.textures[0], SGRTEX_code("mark"))[3];
    // The mark starts at (1, 2) and measures 2 x 2 in a page of 4 x 4, so it ends at 3 / 4 and 4 /
    // 4.
    EXPECT_EQ(std::pair(bottomRight.u, bottomRight.v), std::pair(0.75f, 1.0f));
    EXPECT_FALSE(SGRTEX_getSubImage(*set.textures[0], SGRTEX_code("none")));
}

TEST_F(SceneTextures, LeavesOutALayerBeyondItsPageAndADamagedFile)
{
    SGRTEX::TextureFile beyond = layerFile("left", kRed, 4), damaged = layerFile("rite", kBlue, 4);
    // From x 5 a layer 4 wide would end at 9, beyond the page's width of 8. The other file loses
    // its last 40 bytes. Pixel 5 would be red or blue if either were used.
    SHAPE_getEntry(*SHAPE_openFile(beyond.file.bytes(), "test"), 0)->x = 5;
    damaged.file.size -= 40;
    EXPECT_EQ(pixelOf(SGRTEX_createTextureSet("bad", std::array{beyond, damaged}), 5), 0u);
}

TEST_F(SceneTextures, ThePoolAndItsTablesGrow)
{
    SGRTEX::TextureSet& set = SGRTEX_createTextureSet("big", std::array{layerFile("left", kRed, 0)});
    for (int i = 0; i < 300; ++i)
        ASSERT_TRUE(SGRTEX_createTextTexture(set, 256, 128, false));
    EXPECT_GT(SGRTEX_getPoolSize(), 10u << 20);
    // The first page must outlive the growth with its pixels intact.
    EXPECT_EQ(pixelOf(set, 0), kRed);
}

TEST(SceneMips, AgreeWithTheGeneralBoxFilter)
{
    for (const int type : {32, 565, 1555, 4444})
    {
        const OwnedShape top = SHAPE_create({.width = 16, .height = 8, .type = type});
        // The default seed gives the same pixels in every run.
        std::minstd_rand random;
        for (std::byte& byte : std::span(SHAPE_getPixels(*top), SHAPE_getPixelDataSize(*top)))
            byte = std::byte(random() >> 8);
        const OwnedShape expected = SHAPE_makeMips(*top), shape = SHAPE_makeMips(*top);
        const std::size_t size = SHAPE_getPixelDataSize(*shape), topSize = SHAPE_getPixelDataSize(*top);
        // Both shapes come from SHAPE_makeMips, so the smaller levels are wiped first. Otherwise
        // the comparison would succeed even if SGRTEX_generateMips wrote nothing.
        std::memset(SHAPE_getPixels(*shape) + topSize, 0, size - topSize);
        SGRTEX_generateMips(*shape);
        EXPECT_EQ(std::memcmp(SHAPE_getPixels(*shape), SHAPE_getPixels(*expected), size), 0) << type;
    }
}
