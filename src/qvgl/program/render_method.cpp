/*
 * Prepares render methods for drawing and runs them. Loaded, program-built and child methods all
 * go through construct, which clears the run-time references in the PCode, points each slot at its
 * technique, enters the method in a registry and binds its static streams. The registry holds a
 * share in each method's effect, which the method only refers to, and lets the display's opening
 * and closing reach all methods. Execute picks a slot and runs its technique.
 */
#include "qvgl/program/render_method.h"

#include "qvgl/display/device.h"
#include "qvgl/object/debug_print.h"
#include "qvgl/object/symbols.h"
#include "qvgl/program/effect.h"
#include "qvgl/program/interpreter.h"
#include "qvgl/program/method_check.h"
#include "qvgl/program/streams.h"
#include "system/memory.h"

namespace QVGL
{

namespace
{

// Every constructed method, with its share in its effect.
std::unordered_map<const RenderMethod*, std::shared_ptr<ETTObject>>& constructedMethods()
{
    static auto* s_methods = new std::unordered_map<const RenderMethod*, std::shared_ptr<ETTObject>>;
    return *s_methods; // never destroyed, as static objects may own methods
}

template<class Item>
Item* allocate(std::string_view tag, std::size_t count)
{
    auto* items = static_cast<Item*>(MEM_alloc(tag, count * sizeof(Item)));
    if (!items)
        ERROR_report("QVGL::RenderMethod - out of memory\n");
    return items;
}

void bindStreams(const RenderMethod& method)
{
    if (method.noBind || !method.bindSource)
        return;
    // Passing the first slot's technique lets later ones share its static buffers. Slots may name
    // the same technique; the second binding then finds its streams bound and leaves them.
    for (const Ref<std::uint32_t> technique : method.GetTechniques())
        if (technique)
            BindStreams(technique.get(), method.techniques[0].get());
}

// Doesn't look at noBind, since dynamic streams get their buffers when they are filled, whether or
// not the static ones were bound.
void releaseStreams(const RenderMethod& method)
{
    for (const Ref<std::uint32_t> technique : method.GetTechniques())
        if (technique)
            ReleaseStreams(technique.get());
}

// All buffers go when a display closes, and a method may outlive that.
template<void (*kCall)(const RenderMethod&)>
void forAllMethods()
{
    for (const auto& [method, effect] : constructedMethods())
        kCall(*method);
}
const DeviceMember kMember(DevicePlace::renderMethods,
                           {.firstOpen = forAllMethods<bindStreams>, .close = forAllMethods<releaseStreams>});

void construct(RenderMethod& method, std::shared_ptr<ETTObject> effect)
{
    // Unselected techniques are cleared too. A child's copy still carries its parent's buffers
    // here; kept, they would count as already bound and be released twice.
    const std::vector<std::uint32_t*> starts = SplitTechniques(method.pcode.get());
    for (std::uint32_t* technique : std::span(starts).first(starts.size() - 1))
        ClearStreams(technique);
    method.effect = effect.get();
    method.techniques = allocate<Ref<std::uint32_t>>("Pcode to Use", effect->GetSlotCount());
    for (std::size_t slot = 0; slot < effect->GetSlotCount(); ++slot)
    {
        const std::optional<std::size_t> index = effect->GetSelectedIndex(slot);
        method.techniques[slot] = index && method.pcode ? starts[*index] : nullptr;
    }
    constructedMethods().emplace(&method, std::move(effect));
    bindStreams(method);
}

// Returns the parent's effect or the method's own; null if it is missing or damaged.
std::shared_ptr<ETTObject> findEffect(const RenderMethod& method, const DynamicLoader& file)
{
    // A parent that is already constructed shares its effect object. One that isn't must lie in
    // this file, for instance listed after its child; its effect data are then read here and the
    // method gets an object of its own.
    const RenderMethod* owner = method.parent && !method.noBind ? method.parent.get() : &method;
    if (const auto found = constructedMethods().find(owner); found != constructedMethods().end())
        return found->second;
    if (!file.holds(owner) || !file.holds(owner->effectData.get()))
        return nullptr;
    const std::uint32_t* words = owner->effectData.get();
    const auto block = EffectBlock::Parse({words, file.bytesFrom(words).size() / 4});
    return block ? ETTObject::Read(*block) : nullptr;
}

void constructLoaded(void* object, DynamicLoader& file, std::string_view)
{
    // The order matters: the method must lie in the file before its fields are read, and
    // SplitTechniques expects PCode that FindMethodFault has passed. Nothing is registered until
    // every test succeeds.
    auto* method = static_cast<RenderMethod*>(object);
    if (!file.holds(method) || RenderMethod::IsConstructed(method))
        return file.refuse("has a render method that is cut short or listed twice");
    if (const auto fault = FindMethodFault(*method, file); !fault.empty())
        return file.refuse(fault);
    std::shared_ptr<ETTObject> effect = findEffect(*method, file);
    if (!effect)
        return file.refuse("has a render method whose effect is missing or damaged");
    // The list has one entry more than there are techniques, for the closing word: with 3 entries,
    // an effect of 2 techniques passes and one of 3 is refused.
    if (method->pcode && SplitTechniques(method->pcode.get()).size() <= effect->GetTechniqueCount())
        return file.refuse("has a render method with fewer techniques than its effect");
    construct(*method, std::move(effect));
    for (Ref<std::uint32_t>& entry : method->GetTechniques())
        file.AddPatchAddress(&entry);
}

const SymbolEntry kType(gLoadableTypes, "RenderMethod", {constructLoaded, [](void* method) {
                                                             static_cast<RenderMethod*>(method)->Destroy();
                                                         }});

} // namespace

std::size_t RenderMethod::GetParameterCount() const
{
    std::size_t count = 0;
    while (parameterNames[count])
        ++count;
    return count;
}

std::size_t RenderMethod::GetSlotCount() const
{
    return effect->GetSlotCount();
}

void RenderMethod::Execute(const DrawRecord& record) const
{
    const int slot =
        selector >= 0 ? static_cast<const SlotSelector*>(record.parameters()[selector].data.get())->slot : 0;
    // A negative slot becomes a huge unsigned number, so the one comparison rejects it too.
    if (std::size_t(slot) >= GetSlotCount() || !techniques[slot])
    {
        // The flag lies in the effect, so methods that share it report once between them.
        if (!std::exchange(effect->hasReportedEmptySlot, true))
            DebugPrintf(0, "QVGL::RenderMethod - %s has no valid technique for slot %d: not drawn\n",
                        name ? name.get() : "a method", slot);
        return;
    }
    // Set for each draw, as another method with the same effect may have left a different slot.
    effect->SetCurrentSlot(std::size_t(slot));
    RunTechnique(techniques[slot].get(), *effect, record);
}

RenderMethod* RenderMethod::CreateChild(const RenderMethod& parent)
{
    RenderMethod& child = *::new (allocate<RenderMethod>("QVGL::RenderMethod", 1)) RenderMethod(parent);
    child.identity = 0;
    child.isChild = 1;
    child.parent = Ref<RenderMethod>::fromOffset(MEM_offsetof(&parent));
    if (parent.pcode)
    {
        // The last start is the closing zero word, and the 1 includes it: a lone two-word header
        // has starts at 0 and 3, so 4 words are copied.
        const std::span<std::uint32_t> words(parent.pcode.get(),
                                             SplitTechniques(parent.pcode.get()).back() + 1);
        child.pcode = allocate<std::uint32_t>(
            "QVGL::RenderMethod(RenderMethod &parent) allocating PCode block", words.size());
        std::ranges::copy(words, child.pcode.get());
    }
    construct(child, constructedMethods().at(&parent));
    return &child;
}

void RenderMethod::DestroyChild(RenderMethod* child)
{
    child->Destroy();
    MEM_free(child->pcode.get());
    MEM_free(child);
}

void RenderMethod::Construct(const EffectBlock& block)
{
    construct(*this, ETTObject::Read(block));
}

void RenderMethod::Destroy()
{
    // Needs the effect and the slot table, so it comes first. Erasing the entry comes last and
    // frees the effect unless another method shares it.
    releaseStreams(*this);
    ForgetPrimitiveState();
    MEM_free(std::exchange(techniques, nullptr).get());
    effect = nullptr;
    constructedMethods().erase(this);
}

bool RenderMethod::IsConstructed(const RenderMethod* method)
{
    return constructedMethods().contains(method);
}

} // namespace QVGL
