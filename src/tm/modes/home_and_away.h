// A tie over two legs between the same two teams. The second leg follows the first one immediately, without
// the menus, and on the other team's ground.
#pragma once

namespace TM
{

class HomeAndAway
{
public:
    static HomeAndAway& get();
    static void destroy();

    void setTeams(int home, int away);
    void setAwayGoalRule(bool counts); // whether away goals decide a tie that is level
    bool startTie();                   // false if it can't be started

    // Called by the game's main loop after each match. Returns whether the second leg must be played now. If
    // not, and a tie is over or was given up, this ends it.
    static bool isSecondLegDue();
    // Prepares the second leg: exchanges the two teams, their people and the ground, and builds the team
    // sheets.
    static void prepareSecondLeg();

private:
    int m_home = -1, m_away = -1;
};

} // namespace TM
