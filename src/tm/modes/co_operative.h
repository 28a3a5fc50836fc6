// Two people play one side together: one controls its defenders and forwards, the other its midfielders.
#pragma once

namespace TM
{

struct CoOperative
{
    // Assigns the roles for one side; call it for each, then set the mode. Controllers are numbered from 0.
    // With a negative `defenceAndAttack` the side stays as it is; with a negative `midfield` the computer
    // controls the midfielders.
    static void assignRoles(int defenceAndAttack, int midfield);
    static void leave(); // allows everybody to control all players again
};

} // namespace TM
