// The flow's part in a match between machines: pauses are limited in number and length, and a lost peer or
// diverging states open a screen that says so.
#pragma once

#include "match/core/events.h"

#include <optional>

void FLOW_watchLink(); // at match entry
bool FLOW_isOnline();
void FLOW_onOnlineCheck(); // once a step

// Returns the pause screen to open, or nothing if the pause is refused. In an online match a side has three
// pauses, and only while it holds the ball.
std::optional<ScreenEvent> FLOW_requestPause();
// In a linked match, screens that the other side has to wait for close by themselves 30 seconds after the
// last press, and after 90 seconds at the latest.
void FLOW_limitScreenTime(MatchScreen screen);
int FLOW_getOnlineMessageSeconds(); // left of that time, in clock seconds

// The notice that the display shows about a refused pause.
struct PauseNotice
{
    int textId;
    int pauses; // the number that the text names
};
std::optional<PauseNotice> FLOW_getPauseNotice();
