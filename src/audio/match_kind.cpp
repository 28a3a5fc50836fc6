#include "audio/match_kind.h"

#include "match/core/match.h"
#include "system/settings.h"

static constexpr int kInternational = 5; // OPTIONS/COMPTYPE

bool AUDIO_isPracticeStadium()
{
    const int stadium = VAR_getint("STADIUM");
    return stadium == 53 || stadium == 54;
}

bool AUDIO_isPracticeMode()
{
    return match().state.isPractice() || VAR_getint("OPTIONS/GAMEMODE") == int(GameMode::penaltyPractice);
}

bool AUDIO_isKnockoutMatch()
{
    const int round = VAR_getint("OPTIONS/ROUNDTYPE");
    return VAR_getint("OPTIONS/COMPTYPE") == kInternational &&
           ((round == 1 && VAR_getint("OPTIONS/QUOR_ROUND_16")) || (round >= 6 && round <= 8));
}

bool AUDIO_isGroupMatch()
{
    const int round = VAR_getint("OPTIONS/ROUNDTYPE");
    return VAR_getint("OPTIONS/COMPTYPE") == kInternational && !VAR_getint("OPTIONS/QUOR_FRIENDLY") &&
           !VAR_getint("OPTIONS/QUOR_ROUND_16") && (round == 1 || round == 4);
}

bool AUDIO_crowdFavours(int team)
{
    return team != 1 || AUDIO_isKnockoutMatch();
}
