// A tie over two legs between the same two teams. The second leg follows the first without the menus, on the
// other team's ground.
#pragma once

namespace TM
{

class HomeAndAway
{
public:
    static HomeAndAway& get();
    static void destroy();

    void setTeams(int home, int away);
    void setAwayGoalRule(bool counts); // away goals decide a tie that is level
    bool startTie();                   // false when it can't start

    // The game's main loop asks this after each match. Tells whether the second leg follows at once;
    // otherwise a tie that is over, or was given up, ends here.
    static bool isSecondLegDue();
    // Between the legs: teams, ground and people change sides.
    static void prepareSecondLeg();

private:
    int m_home = -1, m_away = -1;
};

} // namespace TM
