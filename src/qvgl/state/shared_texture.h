// The part that all texture records (tar.h) of one shape share: the device texture and its reference count.
// The part's number is stored in the shape's name attachment, which is how later records find it.
#pragma once

#include "platform/gpu/settings.h"
#include "qvgl/shape/shape.h"

namespace QVGL
{

// An index into the table of shared parts. A shape is not accessed after its last user has been dropped.
enum class SharedPart : std::uint32_t
{
    none
};

bool CanShareTexture(SHAPE& shape); // whether its name attachment can hold a part's number
// Adds a user to the shape's part. The first user creates the texture; for later ones, `reload` uploads the
// pixels again. A shape that cannot share gets a new part each time.
SharedPart ClaimSharedPart(SHAPE& shape, bool reload);
SharedPart MakeOwnPart(SHAPE& shape); // creates a part that is never shared
void AddUser(SharedPart part);
void DropUser(SharedPart part); // frees the texture with its last user

std::size_t CountDeviceTextures(); // of all parts, for finding leaks

SHAPE* ShapeOf(SharedPart part);
GpuTexture TextureOf(SharedPart part); // none without a device, or if creating it failed
// Uploads the shape's pixels again, using the first palette among the attachments of `palette`.
void UploadPixels(SharedPart part, const SHAPE& palette);

// These two convert between the formats of shapes and of the device, and return none if there is no match.
GpuFormat FormatOfShape(const SHAPE& shape); // also none for swizzled shapes
ShapeCode ShapeCodeOfFormat(GpuFormat format);
bool DeviceAccepts(const SHAPE& shape);

} // namespace QVGL
