// lab picture [--png FILE]: one sheet with the test card in every format and at every level, the states of
// primitives side by side, the ways to read a texture, and what is drawn without the device.
// --steady leaves out the anisotropic filter, which every driver has in its own way.

#include "lab/drawing/page.h"
#include "qvgl/display/device_state.h"
#include "qvgl/shape/blit.h"
#include "qvgl/shape/convert.h"
#include "qvgl/shape/swizzle.h"
#include "qvgl/state/buffers.h"
#include "qvgl/state/screen_grab.h"
#include "qvgl/state/shaders.h"
#include "system/memory.h"
#include "system/print.h"

namespace
{

using namespace QVGL;
using Lab::Box;
using Lab::Page;

constexpr int kWidth = 784, kHeight = 708;
constexpr float kMargin = 8, kTile = 64;

class Sheet
{
public:
    Sheet(Page& page, ShapeFile& cards) : m_page(page), m_cards(cards)
    {
        m_card.CreateFromShape(card("8888"));
    }

    void drawFormats();
    void drawStates();
    void drawSampling(bool steady);
    void drawTheRest();

private:
    SHAPE& card(std::string_view name) const
    {
        SHAPE* const shape = SHAPE_findEntry(m_cards, name);
        if (!shape)
            ERROR_report("lab picture: the test cards have no picture called %s", std::string(name).c_str());
        return *shape;
    }
    void section(std::string_view title);
    Box next(std::string_view label, float width = kTile); // room for one more thing
    void levels(std::string_view label, SHAPE& shape);
    void triangles(std::string_view label, const GeoPrimState& state);
    void overlapping(std::string_view label, GpuCompare test, bool writes);
    void floor(std::string_view label, const TextureSettings& settings);
    void blitted(std::string_view label, int type, int x, int y, int width, int height);
    void throughPrograms(std::string_view label);

    Page& m_page;
    ShapeFile& m_cards;
    TAR m_card;
    float m_x = kMargin, m_y = 0, m_bottom = 2;
};

void Sheet::section(std::string_view title)
{
    m_page.heading(kMargin, m_bottom, title);
    m_x = kMargin;
    m_y = m_bottom + 18;
}

Box Sheet::next(std::string_view label, float width)
{
    if (m_x + width > kWidth - kMargin)
        std::tie(m_x, m_y) = std::pair(kMargin, m_bottom);
    const Box box = {std::exchange(m_x, m_x + width + 6), m_y + 11, kTile, kTile};
    m_bottom = box.y + kTile + 4;
    m_page.label(box.x, m_y, label);
    m_page.chequers(box);
    return box;
}

// Each at its own size, so the device picks it and shows it texel by pixel.
void Sheet::levels(std::string_view label, SHAPE& shape)
{
    TAR texture;
    texture.CreateFromShape(shape);
    texture.mipFilter = GpuFilter::point;
    for (Box box = next(label, 148); box.width >= 1;
         box = {box.x + box.width + 2, box.y, box.width / 2, box.height / 2})
        m_page.picture(box, texture);
}

void Sheet::drawFormats()
{
    section("Formats and their levels; * was converted to 32 bits first");
    for (const char* name : {"8888", "888", "565", "1555", "4444", "p8", "a8", "dxt1", "dxt3", "dxt5"})
        levels(name, card(name));
    levels("8888, packed", card("pack"));
    levels("a8l8, read with a sign", card("a8l8"));
    for (const auto& [name, label] : {std::pair("a8l8", "a8l8 *"),
                                      {"p4", "p4 *"},
                                      {"p4hi", "p4, high half first *"},
                                      {"6666", "6666 *"},
                                      {"2aaa", "2-10-10-10 *"},
                                      {"yuv", "yuv *"},
                                      {"dxt5", "dxt5 *"}})
        levels(label, *SHAPE_convertToBits(&card(name), 32));
    levels("swizzled: the default", *SHAPE_swizzle(card("565")));
}

// The upper one runs clockwise. No edge runs down to the right through the very centres of pixels, where
// drivers differ.
void Sheet::triangles(std::string_view label, const GeoPrimState& state)
{
    constexpr GouraudVertex kCorners[] = {{{4, 4}, 0xFFFF0000},  {{56, 4}, 0xFF00FF00},
                                          {{4, 56}, 0xFF0000FF}, {{60, 8}, 0xFFFFFF00},
                                          {{8, 60}, 0xFFFFFFFF}, {{60, 57}, 0xFFFF00FF}};
    const Box box = next(label);
    m_page.fill(box, 0xFF000000);
    Matrix4 place;
    place.SetTranslation(box.x, box.y, 0);
    m_page.colours.SetWorldMatrix(place);
    m_page.colours.SetState(state);
    m_page.colours.SetPrimType(state.primitiveType);
    for (const auto& [position, colour] : kCorners)
        m_page.colours.AddVertex({position.x, position.y, 0, 1}, colour);
    m_page.colours.SetWorldMatrix({});
}

// The red one is nearer and drawn first.
void Sheet::overlapping(std::string_view label, GpuCompare test, bool writes)
{
    const Box box = next(label);
    GeoPrimState state;
    state.SetDepthTestMethod(test);
    state.SetZWritesEnable(writes);
    m_page.fill({box.x + 6, box.y + 6, 36, 36}, 0xFFE03030, state, 0.5f);
    m_page.fill({box.x + 22, box.y + 22, 36, 36}, 0xFF3060F0, state, -0.5f);
}

void Sheet::drawStates()
{
    section("States");
    int mode = 0;
    for (const char* name : {"blend off", "blend", "add", "attenuate", "modulate", "subtract"})
    {
        GeoPrimState state = Page::plain();
        state.SetAlphaBlendMode(AlphaBlendMode(mode++));
        m_page.picture(next(name), m_card, state);
    }
    // The others are made as object files make theirs.
    const auto described = [](const std::string& text)
    { return GeoPrimState::CreateFromText("SetDepthTestMethod=QVGL::DTM_ALWAYS;" + text); };
    m_page.picture(
        next("the darker"), m_card,
        described("SetTransparencyMethod=QVGL::TM_ALPHA;PCEXTOBJ_SetBlendOperation=QVGL::PCBO_MIN"));
    m_page.picture(next("alpha > 16"), m_card, described(""));
    m_page.picture(next("alpha > 200"), m_card, described("SetAlphaCompareValue=200"));
    m_page.picture(next("alpha < 200"), m_card,
                   described("SetAlphaCompareValue=200;SetAlphaTestMethod=QVGL::ATM_LESS"));
    overlapping("depth test", GpuCompare::lessOrEqual, true);
    overlapping("no depth test", GpuCompare::always, true);
    overlapping("no writes", GpuCompare::lessOrEqual, false);
    triangles("no culling", described(""));
    triangles("cull cw", described("SetCullEnable=true;PCEXTOBJ_SetCullDirection=QVGL::PCCD_CW"));
    triangles("cull ccw", described("SetCullEnable=true"));
    triangles("flat", described("SetShading=QVGL::S_FLAT"));
    triangles("wires", described("PCEXTOBJ_SetFillMode=QVGL::PCFM_WIREFRAME"));
    triangles("points", described("PCEXTOBJ_SetFillMode=QVGL::PCFM_POINT"));
    triangles("lines", described("SetPrimitiveType=QVGL::PT_LINELIST"));
    triangles("line strip", described("SetPrimitiveType=QVGL::PT_LINESTRIP"));
    triangles("fan", described("SetPrimitiveType=QVGL::PT_TRIANGLEFAN"));
}

// Once across and four times down: a floor seen at a flat angle.
void Sheet::floor(std::string_view label, const TextureSettings& settings)
{
    TAR texture = m_card;
    static_cast<TextureSettings&>(texture) = settings;
    m_page.picture(next(label), texture, Page::plain(), {0, 1.0f / 128, 1, 4});
}

void Sheet::drawSampling(bool steady)
{
    section("Addresses and filters");
    TAR texture = m_card;
    int address = 1;
    for (const char* name : {"wrap", "mirror", "clamp", "border"})
    {
        texture.SetClampMode(GpuAddress(address++));
        m_page.picture(next(name), texture, Page::plain(), {-0.5f, -0.5f, 2, 2});
    }
    texture.SetClampMode(GpuAddress::clamp);
    for (const auto& [name, filter] : {std::pair("point", GpuFilter::point), {"linear", GpuFilter::linear}})
    {
        texture.filter = filter;
        m_page.picture(next(name), texture, Page::plain(), {0.0625f, 0.03125f, 0.25f, 0.25f});
    }
    floor("no mips", {.mipFilter = GpuFilter::none});
    floor("mips", {});
    floor("bias -1", {.mipBias = -1});
    floor("bias +1.5", {.mipBias = 1.5f});
    if (!steady)
        floor("anisotropic", {.anisotropy = 8, .filter = GpuFilter::anisotropic});
}

void Sheet::blitted(std::string_view label, int type, int x, int y, int width, int height)
{
    const OwnedShape target =
        SHAPE_create({.width = 64, .height = 64, .type = type, .nameSize = kShapeNameSize});
    MEM_clear(SHAPE_getPixels(*target), SHAPE_getPixelDataSize(*target));
    FONT_setTarget(target.get());
    SHAPE_blitScaled(card("p8"), x, y, width, height);
    FONT_clearTarget();
    TAR texture;
    texture.CreateFromShape(*target);
    m_page.picture(next(label), texture);
}

// As render methods draw: from buffers, with a program that places the corners and one that turns the colours
// into their opposites.
void Sheet::throughPrograms(std::string_view label)
{
    using namespace GpuToken;
    static constexpr float kCorners[][2] = {{0, 0}, {1, 0}, {0, 1}, {1, 1}};
    static constexpr std::uint16_t kIndices[] = {0, 1, 2, 2, 1, 3};
    // clang-format off
    static constexpr std::uint32_t kDeclaration[] = {stream(0), element(0, GpuElement::float2), kDeclarationEnd};
    static constexpr std::uint32_t kPlace[] = {kVertexVersion + 0x0101,
        mad, written(raster, 0), read(input, 0), read(constant, 0), read(constant, 1),
        mov, written(coordinates, 0), read(input, 0), kEnd};
    static constexpr std::uint32_t kInvert[] = {kPixelVersion + 0x0101,
        tex, written(texture, 0),
        mov, written(temporary, 0), read(texture, 0),
        mov, written(temporary, 0, 7), read(texture, 0) | kComplement, kEnd};
    // clang-format on
    const Box box = next(label);
    const float place[] = {2 * kTile / kWidth,
                           -2 * kTile / kHeight,
                           0,
                           0,
                           2 * (box.x - 0.5f) / kWidth - 1,
                           1 - 2 * (box.y - 0.5f) / kHeight,
                           0.5f,
                           1};
    const auto vertexProgram = CreateVertexShaderObject(kDeclaration, kPlace);
    const auto pixelProgram = CreatePixelShaderObject(kInvert);
    if (!vertexProgram || !pixelProgram)
        return;
    VertexBuffer* corners =
        BufferManager::CreateStaticVertexBuffer(std::as_bytes(std::span(kCorners)), sizeof kCorners[0]);
    IndexBuffer* indices = BufferManager::CreateStaticIndexBuffer(kIndices);
    Page::plain().Apply();
    m_card.Bind();
    SetVertexShaderCached(vertexProgram->GetHandle());
    SetPixelShaderCached(pixelProgram->GetHandle());
    SetVertexShaderConstant(0, place, 2);
    SetStreamSourceCached(0, corners);
    SetIndicesPending(indices);
    ApplyIndices();
    DrawIndexedPrimitiveCounted(4, 0, 2);
    BufferManager::ReleaseVertexBuffer(corners);
    BufferManager::ReleaseIndexBuffer(indices);
}

void Sheet::drawTheRest()
{
    section("Blits, programs, and a grab of this sheet");
    blitted("blit", 32, 0, 0, 64, 64);
    blitted("half, 565", 565, 16, 16, 32, 32);
    blitted("mirror x", 4444, 0, 0, -64, 64);
    blitted("mirror y", 1555, 0, 0, 64, -64);
    blitted("twice, cut", 24, -30, -6, 128, 128);
    throughPrograms("programs");
    SGR_requestScreenGrabAt(64, 64);
    if (const TAR* grab = SGR_takeScreenGrab())
        m_page.picture(next("grab"), *grab);
    SGR_releaseScreenGrab();
}

int show(const Lab::Arguments& arguments)
{
    ShapeFile* cards = SHAPE_loadFile("data/lab/cards.fsh");
    if (!cards)
        return 1;
    const int result = Page::show(arguments, "lab picture", kWidth, kHeight,
                                  [&](Page& page)
                                  {
                                      Sheet sheet(page, *cards);
                                      sheet.drawFormats();
                                      sheet.drawStates();
                                      sheet.drawSampling(arguments.has("--steady"));
                                      sheet.drawTheRest();
                                  });
    MEM_free(cards);
    return result;
}

const Lab::Subject
    kSubject("picture", "every format of a picture, states side by side, addresses and filters",
             {{"--png FILE", "draws into a picture, without a window"},
              {"--like FILE", "fails if the result differs from this picture"},
              {"--steady", "leaves out the anisotropic filter, which differs between drivers"}},
             show);

} // namespace
