/*
 * Gathers vertices in an array of fixed size and draws them in one call when something forces a
 * flush. The setters flush only if a value really changes, and do so before storing it, so that
 * pending vertices are drawn with the state they were added under. Create must come first, since
 * it allocates the array that add writes to.
 */
#include "qvgl/state/batch.h"

#include "qvgl/display/device_caps.h"
#include "qvgl/display/device_state.h"
#include "qvgl/display/display_manager.h"
#include "qvgl/state/tar.h"

namespace QVGL
{

template<class Vertex>
void Batch<Vertex>::Create()
{
    // The vector gets its full size at once, because add writes by index and m_count alone tells
    // how much is in use.
    m_vertices.resize(kCapacity);
    m_world.SetIdentity();
    m_state.SetPrimitiveType(m_type);
    m_state.SetTextureEnable(kTextured);
    m_state.SetShading(Shading::gouraud);
    m_state.SetAlphaBlendMode(kTextured ? AlphaBlendMode::off : AlphaBlendMode::blend);
    m_state.SetCullEnable(false);
}

template<class Vertex>
void Batch<Vertex>::Release()
{
    m_vertices = std::vector<Vertex>();
    m_count = 0;
}

template<class Vertex>
void Batch<Vertex>::SetState(const GeoPrimState& state)
{
    // The batch's own primitive type is put in before the comparison, so a differing type in the
    // caller's state causes no flush.
    GeoPrimState wanted = state;
    wanted.SetPrimitiveType(m_type);
    if (wanted != m_state)
        Flush();
    m_state = wanted;
}

template<class Vertex>
void Batch<Vertex>::SetPrimType(GpuPrimitive type)
{
    if (type != m_type)
        Flush();
    m_type = type;
    m_state.SetPrimitiveType(type);
}

template<class Vertex>
void Batch<Vertex>::SetWorldMatrix(const Matrix4& world)
{
    // The bytes are compared, so 0 and -0 count as different, which costs no more than an extra
    // flush.
    if (std::memcmp(&world, &m_world, sizeof world) != 0)
        Flush();
    m_world = world;
}

template<class Vertex>
void Batch<Vertex>::End()
{
    // A pending strip or fan would otherwise join up with the vertices added next.
    const bool isChain = GPU_primitiveRule(m_type).lost > 0;
    if (isNearlyFull() || isChain || (!kTextured && m_type == GpuPrimitive::lines))
        Flush();
}

template<class Vertex>
void Batch<Vertex>::Flush()
{
    using namespace GpuVertexFormat;
    static const auto s_stages =
        TextureStageBlock::OfOneStage(kTextured ? GpuOperation::modulate : GpuOperation::second);
    if (!m_count)
        return;
    Gpu& device = *GetDevice();
    GetCurrentDisplay()->SetSoftwareVertexProcessing(!HasHardwareTnL());
    TurnOffLightingAndFog();
    SetVertexShaderCached(GpuVertexShader(kPosition | kDiffuse | (kTextured ? kTexture : 0)));
    ClearPixelShader();
    m_state.Apply();
    s_stages.Apply();
    if (m_texture)
        m_texture->BindTo(0);
    else
        device.setTexture(0, GpuTexture::none);
    device.setTransform(GpuTransform::world, m_world.m);
    // View and projection are read now, not when the vertices were added.
    device.setTransform(GpuTransform::view, ViewPort::gpViewMatrix->m);
    device.setTransform(GpuTransform::projection, ViewPort::gpProjectionMatrix->m);
    DrawPrimitiveUPCounted(int(std::exchange(m_count, 0)), m_vertices.data(), sizeof(Vertex));
}

// A list is drawn after its last whole primitive that fits; a strip or fan when it is full, and then goes on
// from the vertices that its next primitive needs.
template<class Vertex>
void Batch<Vertex>::makeRoom()
{
    const auto [each, lost] = GPU_primitiveRule(m_type);
    // A triangle list returns here at 16,382 vertices and is drawn at 16,383, which is 5461 whole
    // triangles.
    if (m_count % std::size_t(each) != 0 || m_count + std::size_t(each) <= kCapacity)
        return;
    // These are copied before Flush resets m_count. A fan goes on from its centre and its last
    // vertex, a triangle strip from its last two; where only one is needed, `last` picks the
    // newest.
    const Vertex kept[] = {m_vertices[m_type == GpuPrimitive::triangleFan ? 0 : m_count - 2],
                           m_vertices[m_count - 1]};
    Flush();
    for (const Vertex& vertex : std::span(kept).last(std::size_t(lost)))
        m_vertices[m_count++] = vertex;
}

// The member functions are defined here and not in the header, so another vertex type needs its
// own line.
template class Batch<GouraudVertex>;
template class Batch<TextureVertex>;

} // namespace QVGL
