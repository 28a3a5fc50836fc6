// The mark that a player gets for a match, a small whole number. It weighs what he did against what his
// position asks of him.
#pragma once

#include "tm/people/reports.h"

#include <array>

struct PlayerStatistics;

namespace TM
{

enum class RatedPosition
{
    forward,
    midfielder,
    defender,
    goalkeeper
};

inline constexpr std::size_t kRatingCriteria = 23;
struct RatingCriteria
{
    std::array<int, kRatingCriteria> counts{}; // in the order of match_rating.cpp
    RatedPosition position = RatedPosition::forward;
};
int ratePlayer(const RatingCriteria& criteria);

int playerMatchRating(int side, int place, const MatchPlayerReport& report,
                      const PlayerStatistics& statistics);

} // namespace TM
