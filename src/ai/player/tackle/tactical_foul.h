// The computer's professional foul: an outnumbered defence sends a player sliding into the ball's holder.
#pragma once

// Decides, and starts the slide if the answer is yes. The tactics ask once after giving out the defending
// roles, in open play without a set piece.
bool CPUAI_tryTacticalFoul();
