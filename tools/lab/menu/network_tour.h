// Two to four games in networks of their own, which meet, play and part by presses alone.
#pragma once

#include <string>
#include <vector>

namespace Lab
{

// Returns whether the name is "network" or "online", one of their tours, such as "online:quick", or a walk of
// two machines, such as "wander:7:20".
bool isNetworkTour(std::string_view name);
// Takes that tour, or all of "network" or "online". Writes a picture of each screen into the folder, unless
// it is empty, one folder for each machine. Prints all faults. Returns whether there are none. Throws
// UsageError if there is no such tour.
bool runNetworkTour(const std::string& name, const std::string& pictureFolder,
                    const std::vector<std::string>& settings);

} // namespace Lab
