#include "lab/view/view_checks.h"

namespace Lab
{

static std::vector<const ViewCheck*>& viewChecks()
{
    static std::vector<const ViewCheck*> s_checks;
    return s_checks;
}

ViewCheck::ViewCheck(std::string_view checkName, Run check) : name(checkName), run(check)
{
    viewChecks().push_back(this);
}

bool runViewChecks(ViewCheck::Form form, std::string_view only)
{
    std::ranges::sort(viewChecks(), {}, &ViewCheck::name);
    bool allPassed = true;
    for (const ViewCheck* check : viewChecks())
    {
        if (check->name.find(only) == std::string_view::npos)
            continue;
        const bool passed = check->run(form);
        std::printf("%-4s %s\n", passed ? "ok" : "FAIL", std::string(check->name).c_str());
        allPassed &= passed;
    }
    return allPassed;
}

} // namespace Lab
