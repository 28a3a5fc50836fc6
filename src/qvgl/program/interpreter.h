// Runs the PCode of one technique for RenderMethod::Execute. Constants, the primitive state, the indices and
// the skinning palette carry over from one draw to the next. Main thread only.
#pragma once

#include "qvgl/program/draw_record.h"

class ETTObject;

namespace QVGL
{

// The variant of the model being drawn: it selects among a stream's vertices and a parameter's textures.
inline std::uint32_t gModelVariant = 0;

// The effect's current slot must be the technique's.
void RunTechnique(std::uint32_t* technique, const ETTObject& effect, const DrawRecord& record);

// Drops the reference to the last draw's primitive state, whose owner may be about to free it.
void ForgetPrimitiveState();

} // namespace QVGL
