// The vertex and index buffers that a method's stream instructions own. Static ones are filled once, when the
// method is constructed; dynamic ones are made and filled by the draws.
#pragma once

#include "qvgl/program/draw_record.h"
#include "qvgl/program/pcode.h"

namespace QVGL
{

// Clears the run-time operands of PCode that was just loaded or copied.
void ClearStreams(std::uint32_t* technique);
// Makes the buffers of the static and skinned streams that have none yet. Static streams that the `first`
// technique also has, if one is given, share its buffers.
void BindStreams(std::uint32_t* technique, std::uint32_t* first);
// Releases the buffers that the technique owns, and clears the operands.
void ReleaseStreams(std::uint32_t* technique);

// Copy the parameter's data into the stream's buffer, unless they are resident and the buffer still holds
// them. A buffer that is too small is replaced by one of four times the size needed.
void FillDynamicStream(DynamicStream& stream, const DrawParameter& vertices, bool resident);
void FillDynamicIndices(DynamicIndices& stream, const DrawParameter& indices, bool resident);

} // namespace QVGL
