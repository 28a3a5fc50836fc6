// How good a player is, as menus, line-ups and the competition see it: one number from 0 to 100.
#pragma once

#include "db/rating.h"

namespace TM
{

// Returns the class of a line-up position, reserves and the bench of other matches included as `none`.
DB::PositionClass TMFE_positionClass(int position);
int TMFE_classToPositionCode(DB::PositionClass positionClass); // its first position; -1 for none

enum class PositionNumbering // by which shirt numbers are given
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
    int overall = -1; // where he likes to play; -1 for somebody without such a place
    DB::PositionClass preferred = DB::PositionClass::none;
};
// While the menus run this reads the database, during a match the team sheets.
PlayerRating TMFE_playerOverallRating(int playerId);
// Less than the overall rating when the position belongs to another line of the team.
int TMFE_playerRatingAtPosition(int position, int playerId);
int ratingAt(int position, const PlayerRating& player);

} // namespace TM
