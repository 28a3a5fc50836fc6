// The input of one draw: a render method and one parameter for each of the method's parameter names. Models
// hold draw records in their files; ChildMethod (method_instance.h) makes them for immediate drawing.
#pragma once

#include "system/ref.h"

namespace QVGL
{

struct RenderMethod;

struct DrawParameter
{
    std::uint32_t count; // of matrices, vertices, indices or whatever the data are
    Ref<void> data;
};
static_assert(sizeof(DrawParameter) == 8);

// The data of parameter 0, which is always called "Parameters".
struct DrawCounts
{
    std::uint32_t elements; // indices, or vertices if the draw is not indexed
    std::uint32_t vertices;
    std::uint32_t primitives;
    std::uint32_t resident; // not 0: the dynamic streams hold this draw's data already
};

// The data of a method's selector parameter. Models list it under "ComputationIndex".
struct SlotSelector
{
    std::int16_t slot;
    std::int16_t highestSlot;
};

struct DrawRecord
{
    Ref<RenderMethod> method;

    // The parameters follow the record in memory.
    DrawParameter* parameters() { return reinterpret_cast<DrawParameter*>(this + 1); }
    const DrawParameter* parameters() const { return reinterpret_cast<const DrawParameter*>(this + 1); }
};
static_assert(sizeof(DrawRecord) == 4);

} // namespace QVGL
