// The values of OPTIONS/TIEMODE: what happens if a match is level at its end.
#pragma once

namespace TM
{

enum class TieMode
{
    drawStands = 0,
    extraTime = 1,
    shootout = 2,
    askForDecider = 3, // the menu offers a golden goal or a shoot-out
    twoLegs = 4,      // the goals of both legs are added; if they are equal, MATCH_setup.afterTwoLegs applies
    drawMayStand = 5, // extra time; after it, the match may end in a draw
    goldenGoal = 6,
    silverGoal = 7
};

} // namespace TM
