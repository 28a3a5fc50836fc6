// Parameters that the front end or a competition sets before a match begins.
#pragma once

#include "match/core/presentation.h"
#include "match/line_up/positions.h"

#include <array>
#include <optional>

// How a tie over two legs goes on when both sides have scored the same.
enum class ExtraTime
{
    ordinary,
    silverGoal,
    goldenGoal,
    penalties
};

// The plays that a profile keeps in its three slots, for each situation of a corner or free kick: choices
// from 0 to 9 (ai/player/set_piece/play_choice.h).
inline constexpr int kSetPlaySituations = 8;
using SetPlayChoices = std::array<std::array<std::uint16_t, 3>, kSetPlaySituations>;

// How a side has fared lately in the competition.
struct RecentForm
{
    int won = 0, unbeaten = 0; // matches in a row
};

struct MatchSetup
{
    int stadium = 0; // whose boards stand round the pitch
    ExtraTime afterTwoLegs = ExtraTime::goldenGoal;
    bool everybodyFresh = true; // false in competitions, where fatigue carries over from the last match
    std::array<std::optional<SetPlayChoices>, 2> setPlayChoices; // by team, if it has a profile
    // By controller: the parts of the team that it never takes over, where two people share a side.
    std::array<std::array<bool, kPositionGroups>, 20> lockedGroups{};

    // Set by a competition.
    int yellowCardLimit = 2;                  // so many yellow cards suspend a player
    bool suspensionsWaived = false;           // in this round
    std::array<bool, 2> qualifiesByWinning{}; // by team
    std::array<RecentForm, 2> form;           // by team
    std::optional<Popup> competitionPopup;    // the table or the cup round, shown before the kick-off
};
inline MatchSetup MATCH_setup;
