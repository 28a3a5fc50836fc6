/*
 * Covers the buffers and shader objects that must outlive a lost device, and the cached bindings
 * that must not outlive their buffers. Contents are checked by locking a buffer and reading it
 * back, bindings by the settings of the fake display, and leaks by its count of live buffers.
 * Static buffers come back with their contents, dynamic ones come back zeroed, and region buffers
 * begin again at their first slot.
 */
#include "qvgl/state/buffers.h"
#include "qvgl/display/fake_display.h"
#include "qvgl/object/image.h"
#include "qvgl/state/shaders.h"

using namespace QVGL;
using namespace QVGL::BufferManager;
using Buffers = OpenFakeDisplay;

static std::span<const std::byte> bytesOf(std::string_view text)
{
    return std::as_bytes(std::span(text));
}

static std::string contentsOf(DeviceBuffer& buffer)
{
    // Locked with keep, because the old contents are what is wanted; they are copied out before
    // the unlock.
    const std::span<std::byte> bytes = buffer.Lock(0, buffer.GetSize(), GpuLock::keep);
    const std::string text(reinterpret_cast<char*>(bytes.data()), bytes.size());
    buffer.Unlock();
    return text;
}

TEST_F(Buffers, survive_a_reset_however_many_they_are)
{
    const std::uint16_t kIndices[] = {'a' | 'b' << 8};
    std::vector<VertexBuffer*> fixed;
    // Runs to one more than the limit, so that the limit itself must give way.
    while (int(fixed.size()) <= manager.GetVertexBufferLimit())
        fixed.push_back(CreateStaticVertexBuffer(bytesOf("abcd"), 2));
    IndexBuffer* indices = CreateStaticIndexBuffer(kIndices);
    VertexBuffer* dynamic = CreateDynamicVertexBuffer(4, 2);
    dynamic->Copy(bytesOf("wxyz"));

    loseDevice();
    EXPECT_EQ(system->buffers, int(fixed.size()) + 2);
    EXPECT_EQ(contentsOf(*fixed.back()), "abcd");
    EXPECT_EQ(contentsOf(*indices), "ab");
    EXPECT_EQ(contentsOf(*dynamic), std::string(4, 0));

    // The buffers go with their display, so the release below comes after the memory has been
    // freed.
    manager.DestroyDisplay(display);
    EXPECT_EQ(MEM_getsize(dynamic), 0u);
    ReleaseVertexBuffer(dynamic); // by a model that goes later
}

TEST_F(Buffers, are_bound_anew_after_growing_and_forgotten_when_they_go)
{
    VertexBuffer* vertices = CreateDynamicVertexBuffer(2, 2);
    vertices->Copy(bytesOf("ab"));
    // Eight bytes do not fit into two, so the copy changes nothing and "ab" stays.
    vertices->Copy(bytesOf("too long"));
    SetStreamSourceCached(3, vertices);
    // Grow returns the old size, where the new room begins, and the added byte reads as 0.
    EXPECT_EQ(vertices->Grow(1), 2u);
    EXPECT_EQ(contentsOf(*vertices), std::string("ab", 3));
    // The pointer is the same as before but the device buffer behind it is new, so the cache must
    // not skip this call.
    SetStreamSourceCached(3, vertices);
    EXPECT_EQ(settings().streams[3].buffer, vertices->vertices);

    IndexBuffer* indices = CreateDynamicIndexBuffer(2);
    // Pending indices are not yet bound. Releasing them has to drop the note as well, or
    // ApplyIndices would bind a buffer that is gone.
    SetIndicesPending(indices);
    ReleaseIndexBuffer(indices);
    ReleaseVertexBuffer(vertices);
    ApplyIndices();
    EXPECT_EQ(settings().indices, GpuBuffer::none);
    EXPECT_EQ(system->buffers, 0);
}

TEST_F(Buffers, with_regions_give_each_draw_of_a_frame_a_slot)
{
    RegionVertexBuffer &moving = *CreateRegionVertexBuffer(2, 2, false),
                       &still = *CreateRegionVertexBuffer(2, 2, true);
    const auto draw = [](RegionVertexBuffer& buffer, std::string_view source, int variant)
    {
        const auto [base, room] = buffer.LockSlot(bytesOf(source), variant);
        room[0] = std::byte('*');
        buffer.Unlock();
        return base;
    };
    for (int frame = 0; frame < 3; ++frame)
    {
        // Bases count vertices of 2 bytes, so slots of 4 bytes lie at 0, 2 and 4. The same source
        // drawn twice still gets two slots, as each draw may alter its own. A still buffer shares
        // one slot among all variants.
        EXPECT_EQ((std::array{draw(moving, "abcd", 0), draw(moving, "wxyz", 1), draw(moving, "abcd", 0)}),
                  (std::array{0, 2, 4}));
        EXPECT_EQ(contentsOf(moving), "*bcd*xyz*bcd");
        EXPECT_EQ(draw(still, "abcd", 0) + draw(still, "abcd", 1), 0);
        EXPECT_EQ(contentsOf(still), "*bcd");
        // The first frame ends with a flip, the later ones with a lost device; both must start the
        // slots over.
        frame ? loseDevice() : display->Flip();
    }
    for (int i = 0; i < 200; ++i)
        draw(moving, "abcd", 0);
    EXPECT_EQ(moving.GetSize(), 201u * 4);
}

TEST_F(Buffers, shaders_of_the_same_words_are_one_and_survive_a_reset)
{
    using namespace GpuToken;
    // The 77 lies behind the end mark and does not count, so the first three words alone find the
    // same shader.
    const std::uint32_t kDeclared[] = {stream(0), element(0, GpuElement::float3), kDeclarationEnd, 77};
    const std::uint32_t kOther[] = {stream(1), element(0, GpuElement::float3), kDeclarationEnd};
    const std::uint32_t kFunction[] = {kVertexVersion + 0x0101, mov, written(raster, 0), read(input, 0),
                                       kEnd};
    const auto shader = CreateVertexShaderObject(kDeclared, kFunction);
    EXPECT_EQ(CreateVertexShaderObject(std::span(kDeclared, 3), kFunction), shader);
    EXPECT_NE(CreateVertexShaderObject(kOther, kFunction), shader);
    const GpuVertexShader before = shader->GetHandle();
    loseDevice();
    EXPECT_NE(shader->GetHandle(), before);
    EXPECT_NE(shader->GetHandle(), GpuVertexShader::none);

    const ObjectLog log;
    EXPECT_EQ(CreatePixelShaderObject({})->GetHandle(), GpuPixelShader::none);
    // Words of a vertex shader carry a version that a pixel shader does not accept.
    EXPECT_FALSE(CreatePixelShaderObject(kFunction));
    EXPECT_NE(log.text.find("its version is not known"), log.text.npos);
}
