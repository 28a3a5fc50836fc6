// Draws markers that lie flat on the pitch, for the on-field indicators. Consecutive shapes with the same
// texture share one batch of immediate drawing, with the matrix and render states that the caller has set.
// Call RMDRAWONFIELD_endBatch before anything else is drawn. Colours are 0xAARRGGBB.
#pragma once

#include "render/scene/textures.h"

// On the ground, in units: the corner with the lowest x and z, and the extents along x and z.
struct FieldRect
{
    float x, z, width, depth;
};

// The top of the texture lies towards -z.
struct TexRect
{
    float left = 0, right = 1, top = 0, bottom = 1;
};

// Adds a quad to the open batch. Each quarter turn moves the texture clockwise, as seen from above.
void RMDRAWONFIELD_addQuad(int quarterTurns, FieldRect rect, std::uint32_t colour, TexRect coordinates);

// A null shape or texture draws the plain colour.
void RMDRAWONFIELD_drawShapeQuad(SHAPE* shape, FieldRect rect, std::uint32_t colour, int quarterTurns,
                                 TexRect coordinates);
void RMDRAWONFIELD_drawSceneQuad(const SGRTEX::Texture* texture, FieldRect rect, std::uint32_t colour,
                                 int quarterTurns, TexRect coordinates);
void RMDRAWONFIELD_drawSceneQuadFull(const SGRTEX::Texture* texture, FieldRect rect, std::uint32_t colour);
void RMDRAWONFIELD_drawCornerQuad(const SGRTEX::Texture* texture, const QuadCorners<Vector3>& corners,
                                  const QuadCorners<std::uint32_t>& colours);
void RMDRAWONFIELD_drawTriangle(const std::array<Vector3, 3>& corners, std::uint32_t colour);
// Draws four untextured bars inside the rectangle's edges.
void RMDRAWONFIELD_drawFrame(FieldRect rect, float thickness, std::uint32_t colour);

// The marker's texture is forgotten when the scene is purged.
void RMDRAWONFIELD_setMarker(const SGRTEX::Texture* texture, TexRect coordinates);
void RMDRAWONFIELD_drawMarker(float x, float z, float radius, std::uint32_t colour);

// Returns the first texture set of the scene object that names RMDRAWONFIELD_init, or null.
SGRTEX::TextureSet* RMDRAWONFIELD_getTextureSet();

void RMDRAWONFIELD_depthWritesOff(); // until RMDRAWONFIELD_endBatch
void RMDRAWONFIELD_endBatch();
