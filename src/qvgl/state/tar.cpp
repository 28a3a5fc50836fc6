/*
 * Connects texture records with shared parts: each way of giving a record a shape claims or makes
 * a part and drops the record's previous one. Shapes that can't be used are replaced by a default
 * shape, which is drawn here into a static buffer laid out like a shape file.
 */
#include "qvgl/state/tar.h"

#include "qvgl/display/device.h"
#include "qvgl/shape/attachments.h"

namespace QVGL
{

// A red texture with a dark cross, so that it isn't mistaken for a red shirt.
static ShapeFile& makeDefaultShapeFile()
{
    // The loop below fills levels of side 64 down to 1, seven in all, so `mips` counts those after
    // the first. At two bytes a pixel they take 10922 bytes of the buffer's 12288.
    constexpr ShapePlan kPlan = {
        .width = 64, .height = 64, .type = 565, .mips = 6, .nameSize = kShapeNameSize};
    constexpr std::uint32_t kStart = 32, kRed = 0xF800, kDarkRed = 0x7800;
    alignas(16) static std::byte s_image[12 << 10];
    auto& file = *::new (s_image) ShapeFile{.size = kStart + std::uint32_t(SHAPE_getSize(kPlan)), .count = 1};
    ::new (s_image + sizeof file) ShapeFile::Entry{{'f', 'a', 'i', 'l'}, kStart};
    SHAPE& shape = SHAPE_init(s_image + kStart, kPlan);
    for (int level = 0, side = kPlan.width; side; ++level, side /= 2)
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x)
            {
                // The cross gets thinner with the level: under 4 pixels from a diagonal at side
                // 64, only the diagonals at side 16, and none from side 8 down, where side / 16 is
                // 0.
                const int fromCross = std::min(std::abs(x - y), std::abs(side - 1 - x - y));
                SHAPE_setPixel(shape, x, y, level, fromCross < side / 16 ? kDarkRed : kRed);
            }
    return file;
}

ShapeFile& gDefaultShapeFile = makeDefaultShapeFile();

void TAR::CreateFromShape(SHAPE& shape)
{
    static_cast<TextureSettings&>(*this) = {};
    const bool usable = DeviceAccepts(shape) && CanShareTexture(shape);
    // The new part is claimed before the old one is dropped, so a record that is given its own
    // shape again keeps the texture and only has the pixels uploaded.
    DropUser(std::exchange(m_shared, ClaimSharedPart(usable ? shape : GetDefaultShape(), usable)));
}

bool TAR::SetShape(SHAPE* shape)
{
    // Must come first: if this record was the shape's only user, the changed shape then gets a new texture.
    DropUser(m_shared);
    m_shared = ClaimSharedPart(shape && DeviceAccepts(*shape) ? *shape : GetDefaultShape(), false);
    return TextureOf(m_shared) != GpuTexture::none;
}

void TAR::CreateForShape(SHAPE& shape)
{
    static_cast<TextureSettings&>(*this) = {};
    DropUser(std::exchange(m_shared, MakeOwnPart(shape)));
}

void TAR::UploadPalette()
{
    // The shape serves as its own palette chain here. A record without a texture has no shape and
    // is left alone.
    if (const SHAPE* shape = GetShape())
        UploadPixels(m_shared, *shape);
}

void TAR::SetPaletteFrom(const SHAPE& chain)
{
    if (GetShape() && SHAPE_findPalette(chain))
        UploadPixels(m_shared, chain);
}

void TAR::BindTo(int otherStage) const
{
    Gpu& device = *GetDevice();
    const auto set = [&](GpuStageState state, auto value) { device.setStage(otherStage, state, value); };
    device.setTexture(otherStage, TextureOf(m_shared));
    set(GpuStageState::addressU, addressU);
    set(GpuStageState::addressV, addressV);
    set(GpuStageState::addressW, addressW);
    set(GpuStageState::anisotropy, anisotropy);
    set(GpuStageState::magnify, filter);
    set(GpuStageState::minify, filter);
    set(GpuStageState::mips, mipFilter);
    set(GpuStageState::mipBias, std::bit_cast<std::uint32_t>(mipBias));
}

} // namespace QVGL
