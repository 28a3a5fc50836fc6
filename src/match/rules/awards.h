// What a ball out of play leads to: goals, corners, goal kicks, throw-ins, and the restarts that a practice
// repeats.
#pragma once

void RULES_setUpPracticeCorner();
void RULES_setUpPracticeFreeKick();
