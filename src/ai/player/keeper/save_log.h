// A log for debugging with one line for each shot at a goalkeeper: how his save was decided and how the shot
// ended. The setting GOALIE_SAVE_LOG names the file; without it nothing is written.
#pragma once

#include <cstdint>

enum class LoggedShot : std::uint8_t
{
    good,    // it beats the keeper
    bad,     // he saves it
    upgraded // he was to save it, but no move fitted
};

void GOALIE_openSaveLog(); // at match entry
// Opens the line of a shot.
void GOALIE_logShot(LoggedShot shot);
LoggedShot GOALIE_lastLoggedShot();

// The first of these after a shot completes its line. A goal without a shot gets a line of its own.
void GOALIE_logSaved();
void GOALIE_logGoal();
void GOALIE_logPossession();
void GOALIE_logStoppage();
