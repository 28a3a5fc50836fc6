// The rules of the picture (platform/gpu_rules.h), pixel by pixel.
#include "platform/gpu_adapter.h"
#include "platform/window.h"

#include <gtest/gtest.h>

namespace
{

constexpr int kWidth = 16, kHeight = 12;
constexpr std::uint32_t kRed = 0xffff0000, kGreen = 0xff00ff00, kBlue = 0xff0000ff, kBlack = 0xff000000;

struct Corner
{
    float x, y, z;
    std::uint32_t colour;
};
constexpr auto kCornerFormat = GpuVertexShader(GpuVertexFormat::kPosition | GpuVertexFormat::kDiffuse);

class GpuPictureTest : public testing::Test
{
protected:
    void SetUp() override
    {
        WINDOW_useNoScreen();
        window = WINDOW_open("test", kWidth, kHeight, WindowStyle::hidden);
        ASSERT_TRUE(window);
        gpu = system->open({window.get(), kWidth, kHeight, GpuFormat::a8r8g8b8, GpuFormat::d24s8, false});
        ASSERT_TRUE(gpu) << system->problem;
        gpu->clear(kGpuClearColour | kGpuClearDepth | kGpuClearStencil, kBlack, 1, 0);
        // Pixels are the unit, from the upper left.
        const float toPixels[4][4] = {
            {2.0f / kWidth, 0, 0, 0}, {0, -2.0f / kHeight, 0, 0}, {0, 0, 1, 0}, {-1, 1, 0, 1}};
        gpu->setTransform(GpuTransform::projection, toPixels);
        gpu->set(GpuState::lighting, 0u);
        gpu->set(GpuState::cull, GpuCull::none);
        gpu->setVertexShader(kCornerFormat);
    }
    void quad(float left, float top, float right, float bottom, std::uint32_t colour, float depth = 0.5f)
    {
        const Corner corners[] = {{left, top, depth, colour},
                                  {right, top, depth, colour},
                                  {left, bottom, depth, colour},
                                  {right, bottom, depth, colour}};
        gpu->drawData(GpuPrimitive::triangleStrip, 2, corners, sizeof(Corner));
    }
    std::vector<std::uint32_t> picture()
    {
        const std::vector<std::byte> bytes = gpu->read();
        std::vector<std::uint32_t> pixels(bytes.size() / 4);
        std::memcpy(pixels.data(), bytes.data(), bytes.size());
        return pixels;
    }
    // Rows of letters: r, g, b, . for black and ? for anything else.
    std::string drawn()
    {
        std::string text;
        const std::vector<std::uint32_t> pixels = picture();
        for (std::size_t i = 0; i < pixels.size(); ++i)
        {
            if (i % kWidth == 0)
                text += '\n';
            const std::uint32_t pixel = pixels[i];
            text += pixel == kRed     ? 'r'
                    : pixel == kGreen ? 'g'
                    : pixel == kBlue  ? 'b'
                    : pixel == kBlack ? '.'
                                      : '?';
        }
        return text;
    }

    std::unique_ptr<Window> window;
    std::unique_ptr<GpuSystem> system = GPU_openSystem();
    std::unique_ptr<Gpu> gpu;
};

TEST_F(GpuPictureTest, rectangleCoversItsPixels)
{
    quad(0, 0, 3, 1, kRed);
    quad(14, 10, 16, 12, kGreen);
    quad(5, 4, 9, 8, kBlue);
    EXPECT_EQ(drawn(), R"(
rrr.............
................
................
................
.....bbbb.......
.....bbbb.......
.....bbbb.......
.....bbbb.......
................
................
..............gg
..............gg)");
}

} // namespace
