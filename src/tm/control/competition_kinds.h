// The competitions that the game knows. Their keys are the ids of leagues and cups in the database.
#pragma once

#include <array>

namespace TM
{

// Keys of the competitions of national teams and of the user's own tournament. All other keys belong to club
// leagues and cups.
inline constexpr int kTournamentKey = 78, // also the league that contains all national teams
    kChampionshipKey = 81, kCustomKey = 20;

struct CompetitionKind
{
    int key;
    int definition;       // TmControlImpl::definition
    int country;          // number of the country whose script describes it
    int division;         // its index in that script
    int relegated;        // number of relegated teams; for a cup: number of participants
    int yellowCardLimit;  // number of yellow cards after which a player is suspended
    int replacementGroup; // index in TeamSelect::groups of the teams that users can exchange
};

inline constexpr CompetitionKind kCompetitionKinds[] = {
    // clang-format off
    {13, 22, 1, 0, 3, 5, 0}, {14, 23, 1, 1, 3, 5, 1}, {60, 24, 1, 2, 3, 5, 2}, {61, 25, 1, 3, 3, 5, 3},
    {16, 26, 2, 0, 3, 3, 0}, {17, 27, 2, 1, 3, 3, 1}, {19, 28, 3, 0, 3, 5, 0}, {20, 29, 3, 1, 3, 5, 1},
    {53, 30, 4, 0, 3, 5, 0}, {54, 31, 4, 1, 3, 5, 1}, {31, 32, 5, 0, 4, 2, 0}, {32, 33, 5, 1, 4, 2, 1},
    {80, 34, 6, 0, 0, 5, 0}, {4, 35, 7, 0, 0, 3, 0}, {7, 36, 8, 0, 0, 5, 0}, {1, 37, 9, 0, 0, 3, 0},
    {10, 38, 10, 0, 0, 4, 0}, {41, 39, 11, 0, 0, 5, 0}, {308, 40, 12, 0, 0, 5, 0}, {50, 41, 13, 0, 0, 5, 0},
    {56, 42, 14, 0, 0, 3, 0}, {39, 44, 15, 0, 0, 5, 0}, {83, 45, 16, 0, 0, 5, 0}, {189, 43, 17, 0, 0, 4, 0},
    {79, 46, 18, 5, 24, 4, 0}, {76, 47, 18, 6, 20, 4, 0}, {81, 48, 19, 0, 0, 2, 0},
    {78, 49, 19, 2, 0, 4, 0}, {201, 50, 1, 4, 92, 5, 0}, {202, 51, 1, 5, 92, 5, 0},
    {203, 52, 1, 6, 48, 5, 0}, {204, 53, 2, 2, 40, 3, 0}, {205, 54, 2, 3, 40, 3, 0},
    {206, 55, 3, 2, 36, 5, 0}, {207, 56, 3, 3, 6, 5, 0}, {208, 57, 4, 2, 42, 5, 0},
    {209, 58, 4, 3, 2, 5, 0}, {210, 59, 5, 2, 38, 5, 0}, {211, 60, 5, 3, 2, 5, 0},
    {212, 61, 6, 1, 10, 5, 0}, {213, 62, 7, 1, 18, 5, 0}, {214, 63, 8, 1, 16, 5, 0},
    {215, 64, 9, 1, 12, 5, 0}, {216, 65, 10, 1, 18, 5, 0}, {217, 66, 11, 1, 14, 5, 0},
    {218, 67, 12, 1, 18, 5, 0}, {219, 68, 13, 1, 12, 5, 0}, {220, 69, 14, 1, 14, 5, 0},
    {221, 70, 17, 1, 10, 5, 0}, {222, 71, 16, 1, 12, 5, 0}, {223, 72, 18, 1, 40, 5, 12},
    {224, 73, 18, 0, 48, 5, 13}, {226, 75, 18, 2, 16, 5, 14}, {227, 76, 18, 3, 32, 5, 0},
    {230, 76, 18, 7, 2, 5, 0}, {231, 76, 18, 4, 2, 5, 0},
    // clang-format on
};

// The leagues and cups of each country, by database id. The rows are filled up with 0.
inline constexpr std::array<std::array<int, 8>, 22> kCountryCompetitions{{
    {},
    {13, 14, 60, 61, 201, 202, 203},
    {16, 17, 204, 205},
    {19, 20, 206, 207},
    {53, 54, 208, 209},
    {31, 32, 210, 211},
    {80, 212},
    {4, 213},
    {7, 214},
    {1, 215},
    {10, 216},
    {41, 217},
    {308, 218},
    {50, 219},
    {56, 220},
    {39},
    {83, 222},
    {189, 221},
    {13, 14, 60, 61, 16, 17, 19, 20},
    {53, 54, 31, 32, 80, 4, 7, 1},
    {10, 41, 308, 50, 56, 39, 83, 189},
    {79, 76, 81, 78, 80, 1, 41, 56},
}};

// When the program starts, the teams of these leagues are read from the database.
inline constexpr int kLinkedLeagues[] = {13, 14, 60, 61, 16,  17, 19, 20, 53, 54,  31, 32, 80, 4,
                                         7,  1,  10, 41, 308, 50, 56, 39, 83, 189, 79, 76, 81, 78};

} // namespace TM
