// The rules' two listeners on the match's events, which pass each event on to the rule that it concerns.
// A stoppage always goes the same way: an award stops play, the presentation shows it and posts
// GameEvent::stoppageShown, the referee sets up the restart, and its taker posts GameEvent::restartTaken.
#pragma once

void RULES_registerEvents(); // at match entry
