// Immediate drawing, for overlays and other geometry that is made anew in each frame:
//
//     SGR_setTexture(nullptr);
//     SGR_setColour(0xFFFF0000);
//     SGR_beginPrim(PrimitiveKind::lines);
//     SGR_addVertex(from);
//     SGR_addVertex(to);
//     SGR_endPrim();
//
// A render state takes effect with the next SGR_beginPrim and stays until it is changed.
#pragma once

#include "platform/gpu/formats.h"
#include "qvgl/shape/shape.h"
#include "system/matrix.h"

// Parameter files give blend modes by these numbers.
enum class BlendMode
{
    alpha,
    additive,
    modulate, // multiplies with the colour that is there
    opaque
};

enum class PrimitiveKind
{
    lines,
    triangles,
    triangleStrip
};

struct TexCoord
{
    float u = 0, v = 0;
};

void SGR_initImmediate();
void SGR_releaseImmediate();

void SGR_setBlendMode(BlendMode mode);
void SGR_setTextureAddress(GpuAddress mode);
void SGR_setTextureFilter(GpuFilter filter);
void SGR_setDepthWrite(bool on); // also for models that follow the display's setting
void SGR_setDepthTest(bool on);
void SGR_setAlphaTest(bool on);
bool SGR_getAlphaTest();
void SGR_setAlphaRef(int reference); // 0 to 255
void SGR_setAlphaFunc(GpuCompare passes);
void SGR_setCullEnable(bool on);
void SGR_setCullDirection(bool clockwise);
void SGR_setImmediateMatrix(const Matrix44& world);

// Null switches texturing off. The device textures of the last 50 shapes are cached, so whoever frees or
// changes a shape must call SGR_releaseTAR.
void SGR_setTexture(SHAPE* shape);
void SGR_useScreenGrabTexture(); // switches texturing off if there is no screen grab
void SGR_releaseTAR(const SHAPE* shape);
void SGR_releaseTARs();

// These two apply to the vertices that follow.
void SGR_setTexCoord(TexCoord coordinates);
void SGR_setColour(std::uint32_t colour); // 0xAARRGGBB

void SGR_beginPrim(PrimitiveKind kind);
void SGR_addVertex(Vector3 position);
void SGR_endPrim();
