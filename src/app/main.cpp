// The program: starts, plays, ends through the shutdown list.

#include "app/game.h"
#include "system/shutdown.h"

#include <algorithm>
#include <cstdio>

// ./run prints this text, too, before anything is built (tools/scripts/usage).
static constexpr char kUsage[] = R"(./run [SETTING=VALUE ...]

Starts the game. Each argument overrides one setting for this run; a name alone sets it to 1:

    ./run DISPLAY/WINDOWED=0 OPTIONS/HALF_LENGTH=6 SKIP_FE

The game's own menu keeps the options of each player, and these win over user.ini. To keep another
setting, write it as a line "NAME = value" into user.ini in the save folder (~/.local/share/Vorn, or what
SAVE_FOLDER names). The files in content/settings list all settings with their units and ranges, and so
does "./lab settings".
)";

int main(int count, char** words)
{
    if (std::any_of(words + 1, words + count,
                    [](std::string_view word) { return word == "--help" || word == "-h"; }))
    {
        std::fputs(kUsage, stdout);
        return 0;
    }
    GAME_init({words + 1, words + count});
    GAME_main();
    SHUTDOWN_exit(0);
}
