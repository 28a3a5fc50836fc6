// A texture attribute record: a shape as a texture, and how that is read. All records of one shape share one
// texture, which goes with the last of them. The shape stays the caller's and must outlive its use.
//
//     QVGL::TAR kit;
//     if (SHAPE* shape = SHAPE_findEntry(file, "home"))
//         kit.CreateFromShape(*shape);
//     kit.Bind();
//
// What cannot be drawn (a format that the device lacks, swizzled pixels, no shape) shows as a red default.
// Object files hold such records and describe them in texts: tar_objects.cpp.
#pragma once

#include "qvgl/shape/shape_file.h"
#include "qvgl/state/shared_texture.h"

namespace QVGL
{

struct TextureSettings
{
    std::int32_t stage = 0;
    GpuAddress clampMode = GpuAddress::wrap; // what the three were given together last
    GpuAddress addressU = GpuAddress::wrap, addressV = GpuAddress::wrap, addressW = GpuAddress::wrap;
    std::uint32_t anisotropy = 1;
    GpuFilter filter = GpuFilter::linear;
    float mipBias = 0;
    GpuFilter mipFilter = GpuFilter::linear;

    void SetClampMode(GpuAddress mode) { clampMode = addressU = addressV = addressW = mode; }
};

class TAR : public TextureSettings
{
public:
    TAR() = default; // without a texture
    TAR(const TAR& other) : TextureSettings(other), m_shared(other.m_shared) { AddUser(m_shared); }
    TAR& operator=(const TAR&) = delete;
    ~TAR() { DropUser(m_shared); }

    // With the first settings, and the pixels as they are now. A shape without a name attachment shows the
    // default.
    void CreateFromShape(SHAPE& shape);
    // Keeps the settings. Takes a shape without a name too, but cannot share it. False when there is no
    // texture.
    bool SetShape(SHAPE* shape);
    // A texture of its own, never the default.
    void CreateForShape(SHAPE& shape);
    SHAPE* GetShape() const { return ShapeOf(m_shared); }

    void UploadPalette();                    // and the pixels: after the shape has changed
    void SetPaletteFrom(const SHAPE& chain); // for all records of the shape; nothing when it has no palette

    static void SetStageOf(TAR& record, int number) { record.stage = number; }
    void Bind() const { BindTo(stage); }
    void BindTo(int otherStage) const; // for once: the record keeps its own

private:
    SharedPart m_shared = SharedPart::none;
    [[maybe_unused]] std::uint32_t m_spare[2] = {}; // to the size that it has in files
};
static_assert(sizeof(TAR) == 48 && alignof(TAR) == 4);

// Has one entry, "fail".
extern ShapeFile& gDefaultShapeFile;
inline SHAPE& GetDefaultShape()
{
    return *SHAPE_getEntry(gDefaultShapeFile, 0);
}

} // namespace QVGL
