// A texture attribute record (TAR) is a shape's texture together with its sampler settings. All records of
// one shape share one device texture, which is freed with the last of them. The shape stays the caller's and
// must outlive its use.
//
//     QVGL::TAR kit;
//     if (SHAPE* shape = SHAPE_findEntry(file, "home"))
//         kit.CreateFromShape(*shape);
//     kit.Bind();
//
// A missing shape, a swizzled one, or one in a format that the device lacks shows a red default texture.
// Records in object files are handled by tar_objects.cpp.
#pragma once

#include "qvgl/shape/shape_file.h"
#include "qvgl/state/shared_texture.h"

namespace QVGL
{

struct TextureSettings
{
    std::int32_t stage = 0;
    GpuAddress clampMode = GpuAddress::wrap; // the last value passed to SetClampMode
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

    // Resets the settings and uploads the shape's pixels. A shape without a name attachment shows the
    // default.
    void CreateFromShape(SHAPE& shape);
    // Changes the shape and keeps the settings. A shape without a name attachment gets an unshared texture.
    // Returns false if no texture could be made.
    bool SetShape(SHAPE* shape);
    // Creates an unshared texture, and never falls back on the default one.
    void CreateForShape(SHAPE& shape);
    SHAPE* GetShape() const { return ShapeOf(m_shared); }

    void UploadPalette();                    // uploads palette and pixels after the shape has changed
    void SetPaletteFrom(const SHAPE& chain); // affects all records of a paletted shape

    static void SetStageOf(TAR& record, int number) { record.stage = number; }
    void Bind() const { BindTo(stage); }
    void BindTo(int otherStage) const; // does not change the record's own stage

private:
    SharedPart m_shared = SharedPart::none;
    [[maybe_unused]] std::uint32_t m_spare[2] = {}; // pads the record to its size in files
};
static_assert(sizeof(TAR) == 48 && alignof(TAR) == 4);

// Holds the default texture as its only entry, "fail".
extern ShapeFile& gDefaultShapeFile;
inline SHAPE& GetDefaultShape()
{
    return *SHAPE_getEntry(gDefaultShapeFile, 0);
}

} // namespace QVGL
