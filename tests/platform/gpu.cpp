// The rules of the picture (platform/gpu/rules.h), pixel by pixel.
#include "platform/gpu/adapter.h"
#include "platform/gpu/tokens.h"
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
    std::vector<std::uint32_t> picture() { return picture(kWidth, kHeight); }
    std::vector<std::uint32_t> picture(int width, int height)
    {
        std::vector<std::uint32_t> pixels(std::size_t(width * height));
        EXPECT_TRUE(gpu->read(std::as_writable_bytes(std::span(pixels)), width, height));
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

TEST_F(GpuPictureTest, aPictureReadSmallerIsScaledAndDrawingGoesOn)
{
    quad(0, 0, kWidth / 2, kHeight, kRed);
    quad(kWidth / 2, 0, kWidth, kHeight, kGreen);
    const std::vector<std::uint32_t> small = picture(4, 1);
    EXPECT_EQ(small[0], kRed);
    EXPECT_EQ(small[3], kGreen);
    quad(0, 0, kWidth, kHeight, kBlue);
    EXPECT_EQ(picture(), std::vector<std::uint32_t>(kWidth * kHeight, kBlue));
}

TEST_F(GpuPictureTest, unchangedUniformsSurviveWhenOthersFillTheirRing)
{
    using namespace GpuToken;
    const std::uint32_t declaration[] = {stream(0), element(0, GpuElement::float3)};
    const std::uint32_t shader[] = {kVertexVersion + 0x0101, mov, written(raster, 0), read(input, 0), kEnd};
    const GpuProgramText program = GPU_readVertexProgram(declaration, shader);
    gpu->setVertexShader(gpu->makeVertexShader(program.elements, program.body));
    gpu->setStage(0, GpuStageState::colourOperation, GpuOperation::first);
    gpu->setStage(0, GpuStageState::colourArgument1, GpuArgument::factor);
    gpu->set(GpuState::textureFactor, kGreen);
    for (int i = 0; i < 800; ++i)
    {
        const float constants[4] = {float(i)};
        gpu->setVertexConstants(0, constants, 1);
        quad(-1, 1, 1, -1, kRed);
    }
    EXPECT_EQ(picture(), std::vector<std::uint32_t>(kWidth * kHeight, kGreen));
}

TEST_F(GpuPictureTest, linesRunThroughTheirPixels)
{
    const Corner corners[] = {{1, 2, 0, kRed},
                              {6, 2, 0, kRed}, // the last pixel belongs to the next line
                              {3, 4, 0, kBlue},
                              {3, 9, 0, kBlue}};
    gpu->drawData(GpuPrimitive::lines, 2, corners, sizeof(Corner));
    const Corner point = {15, 11, 0, kGreen};
    gpu->drawData(GpuPrimitive::points, 1, &point, sizeof point);
    EXPECT_EQ(drawn(), R"(
................
................
.rrrrr..........
................
...b............
...b............
...b............
...b............
...b............
................
................
...............g)");
}

TEST_F(GpuPictureTest, nearHidesFarWithinTheViewPort)
{
    quad(0, 0, 16, 12, kRed, 0.5f);
    quad(0, 0, 8, 12, kGreen, 0.25f);
    quad(4, 0, 12, 12, kBlue, 0.375f);        // behind green, before red
    gpu->setViewPort({0, 8, 16, 4, 0.6f, 1}); // all of this is further away
    quad(0, 0, 16, 12, kBlack, 0);
    gpu->setViewPort({4, 2, 8, 3, 0, 1});
    gpu->clear(kGpuClearColour, kRed, 1, 0); // the view port alone
    gpu->setViewPort({0, 0, 16, 12, 0, 1});
    quad(0, 0, 2, 2, kRed, 1.01f); // beyond the far end
    quad(0, 0, 2, 2, kRed, -0.01f);
    EXPECT_EQ(drawn(), R"(
ggggggggbbbbrrrr
ggggggggbbbbrrrr
ggggrrrrrrrrrrrr
ggggrrrrrrrrrrrr
ggggrrrrrrrrrrrr
ggggggggbbbbrrrr
ggggggggbbbbrrrr
ggggggggbbbbrrrr
ggggggggbbbbrrrr
ggggggggbbbbrrrr
ggggggggbbbbrrrr
ggggggggbbbbrrrr)");
}

TEST_F(GpuPictureTest, cullingGoesByWhatIsSeen)
{
    const Corner clockwise[] = {{0, 0, 0, kRed}, {8, 0, 0, kRed}, {0, 8, 0, kRed}};
    for (const auto& [cull, seen] : {std::pair(GpuCull::none, true), std::pair(GpuCull::clockwise, false),
                                     std::pair(GpuCull::anticlockwise, true)})
    {
        gpu->clear(kGpuClearColour, kBlack, 1, 0);
        gpu->set(GpuState::cull, cull);
        gpu->drawData(GpuPrimitive::triangles, 1, clockwise, sizeof(Corner));
        EXPECT_EQ(picture()[0] == kRed, seen) << int(cull);
    }
}

// Four texels, each of another colour, in every format: laid over four pixels they come out as they are.
TEST_F(GpuPictureTest, textureFormats)
{
    struct Case
    {
        GpuFormat format;
        std::vector<std::uint32_t> texels;
        int bytes;
        const char* expected; // "rg" over "b."
        std::uint32_t last = kBlack;
    };
    const std::vector<std::uint32_t> palette = {kRed, kGreen, kBlue, kBlack};
    const Case cases[] = {
        {GpuFormat::a8r8g8b8, {kRed, kGreen, kBlue, kBlack}, 4, "rg"},
        {GpuFormat::x8r8g8b8, {0xFF0000, 0x00FF00, 0x0000FF, 0}, 4, "rg"},
        {GpuFormat::r8g8b8, {0xFF0000, 0x00FF00, 0x0000FF, 0}, 3, "rg"},
        {GpuFormat::r5g6b5, {0xF800, 0x07E0, 0x001F, 0}, 2, "rg"},
        {GpuFormat::a1r5g5b5, {0xFC00, 0x83E0, 0x801F, 0x8000}, 2, "rg"},
        {GpuFormat::a4r4g4b4, {0xFF00, 0xF0F0, 0xF00F, 0xF000}, 2, "rg"},
        {GpuFormat::p8, {0, 1, 2, 3}, 1, "rg"},
    };
    struct Textured
    {
        float x, y, depth, w;
        std::uint32_t colour;
        float u, v;
    };
    // Half a pixel further left and up: texel by pixel.
    const Textured corners[] = {{2.5f, 4.5f, 0, 1, ~0u, 0, 0},
                                {4.5f, 4.5f, 0, 1, ~0u, 1, 0},
                                {2.5f, 6.5f, 0, 1, ~0u, 0, 1},
                                {4.5f, 6.5f, 0, 1, ~0u, 1, 1}};
    gpu->setVertexShader(GpuVertexShader(GpuVertexFormat::kScreenPosition | GpuVertexFormat::kDiffuse |
                                         GpuVertexFormat::kTexture));
    for (const Case& c : cases)
    {
        std::vector<std::byte> bytes;
        for (std::size_t i = 0; i < 4; ++i)
        {
            const auto* texel = reinterpret_cast<const std::byte*>(&c.texels[i]);
            bytes.insert(bytes.end(), texel, texel + c.bytes);
            if (i % 2)
                bytes.resize(bytes.size() + 5, std::byte(0xAB)); // a gap between the rows
        }
        const GpuTexture texture = gpu->makeTexture(c.format, 2, 2, 1);
        ASSERT_NE(texture, GpuTexture::none) << gpu->takeProblem();
        gpu->writeTexture(texture, 0, {0, 0, 2, 2}, bytes, std::size_t(c.bytes) * 2 + 5, palette);
        gpu->setTexture(0, texture);
        gpu->clear(kGpuClearColour, kRed, 1, 0);
        gpu->drawData(GpuPrimitive::triangleStrip, 2, corners, sizeof(Textured));
        EXPECT_EQ(drawn().substr(17 * 4, 3 * 17), R"(
rrrrrrrrrrrrrrrr
rrrrgrrrrrrrrrrr
rrrb.rrrrrrrrrrr)")
            << "format " << int(c.format);
        gpu->freeTexture(texture);
    }
}

TEST_F(GpuPictureTest, alphaTestFogAndLight)
{
    gpu->setStage(0, GpuStageState::alphaOperation, GpuOperation::second); // the vertices'
    gpu->set(GpuState::alphaTest, 1u);
    gpu->set(GpuState::alphaCompare, GpuCompare::greater);
    gpu->set(GpuState::alphaReference, 16u);
    quad(0, 0, 2, 1, 0x10FF0000);
    quad(2, 0, 4, 1, 0x11FF0000);
    EXPECT_EQ(picture()[1], kBlack);
    EXPECT_EQ(picture()[2], 0x11FF0000u);
    gpu->set(GpuState::alphaTest, 0u);

    gpu->set(GpuState::fog, 1u);
    gpu->set(GpuState::fogTableMode, GpuFog::linear);
    gpu->set(GpuState::fogColour, kBlue);
    gpu->set(GpuState::fogEnd, 0.5f); // by depth, without perspective
    quad(0, 1, 2, 2, kRed, 0.0f);
    quad(2, 1, 4, 2, kRed, 0.75f);
    EXPECT_EQ(picture()[kWidth], kRed);
    EXPECT_EQ(picture()[kWidth + 2], kBlue);
    gpu->set(GpuState::fog, 0u);

    // Two lights from the front, one of them off, on a surface that a stretched world leans.
    struct Lit
    {
        float x, y, z, normal[3];
    };
    gpu->setVertexShader(GpuVertexShader(GpuVertexFormat::kPosition | GpuVertexFormat::kNormal));
    gpu->set(GpuState::lighting, 1u);
    gpu->set(GpuState::ambient, 0xFF000080u);
    gpu->setMaterial({.diffuse = {1, 1, 1, 1}, .ambient = {1, 1, 1, 1}, .emissive = {}});
    gpu->setLight(0, {{0.5f, 0, 0, 1}, {0, 0, 3}});
    gpu->setLight(1, {{0, 1, 0, 1}, {0, 0, 1}});
    gpu->enableLight(0, true);
    const Lit triangle[] = {{0, 0, 0, {0, 0, -2}}, {8, 0, 0, {0, 0, -2}}, {0, 8, 0, {0, 0, -2}}};
    gpu->drawData(GpuPrimitive::triangles, 1, triangle, sizeof(Lit));
    EXPECT_EQ(picture()[0], 0xFF800080u);
}

TEST_F(GpuPictureTest, buffersAndPrograms)
{
    const GpuElement elements[] = {{0, 0, GpuElement::float2, 0}, {1, 5, GpuElement::colour, 0}};
    const GpuVertexShader vertices = gpu->makeVertexShader(
        elements,
        "position = vec4(v0.xy * c[7].xy + c[7].zw, 0.5, 1); diffuse = v5; coordinates[0] = c[255];");
    ASSERT_NE(vertices, GpuVertexShader::none) << gpu->takeProblem();
    const GpuPixelShader pixels = gpu->makePixelShader("result = diffuse.bgra * k[2] + coordinates[0];");
    ASSERT_NE(pixels, GpuPixelShader::none) << gpu->takeProblem();
    EXPECT_EQ(gpu->makePixelShader("result = nothing;"), GpuPixelShader::none);
    EXPECT_NE(gpu->takeProblem().find("nothing"), std::string::npos);

    const auto fill = [&](std::span<const std::byte> data)
    {
        const GpuBuffer buffer = gpu->makeBuffer(data.size() + 4);
        std::ranges::copy(data, gpu->lock(buffer, 4, data.size(), GpuLock::discard).begin());
        gpu->unlock(buffer);
        return buffer;
    };
    // Places from 0 on, colours from 1 on, and the first of each is never used.
    const float places[] = {0, 0, 0, 4, 0, 4, 3, 8, 0, 8, 3};
    const std::uint32_t colours[] = {kRed, kRed, kRed, kRed, kRed};
    const std::uint16_t indices[] = {0, 1, 2, 2, 1, 3};
    const GpuBuffer placeBuffer = fill(std::as_bytes(std::span(places)));
    gpu->setStream(0, placeBuffer, 8);
    gpu->setStream(1, fill(std::as_bytes(std::span(colours))), 4);
    gpu->setIndices(fill(std::as_bytes(std::span(indices))), 2);
    gpu->setVertexShader(vertices);
    gpu->setPixelShader(pixels);
    const float toClip[] = {2.0f / kWidth, -2.0f / kHeight, -1, 1}, nothing[4] = {}, one[] = {1, 1, 1, 1};
    gpu->setVertexConstants(7, toClip, 1);
    gpu->setVertexConstants(255, nothing, 1);
    gpu->setPixelConstants(2, one, 1);
    gpu->drawIndexed(GpuPrimitive::triangles, 2, 2);
    EXPECT_EQ(drawn().substr(0, 5 * 17), R"(
....bbbb........
....bbbb........
....bbbb........
................
................)");

    // Streams and indices are unset by a draw from memory; a buffer that is gone draws nothing.
    gpu->clear(kGpuClearColour, kBlack, 1, 0);
    gpu->freeBuffer(placeBuffer);
    gpu->drawIndexed(GpuPrimitive::triangles, 2, 2);
    EXPECT_EQ(drawn().find_first_not_of(".\n"), std::string::npos);
}

using namespace GpuToken;
using Words = std::vector<std::uint32_t>;

Words program(std::uint32_t version, Words words)
{
    words.insert(words.begin(), version);
    words.push_back(kEnd);
    return words;
}

TEST_F(GpuPictureTest, runs_each_instruction_of_programs_in_words)
{
    const std::uint32_t a = read(constant, 0), b = read(constant, 1), c = read(constant, 2);
    const std::uint32_t out = written(colour, 0), result = written(temporary, 0);
    struct Case
    {
        Words vertices, pixels;
        std::uint32_t colour;
    };
    const Words shown = {mov, result, read(input, 0)};
    const Case kCases[] = {
        {{add, out, a, b}, shown, 0x99CCFF},
        {{sub, out, b, a | kNegated, nop, 1 << 16 | comment, kEnd}, shown, 0x99CCFF},
        {{mad, out, a, c, a}, shown, 0x99FFFF},
        {{rcp, out, read(constant, 2, 0xAA)}, shown, 0x333333},
        {{rsq, out, c}, shown, 0x333333},
        {{dp3, out, a, b}, shown, 0x7A7A7A},
        {{min, out, a, b, max, written(colour, 0, 1), a, b}, shown, 0x666666},
        {{slt, out, a, b, sge, written(colour, 0, 4), a, b}, shown, 0xFF00FF},
        {{lit, out, a}, shown, 0xFF3366},
        {{mov, written(address, 0, 1), c, mov, out, read(constant, 0, 0x1B) | kRelative}, shown, 0xFFFFFF},
        {{}, {lrp, result, a, b, read(input, 0)}, 0xE0C2A3},
        {{}, {dp4, result | kHalf, a, b}, 0x707070},
        {{}, {mov, result | kTwice, a | kBiased | kNegated}, 0x993300},
        {{}, {mov, result | kSaturated, a | kSigned, add, result, read(temporary, 0), b}, 0x666699},
        {{}, {mul, result | kFourTimes, a | kComplement, read(constant, 0, 0)}, 0xA37A52}};
    const float constants[] = {0.2f, 0.4f, 0.6f, 1, 0.4f, 0.4f, 0.4f, 0.4f, 2, 3, 5, 25};
    gpu->setVertexConstants(0, constants, 3);
    gpu->setPixelConstants(0, constants, 2);
    const Words declaration = {stream(0), skip(1), element(3, GpuElement::float2), kDeclarationEnd};
    for (Case test : kCases)
    {
        test.vertices.insert(test.vertices.end(), {mov, written(raster, 0), read(input, 3)});
        const auto vertices =
            GPU_readVertexProgram(declaration, program(kVertexVersion + 0x0101, test.vertices));
        const auto pixels = GPU_readPixelProgram(program(kPixelVersion + 0x0103, test.pixels));
        gpu->setVertexShader(gpu->makeVertexShader(vertices.elements, vertices.body));
        gpu->setPixelShader(gpu->makePixelShader(pixels.body));
        ASSERT_EQ(vertices.problem + pixels.problem + gpu->takeProblem(), "");
        const float corners[] = {9, -2, -2, 9, 6, -2, 9, -2, 6};
        gpu->drawData(GpuPrimitive::triangles, 1, corners, 12);
        const std::uint32_t drawn = picture()[0];
        for (const int shift : {0, 8, 16})
            EXPECT_NEAR(drawn >> shift & 255, test.colour >> shift & 255, 1)
                << std::hex << drawn << " for " << test.colour;
    }
}

TEST(GpuTokens, that_are_not_understood_are_refused)
{
    const std::uint32_t result = written(temporary, 0), some = read(constant, 0);
    const Words kRefused[] = {{99},
                              {rcp, result, some},
                              {mov | 1 << 30, result, some},
                              {mov, written(constant, 0), some},
                              {mov, written(temporary, 0, 0), some},
                              {mov, result, read(constant, 8)},
                              {mov, result, some | kRelative},
                              {mov, result, some | 9 << 24},
                              {tex, result},
                              {mad, result, some},
                              {9 << 16 | comment}};
    for (const Words& words : kRefused)
        EXPECT_NE(GPU_readPixelProgram(program(kPixelVersion + 0x0101, words)).problem, "")
            << &words - kRefused;
    EXPECT_NE(GPU_readPixelProgram(program(kPixelVersion + 0x0104, {})).problem, "");
    EXPECT_NE(
        GPU_readVertexProgram(Words{element(16, GpuElement::float1)}, program(kVertexVersion + 0x0101, {}))
            .problem,
        "");
}

} // namespace
