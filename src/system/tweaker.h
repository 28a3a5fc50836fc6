// Lets parts of the game register values that a debugging tool could change at run time. There is no such
// tool, so these functions do nothing; settings serve the purpose.
#pragma once

#include <string_view>

namespace Sorvik
{

class Tweaker
{
public:
    static void addVariable(std::string_view /*path*/, std::string_view /*group*/) {}
    static void addObject(std::string_view /*group*/, std::string_view /*name*/, void* /*value*/ = nullptr) {}
    static void setTitle(std::string_view /*text*/) {}
};

} // namespace Sorvik
