// What a match is told from above before it begins, and whom it calls above itself while it runs.
#pragma once

// How a tie over two legs goes on when both sides have scored the same.
enum class ExtraTime
{
    ordinary,
    silverGoal,
    goldenGoal,
    penalties
};

struct MatchSetup
{
    int stadium = 0; // whose boards stand round the pitch
    ExtraTime afterTwoLegs = ExtraTime::goldenGoal;
    bool everybodyFresh = true; // outside competitions nobody is tired from the last match
};

// What stands above the match. A hook that nobody has filled does nothing.
struct MatchHooks
{
    void (*updateCutScenes)() = [] {};
    bool (*cutScenePlays)() = [] { return false; }; // the ball stands still meanwhile
    void (*updateCommentary)() = [] {};
};
inline MatchSetup MATCH_setup;
inline MatchHooks MATCH_hooks;
