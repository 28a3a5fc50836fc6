// lab weather: checks of what moves and changes round the players. `lab view` shows it: rain, for example.

#include "lab/view/view_checks.h"

namespace Lab
{

namespace
{

int checkWeather(const Arguments& arguments)
{
    if (!arguments.has("--check"))
    {
        std::fprintf(stderr, "lab weather only has --check; lab view rain shows pictures\n");
        return kUsageError;
    }
    return !runViewChecks(ViewCheck::Subject::weather, arguments);
}

const Subject kWeather("weather", "rain, particles, goal nets, dirt and the grounds",
                       {{"--check", "fails unless all of them look and behave as they should"},
                        {"--brief", "with --check: a short form of each check"},
                        {"--only TEXT", "with --check: only the checks with this in their name"},
                        kSettingsOption},
                       checkWeather);

} // namespace

} // namespace Lab
