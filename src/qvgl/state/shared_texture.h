// The part that texture records share (tar.h): a shape's one texture on the device, and how many use it.
// The shape's name attachment holds the part's number, so whoever comes with the same shape finds it again.
#pragma once

#include "platform/gpu/settings.h"
#include "qvgl/shape/shape.h"

namespace QVGL
{

// A number in the table of parts. Nothing below touches a shape that has no user any more.
enum class SharedPart : std::uint32_t
{
    none
};

bool CanShareTexture(SHAPE& shape); // its name has the room
// One user more of the shape's part. The first makes the texture; `reload` gives it the pixels again
// otherwise. A shape that cannot share gets a new part each time.
SharedPart ClaimSharedPart(SHAPE& shape, bool reload);
SharedPart MakeOwnPart(SHAPE& shape); // one that nobody else finds
void AddUser(SharedPart part);
void DropUser(SharedPart part); // the texture goes with the last

std::size_t CountDeviceTextures(); // of all parts, for finding leaks

SHAPE* ShapeOf(SharedPart part);
GpuTexture TextureOf(SharedPart part); // none while there is no device, or when it had no room
// The shape's pixels again, in the colours of the first palette of that chain.
void UploadPixels(SharedPart part, const SHAPE& palette);

// None where there is no such format.
GpuFormat FormatOfShape(const SHAPE& shape); // and for swizzled shapes
ShapeCode ShapeCodeOfFormat(GpuFormat format);
bool DeviceAccepts(const SHAPE& shape);

} // namespace QVGL
