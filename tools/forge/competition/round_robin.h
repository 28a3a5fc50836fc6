// Who meets whom when everybody plays everybody.
#pragma once

#include <vector>

namespace Forge
{

struct Pairing
{
    int home, away; // places in the group, from 0
    int round;      // from 0
};

// Each round has every team once; of an odd number one has a rest. Home and away alternate, and with each
// further leg they are exchanged.
std::vector<Pairing> roundRobin(int teams, int legs);

} // namespace Forge
