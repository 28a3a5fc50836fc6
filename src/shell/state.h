// Where the program stands, for everybody who reads or changes its course. Main thread only.
#pragma once

// Why a match or one of its periods has ended. Any but matchOver counts as given up.
enum class ExitReason
{
    none = 0,
    nextPeriod = 1,
    matchOver = 2,
    frontEnd = 3,
    quit = 4, // the whole program
    playAgain = 6
};

inline int GAME_pass = 0; // counts the rounds of front end and match, from 1
inline ExitReason BE_exitReason = ExitReason::none;
inline bool FE_inFrontEnd = true;     // the front end runs on while this is set; clearing it starts the match
inline bool FE_quitRequested = false; // the front end was left to end the program
inline bool APP_focusLost = false;    // the player looks at another window: a match stands still

// Ends the program from wherever it is, after the frame that runs.
inline void APP_quitGame()
{
    FE_inFrontEnd = false;
    FE_quitRequested = true;
    BE_exitReason = ExitReason::quit;
}
