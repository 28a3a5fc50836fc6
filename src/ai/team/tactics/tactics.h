// Team tactics: which role each player has, and where he moves to fulfil it.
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
    int attackingSince = 0; // the frame in which the attacking team last changed
    FormationReference reference;

    void addTo(StateHash& hash) const { hash.add(plans, attackingTeam, attackingSince, reference); }
};

void TACTICS_reset(); // also resets the formations' slots
void TACTICS_initForMatch();
void TACTICS_update(); // in open play, once a step
void TACTICS_roleBehaviour(MatchPlayer& player);
// Gives out the positions anew after a substitution.
void TEAMMGR_reapplyFormation(int team);

struct PositionOrder
{
    Vector3 point, faceTowards;
    float speed = 0, acceleration = 0;
};
// Returns where the tactics want a computer player to go in this frame of open play.
PositionOrder TACTICS_positionOrder(const MatchPlayer& player);
// Moves the player's controller to the team-mate who can best defend. Returns whether it moved.
bool TACTICS_autoSwitch(MatchPlayer& player);
void TEAM_updateManagement(); // substitutions and changes of the plan

// Updates and returns the attacking team: the one that takes the restart or has the ball. A loose ball counts
// for the team that it favours.
int TACTICS_updateAttackingTeam(PlayState state);
// Tells whether the team is set to stand off and the ball is in the opponents' own third.
bool TACTICS_isHighPressZone(int team);
