// Requests that movies may make and that change nothing here: this program doesn't divide its memory between
// menus and match, loads its data before the first screen, and has no logos of teams and no
// second view of the scene to draw into a movie. Whoever builds one of these replaces its line.

#include "shell/requests/handlers.h"

namespace
{

void doNothing(const FeArgs&) {}
void drawNothing(float, float, float, float) {}

const CommandHandler kHeavyMode("enterHeavyMode", doNothing);
const DataHandler kLeaveHeavyMode("exitHeavyMode",
                                  [](const FeArgs&) { return FEREPLY_withInt("UsingHeavyMode", 0); });
const CommandHandler kLegalScreen("legal_screen_active", doNothing);
const CommandHandler kDemo("game_demo", doNothing);

const CommandHandler kBeginLogos("teamlogo_init", doNothing);
const CommandHandler kUpdateLogos("teamlogo_update", doNothing);
const CommandHandler kEndLogos("teamlogo_shutdown", doNothing);
const DrawHandler kHomeLogo("teamlogo_home", drawNothing);
const DrawHandler kAwayLogo("teamlogo_away", drawNothing);
const DrawHandler kSecondView("3d_picinpic", drawNothing);

} // namespace
