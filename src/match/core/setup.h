// What a match is told from above before it begins, and whom it calls above itself while it runs.
#pragma once

#include "system/vector.h"

#include <optional>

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

struct MatchCamera
{
    Vector3 eye, target;
    float fieldOfView = 0; // from left to right, in radians
};

// What stands above the match. A hook that nobody has filled does nothing.
struct MatchHooks
{
    void (*updateCutScenes)() = [] {};
    bool (*cutScenePlays)() = [] { return false; }; // the ball stands still meanwhile
    void (*updateCommentary)() = [] {};
    std::optional<MatchCamera> (*camera)() = [] { return std::optional<MatchCamera>(); };
    void (*initTeamManager)(int team) = [](int) {}; // makes the side's plan, once its tuning is loaded
};
inline MatchSetup MATCH_setup;
inline MatchHooks MATCH_hooks;
