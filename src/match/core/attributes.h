// A player's abilities and condition: his attributes adjusted for form, his short-term energy and long-term
// stamina, and his top speed.
#pragma once

#include "match/core/player.h"
#include "match/line_up/sheet.h"

int PLAYER_getAttribute(const MatchPlayer& player, Attribute attribute); // 1 to 100, adjusted for his form
inline int PLAYER_meanAttribute(const MatchPlayer& player, Attribute one, Attribute other)
{
    return (PLAYER_getAttribute(player, one) + PLAYER_getAttribute(player, other)) / 2;
}
// Return the attribute as a grade (0 poor, 1 average, 2 good, 3 excellent), and that grade as a fraction from
// 0 to 1.
int PLAYER_getAttributeGrade(const MatchPlayer& player, Attribute attribute);
float PLAYER_getAttributeGradeFraction(const MatchPlayer& player, Attribute attribute);
bool PLAYER_isLeftFooted(const MatchPlayer& player);
// Tells whether the player has a special trait. Traits only show while he is in reasonable form.
bool PLAYER_hasTrait(const MatchPlayer& player, Attribute trait);

float PLAYER_getSprintSpeed(const MatchPlayer& player);
void PLAYER_applyTopSpeed(const MatchPlayer& player); // call after anything that affects his top speed

enum class Effort
{
    rest,
    run,       // near his top speed
    burst,     // with the ball, at speed
    struggle,  // body against body
    secondGone // charged once for each second of the match
};
void PLAYER_initCondition(MatchPlayer& player);
void PLAYER_updateCondition(MatchPlayer& player, Effort effort);
void TEAM_updateCondition(int team, Effort effort);
void PLAYER_updateConditionFrame(MatchPlayer& player); // in every frame, after his task
void PLAYER_recoverAtBreak(MatchPlayer& player);
