/*
 * Turns the numbers of the scene's presentation into texts, formatting a text again only when its
 * number differs from the last one seen. Init forgets the old numbers and takes the team names;
 * each render then compares, stores and formats.
 */
#include "render/modules/score_clock.h"

#include "render/format/binding_table.h"
#include "render/scene/match_setup.h"

namespace
{

struct ScoreClock
{
    ScoreClockTexts texts;
    // Counts start at 0, so -1 makes the first render that shows the score format everything.
    int seconds = -1, addedSeconds = -1;
    std::array<int, 2> goals = {-1, -1};
};
ScoreClock s_scoreClock;

std::string formatTwoNumbers(const char* format, int first, int second = 0)
{
    char text[32];
    std::snprintf(text, sizeof text, format, first, second);
    return text;
}

void RMCLOCK_init(SGR::ModelSet&, void*)
{
    s_scoreClock = {};
    for (std::size_t side = 0; side < 2; ++side)
        s_scoreClock.texts.teams[side] =
            System::VornString::toWide(gMatchSetup.presentation.teams[side].name);
}

void RMCLOCK_render(SGR::ModelSet&, void*)
{
    constexpr int kMostGoals = 99, kMinutesShown = 1000;
    const ScenePresentation& shown = gMatchSetup.presentation;
    ScoreClockTexts& texts = s_scoreClock.texts;
    if (!shown.scoreShown)
        return;
    // The exchange stores the new value and yields the old one. For example, 307 seconds give 307
    // / 60 = 5 and 307 % 60 = 7; minute 1000 shows as 0 again.
    if (const int seconds = shown.elapsedSeconds; std::exchange(s_scoreClock.seconds, seconds) != seconds)
        texts.time = formatTwoNumbers("%d:%02d", seconds / 60 % kMinutesShown, seconds % 60);
    if (const int seconds = shown.stoppageSeconds;
        std::exchange(s_scoreClock.addedSeconds, seconds) != seconds)
        texts.addedTime = formatTwoNumbers("+%d:%02d", seconds / 60, seconds % 60);
    // The cap keeps a score within the two characters that the formats below reserve for it.
    const std::array goals = {std::min(shown.teams[0].goals, kMostGoals),
                              std::min(shown.teams[1].goals, kMostGoals)};
    texts.scoreChanged = std::exchange(s_scoreClock.goals, goals) != goals;
    if (!texts.scoreChanged)
        return;
    texts.scores = {formatTwoNumbers("%2d", goals[0]), formatTwoNumbers("%2d", goals[1])};
    texts.combined = formatTwoNumbers("%2d - %-2d", goals[0], goals[1]);
}

const SceneModule kClockModule({{"RMCLOCK_init", RMCLOCK_init},
                                {"RMCLOCK_render", RMCLOCK_render},
                                {"RMCLOCK_purge", SCENEBIND_doNothing}});

} // namespace

const ScoreClockTexts& RMCLOCK_getTexts()
{
    return s_scoreClock.texts;
}
