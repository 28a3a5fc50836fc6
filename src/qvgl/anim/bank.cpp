/*
 * Checks animation banks while their object file is loaded, and looks up records and properties in
 * them later. The entry at the end registers prepare for the bank type; prepare refuses the file
 * with the first fault that faultOf finds. The strictly ascending names enforced there are what
 * the binary search by name relies on.
 */
#include "qvgl/anim/bank.h"

#include "qvgl/anim/channel_types.h"
#include "qvgl/object/symbols.h"

using namespace QVGLAnim;

int QVGLANIM_findChannelByName(const AnimationBank& bank, std::string_view name)
{
    // The search narrows [low, high) to the first name not less than the wanted one. With names a,
    // c, e and the wanted name d, low goes from 0 to 2, name 2 is e, and the result is -1. If all
    // names are smaller, low ends at recordCount, so that is tested before the name is read.
    int low = 0, high = int(bank.recordCount);
    while (low < high)
        if (const int middle = (low + high) / 2; bank.name(middle) < name)
            low = middle + 1;
        else
            high = middle;
    return low < int(bank.recordCount) && bank.name(low) == name ? low : -1;
}

std::optional<std::uint32_t> QVGLANIM_getProperty(const PropertyTable* table, std::uint16_t id)
{
    if (!table)
        return {};
    const auto entries = table->entries();
    const auto at = std::ranges::lower_bound(entries, id, {}, &Property::id);
    return at != entries.end() && at->id == id ? std::optional(at->value) : std::nullopt;
}

std::string QVGLAnim::checkRecord(const Record* record, const DynamicLoader& file)
{
    if (!file.holds(record))
        return "has a lost animation";
    const ChannelType& type = channelType(*record);
    if (!type.check)
        return "has an animation of type " + std::to_string(int(record->type)) + ", which no channel plays";
    return type.check(*record, file);
}

bool QVGLAnim::holdsProperties(const PropertyTable* table, const DynamicLoader& file)
{
    return !table || (file.holds(table) && file.holds(table->entries().data(), table->count));
}

float QVGLAnim::framesPerSecond(const PropertyTable* table)
{
    // A value of 0x11E gives 0x1E, which is 30 frames per second. A rate of 0 is treated like a
    // missing one, because callers divide by the result.
    const std::uint32_t rate = QVGLANIM_getProperty(table, Property::kFramesPerSecond).value_or(0) & 0xFF;
    return rate ? float(rate) : 1;
}

static std::string faultOf(const AnimationBank& bank, const DynamicLoader& file)
{
    if (!file.holds(bank.records.get(), bank.recordCount) || !file.holds(bank.names.get(), bank.recordCount))
        return "has a bank that does not end";
    for (int i = 0; i < int(bank.recordCount); ++i)
    {
        const char* name = bank.names[i].get();
        std::size_t length = 0;
        // The range is tested before each byte is read, so a name without a terminator stops the
        // scan at the end of the file.
        while (file.holds(name, length + 1) && name[length])
            ++length;
        // Equal names are refused too, so a name has at most one index.
        if (!file.holds(name, length + 1) || (i > 0 && bank.name(i - 1) >= bank.name(i)))
            return "has a bank with names in a wrong order";
        if (const auto fault = checkRecord(bank.records[i].get(), file); !fault.empty())
            return fault;
    }
    return {};
}

static void prepare(void* object, DynamicLoader& file, std::string_view)
{
    const auto* bank = static_cast<const AnimationBank*>(object);
    const auto fault = file.holds(bank) ? faultOf(*bank, file) : "has a bank that does not end";
    if (!fault.empty())
        file.refuse(fault);
}

static const QVGL::SymbolEntry<QVGL::LoadableType> kBank(QVGL::gLoadableTypes, "AnimationBank",
                                                         {prepare, nullptr});
