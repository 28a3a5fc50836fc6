// The running competition, for menus, matches and saved games.
//
// A championship, started from a menu:
//
//     Quor::get().setUserTeams(teams);
//     Quor::get().start();
//     FixtureInfo next;
//     CompetitionControl::get().nextFixture(next); // simulates the matches before it
//
// A plain friendly needs none of this: when the player leaves the menus, the match takes the teams from
// HOME_TEAM and AWAY_TEAM (bridge/match_set_up.h), and end() allows the next friendly to have other teams.
//
// The season, with its fixtures and tables, exists only while the menus run. Before a match its results are
// stored in the definition, and after the match the season is built again from that.
#pragma once

#include "match/core/competition.h"
#include "tm/control/definition.h"
#include "tm/season/season.h"

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace TM
{

// The key to pass to CompetitionControl::start() for a match that belongs to no competition.
inline constexpr int kSingleMatchKey = 77;

class CompetitionControl
{
public:
    static CompetitionControl& get();

    // Takes "season", "career", "tournament", "practice", "joint", "custom" or "quor"; another name changes
    // nothing. Forgets the teams that the user has chosen.
    void setMode(std::string_view name);
    CompetitionMode mode() const { return m_mode; }

    // To be called before a competition is prepared: removes a single match's definition and sets the mode.
    // Returns false and changes nothing if another competition is running.
    bool makeWay(std::string_view modeName);
    // Starts a competition with the teams that people play, and simulates the matches before their first one.
    // Does nothing if one is running already. Returns false, with a message, if the mode doesn't have this
    // key or the competition's script is missing or damaged; then no competition is running.
    bool start(int key, std::span<const int> teams);
    // Ends the competition and resets the database to the contents of its files.
    void end();

    bool isStarted() const { return m_started; }
    bool hasSeason() const { return m_started && m_definition.definition != kMatchWithoutSeason; }
    TmControlImpl& definition() { return m_definition; }

    // Returns null during a match, and if there is no competition.
    Season* season() const { return m_season.get(); }
    void releaseSeason(); // before a match: stores the results in the definition
    void createSeason();  // after a match: builds it again from the definition
    // Continues the competition of a saved game. Returns false and changes nothing if its script is missing.
    bool resume(TmControlImpl definition, int seasons);

    // Saves the match options and sides that the player had chosen, since a competition has its own. They are
    // restored when it ends.
    void keepPlayersChoice();

    // Simulates all matches before the next one of a user's team, and fills `info` with that one.
    Advance nextFixture(FixtureInfo& info);
    void setFixtureKind(FixtureInfo& info) const;
    // Sets the opponent of a friendly. `position` is the match's position in the schedule.
    void placeTeam(int teamId, int position);

    std::string competitionName(int key) const; // empty if the key has no name

    int seasonCount = 0; // seasons played in this career

private:
    void keepFriendlySides();
    CompetitionControl();
    void changeMode(CompetitionMode mode);

    TmControlImpl m_definition;
    std::unique_ptr<Season> m_season;
    // The sides that the player chose for his last friendly.
    std::optional<std::array<int, 2>> m_friendlySides;
    CompetitionMode m_mode = CompetitionMode::none;
    bool m_started = false;
};

// Sets the next screen of the menus (FE_nextScreen): the competition's own, or the one for its end.
void nextCompetitionScreen();

} // namespace TM
