#include "tm/control/control.h"

#include "db/database.h"
#include "input/sides.h"
#include "system/print.h"
#include "system/settings.h"
#include "tm/control/build_definition.h"
#include "tm/control/team_select.h"

namespace TM
{

// A practice begins as a match of ten against the keeper alone, with one person on the home side.
static void setUpPractice()
{
    VAR_setint("PRACTICE_MODE", 1);
    VAR_setint("PRACTICE_PLAYERS", 10);
    VAR_setint("PRACTICE_PLAYERS_CPU", 0);
    VAR_setint("PRACTICE_SIDE", 0);
    INPUTSYS_resetsides();
    INPUTSYS_assignside(0, InputSide::home, 0);
}

CompetitionControl& CompetitionControl::get()
{
    static CompetitionControl control;
    return control;
}

CompetitionControl::CompetitionControl()
{
    TeamSelect::get().readLeagueTeamLinks();
}

void CompetitionControl::setMode(std::string_view name)
{
    constexpr std::pair<std::string_view, CompetitionMode> kModes[] = {
        {"season", CompetitionMode::season},
        {"career", CompetitionMode::career},
        {"tournament", CompetitionMode::tournament},
        {"practice", CompetitionMode::practice},
        {"joint", CompetitionMode::joint},
        {"custom", CompetitionMode::custom},
        {"quor", CompetitionMode::quor}};
    for (const auto& [known, mode] : kModes)
        if (known == name)
            m_mode = mode;
    if (name == "practice")
        setUpPractice();
    TeamSelect::get().clearSelection();
}

bool CompetitionControl::start(int key, std::span<const int> teams)
{
    if (key == kSingleMatchKey && VAR_getint("IS_ONLINE_FLOW"))
        m_started = false;
    if (m_started)
        return true;
    const int number =
        key == kSingleMatchKey ? kMatchWithoutSeason : TeamSelect::get().selectKind(m_mode, key);
    if (number == kNoCompetition)
    {
        PRINT_message("CompetitionControl::start - there is no competition %d in mode %d\n", key,
                      int(m_mode));
        return false;
    }
    buildDefinition(m_definition, number, teams);
    m_started = true;
    return true;
}

void CompetitionControl::end()
{
    m_mode = CompetitionMode::none;
    if (m_definition.definition != kNoCompetition && m_definition.definition != kMatchWithoutSeason)
        DB::ResetAllTables();
    m_definition = {};
    m_started = false;
    TeamSelect::get().clearSelection();
}

bool CompetitionControl::hasSeason() const
{
    return m_started && m_definition.definition != kMatchWithoutSeason;
}

void CompetitionControl::releaseSeason() {}

void CompetitionControl::createSeason() {}

} // namespace TM
