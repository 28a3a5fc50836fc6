#include "match/core/game_speed.h"

#include "system/settings.h"

int MATCH_getAdjustedLevel()
{
    constexpr int change = 3, slow = 0, normal = 1;
    const int option = VAR_getint("OPTIONS/GAME_SPEED");
    return VAR_getint("GAME_SPEED") + (option == normal ? 0 : option == slow ? -change : change);
}
