// Rates a player's performance in a match with a small integer. It counts his actions, weighted by his
// position.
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
    std::array<int, kRatingCriteria> counts{}; // by Criterion (match_rating.cpp)
    RatedPosition position = RatedPosition::forward;
};
int ratePlayer(const RatingCriteria& criteria);

int playerMatchRating(int side, int place, const MatchPlayerReport& report,
                      const PlayerStatistics& statistics);

} // namespace TM
