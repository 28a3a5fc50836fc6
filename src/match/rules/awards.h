// What a ball out of play leads to: goals, corners, goal kicks, throw-ins, and the restarts that a practice
// repeats.
#pragma once

void RULES_setUpPracticeCorner(bool post);
void RULES_setUpPracticeFreeKick(bool post);
