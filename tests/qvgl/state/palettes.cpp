// What textures show after their shapes have changed, on a device that draws.
#include "file/folder.h"
#include "lab/drawing/page.h"
#include "qvgl/shape/shapes.h"

#include <gtest/gtest.h>

TEST(TexturePalettes, follow_the_shape_or_another_palette)
{
    // Colours come from the grey ramp of a new palette: index 200 shows as 0xC8C8C8.
    const OwnedShape shape =
        shapeOf({.width = 2, .height = 1, .type = 8, .paletteBits = 32, .nameSize = 64}, {1, 200});
    // Only two entries, with red in the low byte. Index 1 therefore shows 0xFF0000, and index 200,
    // which has no entry, shows black.
    const OwnedShape other = shapeOf(ShapeCode::palette888, 2, 1, {0, 0x0000FF});
    const TestFolder folder;
    std::vector<Pixels> seen;
    const auto draw = [&](Lab::Page& page)
    {
        QVGL::TAR first, second;
        const auto look = [&]
        {
            // Blackened first, so that no earlier picture can pass for the new one.
            page.fill({0, 0, 2, 1}, 0xFF000000);
            first.filter = GpuFilter::point;
            page.picture({0, 0, 2, 1}, first);
            std::memcpy(seen.emplace_back(2).data(), QVGL::GetCurrentDisplay()->CaptureImage().data(), 8);
            for (std::uint32_t& pixel : seen.back())
                pixel &= 0xFFFFFF;
        };
        first.CreateFromShape(*shape);
        look();
        first.SetPaletteFrom(*other);
        look();
        // Both records share one texture, so uploading through the second changes what the first
        // shows: here the pixels, while the other palette stays, and below the palette itself.
        SHAPE_setPixel(*shape, 1, 0, 0, 1);
        second.CreateFromShape(*shape);
        look();
        SHAPE_setPixel(*SHAPE_findPalette(*shape), 1, 0, 0, 0xFF00FF00);
        second.UploadPalette();
        look();
    };
    const Lab::Option options[] = {{"--png FILE"}};
    const std::string words[] = {"--png", folder.path("seen.png")};
    ASSERT_EQ(Lab::Page::show(*Lab::Arguments::parse(options, words), "test", 2, 1, draw), 0);
    EXPECT_EQ(seen, (std::vector<Pixels>{
                        {0x010101, 0xC8C8C8}, {0xFF0000, 0}, {0xFF0000, 0xFF0000}, {0x00FF00, 0x00FF00}}));
}
