// What a match is told from above before it begins, and whom it calls above itself while it runs.
#pragma once

#include <array>

struct MatchSetup
{
    int stadium = 0;                        // whose boards stand round the pitch
    std::array<bool, 3> extraTimeFormats{}; // of a tie over two legs: which format decides it
};

// What stands above the match. A hook that nobody has filled does nothing.
struct MatchHooks
{
    void (*updateCutScenes)() = [] {};
    bool (*cutScenePlays)() = [] { return false; }; // the ball stands still meanwhile
    void (*updateCommentary)() = [] {};
    void (*showCondition)(int player) = [](int) {}; // on the screen
};
inline MatchSetup MATCH_setup;
inline MatchHooks MATCH_hooks;
