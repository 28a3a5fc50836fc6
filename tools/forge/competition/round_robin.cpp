#include "forge/competition/round_robin.h"

#include <utility>

namespace Forge
{

std::vector<Pairing> roundRobin(int teams, int legs)
{
    // One team stays in its place, and the others move round it. With an odd number it stands for the rest.
    const int places = teams + teams % 2, rounds = places - 1;
    std::vector<Pairing> pairings;
    for (int leg = 0; leg < legs; leg++)
        for (int round = 0; round < rounds; round++)
            for (int i = 0; i < places / 2; i++)
            {
                int home = (round + i) % rounds, away = i ? (round + rounds - i) % rounds : rounds;
                if ((i ? i : round) % 2)
                    std::swap(home, away);
                if (leg % 2)
                    std::swap(home, away);
                if (home < teams && away < teams)
                    pairings.push_back({home, away, leg * rounds + round});
            }
    return pairings;
}

} // namespace Forge
