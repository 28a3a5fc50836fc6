// The flow's part in a match between machines: pauses are limited in number and length, and a lost peer or
// diverging states open a screen that says so.
#pragma once

#include "match/core/events.h"

#include <optional>

void FLOW_watchLink(); // at match entry
bool FLOW_isOnline();
void FLOW_onOnlineCheck(); // once a step

// Returns the pause screen to open, or nothing if the pause must wait or is refused. In an online match a
// side has three pauses, and each begins when that side has the ball.
std::optional<ScreenEvent> FLOW_requestPause();
// In a linked match, screens that the other side has to wait for close by themselves 30 seconds after the
// last press, and after 90 seconds at the latest.
void FLOW_limitScreenTime(MatchScreen screen);
int FLOW_getOnlineMessageSeconds(); // left of that time, in clock seconds

// Returns the text id of the notice that the display shows on this machine after a press that has not paused
// the match.
std::optional<int> FLOW_getPauseNotice();
