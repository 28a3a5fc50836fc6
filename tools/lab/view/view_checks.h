// The checks of `lab view --check` and `lab weather --check`. Each registers itself from its own file:
//
//     static const Lab::ViewCheck kCheck("what must hold",
//                                        [](Lab::ViewCheck::Form form) { … return passed; },
//                                        Lab::ViewCheck::Subject::weather);
//
// A check runs on the real driver, off the screen. The renderer is up at 1280 x 720; the check enters its own
// matches (shown_match.h) and prints its figures with expectWithin (lab/expect.h).
#pragma once

#include "lab/lab.h"

namespace Lab
{

struct ViewCheck
{
    enum class Form
    {
        brief, // about a second, for ./test
        whole
    };
    enum class Subject
    {
        view,
        weather // also goal nets, kits that get dirty, and the grounds
    };
    using Run = bool (*)(Form form);
    ViewCheck(std::string_view name, Run run, Subject subject = Subject::view);

    std::string_view name;
    Run run;
    Subject subject;
};

// Opens the renderer and runs the subject's checks, as the options of `lab view` say. Returns whether all
// have passed.
bool runViewChecks(ViewCheck::Subject subject, const Arguments& arguments);

} // namespace Lab
