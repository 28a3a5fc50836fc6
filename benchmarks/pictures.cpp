/*
 * Times the 2D layer: vertices put into batches, pictures converted to 16-bit formats, and text
 * printed. Two templates hold the common loops, for vertices and for conversions, and the
 * benchmarks choose the batch class or the target format. The text benchmark also checks the
 * number of draw calls.
 */
#include "fake_screen.h"
#include "hot_path.h"
#include "qvgl/display/device_state.h"
#include "qvgl/font/font_file.h"
#include "qvgl/font/glyph_renderer.h"
#include "qvgl/shape/convert.h"
#include "qvgl/state/batch.h"
#include "system/memory.h"

namespace
{

// Read from memory, so that the compiler can't replace the divisions by multiplications.
template<class Batch, class Add>
void addTriangles(benchmark::State& state, Add add)
{
    const FakeScreen screen;
    // A multiple of three, so each round ends on a whole triangle: 1,000 of them.
    std::vector<Vector4> positions(3000, {1, 2, 3, 2});
    benchmark::DoNotOptimize(positions.data());
    Batch batch;
    batch.Create();
    batch.SetPrimType(GpuPrimitive::triangles);
    for (auto _ : state)
        for (const Vector4& position : positions)
            add(batch, position);
    // An item is a vertex, so 100 M/s leaves 30 microseconds for a round of 3,000.
    state.SetItemsProcessed(state.iterations() * std::int64_t(positions.size()));
}

HOT_PATH("batch: coloured vertices", at_least(100, "M/s"))
{
    addTriangles<QVGL::GouraudBatch>(state, [](auto& batch, const Vector4& p) { batch.AddVertex(p, ~0u); });
}

HOT_PATH("batch: textured vertices", at_least(100, "M/s"))
{
    addTriangles<QVGL::TextureBatch>(state,
                                     [](auto& batch, const Vector4& p) {
                                         batch.AddVertex(p, ~0u, {p.x, p.y, p.z});
                                     });
}

// Counts the bytes that are read.
template<int kType>
void convert(benchmark::State& state)
{
    const OwnedShape shape = SHAPE_create({512, 512});
    const std::size_t size = SHAPE_getPixelDataSize(*shape);
    MEM_fill(SHAPE_getPixels(*shape), 0x80C04020, size);
    // The converted shape is dropped within the same round, so making and freeing the result is
    // timed as well.
    for (auto _ : state)
        benchmark::DoNotOptimize(SHAPE_convertToBits(shape.get(), kType));
    state.SetBytesProcessed(state.iterations() * std::int64_t(size));
}

HOT_PATH("shape: 32 bits to 565", at_least(2, "GB/s"))
{
    convert<565>(state);
}

HOT_PATH("shape: 32 bits to 4444", at_least(2, "GB/s"))
{
    convert<4444>(state);
}

HOT_PATH("font: 1,000 glyphs with kerning, in one draw", at_most(20, "us"))
{
    const FakeScreen screen;
    FONT_setHooks(FONTRENDER_hooks);
    Font& font = FONT_prepare(FONT_getMatchFont());
    std::u16string text;
    // The sentence is repeated past 1,000 characters and then cut to exactly that many.
    while (text.size() < 1000)
        text += u"A late volley by Müller, 90+3': Tower Town 2, Avon Valley 1. ";
    text.resize(1000);
    // Reset just before the loop, so that the counter can be compared with the iterations: 500
    // prints must have made 500 draws.
    QVGL::ResetRenderStats();
    for (auto _ : state)
        FONT_printWide(font, 10, 10, text);
    if (QVGL::GetStatDrawCalls() != state.iterations())
        state.SkipWithError("it took more than one draw");
    FONT_release(font);
}

} // namespace
