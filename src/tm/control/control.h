// The competition that runs, as menus, matches and saved games reach it.
//
// A championship, from a menu:
//
//     Quor::get().setUserTeams(teams);
//     Quor::get().start();
//     FixtureInfo next;
//     CompetitionControl::get().nextFixture(next); // simulates what comes before it
//
// A plain friendly needs none of this: when the front end is left, the match takes the sides from HOME_TEAM
// and AWAY_TEAM (bridge/match_set_up.h), and `end` lets the next one take others.
//
// The season, with its fixtures and tables, lives only while the menus run. Before a match its results go
// into the definition, from which it is built again afterwards.
#pragma once

#include "tm/control/definition.h"
#include "tm/control/modes.h"
#include "tm/season/season.h"

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <string>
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

    // Before a competition is prepared: forgets a match without a season and sets the mode. Returns false,
    // and changes nothing, while another competition runs.
    bool makeWay(std::string_view modeName);
    // Starts a competition with the teams that people play, and simulates what comes before their first
    // match. Does nothing while one runs. Returns false, with a message, for a key that the mode does not
    // know, and when the competition's script is missing or damaged; then nothing has started.
    bool start(int key, std::span<const int> teams);
    // Ends the competition and puts the database back as it was in its files.
    void end();

    bool isStarted() const { return m_started; }
    bool hasSeason() const { return m_started && m_definition.definition != kMatchWithoutSeason; }
    TmControlImpl& definition() { return m_definition; }

    // Null while a match runs, and without a competition.
    Season* season() const { return m_season.get(); }
    void releaseSeason(); // before a match: its results go into the definition
    void createSeason();  // after it
    // Goes on with the competition of a saved game. Returns false, and changes nothing, when its script is
    // missing.
    bool resume(TmControlImpl definition, int seasons);

    // A competition has match options and sides of its own. What the player had chosen comes back at its end.
    void keepPlayersChoice();

    // Simulates all matches up to the next one of a user team.
    Advance nextFixture(FixtureInfo& info);
    void setFixtureKind(FixtureInfo& info) const;
    // Chooses the opponent for a friendly, by its place in the schedule.
    void placeTeam(int teamId, int position);

    std::string competitionName(int key) const; // empty for a key without a name

    int seasonCount = 0; // seasons played in this career

private:
    CompetitionControl();
    void changeMode(CompetitionMode mode);

    TmControlImpl m_definition;
    std::unique_ptr<Season> m_season;
    std::optional<std::array<int, 2>> m_friendlySides; // as the player chose them last
    CompetitionMode m_mode = CompetitionMode::none;
    bool m_started = false;
};

// Sets the screen that the menus show next (FE_nextScreen): the competition's, or the one after its end.
void nextCompetitionScreen();

} // namespace TM
