// A player as the competition judges him: his skills and condition, and some ratings derived from them.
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
    int matchRating = 5;              // 0..10, his average
    int morale = 75;                  // 0..100

    int positionRating = 0; // 0..100, where he likes to play
    int physicalRating = 0, movementRating = 0;
    int age = 24, growthStages = 4, ageBand = 0;
    int grade = 0; // 1..10

    int operator[](Skill skill) const { return skills[std::size_t(skill)]; }
};

std::optional<PlayerProfile> readPlayerProfile(int playerId); // nothing for a player who does not exist
// From a row of the players' table, for a team sheet. Only a career fills in condition and ratings.
PlayerProfile profileFromRow(const DB::RowSet& rows, std::size_t row);
void derivePlayerProfile(PlayerProfile& profile, int preferredPosition);

int positionRating(int position, const PlayerProfile& profile);
int physicalRating(const PlayerProfile& profile);
int movementRating(const PlayerProfile& profile);
int ageBand(int age, int growthStages); // 1 youth to 4 veteran, 0 unknown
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
