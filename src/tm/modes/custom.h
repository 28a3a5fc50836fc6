// A tournament that the user puts together: a league, a cup, or groups of four followed by a cup.
#pragma once

#include <span>
#include <vector>

namespace TM
{

enum class CustomFormat
{
    none = -1,
    league = 0,
    knockout = 1,
    groups = 2, // of four teams, then a cup
    fixed = 3
};

class Custom
{
public:
    static Custom& get();
    static void destroy();

    // Sets how often two teams meet (1 or 2) in a league or group, in the cup's rounds, and in its final.
    void setFormat(CustomFormat format, int groupLegs, int knockoutLegs, int finalLegs);
    void setTeams(std::span<const int> ids);     // in the order of the draw; up to 32
    void setUserTeams(std::span<const int> ids); // up to 8
    // Sets what follows a level match: 0 extra time, 1 silver goal, 2 golden goal, 3 penalties.
    void setEtFormat(int format);
    void setAwayGoalRule(bool counts);
    // Resets both rules when a tournament ends, because they also affect other matches.
    static void forgetRules();
    bool start(); // false, with a message, if these settings don't give a valid tournament

    // Returns the script numbers of the tournament's stages in their order. Empty if the number of teams
    // isn't supported.
    std::vector<int> buildStageList() const;

private:
    void fillTeamSelect() const;

    std::vector<int> m_teams, m_userTeams;
    CustomFormat m_format = CustomFormat::none;
    int m_groupLegs = 1, m_knockoutLegs = 1, m_finalLegs = 1;
};

} // namespace TM
