// Requests that movies may make and that change nothing here: this program doesn't divide its memory between
// menus and match, loads its data before the first screen, and has no build for finding faults.

#include "shell/requests/handlers.h"

namespace
{

void doNothing(const FeArgs&) {}

const CommandHandler kHeavyMode("enterHeavyMode", doNothing);
const DataHandler kLeaveHeavyMode("exitHeavyMode",
                                  [](const FeArgs&) { return FEREPLY_withInt("UsingHeavyMode", 0); });
const CommandHandler kLegalScreen("legal_screen_active", doNothing);
const CommandHandler kDemoRun("game_demo", doNothing);
const CommandHandler kTournamentOptions("tournament_options", doNothing);
const DataHandler kIsDebug("is_debug", [](const FeArgs&) { return FEREPLY_withInt("isDebug", 0); });

} // namespace
