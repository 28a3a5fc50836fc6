// The tuning values for positioning (content/settings/positioning.ini), and a snapshot of the players in a
// form that positioning can work on. Both are filled at match start. The match step does not refresh the
// snapshot, and no behaviour reads either of them.
#pragma once

#include "ai/team/levels.h"
#include "match/core/team.h"
#include "system/vector.h"

// The distances to his target at which a player changes his way of moving.
struct MoveThresholds
{
    int face = 0, slowJog = 0, jog = 0, sprint = 0;
    int stopSlowJog = 0, stopJog = 0, stopSprint = 0;

    void addTo(StateHash& hash) const
    {
        hash.add(face, slowJog, jog, sprint, stopSlowJog, stopJog, stopSprint);
    }
};

struct PositioningTuning
{
    MoveThresholds marking, attack, regular;
    int repulsion = 0, attackRepulsion = 0, leastAcceleration = 0, feintFrames = 0, timeToClose = 0;
    int sniper = 0, carrierBonus = 0, notUsedPenalty = 0, predictionLength = 0;
    int alwaysFaceBall = 0, ignoreBehind = 0;
    float markingDestination = 0, markingFormation = 0;
    int attackers = 0;

    void addTo(StateHash& hash) const
    {
        hash.add(marking, attack, regular, repulsion, attackRepulsion, leastAcceleration, feintFrames,
                 timeToClose, sniper, carrierBonus, notUsedPenalty, predictionLength, alwaysFaceBall,
                 ignoreBehind, markingDestination, markingFormation, attackers);
    }
};

struct PlayerSnapshot
{
    PlayerRef player; // none for a place that is empty
    Vector3 position;
    Vector3 positionWithoutBall; // where he last was while he did not own the ball
    float speed = 0, facing = 0;
    bool controlled = false, keeper = false, inOpenPlayTask = false, ownsBall = false;
    int cycle = 0; // counts the refreshes from 0 to 49, round and round

    void addTo(StateHash& hash) const
    {
        hash.add(player, position, positionWithoutBall, speed, facing, controlled, keeper, inOpenPlayTask,
                 ownsBall, cycle);
    }
};

struct TeamSnapshot
{
    bool hasHuman = false;
    DefenceValues defence{128, 8, 4, 8, 4, 0, 0};
    MarkDistances markDistances{17, 10, 6, 6};
    std::array<PlayerSnapshot, MatchTeam::kPlayers> players; // by their place in the team

    int difficultySum() const;
    void addTo(StateHash& hash) const { hash.add(hasHuman, difficultySum(), players); }
};

struct PositioningSnapshot
{
    PositioningTuning tuning;
    std::array<TeamSnapshot, 2> teams;
    bool difficultyChanged = false; // by the last refresh

    int attackingTeam = 0, attackedEnd = 0;
    PlayerRef owner, previousPossessor;
    bool ownerInPlay = false;  // there is an owner, and he is not a keeper with the ball in his hands
    int sameTeamRefreshes = 0; // for how many refreshes the owner has been of the same team
    int owningTeam = kNeitherTeam;
    Vector3 ball;
    float time = 0; // in clock seconds

    void addTo(StateHash& hash) const
    {
        hash.add(tuning, teams, difficultyChanged, attackingTeam, attackedEnd, owner, previousPossessor,
                 ownerInPlay, sameTeamRefreshes, owningTeam, ball, time);
    }
};

// Reads the tuning values and takes the first snapshot.
void TACTICS_loadPositioningTuning();
// Refreshes the snapshot and its difficulty values. It also ends all pairings of markers and attackers.
void TACTICS_snapshotPlayers();
