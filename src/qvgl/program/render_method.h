// A render method is a small drawing program: PCode (pcode.h) with one or more techniques, an effect
// (effect.h) that holds the techniques' shaders and passes, and the names of its parameters.
//
// Five are built in (built_in_methods.h). All others are "RenderMethod" symbols of object files, which are
// checked and prepared when the file is linked: data/qvglrm.o holds the shared ones, and a model has one for
// each draw, with its own vertices and a shared method as its parent. Main thread only.
#pragma once

#include "qvgl/program/draw_record.h"

#include <span>

struct EffectBlock;
class ETTObject;

namespace QVGL
{

struct RenderMethod
{
    static constexpr std::int32_t kNoSelector = -1;

    Ref<std::uint32_t> pcode;
    Ref<Ref<std::uint32_t>> techniques; // at run time: the PCode of each slot, null where none is valid
    Ref<const std::uint32_t> effectData;
    Ref<ETTObject> effect; // at run time
    // Consecutive draws of a model whose methods have the same identity share their constants and state.
    std::uint32_t identity;
    Ref<const Ref<const char>> parameterNames; // ends with null
    std::uint32_t noBind;                      // not 0: no buffers are made for the static streams
    std::uint32_t isChild;
    Ref<RenderMethod> parent;
    Ref<const std::uint32_t> bindSource; // the size word before the PCode; null: as noBind
    std::int32_t selector;               // the parameter that holds a SlotSelector
    Ref<const char> name;
    std::uint32_t loader; // unused

    std::size_t GetParameterCount() const;
    std::size_t GetSlotCount() const;
    std::span<Ref<std::uint32_t>> GetTechniques() const { return {techniques.get(), GetSlotCount()}; }

    // Draws the record, which must name this method. A slot without a valid technique is skipped and reported
    // once.
    void Execute(const DrawRecord& record) const;

    // Returns a method that shares the parent's effect and has a copy of its PCode, and so buffers of its
    // own. The parent's file must outlive it.
    static RenderMethod* CreateChild(const RenderMethod& parent);
    static void DestroyChild(RenderMethod* child);

    // For methods that the program builds in the memory region; they are trusted.
    void Construct(const EffectBlock& block);
    void Destroy();
    // Returns whether a checked, prepared method lies at this address.
    static bool IsConstructed(const RenderMethod* method);
};
static_assert(sizeof(RenderMethod) == 52);

} // namespace QVGL
