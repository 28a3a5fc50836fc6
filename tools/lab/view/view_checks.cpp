#include "lab/view/view_checks.h"

#include "lab/choice.h"
#include "lab/view/shown_match.h"
#include "render/frame/renderer.h"

namespace Lab
{

static std::vector<const ViewCheck*>& viewChecks()
{
    static std::vector<const ViewCheck*> s_checks;
    return s_checks;
}

ViewCheck::ViewCheck(std::string_view checkName, Run check, Subject of)
    : name(checkName), run(check), subject(of)
{
    viewChecks().push_back(this);
}

bool runViewChecks(ViewCheck::Subject subject, const Arguments& arguments)
{
    const auto form = arguments.has("--brief") ? ViewCheck::Form::brief : ViewCheck::Form::whole;
    std::vector<const ViewCheck*> checks = viewChecks();
    std::erase_if(checks, [&](const ViewCheck* check) { return check->subject != subject; });
    checks = chooseByName(std::move(checks), &ViewCheck::name, arguments.values("--only"), NameMatch::part);
    std::ranges::sort(checks, {}, &ViewCheck::name);
    bool allPassed = startMatchRenderer(arguments.settings());
    if (!allPassed)
        checks.clear();
    for (const ViewCheck* check : checks)
    {
        const bool passed = check->run(form);
        std::printf("%-4s %s\n", passed ? "ok" : "FAIL", std::string(check->name).c_str());
        allPassed &= passed;
    }
    SGR_shutdown();
    return allPassed;
}

} // namespace Lab
