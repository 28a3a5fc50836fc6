/*
 * Turns models and text pictures into triangles whose corners are already in pixels of the
 * picture. Plain shapes gather in the coloured batch until a flush; anything textured flushes that
 * batch first and is then drawn at once, so the picture keeps the order of the calls. A change of
 * masks rewrites the depth buffer and sets the depth test for the content that follows.
 * KivAuxInitialize must come before any drawing, and KivAuxBeginDrawing before a frame's first
 * matrix, because later matrices are multiplied by the stage's transform that it stores.
 */
#include "gui/host/drawing.h"

#include "gui/host/text_fields.h"
#include "qvgl/state/batch.h"
#include "render/frame/renderer.h"

namespace
{

// In screen space a greater z is nearer. Content passes the depth test only where a mask has been drawn.
constexpr float kDepthOutsideMasks = 500, kDepthOfContent = 0, kDepthInsideMasks = -500;
constexpr std::uint32_t kAlphaBits = 0xFF000000;

struct ActiveMask
{
    // Also the key by which a mask is found again for removal, so the model must outlive its
    // entry.
    const KivAuxModel* model;
    // The matrix at the time of the push. The current one may have changed when the masks are
    // drawn again.
    KivMatrix matrix;
};

struct MenuDrawing
{
    QVGL::GouraudBatch coloured;
    QVGL::TextureBatch textured;
    // These lead to the picture: from the stage, and from the current shape.
    KivMatrix stageToPicture, matrix;
    KivColourTransform colour;
    std::vector<ActiveMask> masks;
    std::vector<QVGL::GouraudVertex> transformed; // of the current shape
};
std::unique_ptr<MenuDrawing> s_drawing;

void setMenuState(GpuCompare depthTest, bool depthWrites)
{
    // Shapes that are still waiting belong to the old state, so they are drawn before it changes.
    KivAuxFlush();
    QVGL::GeoPrimState state;
    state.SetTransparencyMethod(QVGL::Transparency::alpha);
    state.SetAlphaBlendMode(QVGL::AlphaBlendMode::blend);
    state.SetAlphaTestEnable(false);
    state.SetDepthTestMethod(depthTest);
    state.SetZWritesEnable(depthWrites);
    s_drawing->textured.SetState(state);
    state.SetTextureEnable(false);
    s_drawing->coloured.SetState(state);
}

// A vector of no length stays zero instead of being divided by zero, which happens when a matrix
// squeezes an axis to nothing.
KivPoint unitVector(float x, float y)
{
    const float length = std::sqrt(x * x + y * y);
    return length > 0 ? KivPoint{x / length, y / length} : KivPoint{0, 0};
}

// Leaves the result in s_drawing->transformed, in the order of the model's vertices, until the
// next model replaces it. The fringe is turned with the shape but not scaled, so it keeps its
// width in pixels: under a matrix that only doubles x, a vertex at 10 with a fringe of 0.5 ends at
// 20.5, not at 21.
void transformModel(const KivAuxModel& model, const KivMatrix& matrix, float depth, auto colourOf)
{
    const KivPoint across = unitVector(matrix.a, matrix.b), down = unitVector(matrix.c, matrix.d);
    const KivMatrix rotation = {across.x, across.y, down.x, down.y};
    s_drawing->transformed.clear();
    for (const KivMeshVertex& vertex : model.vertices)
    {
        const KivPoint point = matrix.apply(vertex.position), fringe = rotation.apply(vertex.fringe);
        s_drawing->transformed.push_back(
            {{point.x + fringe.x, point.y + fringe.y, depth}, colourOf(vertex.colour)});
    }
}

// Needs transformModel to have run for the same model just before, since the indices point into
// its result.
void addColouredTriangles(const KivAuxModel& model)
{
    for (const std::uint32_t index : model.indices)
    {
        const auto& [point, colour] = s_drawing->transformed[index];
        s_drawing->coloured.AddVertex({point.x, point.y, point.z, 1}, colour);
    }
}

// `addVertices` fills the textured batch. It is drawn at once, so the texture may be freed at any time.
void drawWithTexture(const QVGL::TAR& texture, auto addVertices)
{
    // What has gathered so far lies beneath this texture, so it must reach the picture first.
    KivAuxFlush();
    s_drawing->textured.SetTexture(&texture);
    addVertices(s_drawing->textured);
    s_drawing->textured.SetTexture(nullptr);
}

void addTexturedTriangles(const KivAuxModel& model, QVGL::TextureBatch& batch)
{
    const KivBounds& box = model.head.bounds;
    for (const std::uint32_t index : model.indices)
    {
        const auto& [point, colour] = s_drawing->transformed[index];
        const auto [x, y] = model.vertices[index].position;
        // The texture is stretched over the model's bounds: in a box from 10 to 50, a vertex at x
        // = 30 gets 0.5. The position is the one before the fringe was added, so the fringe
        // doesn't shift the texture.
        batch.AddVertex({point.x, point.y, point.z, 1}, colour,
                        {(x - box.left) / (box.right - box.left), (y - box.top) / (box.bottom - box.top), 1});
    }
}

constexpr std::array<KivPoint, 6> kUnitQuad = {{{0, 0}, {1, 0}, {0, 1}, {1, 0}, {1, 1}, {0, 1}}};

// The masks are drawn fully transparent, so they change nothing but the depth buffer.
void rebuildDepthMask()
{
    if (s_drawing->masks.empty())
        return setMenuState(GpuCompare::always, false);
    setMenuState(GpuCompare::always, true);
    // The depth of the whole picture is reset first. A mask that was removed disappears only
    // because the remaining ones are drawn anew.
    for (const auto [x, y] : kUnitQuad)
        s_drawing->coloured.AddVertex(
            {x * float(SGR_getScreenWidth()), y * float(SGR_getScreenHeight()), kDepthOutsideMasks, 1}, 0);
    // Each mask writes the same depth, so content shows where at least one of them lies, not only
    // where all overlap.
    for (const ActiveMask& mask : s_drawing->masks)
    {
        transformModel(*mask.model, mask.matrix, kDepthInsideMasks, [](std::uint32_t) { return 0u; });
        addColouredTriangles(*mask.model);
    }
    // This also flushes the mask triangles, while the state that writes depth is still set.
    setMenuState(GpuCompare::lessOrEqual, false);
}

} // namespace

void KivAuxInitialize()
{
    KivAuxFontsInit();
    s_drawing = std::make_unique<MenuDrawing>();
    s_drawing->coloured.Create();
    s_drawing->textured.Create();
    s_drawing->coloured.SetPrimType(GpuPrimitive::triangles);
    s_drawing->textured.SetPrimType(GpuPrimitive::triangles);
}

void KivAuxShutdown()
{
    s_drawing.reset();
}

void KivAuxBeginDrawing(const StageView& view)
{
    s_drawing->matrix = s_drawing->stageToPicture = view.toPicture();
    s_drawing->colour = {};
    s_drawing->masks.clear();
    rebuildDepthMask();
}

void KivAuxFlush()
{
    // The textured batch needs no flush here, because drawWithTexture leaves nothing waiting in
    // it.
    s_drawing->coloured.Flush();
}

void KivAuxSetMatrix(const KivMatrix& matrix)
{
    s_drawing->matrix = KivMultiplyMatrices(s_drawing->stageToPicture, matrix);
}

void KivAuxSetColourTransform(const KivColourTransform& transform)
{
    s_drawing->colour = transform;
}

KivPoint KivAuxTransformPoint(KivPoint point)
{
    return s_drawing->matrix.apply(point);
}

std::uint32_t KivAuxTransformColour(std::uint32_t colour)
{
    const KivColourTransform& transform = s_drawing->colour;
    std::uint32_t result = 0;
    // Goes from alpha down to blue. Channels count from 0 to 255, but the added part is a fraction
    // of 255: a channel of 128 times 0.5 plus 0.25 gives 64 + 63.75, which is rounded to 128.
    // Results beyond either end are clamped.
    for (std::size_t i = 0; i < transform.multiply.size(); ++i)
    {
        const float value =
            float(colour >> (24 - 8 * i) & 0xFF) * transform.multiply[i] + transform.add[i] * 255;
        result = result << 8 | (value > 0 ? std::uint32_t(std::min(value + 0.5f, 255.0f)) : 0);
    }
    return result;
}

void KivAuxDrawModel(const KivAuxModel& model, KivMaskMode mode)
{
    std::vector<ActiveMask>& masks = s_drawing->masks;
    if (mode != KivMaskMode::none)
    {
        // Any mode but push removes the earliest entry with this model, whatever its matrix. If
        // there is none, the list stays as it is.
        if (mode == KivMaskMode::push)
            masks.push_back({&model, s_drawing->matrix});
        else if (const auto found = std::ranges::find(masks, &model, &ActiveMask::model);
                 found != masks.end())
            masks.erase(found);
        return rebuildDepthMask();
    }
    // If even a fully opaque colour would come out transparent, the shape is skipped before its
    // vertices are transformed.
    if ((KivAuxTransformColour(kAlphaBits) & kAlphaBits) == 0)
        return;
    transformModel(model, s_drawing->matrix, kDepthOfContent, KivAuxTransformColour);
    if (model.texture)
        drawWithTexture(*model.texture,
                        [&](QVGL::TextureBatch& batch) { addTexturedTriangles(model, batch); });
    else
        addColouredTriangles(model);
}

void KivAuxDrawTextCallback(void* record)
{
    const auto& text = *static_cast<const KivAuxTextRecord*>(record);
    const std::uint32_t colour = KivAuxTransformColour(text.colour);
    if (!text.picture || (colour & kAlphaBits) == 0)
        return;
    // The corner is moved to a whole pixel, so that the texels of an unscaled text fall on pixels.
    const KivBounds& ink = text.ink;
    // Maps the unit quad onto the ink's box, so the corner (1, 1) becomes its right bottom corner.
    KivMatrix matrix = KivMultiplyMatrices(
        s_drawing->matrix, {ink.right - ink.left, 0, 0, ink.bottom - ink.top, ink.left, ink.top});
    constexpr float kTieBreak = 0.01f; // keeps texts that start half-way between two pixels together
    // Starts at 10.498 and 10.501 both land on 11, where plain rounding would give 10 and 11.
    matrix.tx = std::round(matrix.tx + kTieBreak);
    matrix.ty = std::round(matrix.ty + kTieBreak);
    drawWithTexture(
        text.texture,
        [&](QVGL::TextureBatch& batch)
        {
            for (const KivPoint corner : kUnitQuad)
            {
                const KivPoint point = matrix.apply(corner);
                batch.AddVertex({point.x, point.y, kDepthOfContent, 1}, colour, {corner.x, corner.y, 1});
            }
        });
}
