// Decides, as a shot is struck, whether the goalkeeper gets to it. His reach, the shot's pace and height and
// the shooter's quality give a chance, and one roll decides. save_choice.cpp then finds a move that shows the
// result.
#pragma once

#include "match/core/player.h"

struct SaveVerdict
{
    bool saved = true;
    int difficulty = 30; // 0..100
};

// `entry` is where the ball will cross the goal line or hit the frame. A shot with a `power` below 0.6 is
// saved whenever he has the time, and one of 1 or more is overhit and always saved. `skillFactor` scales his
// skill.
SaveVerdict CPUAI_shotSaveTest(const MatchPlayer& keeper, Vector3 entry, float power, float skillFactor);
