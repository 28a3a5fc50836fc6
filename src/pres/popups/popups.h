// Popups: short panels over the running match that tell of goals, cards, injuries and substitutions. One is
// on the screen at a time, and up to 16 wait. The match raises them through MATCH_hooks.popups; the movie
// "pause/dial" shows them and closes itself by the command "game_popup".
#pragma once

#include "match/core/presentation.h"

#include <string>

void POPUP_enterMatch(); // empties the queue and fills the match's hooks
void POPUP_leaveMatch();

// Shows the popup now or after those that wait. One that tells of a goal or a card interrupts another, which
// follows again. One that has nothing to say is dropped, and so is every one while the player has switched
// off all displays. He can only do that in a menu, which closes all popups when it opens.
void POPUP_enqueue(Popup popup, const PopupSubject& subject = {});
void POPUP_closeCurrent(); // the next one follows
void POPUP_reset();        // closes all
bool POPUP_isShowing();

// Returns what the movie is told of the popup, "name=value&name=value", or nothing if there is nothing to
// show:
//     level           1 in a competition, for the popups before the match
//     title1          the heading
//     text1, text2    the lines below
//     side1, side2    a word for each side: its team id (shows the flag), "1" (the popup is about this side),
//                     "none", or the sign beside the other side's "1": "yellow", "red" or "injury"
// The caller adds the rest, such as name2 and name3 of players who are substituted together with the first.
std::string POPUP_buildText(Popup popup, const PopupSubject& subject);
