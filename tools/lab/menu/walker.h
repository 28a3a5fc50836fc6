// Finds the screens by pressing every key and clicking every button, and reports what is wrong with them.
#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

namespace Lab
{

struct WalkResult
{
    std::set<std::string> screens;
    std::map<std::string, std::string> faults; // "screen: fault", and the presses that lead to it
    int presses = 0;
};

// Walks from each of these screens (an empty name is the title) with each device, in each language.
// With `folder`, only the screens in it, such as "profile/".
WalkResult walkMenus(const std::vector<std::string>& starts, const std::vector<std::string>& languages,
                     const std::string& folder = {});

} // namespace Lab
