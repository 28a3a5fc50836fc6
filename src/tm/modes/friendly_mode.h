// The special matches beside friendlies and competitions. The setting FRIENDLY_MODE says which one is on; a
// menu sets one up, and it ends as the front end is entered again.
#pragma once

#include "match/core/modes.h"

namespace TM
{

MatchMode friendlyMode();
void setFriendlyMode(MatchMode mode);

} // namespace TM
