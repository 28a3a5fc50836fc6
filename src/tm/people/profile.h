// A player's skills and condition, and the ratings that the competition derives from them.
#pragma once

#include "db/row_set.h"

#include <array>
#include <optional>

namespace TM
{

enum class Skill : std::uint8_t
{
    aggression,
    awareness,
    balance,
    ballControl,
    dribbling,
    heading,
    longBalls,
    marking,
    pace,
    passing,
    reflexes,
    rushing,
    shotAccuracy,
    shotPower,
    stamina,
    strength,
    tackling,
    throwing,
    handling,
    count
};

struct PlayerProfile
{
    std::array<int, std::size_t(Skill::count)> skills{}; // 1..100

    int fatigue = 0, freshness = 100; // per cent
    int matchRating = 5;              // 0 to 10, his average
    int morale = 75;                  // 0..100

    int positionRating = 0; // 0 to 100, at his preferred position
    int physicalRating = 0, movementRating = 0;
    int age = 24, growthStages = 4, ageBand = 0;
    int grade = 0; // 1..10

    int operator[](Skill skill) const { return skills[std::size_t(skill)]; }
};

std::optional<PlayerProfile> readPlayerProfile(int playerId); // nothing if there is no such player
// Makes a profile from a row of the players' table, for a team sheet. Condition and ratings are filled in for
// careers only.
PlayerProfile profileFromRow(const DB::RowSet& rows, std::size_t row);
void derivePlayerProfile(PlayerProfile& profile, int preferredPosition);

int positionRating(int position, const PlayerProfile& profile);
int physicalRating(const PlayerProfile& profile);
int movementRating(const PlayerProfile& profile);
int ageBand(int age, int growthStages); // 1 (youth) to 4 (veteran); 0 if unknown
int ratingGrade(int rating);

enum class PositionLine
{
    keeper = 1,
    defence = 2,
    midfield = 3,
    attack = 4
};
PositionLine positionGroup(int position);

int playerFatigue(int playerId);
int playerAge(int birthdate);           // on the competition's present day; menus read it as the field "_age"
int playerContractStatus(int playerId); // menus read it as the field "_contractstatus"

} // namespace TM
