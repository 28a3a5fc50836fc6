// The five render methods that need no file. Draw arrays and particles draw with children of them
// (method_instance.h).
#pragma once

#include "qvgl/program/render_method.h"

#include <memory>

namespace QVGL
{

// Each takes "Parameters" and "State" (a GeoPrimState), and the parameters listed here.
enum class BuiltInMethod
{
    // "WVP", "Coordinates" (Vector4 each), "Colours" (0xAARRGGBB each), "Texture" (a TAR), "UV" (Vector4
    // each)
    daTexture,
    daGouraud, // the same without "Texture" and "UV"
               // "ModelMatrix", "ViewMatrix", "ProjectionMatrix", "MVPMatrix", "InterleavedVertices"
               // (GouraudVertex each), "Indices" (16 bits each)
    gouraud,
    texture,  // the same with "Texture", and a TextureVertex each
    particle, // as texture, but the vertices pass through the three single matrices in place of "MVPMatrix"
};

// The method exists for as long as anybody holds it. No display needs to be open yet.
std::shared_ptr<const RenderMethod> GetBuiltInMethod(BuiltInMethod which);

} // namespace QVGL
