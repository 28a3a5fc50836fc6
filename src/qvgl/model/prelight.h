// Lights static geometry once, on the processor: each vertex's diffuse colour is replaced by the lit one. The
// renderer does this for models with a light block when irradiance is switched off.
#pragma once

#include "qvgl/model/colour.h"
#include "qvgl/program/draw_record.h"

#include <span>

struct Model;

namespace QVGL
{

// Reads normal and colour at these byte offsets of the source and writes the destination's colour.
void PrelightVertex(const std::byte* source, std::byte* destination, const DirectionalLights& lights,
                    std::size_t colourOffset, std::size_t normalOffset);
// Source and destination may be the same. `format` holds GpuVertexFormat bits; a format without a position,
// a normal and a colour changes nothing.
void PrelightVertices(std::span<const std::byte> source, std::byte* destination, std::size_t stride,
                      std::uint32_t format, const DirectionalLights& lights);

// Lights the static and skinned streams of one draw, in the buffers of the given variant. Returns false at
// the first stream without normals or colours. A device reset undoes the lighting of static streams.
bool PrelightModel(const DrawRecord& record, std::uint32_t variant, const DirectionalLights& lights);
// Lights every draw of the groups that are shown. Returns false at the first draw that fails.
bool PrelightScene(const Model& model, const DirectionalLights& lights);

} // namespace QVGL
