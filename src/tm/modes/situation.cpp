/*
 * Stores a match's starting state in the settings, checking the range of each value on its own. A
 * value that fails leaves the earlier setting in place, so the match can get a mix of old and new
 * ones.
 */
#include "tm/modes/situation.h"

#include "system/settings.h"
#include "tm/modes/friendly_mode.h"

#include <string_view>

namespace TM
{

static void storeWithin(std::string_view name, int value, int highest)
{
    if (value >= 0 && value <= highest)
        VAR_setint(name, value);
}

void SituationCreator::apply() const
{
    constexpr int lastHalf = 3, halfMinutes = 45, extraMinutes = 15, lastTieMode = 8;
    storeWithin("SITUATION/HALF", half, lastHalf);
    // Needs the half to be stored first, because it reads the setting back: a rejected half leaves
    // the limit to the earlier one. Half 1 allows 45, half 2 only 15.
    storeWithin("SITUATION/TIME_LEFT", timeLeft,
                VAR_getint("SITUATION/HALF") < 2 ? halfMinutes : extraMinutes);
    storeWithin("SITUATION/TIEMODE", tieMode, lastTieMode);
    constexpr std::array kScores{VAR_name("SITUATION/HOME_SCORE"), VAR_name("SITUATION/AWAY_SCORE")};
    constexpr std::array kYellow{VAR_name("SITUATION/HOME_YELLOW"), VAR_name("SITUATION/AWAY_YELLOW")};
    constexpr std::array kRed{VAR_name("SITUATION/HOME_RED"), VAR_name("SITUATION/AWAY_RED")};
    // Limits goals and cards, because the match assigns each of them to a player.
    constexpr int highestCount = 99;
    for (std::size_t team = 0; team < 2; team++)
    {
        storeWithin(kScores[team], scores[team], highestCount);
        storeWithin(kYellow[team], yellowCards[team], highestCount);
        storeWithin(kRed[team], redCards[team], highestCount);
    }
}

void SituationCreator::leave()
{
    // The members default to 0, which passes each range check, so every setting is overwritten.
    SituationCreator{}.apply();
    setFriendlyMode(MatchMode::ordinary);
}

} // namespace TM
