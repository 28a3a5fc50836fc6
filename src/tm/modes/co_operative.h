// Two people play one side together: one has its defence and attack, the other its midfield.
#pragma once

namespace TM
{

struct CoOperative
{
    // Controllers are numbered as in the match, from 0. Call it once a side, then set the mode. A negative
    // `defenceAndAttack` leaves the side as it is; with a negative `midfield` the computer plays that line.
    static void assignRoles(int defenceAndAttack, int midfield);
    static void leave(); // everybody may control every player again
};

} // namespace TM
