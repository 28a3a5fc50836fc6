// Writes the render configurations: the common one, and those of the three qualities, whose values are
// checked against the ranges that the common one states.

#include "file/setting_rules.h"
#include "forge/forge.h"
#include "system/settings.h"

namespace
{

constexpr const char* kCommon = "content/settings/render.ini";
constexpr std::pair<const char*, const char*> kQualities[] = {
    {"content/quality/low.ini", "data/cmn/cfg_pc_l.ini"},
    {"content/quality/medium.ini", "data/cmn/cfg_pc_m.ini"},
    {"content/quality/high.ini", "data/cmn/cfg_pc_h.ini"}};

void check(const std::string& file, const VarText& quality, const VarText& common)
{
    const auto fail = [&](int line, const std::string& why)
    { throw Forge::Error(file + ":" + std::to_string(line) + ": " + why); };
    if (quality.brokenLine)
        fail(quality.brokenLine, "is neither \"[section]\" nor \"NAME = value\"");
    for (const VarLine& line : quality.lines)
    {
        const auto described = std::ranges::find(common.lines, line.name, &VarLine::name);
        if (described == common.lines.end())
            fail(line.number, line.name + " is not in " + kCommon);
        if (const std::optional<SettingRule> rule = SettingRule::fromComment(described->comment))
            if (const std::string fault = rule->findFault(line.value); !fault.empty())
                fail(line.number, line.name + fault);
    }
}

void build(const Forge::Place& place)
{
    const std::string common = place.readText(kCommon);
    place.write("data/cmn/cfg_def.ini", common);
    for (const auto& [source, target] : kQualities)
    {
        const std::string text = place.readText(source);
        check(source, VAR_readini(text), VAR_readini(common));
        place.write(target, text);
    }
}

const Forge::Registration
    kRegistered({.name = "quality",
                 .summary = "the render configurations for low, medium and high quality",
                 .sources = {kCommon, "content/quality"},
                 .build = build});

} // namespace
