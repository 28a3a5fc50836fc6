// The checks of `lab view --check`. Each registers itself from its own file:
//
//     static const Lab::ViewCheck kCheck("what must hold", [](Lab::ViewCheck::Form form) { … return passed;
//     });
//
// A check runs on the real driver, off the screen. The renderer is up at 1280 x 720; the check enters its own
// matches (shown_match.h) and prints its figures with expectWithin (lab/expect.h).
#pragma once

#include <string_view>

namespace Lab
{

struct ViewCheck
{
    enum class Form
    {
        brief, // about a second, for ./test
        whole
    };
    using Run = bool (*)(Form form);
    ViewCheck(std::string_view name, Run run);

    std::string_view name;
    Run run;
};

// Runs the checks whose names contain the text, and returns whether all have passed.
bool runViewChecks(ViewCheck::Form form, std::string_view only);

} // namespace Lab
