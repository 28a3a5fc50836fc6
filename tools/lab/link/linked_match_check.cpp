// That linked machines play the same match.

#include "lab/link/check.h"
#include "lab/link/linked_match.h"

namespace
{

const Lab::LinkCheck kSame("linked machines with different settings play the same match to its end",
                           [](bool brief)
                           {
                               Lab::LinkedMatch match{.faults = {.lost = 1, .delay = 3, .jitter = 2},
                                                      .settings = {"HALF_SECONDS=5"}};
                               bool good = Lab::printLinkedMatch(Lab::playLinkedMatch(match));
                               if (!brief)
                               {
                                   match.machines = 4;
                                   match.settings = {"HALF_SECONDS=30"};
                                   good = Lab::printLinkedMatch(Lab::playLinkedMatch(match)) && good;
                               }
                               return good ? Lab::Outcome::good : Lab::Outcome::bad;
                           });

} // namespace
