// The championship of national sides. Fifty teams play in ten groups of five for fifteen places in the final
// tournament, which the host enters directly.
//
//     Quor& quor = Quor::get();
//     quor.drawGroups();             // or the groups as they are
//     quor.setUserTeams(teams);
//     quor.start();
//
// This record outlives the season, which is built again around every match: it keeps what was drawn by lot.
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

    void resetTeamList(); // no users, nothing drawn, the usual groups
    void copyDefaultTeams();
    void drawGroups(); // from three pots, the strongest sides first
    std::optional<std::size_t> findGroupOfTeam(int teamId) const;
    int getGroupTeam(std::size_t group, std::size_t place) const { return m_groups[group][place]; }
    void setGroupTeam(std::size_t group, std::size_t place, int teamId) { m_groups[group][place] = teamId; }

    void setUserTeams(std::span<const int> teams); // those beyond the eighth are left out
    std::span<const int> userTeams() const { return m_userTeams; }
    bool hasUserTeam(int teamId) const;

    bool start();            // the championship; false when it can't start
    void takeLoadedSeason(); // the groups and user teams of one that was saved

    // What the season has drawn; empty before.
    std::vector<int> finalsTeams; // in the order of the pots
    std::vector<int> drawnOrder;  // of the play-offs

private:
    void fillTeamSelect() const;

    Groups m_groups{};
    std::vector<int> m_userTeams;
};

} // namespace TM
