// The plan of a side that humans play. It follows the team sheet, which each of them can change during play:
// while he holds the menu's buttons, the stick chooses a row (left and right) and its value (up and down).
#pragma once

void TEAMMGR_updateHumanTeam(int team); // once a step
// Takes over the team sheet's settings at once, so that the menus can show what has become of the line-up.
void TEAMMGR_followSheet(int team);
