// How the flow answers the presentation and the user: requests to skip or pause, the screens over the match,
// popups, replays and highlights.
#pragma once

#include "match/core/presentation.h"

// PRACTICEMODEFIRSTTIME: a practice that is entered from the front end begins with its menu.
enum class PracticeVisit
{
    running = 0,
    first = 1,
    inMenu = 2
};

void FLOW_registerPresentationEvents();

// Does nothing in a practice, or if popups are switched off.
void FLOW_showPopup(Popup popup, const PopupSubject& subject = {});
void FLOW_showCardPopup();
// Tells whether whoever leaves the match now doesn't give it up: its result is final, or people are asked
// whether a draw shall stand.
bool FLOW_hasResult();
// Tells whether a person plays whose pad has been unplugged.
bool FLOW_isPadMissing();
