/*
 * Feeds vertices to a colour batch and a texture batch and looks at the draws that reach a fake
 * display. Vertices gather in a batch until it is full, is flushed or ended, or has a setting
 * changed. The onDraw hook copies the vertices of each draw into one shared list, which the tests
 * clear or count, so the draws of both batches appear there in the order they were made.
 */
#include "qvgl/state/batch.h"
#include "qvgl/display/fake_display.h"

using namespace QVGL;
using enum GpuPrimitive;

namespace
{

class Batches : public OpenFakeDisplay
{
protected:
    void SetUp() override
    {
        OpenFakeDisplay::SetUp();
        colours.Create();
        textures.Create();
        system->onDraw = [&](const GpuDraw& call)
        {
            // Stride is in bytes, so count * stride / 4 is the number of words. A colour vertex
            // has 4, a textured one 6.
            const auto* words = static_cast<const float*>(call.vertices);
            draws.emplace_back(words, words + call.count * call.stride / 4);
        };
    }
    void add(int count)
    {
        for (int i = 0; i < count; ++i)
        {
            colours.AddVertex({float(i), 0, 0, 1}, 0);
            textures.AddVertex({float(i), 0, 0, 1}, 0, {0, 0, 1});
        }
    }

    GouraudBatch colours;
    TextureBatch textures;
    std::vector<std::vector<float>> draws; // their vertices, word by word
};

} // namespace

TEST_F(Batches, tear_no_primitive_when_they_are_full)
{
    struct Case
    {
        GpuPrimitive type;
        std::size_t first, second; // vertices of the two draws
        std::array<float, 2> goesOn;
    };
    // A batch holds 16384 vertices, but triangles stop at 16383, a multiple of 3. Joined types
    // repeat what the next primitive needs: a line strip one vertex, a triangle strip two, a fan
    // its centre and its last. So 20004 strip vertices become 16384 + 3622.
    const Case kCases[] = {
        {points, 16384, 3620, {16384, 16385}},        {lines, 16384, 3620, {16384, 16385}},
        {lineStrip, 16384, 3621, {16383, 16384}},     {triangles, 16383, 3621, {16383, 16384}},
        {triangleStrip, 16384, 3622, {16382, 16383}}, {triangleFan, 16384, 3622, {0, 16383}}};
    for (const Case& test : kCases)
    {
        draws.clear();
        colours.SetPrimType(test.type);
        for (int i = 0; i < 20004; ++i)
            colours.AddVertex({float(i), 0, 0, 1}, 0);
        colours.Flush();
        ASSERT_EQ(draws.size(), 2u);
        EXPECT_EQ(std::pair(draws[0].size() / 4, draws[1].size() / 4), std::pair(test.first, test.second));
        EXPECT_EQ((std::array{draws[1][0], draws[1][4]}), test.goesOn);
    }
}

TEST_F(Batches, draw_at_an_end_only_what_cannot_wait)
{
    for (const auto& [type, drawn] :
         {std::pair(points, 0u), {lines, 1}, {lineStrip, 2}, {triangles, 0}, {triangleFan, 2}})
    {
        colours.SetPrimType(type);
        textures.SetPrimType(type);
        // Cleared only after the type is set, since that change may draw what the previous round
        // left pending.
        draws.clear();
        add(6);
        colours.End();
        textures.End();
        EXPECT_EQ(draws.size(), drawn) << int(type);
    }
}

TEST_F(Batches, draw_what_is_pending_before_anything_changes)
{
    GeoPrimState state = {.fillMode = GpuFill::wires};
    colours.SetState(state);
    add(1);
    colours.SetState(state);
    colours.SetPrimType(points);
    colours.SetWorldMatrix({});
    EXPECT_TRUE(draws.empty());
    // A state that differs draws the pending vertex first, under the old state, which is why the
    // device still shows wires.
    colours.SetState({});
    EXPECT_EQ(draws.size(), 1u);
    EXPECT_EQ(GpuFill(settings()[GpuState::fill]), GpuFill::wires);
    textures.SetTexture(nullptr);
    EXPECT_EQ(draws.size(), 2u);
}

TEST_F(Batches, divide_by_w_and_by_q)
{
    // Position is divided by w = 2 and the coordinates by q = 4; the colour word 0 lies between
    // them.
    textures.AddVertex({2, 4, 6, 2}, 0, {1, 2, 4});
    textures.Flush();
    EXPECT_EQ(draws.at(0), (std::vector<float>{1, 2, 3, 0, 0.25f, 0.5f}));
}
