// A batch collects vertices one by one and draws them through the current view port, up to 16,384 in one draw
// call. Overlays, menus and films draw this way.
//
//     batch.Create();                                 // once
//     batch.SetState(state);
//     batch.SetPrimType(GpuPrimitive::triangleStrip);
//     batch.AddVertex({x, y, z, 1}, 0xFFFF0000); …
//     batch.End();
//     batch.Flush();                                  // before anything else draws, or the view port changes
//
// A full batch is flushed at a primitive boundary. A change of state applies to the vertices added after it.
#pragma once

#include "qvgl/state/prim_state.h"
#include "qvgl/state/stage_block.h"
#include "system/matrix.h"

namespace QVGL
{

class TAR;

struct GouraudVertex
{
    Vector3 position;
    std::uint32_t colour; // 0xAARRGGBB
};

struct TextureVertex
{
    Vector3 position;
    std::uint32_t colour;
    float u, v;
};

template<class Vertex>
class Batch
{
public:
    static constexpr std::size_t kCapacity = 16384;

    void Create();
    void Release(); // discards the pending vertices

    void SetState(const GeoPrimState& state); // ignores the state's primitive type
    void SetPrimType(GpuPrimitive type);
    void SetWorldMatrix(const Matrix4& world);
    void End(); // ends a strip or fan; lists of triangles and points may stay pending
    void Flush();

protected:
    void add(const Vertex& vertex)
    {
        m_vertices[m_count++] = vertex;
        if (isNearlyFull()) [[unlikely]]
            makeRoom();
    }
    static Vector3 divided(const Vector4& p)
    {
        const Float4 all = Float4{p.x, p.y, p.z, p.w} / p.w;
        return {all[0], all[1], all[2]};
    }

    const TAR* m_texture = nullptr;

private:
    static constexpr bool kTextured = std::is_same_v<Vertex, TextureVertex>;

    bool isNearlyFull() const { return m_count + 3 > kCapacity; }
    void makeRoom();

    GpuPrimitive m_type = GpuPrimitive::points;
    GeoPrimState m_state;
    Matrix4 m_world;
    std::vector<Vertex> m_vertices;
    std::size_t m_count = 0;
};

class GouraudBatch : public Batch<GouraudVertex>
{
public:
    void AddVertex(const Vector4& position, std::uint32_t colour) { add({divided(position), colour}); }
};

// Draws the texture multiplied by the vertex colour.
class TextureBatch : public Batch<TextureVertex>
{
public:
    void SetTexture(const TAR* record) // the record must live until the next flush
    {
        Flush();
        m_texture = record;
    }
    void AddVertex(const Vector4& position, std::uint32_t colour, const Vector3& stq)
    {
        add({divided(position), colour, stq.x / stq.z, stq.y / stq.z});
    }
};

} // namespace QVGL
