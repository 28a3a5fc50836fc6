// What the loader does with a "Model" symbol: it checks the model and its children, and removes the uploads
// that a draw would only repeat.

#include "qvgl/display/display.h"
#include "qvgl/model/colour.h"
#include "qvgl/model/irradiance.h"
#include "qvgl/model/model.h"
#include "qvgl/object/symbols.h"
#include "qvgl/program/method_check.h"
#include "qvgl/program/pcode.h"
#include "qvgl/state/prim_state.h"

#include <unordered_set>

namespace QVGL
{

namespace
{

// constructModel subtracts this from the frame count, so a freshly loaded model carries the stamp
// of one last drawn five frames ago.
constexpr std::uint32_t kFramesSinceNeverDrawn = 5;
constexpr int kDeepestChild = 64;

// Matches by prefix, so a type name with a suffix is measured as its base type. No entry is a
// prefix of another, so their order is free. A name that matches none counts as a SlotSelector.
std::size_t itemSizeOf(std::string_view symbolName)
{
    static constexpr std::pair<std::string_view, std::size_t> kSizes[] = {
        {"Coordinate4", sizeof(Vector4)},     {"GeoPrimState", sizeof(GeoPrimState)},
        {"State", sizeof(GeoPrimState)},      {"IrradLight", sizeof(IrradianceBlock)},
        {"Light", sizeof(DirectionalLights)}, {"Matrix", sizeof(Matrix44)}};
    for (const auto& [type, size] : kSizes)
        if (symbolName.starts_with(type))
            return size;
    return sizeof(SlotSelector);
}

// Calls visit(the references to a group's draw records) for each group, shown or not.
template<class Visit>
void forEachGroup(const Model& model, Visit visit)
{
    // Word 0 is a flag that constructModel reads; then each group has a count and that many
    // references. In {0, 2, a, b, 1, c} the first group holds a and b, the step is 1 + 2 words,
    // and the second holds c. A model without named groups still has one list, hence the max. No
    // bounds are tested here, so checkGroups must have passed.
    const std::uint32_t* list = model.drawList.get() + 1;
    for (std::uint32_t group = 0; group < std::max(model.groupCount, 1u); ++group, list += 1 + list[0])
        visit(std::span(reinterpret_cast<const Ref<DrawRecord>*>(list + 1), list[0]));
}

// Each function returns what is wrong, or an empty text.
class ModelCheck
{
public:
    explicit ModelCheck(const DynamicLoader& file) : m_file(file), m_extents(file) {}

    // Checks one model, then its children by recursion, and returns the first fault. The order of
    // the checks matters: checkGroups proves the lists that forEachGroup walks, and checkRecords
    // proves the records and methods that checkFixUps follows.
    std::string_view checkFamily(Model* model, int depth)
    {
        if (!m_file.holds(model))
            return "has a model that is cut short";
        // A model met twice is refused, whether a list loops or two parents share it. The top
        // model has depth 0, so children down to depth 64 pass; siblings add no depth.
        if (!m_seen.insert(model).second || depth > kDeepestChild)
            return "has a model that is its own child";
        for (const auto check :
             {&ModelCheck::checkSymbols, &ModelCheck::checkTextures, &ModelCheck::checkGroups,
              &ModelCheck::checkRecords, &ModelCheck::checkFixUps})
            if (const auto fault = (this->*check)(*model); !fault.empty())
                return fault;
        // nextSibling is read after checkFamily has passed the child, so the child is known to lie
        // in the file.
        for (const Ref<Model> first :
             {model->childrenInParent, model->childrenOnTheirOwn, model->childrenAfterParent})
            for (Model* child = first.get(); child; child = child->nextSibling.get())
                if (const auto fault = checkFamily(child, depth + 1); !fault.empty())
                    return fault;
        return {};
    }

private:
    std::string_view checkSymbols(Model& model) const
    {
        if (model.symbolCount && !m_file.holds(model.symbols.get(), model.symbolCount))
            return "has a model without its symbols";
        // The name is checked first because itemSizeOf reads up to its terminator. A count of 0 is
        // measured as one item.
        for (const ModelSymbol& symbol : model.GetSymbols())
            if (!m_file.holdsText(symbol.name.get()) ||
                !m_extents.hasBytes(symbol.data, std::max(symbol.count, 1u) * itemSizeOf(symbol.name.get())))
                return "has a model with a variable that is cut short";
        return {};
    }

    // Also sets variantCount to the smallest texture count among the listed records: with records
    // of 3 and 2 textures it becomes 2, so variant 0 or 1 passes. Without a list it stays at the
    // largest number.
    std::string_view checkTextures(Model& model) const
    {
        model.variantCount = ~0u;
        // An entry is a name's offset, a count and that many record offsets, so a count of 2 makes
        // a step of 4 words.
        for (const std::uint32_t* entry = model.namedTextures.get(); entry; entry += 2 + entry[1])
        {
            // The end mark is a single word and may be the file's last, so it is tested before two
            // words are asked for.
            if (m_file.holds(entry) && entry[0] == 0)
                break;
            if (!m_file.holds(entry, 2) || !m_file.holds(entry + 2, entry[1]) ||
                !m_file.holdsText(Ref<const char>::fromOffset(entry[0]).get()))
                return "has a model whose list of textures does not end";
            for (const std::uint32_t record : std::span(entry + 2, entry[1]))
                model.variantCount =
                    std::min(model.variantCount, m_extents.countTextures(Ref<void>::fromOffset(record)));
        }
        return model.variant < model.variantCount ? "" : "has a model that names a texture without a record";
    }

    std::string_view checkGroups(Model& model) const
    {
        constexpr std::string_view kFault = "has a model whose groups are cut short";
        // 1ull makes the sum 64 bits wide, so that the largest group count does not wrap to 0 and
        // pass.
        if (model.groupCount && (!m_file.holds(model.groupNames.get(), model.groupCount) ||
                                 !m_file.holds(model.groupStates.get(), 1ull + model.groupCount)))
            return kFault;
        for (std::uint32_t group = 0; group < model.groupCount; ++group)
            if (!m_file.holdsText(model.groupNames[group].get()))
                return kFault;
        if (!m_file.holds(model.drawList.get()))
            return kFault;
        // The same walk as forEachGroup, but a count and its references are proved before the step
        // to the next list uses them.
        const std::uint32_t* list = model.drawList.get() + 1;
        for (std::uint32_t group = 0; group < std::max(model.groupCount, 1u); ++group, list += 1 + list[0])
            if (!m_file.holds(list) || !m_file.holds(list + 1, list[0]))
                return kFault;
        return {};
    }

    std::string_view checkRecords(Model& model) const
    {
        std::string_view fault;
        forEachGroup(model,
                     [&](std::span<const Ref<DrawRecord>> records)
                     {
                         for (std::size_t i = 0; i < records.size() && fault.empty(); ++i)
                             fault = FindRecordFault(records[i].get(), m_extents);
                     });
        return fault;
    }

    // Fix-ups let models share draw records, so they may change the records' parameters and nothing else.
    std::string_view checkFixUps(Model& model) const
    {
        if (!model.fixUps)
            return {};
        if (!m_file.holds(model.fixUps.get()) || !m_file.holds(model.GetFixUps().data(), *model.fixUps))
            return "has a model whose fix-ups are cut short";
        for (const Model::FixUp& fixUp : model.GetFixUps())
        {
            if (!m_file.holds(fixUp.address.get()) || !isInParameters(model, fixUp.address.get()))
                return "has a model with a fix-up outside its draws";
            *fixUp.address = fixUp.value;
        }
        // The parameters have new values now, so the records are checked again. Values are
        // assigned, not added, so a model that is checked once more as another's child ends up the
        // same.
        return checkRecords(model);
    }

    static bool isInParameters(const Model& model, const void* place)
    {
        bool found = false;
        forEachGroup(model,
                     [&](std::span<const Ref<DrawRecord>> records)
                     {
                         for (const Ref<DrawRecord> record : records)
                             found = found ||
                                     (place >= record->parameters() &&
                                      place < record->parameters() + record->method->GetParameterCount());
                     });
        return found;
    }

    const DynamicLoader& m_file;
    const FileExtents m_extents;
    std::unordered_set<const Model*> m_seen;
};

void removeSharedUploads(const RenderMethod& method)
{
    const auto remove = [](Instruction& instruction, std::uint32_t)
    {
        const auto opcode = Opcode(instruction.number());
        // The replacement keeps the instruction's length, so the instructions behind it stay where
        // they are.
        if (opcode == Opcode::sharedVertexConstants || opcode == Opcode::sharedState ||
            opcode == Opcode::sharedVertexMatrix)
            instruction = Instruction::of(Opcode::nothing, instruction.length());
    };
    for (const Ref<std::uint32_t> technique : method.GetTechniques())
        if (technique)
            ForEachInstruction(technique.get(), remove);
}

// A method that other draws use too, or that belongs to another file, is left alone: they need its uploads.
void patchRepeats(const Model& model, const DynamicLoader& file)
{
    std::unordered_map<const RenderMethod*, int> uses;
    forEachGroup(model,
                 [&](std::span<const Ref<DrawRecord>> records)
                 {
                     for (const Ref<DrawRecord> record : records)
                         ++uses[record->method.get()];
                 });
    // Compares a draw with the one before it in its group, so a group's first draw keeps its
    // uploads. Two draws with the very same method count as two uses, so what gets patched is a
    // separate copy with an equal identity: in A1, A2, B, with A1 and A2 alike, A2 is patched.
    forEachGroup(model,
                 [&](std::span<const Ref<DrawRecord>> records)
                 {
                     for (std::size_t i = 1; i < records.size(); ++i)
                         if (const RenderMethod* method = records[i]->method.get();
                             method->identity == records[i - 1]->method->identity && uses[method] == 1 &&
                             file.holds(method))
                             removeSharedUploads(*method);
                 });
}

void constructModel(void* object, DynamicLoader& file, std::string_view)
{
    auto* model = static_cast<Model*>(object);
    if (const auto fault = ModelCheck(file).checkFamily(model, 0); !fault.empty())
        return file.refuse(fault);
    model->frameStamp = gFramesPresented - kFramesSinceNeverDrawn;
    if (const bool prepared = model->drawList[0] != 0; !prepared)
        patchRepeats(*model, file);
}

// Without a destructor, dispose passes over models.
const SymbolEntry kType(gLoadableTypes, "Model", {constructModel, nullptr});

} // namespace

} // namespace QVGL
