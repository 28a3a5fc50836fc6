// The plan of a side: which role everybody plays, and where he goes for it.
#pragma once

#include "ai/team/formation/reference.h"
#include "ai/team/tuning.h"
#include "match/core/player.h"
#include "system/state_hash.h"

enum class DefenceSetting : std::uint8_t
{
    standOff, // lets the opponents come out of their own third
    normal,
    press
};

// What a side's manager has decided.
struct TeamPlan
{
    Mentality mentality = Mentality::normal;
    DefenceSetting defenceSetting = DefenceSetting::normal;

    void addTo(StateHash& hash) const { hash.add(mentality, defenceSetting); }
};

struct TacticsState
{
    std::array<TeamPlan, 2> plans;
    int attackingTeam = 0;
    int attackingSince = 0; // the frame
    FormationReference reference;

    void addTo(StateHash& hash) const { hash.add(plans, attackingTeam, attackingSince, reference); }
};

void TACTICS_reset(); // and the formations' slots
void TACTICS_initForMatch();
void TACTICS_update(); // in open play, once a step
void TACTICS_roleBehaviour(MatchPlayer& player);
void TEAM_updateManagement(); // substitutions and changes of the plan

// The side that restarts, or has the ball; a loose ball counts for the side that it is good for.
int TACTICS_updateAttackingTeam(PlayState state);
bool TACTICS_isHighPressZone(int team); // it stands off, and the ball is in the others' own third
