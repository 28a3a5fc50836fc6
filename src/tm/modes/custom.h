// A tournament that the user composes: a league, a cup, or groups of four with a cup behind them.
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

    // Legs are 1 or 2, for the matches of a league or group, the rounds of the cup and its final.
    void setFormat(CustomFormat format, int groupLegs, int knockoutLegs, int finalLegs);
    void setTeams(std::span<const int> ids);     // in the order of the draw; up to 32
    void setUserTeams(std::span<const int> ids); // up to 8
    void setEtFormat(int format); // how a level match goes on: 0 extra time, 1 silver goal, 2 golden
                                  // goal, 3 penalties
    void setAwayGoalRule(bool counts);
    static void
    forgetRules(); // at the end of a tournament: both settings back to how other matches need them
    bool start();  // false, with a message, when there is no such tournament

    // Returns the scripts of the tournament's stages, one after the other; none for a size that isn't
    // offered.
    std::vector<int> buildStageList() const;

private:
    void fillTeamSelect() const;

    std::vector<int> m_teams, m_userTeams;
    CustomFormat m_format = CustomFormat::none;
    int m_groupLegs = 1, m_knockoutLegs = 1, m_finalLegs = 1;
};

} // namespace TM
