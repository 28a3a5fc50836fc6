// The moments that are kept for the highlight reel: up to ten, of which the least valuable make room. Every
// goal is worth more than any chance.
#pragma once

#include "match/core/presentation.h"
#include "pres/replay/clip.h"
#include "pres/replay/highlight_events.h"

struct StoredHighlight
{
    ReplayClip clip;
    HighlightKind kind{};
    int value = 0;
    int team = 0;
    bool towardsPositive = false; // the team attacked towards +z
    std::array<int, 2> goals{};   // the score then
    int matchTime = 0;            // in clock seconds
    HighlightEventList events;
};
inline constexpr std::size_t kMostHighlights = 10;

// Copies the newest steps of the recording: as many as the highlight says, and for a missed chance at least
// those since shortly before the shot. A moment that mostly shows the same as the one before it takes its
// place, except that of a goal. Returns false if nothing is stored: because something plays, the last goal
// shows it already, or the list is full of moments that are worth as much.
bool REPLAY_captureHighlight(Highlight highlight);
void REPLAY_clearHighlights();
const std::vector<StoredHighlight>& REPLAY_highlights();
// Tells whether the players of the moment are still on the pitch. Before a goal, a substitute may stand in
// for anybody but the scorer.
bool REPLAY_isHighlightValid(const StoredHighlight& highlight);

// Move a cursor through the valid highlights in the order of their capture. They return false at the end.
bool REPLAY_firstHighlight();
bool REPLAY_nextHighlight();
const StoredHighlight* REPLAY_currentHighlight(); // null outside the list
