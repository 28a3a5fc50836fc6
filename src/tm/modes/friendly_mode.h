// Special matches, such as practice and situations. The setting FRIENDLY_MODE tells which one is active. The
// menus set it up, and it ends when the menus open again.
#pragma once

#include "match/core/modes.h"

namespace TM
{

MatchMode friendlyMode();
void setFriendlyMode(MatchMode mode);

} // namespace TM
