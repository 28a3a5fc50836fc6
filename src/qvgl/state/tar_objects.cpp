// Texture records in object files: those that lie there, and those that a file describes in a text. Both name
// their shape by four letters: "shape_" and these is a variable of the program, or a "SHAPE" of the file.

#include "qvgl/object/debug_print.h"
#include "qvgl/object/loader.h"
#include "qvgl/object/symbols.h"
#include "qvgl/state/param_text.h"
#include "qvgl/state/tar.h"
#include "system/memory.h"

namespace QVGL
{

namespace
{

// clang-format off
constexpr Enumerator kEnumerators[] = {
    {"CM_CLAMP", 3}, {"CM_WRAP", 1}, {"CM_MIRROR", 2},
    {"FM_POINT", 1}, {"FM_BILINEAR", 2}, {"FM_ANISOTROPIC", 3}, {"FM_QUINCUNX", -1}, {"FM_GAUSSIANCUBIC", 5},
    {"MMM_OFF", 0}, {"MMM_NEAREST", 1}, {"MMM_LINEAR", 2}};

// For the PCEXTOBJ statements only, which don't know the names in the table above. Stages count
// from 0, so STAGE_ONE is 0. The numbers are cast to the device's enumerations as they are.
constexpr Enumerator kPCValues[] = {
    {"STAGE_ONE", 0}, {"STAGE_TWO", 1}, {"STAGE_THREE", 2}, {"STAGE_FOUR", 3}, {"STAGE_FIVE", 4}, {"STAGE_SIX", 5},
    {"PCCM_CLAMP", 3}, {"PCCM_WRAP", 1}, {"PCCM_MIRROR", 2}, {"PCCM_BORDER", 4}, {"PCCM_CLAMPTOEDGE", 5}};
// clang-format on

std::uint32_t ParseEnum(const std::string& text)
{
    return ParseEnumerator(kEnumerators, text, "INTERNAL ERROR: Invalid TAR api function parameter '%s'\n");
}

std::uint32_t ParsePCValue(const std::string& text)
{
    return ParseEnumerator(kPCValues, text, "INTERNAL ERROR: Invalid TAR value %s\n");
}

// Looks among the program's variables first and then in the file. Returns null for a damaged shape
// of the file, and callers then use the default shape or skip the palette.
SHAPE* findShape(std::string_view letters, const DynamicLoader& loader)
{
    // The letters may end early with a zero: "home" gives "shape_home", but "ab" and two zeros
    // give "shape_ab". Without a zero, find returns the largest number and the minimum is 4.
    const std::string name = "shape_" + std::string(letters.substr(0, std::min(letters.find('\0'), 4ul)));
    if (const Ref<void> global = HASHTABLE_find(gGlobalSymbols, name))
        return static_cast<SHAPE*>(global.get());
    // Records are made before checkShape has seen all of the file's own.
    auto* shape = static_cast<SHAPE*>(loader.GetAddr("SHAPE", name));
    // Only a shape that lies in this file is examined, since the loader knows the bounds of no
    // other.
    const bool damaged = loader.holds(shape, 0) && !SHAPE_findFault(loader.bytesFrom(shape)).empty();
    return damaged ? nullptr : shape;
}

// Constructs a record in raw storage. It gets the default shape if its own isn't found, so the
// caller has a complete record in any case.
TAR& makeRecord(void* place, std::string_view letters, const DynamicLoader& loader)
{
    SHAPE* shape = findShape(letters, loader);
    TAR& record = *::new (place) TAR;
    record.CreateFromShape(shape ? *shape : GetDefaultShape());
    return record;
}

// Statements take effect in their order. SetClampMode sets all three axes, so it undoes an earlier
// PCEXTOBJ_SetClampU, while a later one changes just U. Names that match nothing here are skipped,
// and so is a palette that can't be found.
void applyStatement(TAR& record, const ParamStatement& statement, const DynamicLoader& loader)
{
    const std::string& value = statement.arguments[0];
    if (statement.Is("CLUTNAME", 1))
    {
        if (const SHAPE* palette = findShape(value, loader))
            record.SetPaletteFrom(*palette);
    }
    else if (statement.Is("SetClampMode", 1))
        record.SetClampMode(GpuAddress(ParseEnum(value)));
    else if (statement.Is("SetFilterMode", 1))
        record.filter = GpuFilter(ParseEnum(value));
    else if (statement.Is("SetMIPMAPLODBias", 1))
        record.mipBias = ParseFloat(value);
    else if (statement.Is("SetMIPMAPMode", 1))
        record.mipFilter = GpuFilter(ParseEnum(value));
    else if (statement.Is("PCEXTOBJ_SetStage", 1))
        TAR::SetStageOf(record, int(ParsePCValue(value)));
    else if (statement.Is("PCEXTOBJ_SetAnisotropy", 1))
        record.anisotropy = std::uint32_t(ParseInteger(value).value_or(0));
    else if (statement.Is("PCEXTOBJ_SetClampU", 1))
        record.addressU = GpuAddress(ParsePCValue(value));
    else if (statement.Is("PCEXTOBJ_SetClampV", 1))
        record.addressV = GpuAddress(ParsePCValue(value));
    else if (statement.Is("PCEXTOBJ_SetClampW", 1))
        record.addressW = GpuAddress(ParsePCValue(value));
}

// "SHAPENAME=name,count" and the statements after it. Nothing is made of a text without it or with a wild
// count.
RuntimeType::Made RuntimeAllocTARConstructor(std::string_view description, DynamicLoader& loader)
{
    constexpr int kMostRecords = 4096;
    const std::vector<ParamStatement> statements = ParamText::Parse(description);
    const auto named = std::ranges::find(statements, "SHAPENAME", &ParamStatement::name);
    if (named == statements.end())
        return {};
    // "SHAPENAME=home,3" makes three records and "SHAPENAME=home" makes one. A count that isn't a
    // number becomes 0 and is refused below.
    const int count = named->arguments.size() > 1 ? ParseInteger(named->arguments[1]).value_or(0) : 1;
    if (count < 1 || count > kMostRecords)
        return {};
    auto* records = static_cast<TAR*>(
        MEM_alloc("Constructors::RuntimeAllocTARConstructor - TAR", std::size_t(count) * sizeof(TAR)));
    if (!records)
        return {};
    TAR& first = makeRecord(records, named->arguments[0], loader);
    // Statements ahead of SHAPENAME are ignored, as there is no record yet that they could apply
    // to.
    for (const ParamStatement& statement : std::span(named + 1, statements.end()))
        applyStatement(first, statement, loader);
    // The copies are made after the statements, so they take over the finished settings. Each adds
    // a user to the first one's part, so all of them show one texture. With a count of 1, nothing
    // is filled.
    std::uninitialized_fill_n(records + 1, count - 1, first);
    return {records, std::uint32_t(count)};
}

void DestroyArray(void* records, std::uint32_t count)
{
    // The destructors drop the users of the texture and have to run while the memory still exists.
    std::destroy_n(static_cast<TAR*>(records), count);
    MEM_free(records);
}

// What a file has in the place of a record.
struct StoredTAR
{
    std::uint32_t unread0;
    char shape[4];
    std::uint32_t unread8[5];
    // The U setting also decides the W axis, for which a file has no setting of its own.
    std::int32_t wrapU, wrapV; // 0 clamps, 1 wraps
    std::uint32_t unread36[3];
};
// The record is built over the stored one, so a different size would reach into the file's next
// data or leave a gap.
static_assert(sizeof(StoredTAR) == sizeof(TAR) && offsetof(StoredTAR, wrapU) == 28);

// Returns nothing for other settings, and the caller then keeps the address mode that the record
// has.
std::optional<GpuAddress> addressOf(std::int32_t setting, char axis)
{
    if (setting == 0 || setting == 1)
        return setting ? GpuAddress::wrap : GpuAddress::clamp;
    DebugPrintf(0,
                "Constructors::TARConstructor() -- ERROR: Invalid %c wrap/clamp setting '%d'. "
                "See QVGL::FilterMode.\n",
                axis, setting);
    return std::nullopt;
}

void TARConstructor(void* object, DynamicLoader& loader, std::string_view)
{
    if (!loader.holds(static_cast<const StoredTAR*>(object)))
        return loader.refuse("has a texture record that is cut short");
    // A copy is needed because makeRecord constructs the new record over these same bytes, while
    // the letters and wrap settings are still to be read.
    const StoredTAR stored = *static_cast<const StoredTAR*>(object);
    TAR& record = makeRecord(object, {stored.shape, sizeof stored.shape}, loader);
    // U goes first because SetClampMode covers all axes, and V then replaces its own. Settings of
    // 0 and 1 clamp U and W but wrap V.
    if (const auto address = addressOf(stored.wrapU, 'U'))
        record.SetClampMode(*address);
    if (const auto address = addressOf(stored.wrapV, 'V'))
        record.addressV = *address;
}

// Drops the texture's user but frees no memory, as the record lies within the object file.
void DestroyOne(void* record)
{
    static_cast<TAR*>(record)->~TAR();
}

void checkShape(void* shape, DynamicLoader& loader, std::string_view)
{
    if (const std::string_view fault = SHAPE_findFault(loader.bytesFrom(shape)); !fault.empty())
        loader.refuse(fault);
}

// The same type name stands in two tables: described records are allocated and freed here, stored
// ones are built in place. Shapes are only checked, so they need nothing on removal.
const SymbolEntry kDescribed(gRuntimeTypes, "QVGL::TAR", {RuntimeAllocTARConstructor, DestroyArray});
const SymbolEntry kStored(gLoadableTypes, "QVGL::TAR", {TARConstructor, DestroyOne});
const SymbolEntry kShape(gLoadableTypes, "SHAPE", {checkShape, nullptr});

} // namespace

} // namespace QVGL
