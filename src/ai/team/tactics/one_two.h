// One-twos: a player passes, runs past his opponent and gets the ball back.
#pragma once

void AI_oneTwoUpdate();
