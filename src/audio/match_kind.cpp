#include "audio/match_kind.h"

#include "match/core/match.h"
#include "system/settings.h"

static constexpr int kInternational = 5; // OPTIONS/COMPTYPE
// OPTIONS/ROUNDTYPE.
static constexpr int kGroup = 1, kPlayOffs = 4, kQuarterFinal = 6, kFinal = 8;

bool AUDIO_isPracticeStadium()
{
    constexpr int kFirstPracticeGround = 53, kLastPracticeGround = 54;
    const int stadium = VAR_getint("STADIUM");
    return stadium >= kFirstPracticeGround && stadium <= kLastPracticeGround;
}

bool AUDIO_isPracticeMode()
{
    return match().state.isPractice() || VAR_getint("OPTIONS/GAMEMODE") == int(GameMode::penaltyPractice);
}

bool AUDIO_isKnockoutMatch()
{
    const int round = VAR_getint("OPTIONS/ROUNDTYPE");
    return VAR_getint("OPTIONS/COMPTYPE") == kInternational &&
           ((round == kGroup && VAR_getint("OPTIONS/QUOR_ROUND_16")) ||
            (round >= kQuarterFinal && round <= kFinal));
}

bool AUDIO_isGroupMatch()
{
    const int round = VAR_getint("OPTIONS/ROUNDTYPE");
    return VAR_getint("OPTIONS/COMPTYPE") == kInternational && !VAR_getint("OPTIONS/QUOR_FRIENDLY") &&
           !VAR_getint("OPTIONS/QUOR_ROUND_16") && (round == kGroup || round == kPlayOffs);
}

bool AUDIO_crowdFavours(int team)
{
    return team != 1 || AUDIO_isKnockoutMatch();
}
