// The competition that a match belongs to, if any. The values are those of the settings named here, which the
// competitions set (tm/season/match_type.h).
#pragma once

// QUOR_GAME_MODE.
enum class CompetitionMode
{
    none = 0,
    season = 1,
    career = 2,
    tournament = 3,
    practice = 4,
    joint = 5,
    custom = 6,
    quor = 7 // the championship of national sides
};

// QUOR_MATCH_TYPE.
enum class MatchType
{
    unknown = -1,
    qualifier = 0,
    friendly = 1,
    openFriendly = 2, // the opponent hasn't been chosen yet
    playOff = 3,
    finalGroup = 5, // this one and the following up to `final` belong to the championship's final tournament
    quarterFinal = 6,
    semiFinal = 7,
    final = 8,
    none = 9,
    league = 10
};

constexpr bool COMPETITION_isFinalTournament(MatchType type)
{
    return type >= MatchType::finalGroup && type <= MatchType::final;
}
