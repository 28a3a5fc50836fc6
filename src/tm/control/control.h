// The competition that runs, as menus, matches and saved games reach it.
//
// A championship, from a menu:
//
//     CompetitionControl& control = CompetitionControl::get();
//     control.setMode("quor");
//     control.start(kChampionshipKey, userTeams);
//
// A plain friendly needs none of this: when the front end is left, the match takes the sides from HOME_TEAM
// and AWAY_TEAM (bridge/match_set_up.h), and `end` lets the next one take others.
//
// The season, with its fixtures and tables, lives only while the menus run. Before a match its results go
// into the definition, from which it is built again afterwards.
#pragma once

#include "tm/control/definition.h"
#include "tm/control/modes.h"

#include <span>
#include <string_view>

namespace TM
{

// The key for CompetitionControl::start of a match that belongs to no competition.
inline constexpr int kSingleMatchKey = 77;

class CompetitionControl
{
public:
    static CompetitionControl& get();

    // Takes "season", "career", "tournament", "practice", "joint", "custom" or "quor". Other names leave the
    // mode as it was. Forgets the teams that the user has chosen.
    void setMode(std::string_view name);
    CompetitionMode mode() const { return m_mode; }

    // Starts a competition with the teams that people play. Does nothing while one runs. Returns false, with
    // a message, for a key that the mode does not know.
    bool start(int key, std::span<const int> teams);
    // Ends the competition and puts the database back as it was in its files.
    void end();

    bool isStarted() const { return m_started; }
    bool hasSeason() const; // a competition runs, and not a single match
    TmControlImpl& definition() { return m_definition; }

    void releaseSeason(); // before a match: its results go into the definition
    void createSeason();  // after it

private:
    CompetitionControl();

    TmControlImpl m_definition;
    CompetitionMode m_mode = CompetitionMode::none;
    bool m_started = false;
};

} // namespace TM
