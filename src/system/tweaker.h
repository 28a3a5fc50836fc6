// Where parts of the game offer values to a tool that changes them while it runs. No such tool is connected,
// so nothing is kept; settings do that work.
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
