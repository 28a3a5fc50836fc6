// Draw arrays let a render module draw geometry of its own, such as rain or soft shadows, through a render
// method. The module owns the vertex arrays, which must lie in the memory region (MEM_alloc). It wraps them
// once, and then in each frame:
//
//     SGRDA_beginBind(array);
//     … fill the vertex arrays …
//     SGRDA_endBind(array);
//     SGRDA_setPrimCount(array, triangles); // draws
#pragma once

#include "qvgl/program/method_instance.h"
#include "qvgl/state/prim_state.h"
#include "render/scene/textures.h"

namespace SGRDA
{

struct DrawArray
{
    explicit DrawArray(QVGL::BuiltInMethod parent) : method(parent) {}

    QVGL::ChildMethod method;
    QVGL::RenderMethodInstance instance;
    QVGL::GeoPrimState state;
    const SGRTEX::Texture* texture = nullptr;
    QVGL::TAR record;
    std::size_t capacity = 0; // vertices
};

} // namespace SGRDA

// A new array draws triangles with alpha blending and without culling. It lives until the renderer deletes
// its objects. Both return null, with a message, if there is no memory. Colours are 0xAARRGGBB; a texture
// coordinate is in x and y.
SGRDA::DrawArray* SGRDA_createGouraud(std::span<const Vector4> coordinates,
                                      std::span<const std::uint32_t> colours);
SGRDA::DrawArray* SGRDA_createTextured(const SGRTEX::Texture* texture, std::span<const Vector4> uvs,
                                       std::span<const Vector4> coordinates,
                                       std::span<const std::uint32_t> colours);
void SGRDA_deleteAll();

void SGRDA_setPrimType(SGRDA::DrawArray& array, PrimitiveKind kind); // lines or triangles
void SGRDA_setMatrix(SGRDA::DrawArray& array, const Matrix44& world);
QVGL::GeoPrimState& SGRDA_getState(SGRDA::DrawArray& array);
void SGRDA_setAlphaTest(SGRDA::DrawArray& array, bool on);
void SGRDA_setAlphaRef(SGRDA::DrawArray& array, int reference);
void SGRDA_setBlend(SGRDA::DrawArray& array, BlendMode mode); // ignores BlendMode::modulate
void SGRDA_setDepthWrite(SGRDA::DrawArray& array, bool on);
void SGRDA_setDepthTest(SGRDA::DrawArray& array, bool on);

void SGRDA_beginBind(SGRDA::DrawArray& array);
void SGRDA_endBind(SGRDA::DrawArray& array);
// Draws the first so many lines or triangles, as far as the vertex arrays reach.
void SGRDA_setPrimCount(SGRDA::DrawArray& array, std::size_t count);

// For texture sets: makes the arrays that show the old texture show the new one.
void SGRDA_replaceTexture(const SGRTEX::Texture& old, const SGRTEX::Texture& texture);
