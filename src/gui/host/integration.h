// The host of the movie player: it starts and stops the player, feeds it input, answers its requests through
// the handler tables, and draws it. menu_moments.cpp calls it for the front end and over a match.
#pragma once

#include "gui/host/stage.h"

#include <cstdint>

void KIVINTEGRATION_init();     // needs the display
void KIVINTEGRATION_shutdown(); // does nothing unless it runs
bool KIVINTEGRATION_isRunning();

inline constexpr std::uint32_t kMenuFrameMilliseconds = 16;
// Passes the current input frame on to the movies, if the input system is in menu mode. Call it once a frame.
void KIVINTEGRATION_takeInput();
void KIVINTEGRATION_update(std::uint32_t milliseconds = kMenuFrameMilliseconds);
void KIVINTEGRATION_render(); // into the open frame

std::size_t FE_countPlayerBlocks(); // the allocations that the player holds, to find leaks
StageView FE_getStageView();
// Loads the movie that shows the backdrop and the screen that "game_state" names.
void FE_loadGlobalMovie();
void FE_showTunesOverlay();      // names the song that has just begun, if a menu shows
void FE_setUiOverMatch(bool on); // a menu over the match: it gets the pointer
void FE_setLoadingText(bool on); // draws a line of text in place of the movies

// Shows the screen of a loading match at once, or a line of text if its movie is missing.
void LOADBAR_show();
void LOADBAR_hide();
// Called during long operations: keeps the menus moving and the window responsive. Does nothing if it has
// just run.
void LOADBAR_refresh();
