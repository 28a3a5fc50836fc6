#include "lab/view/view_checks.h"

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
    const std::string only = arguments.value("--only");
    std::ranges::sort(viewChecks(), {}, &ViewCheck::name);
    bool allPassed = true, found = false;
    for (const ViewCheck* check : viewChecks())
    {
        if (check->subject != subject || check->name.find(only) == std::string_view::npos)
            continue;
        found = true;
        const bool passed = check->run(form);
        std::printf("%-4s %s\n", passed ? "ok" : "FAIL", std::string(check->name).c_str());
        allPassed &= passed;
    }
    if (!found)
        std::puts("no check has that text in its name");
    return allPassed && found;
}

} // namespace Lab
