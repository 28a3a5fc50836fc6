// The championship of national teams. Fifty teams play in ten groups of five for fifteen places in the final
// tournament, for which the host is qualified.
//
//     Quor& quor = Quor::get();
//     quor.drawGroups(); // without this, the usual groups
//     quor.setUserTeams(teams);
//     quor.start();
//
// This object remembers what was drawn by lot. The season itself can't, because it is built again after every
// match.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

namespace TM
{

class Quor
{
public:
    static constexpr int kHost = 1354;
    static constexpr std::size_t kGroups = 10, kGroupTeams = 5, kFinalists = 16, kPlayOffTeams = 10;
    using Groups = std::array<std::array<int, kGroupTeams>, kGroups>;

    static Quor& get();

    void resetTeamList(); // removes the users and the draws, and restores the usual groups
    void copyDefaultTeams();
    void drawGroups(); // from three pots of teams of similar strength
    std::optional<std::size_t> findGroupOfTeam(int teamId) const;
    int getGroupTeam(std::size_t group, std::size_t place) const { return m_groups[group][place]; }
    void setGroupTeam(std::size_t group, std::size_t place, int teamId) { m_groups[group][place] = teamId; }

    void setUserTeams(std::span<const int> teams); // at most eight; the others are ignored
    bool hasUserTeam(int teamId) const;

    bool start();            // false if the championship can't be started
    void takeLoadedSeason(); // takes the groups and user teams of a saved championship

    // What the season has drawn so far:
    std::vector<int> finalsTeams; // in the order of the pots
    std::vector<int> drawnOrder;  // the order of the teams in the play-offs

private:
    void fillTeamSelect() const;

    Groups m_groups{};
    std::vector<int> m_userTeams;
};

} // namespace TM
