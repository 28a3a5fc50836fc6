// Two games in networks of their own, which meet, play and part by presses alone.
#pragma once

#include <string>
#include <vector>

namespace Lab
{

// Takes the tour with this name, such as "match", or all if it is empty. Writes a picture of each screen into
// the folder, unless it is empty, one folder for each machine. Prints all faults. Returns whether there are
// none.
bool runNetworkTour(const std::string& name, const std::string& pictureFolder,
                    const std::vector<std::string>& settings);

} // namespace Lab
