#include "qvgl/anim/bank.h"

#include "qvgl/anim/channeltypes.h"
#include "qvgl/object/debug_print.h"
#include "qvgl/object/loader.h"
#include "qvgl/object/symbols.h"

using namespace QVGLAnim;

int QVGLANIM_findChannelByName(const AnimationBank& bank, std::string_view name)
{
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
    const std::span entries(reinterpret_cast<const Property*>(table + 1), table->count);
    const auto at = std::ranges::lower_bound(entries, id, {}, &Property::id);
    return at != entries.end() && at->id == id ? std::optional(at->value) : std::nullopt;
}

static std::string_view faultOf(const Record& record, const DynamicLoader& file)
{
    if (!file.holds(&record, sizeof record))
        return "has a bank with a lost record";
    const ChannelType& type = channelType(record);
    if (!type.check)
    {
        QVGL::DebugPrintf(0, "QVGLAnim - no channel plays records of type %d\n", record.type);
        return "has an animation that cannot be played";
    }
    return type.check(record, file);
}

static std::string_view faultOf(const AnimationBank& bank, const DynamicLoader& file)
{
    const std::uint64_t tableSize = bank.recordCount * std::uint64_t(4);
    if (!file.holds(&bank, sizeof bank) || !file.holds(bank.records.get(), tableSize) ||
        !file.holds(bank.names.get(), tableSize))
        return "has a bank that does not end";
    for (int i = 0; i < int(bank.recordCount); ++i)
    {
        const char* name = bank.names[i].get();
        std::size_t length = 0;
        while (file.holds(name, length + 1) && name[length])
            ++length;
        if (!file.holds(name, length + 1) || (i > 0 && bank.name(i - 1) >= bank.name(i)))
            return "has a bank with names in a wrong order";
        if (const auto fault = faultOf(bank.record(i), file); !fault.empty())
            return fault;
    }
    return {};
}

static void prepare(void* object, DynamicLoader& file, std::string_view)
{
    if (const auto fault = faultOf(*static_cast<const AnimationBank*>(object), file); !fault.empty())
        file.refuse(fault);
}

static const QVGL::SymbolEntry<QVGL::LoadableType> kBank(QVGL::gLoadableTypes, "AnimationBank",
                                                         {prepare, nullptr});
