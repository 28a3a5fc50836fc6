/*
 * Draws primitives vertex by vertex, with state that setters collect in one shared object.
 * SGR_initImmediate must come first. SGR_beginPrim then picks the textured or the coloured batch,
 * SGR_addVertex feeds it with the current colour and coordinates, and SGR_endPrim flushes it.
 * Textures are named by their SHAPE, and a bounded cache keeps a record for each.
 */
#include "render/frame/immediate.h"

#include "qvgl/state/batch.h"
#include "qvgl/state/screen_grab.h"
#include "render/frame/renderer.h"

namespace
{

constexpr std::size_t kCachedTextures = 50;

struct CachedTexture
{
    const SHAPE* shape;
    // Held by pointer so that the record stays in place when the vector moves its entries;
    // `texture` below points to it.
    std::unique_ptr<QVGL::TAR> record;
};

struct Immediate
{
    QVGL::GeoPrimState state;
    QVGL::GouraudBatch coloured;
    QVGL::TextureBatch textured;
    Matrix44 world;
    std::uint32_t colour = 0xFFFFFFFF;
    TexCoord coordinates;

    std::vector<CachedTexture> cache;
    // Belongs to the cache; null draws without a texture.
    QVGL::TAR* texture = nullptr;
    bool usesScreenGrab = false; // looked up for each primitive, since a new grab replaces the record
    GpuFilter filter = GpuFilter::point;
    GpuAddress address = GpuAddress::wrap;
    // Fixed by SGR_beginPrim, so that the vertices and the flush reach the same batch even if the
    // texture is changed in between.
    bool primitiveIsTextured = false;
};
Immediate s_immediate;

// Entries must be removed through here, or the current texture could point to a destroyed record.
void dropCachedTexture(std::vector<CachedTexture>::iterator entry)
{
    if (s_immediate.texture == entry->record.get())
        s_immediate.texture = nullptr;
    s_immediate.cache.erase(entry);
}

// Until the cache has 50 entries, new ones go to the end. After that the last entry is dropped and
// the new one goes to the front, so the next miss drops a different entry, not the one just added.
// A hit does not move its entry.
QVGL::TAR& findOrCacheTexture(SHAPE& shape)
{
    std::vector<CachedTexture>& cache = s_immediate.cache;
    if (const auto found = std::ranges::find(cache, &shape, &CachedTexture::shape); found != cache.end())
        return *found->record;
    const bool full = cache.size() == kCachedTextures;
    if (full)
        dropCachedTexture(cache.end() - 1);
    QVGL::TAR& record =
        *cache.insert(full ? cache.begin() : cache.end(), {&shape, std::make_unique<QVGL::TAR>()})->record;
    record.SetShape(&shape);
    return record;
}

void beginBatch(auto& batch, PrimitiveKind kind)
{
    // Indexed by PrimitiveKind, so the order must match that enum.
    constexpr GpuPrimitive kTypes[] = {GpuPrimitive::lines, GpuPrimitive::triangles,
                                       GpuPrimitive::triangleStrip};
    batch.SetState(s_immediate.state);
    batch.SetWorldMatrix(s_immediate.world);
    batch.SetPrimType(kTypes[std::size_t(kind)]);
}

} // namespace

void SGR_initImmediate()
{
    s_immediate.coloured.Create();
    s_immediate.textured.Create();
    s_immediate.cache.reserve(kCachedTextures);
    s_immediate.state.SetTransparencyMethod(QVGL::Transparency::alpha);
    SGR_setBlendMode(BlendMode::alpha);
}

void SGR_releaseImmediate()
{
    // Destroys the batches and all texture records and returns every setting to its default.
    // Drawing needs SGR_initImmediate again.
    s_immediate = {};
}

void SGR_setBlendMode(BlendMode mode)
{
    using enum QVGL::AlphaBlendMode;
    // Indexed by BlendMode, so the order must match that enum.
    constexpr QVGL::AlphaBlendMode kModes[] = {blend, add, modulate, off};
    s_immediate.state.SetAlphaBlendMode(kModes[std::size_t(mode)]);
}

void SGR_setTextureAddress(GpuAddress mode)
{
    s_immediate.address = mode;
}

void SGR_setTextureFilter(GpuFilter filter)
{
    s_immediate.filter = filter;
}

void SGR_setDepthWrite(bool on)
{
    SGR_getDisplay().SetZWriteEnable(on); // the primitive state follows the display
}

void SGR_setDepthTest(bool on)
{
    // Off means a comparison that always passes. Whether depth is written is set separately, by
    // SGR_setDepthWrite.
    s_immediate.state.SetDepthTestMethod(on ? GpuCompare::lessOrEqual : GpuCompare::always);
}

void SGR_setAlphaTest(bool on)
{
    s_immediate.state.SetAlphaTestEnable(on);
}

bool SGR_getAlphaTest()
{
    return s_immediate.state.GetAlphaTestEnable();
}

void SGR_setAlphaRef(int reference)
{
    s_immediate.state.SetAlphaCompareValue(std::uint32_t(reference));
}

void SGR_setAlphaFunc(GpuCompare passes)
{
    s_immediate.state.SetAlphaTestMethod(passes);
}

void SGR_setCullEnable(bool on)
{
    s_immediate.state.SetCullEnable(on);
}

void SGR_setCullDirection(bool clockwise)
{
    s_immediate.state.SetCullDirection(clockwise ? QVGL::CullDirection::clockwise
                                                 : QVGL::CullDirection::counterClockwise);
}

void SGR_setImmediateMatrix(const Matrix44& world)
{
    s_immediate.world = world;
}

void SGR_setTexture(SHAPE* shape)
{
    s_immediate.texture = shape ? &findOrCacheTexture(*shape) : nullptr;
    // Any call ends the use of the screen grab, even one with null.
    s_immediate.usesScreenGrab = false;
}

void SGR_useScreenGrabTexture()
{
    // Takes precedence over the current texture, which stays set, until the next SGR_setTexture.
    s_immediate.usesScreenGrab = true;
}

// The cache compares addresses only, so a shape must be dropped here before it is destroyed.
// Otherwise a new shape at the same address would get the old record. A shape that is not cached
// is ignored.
void SGR_releaseTAR(const SHAPE* shape)
{
    std::vector<CachedTexture>& cache = s_immediate.cache;
    if (const auto found = std::ranges::find(cache, shape, &CachedTexture::shape); found != cache.end())
        dropCachedTexture(found);
}

void SGR_releaseTARs()
{
    // Cleared first, since the current texture points into the cache.
    s_immediate.texture = nullptr;
    s_immediate.cache.clear();
}

void SGR_setTexCoord(TexCoord coordinates)
{
    s_immediate.coordinates = coordinates;
}

void SGR_setColour(std::uint32_t colour)
{
    s_immediate.colour = colour;
}

void SGR_beginPrim(PrimitiveKind kind)
{
    QVGL::TAR* const texture = s_immediate.usesScreenGrab ? SGR_getScreenGrab() : s_immediate.texture;
    s_immediate.primitiveIsTextured = texture != nullptr;
    s_immediate.state.SetTextureEnable(texture != nullptr);
    if (!texture)
        return beginBatch(s_immediate.coloured, kind);
    // The record is shared by all primitives with this shape and keeps the settings of the last
    // one, so filter and address are set anew each time.
    texture->filter = s_immediate.filter;
    texture->SetClampMode(s_immediate.address);
    s_immediate.textured.SetTexture(texture);
    beginBatch(s_immediate.textured, kind);
}

void SGR_addVertex(Vector3 position)
{
    // A w of 1 makes this a point, so the world matrix's translation applies to it.
    const Vector4 point = {position.x, position.y, position.z, 1};
    const auto [u, v] = s_immediate.coordinates;
    // The colour and coordinates are read at this moment, so they must be set before the vertex
    // they belong to, and they hold for later vertices until changed.
    if (s_immediate.primitiveIsTextured)
        s_immediate.textured.AddVertex(point, s_immediate.colour, {u, v, 1});
    else
        s_immediate.coloured.AddVertex(point, s_immediate.colour);
}

void SGR_endPrim()
{
    if (s_immediate.primitiveIsTextured)
        s_immediate.textured.Flush();
    else
        s_immediate.coloured.Flush();
}
