// The values of OPTIONS/TIEMODE: how a match goes on that is level at its end.
#pragma once

namespace TM
{

enum class TieMode
{
    drawStands = 0,
    extraTime = 1,
    shootout = 2,
    askForDecider = 3, // the menu offers a golden goal or a shoot-out
    twoLegs = 4,       // the goals of both legs count, then MATCH_setup.afterTwoLegs
    drawMayStand = 5,  // extra time, and a draw after it
    goldenGoal = 6,
    silverGoal = 7
};

} // namespace TM
