// Plays matches and checks that their replays are true to what was played and show it well.
#pragma once

#include <string>
#include <vector>

namespace Lab
{

bool checkReplays(const std::vector<std::string>& settings, int matches);

}
