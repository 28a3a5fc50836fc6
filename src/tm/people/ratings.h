// A player's strength as one number from 0 to 100, for menus, line-ups and the competition.
#pragma once

#include "db/rating.h"

namespace TM
{

// Returns the class of a line-up position; `none` also for reserves, and for bench places that this match
// doesn't use.
DB::PositionClass TMFE_positionClass(int position);
int TMFE_classToPositionCode(DB::PositionClass positionClass); // the first position of the class; -1 for none

enum class PositionNumbering // numbers of positions, by which shirt numbers are assigned
{
    none = -1,
    keeper,
    defence,
    midfield,
    attack,
    others
};
PositionNumbering TMFE_positionNumberingGroup(int position);

struct PlayerRating
{
    int overall = -1; // at his preferred position; -1 if he has none
    DB::PositionClass preferred = DB::PositionClass::none;
};
// Reads the database while the menus run, and the team sheets during a match.
PlayerRating TMFE_playerOverallRating(int playerId);
// Returns the player's rating at this position, which is lower than his overall rating if the position
// belongs to another part of the team.
int TMFE_playerRatingAtPosition(int position, int playerId);
int ratingAt(int position, const PlayerRating& player);

} // namespace TM
