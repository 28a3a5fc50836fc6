#include "lab/replay/strip.h"

#include "lab/lab.h"

namespace Lab
{

std::unique_ptr<ShownMatch> enterForStrip(const Arguments& arguments, std::vector<std::string> settings)
{
    std::ranges::copy(Strip::settings(), std::back_inserter(settings));
    std::ranges::copy(arguments.settings(), std::back_inserter(settings));
    const auto seed = std::uint32_t(arguments.number("--seed", 1));
    return startMatchRenderer(settings) ? ShownMatch::enter(settings, seed, Presentation::full) : nullptr;
}

} // namespace Lab
