// What the computer's players like to do with the ball. At match start these files are laid over each other:
//
//     default.ini                             in the archive, from content/settings/ai
//     dribble.ini, longball.ini or pass.ini   there too, from content/styles: by the side's way to attack
//     tm<team id>.ini, pl<player id>.ini      optional, beside the program or in its folder AI
//
// The result is kept in the match, so that a decision looks nothing up by name.
#pragma once

#include "match/core/team.h"
#include "system/state_hash.h"

inline constexpr const char* kTuningArchive = "data/cmn/be/aicpu.big";

// From holding a lead at all costs to all-out attack.
enum class Mentality : std::uint8_t
{
    safe,
    contain,
    normal,
    attack,
    desperate,
    count
};

// Percentages, but for the two about shots. Each group's last is what the others leave of 100, even below 0.
struct CpuOptionSet
{
    int dribble = 0, pass = 0, shot = 0;
    int sprintDribble = 0, plainDribble = 0;
    int dribbleSafe = 0, dribbleRisky = 0;
    int shotDistance = 0, shotAngle = 0;
    int lobPass = 0, throughPass = 0, clearance = 0, groundPass = 0;
    int groundPassSafe = 0, groundPassRisky = 0;
    int ownerId = 0; // of the team or the player

    void addTo(StateHash& hash) const
    {
        hash.add(dribble, pass, shot, sprintDribble, plainDribble, dribbleSafe, dribbleRisky, shotDistance,
                 shotAngle, lobPass, throughPass, clearance, groundPass, groundPassSafe, groundPassRisky,
                 ownerId);
    }
};
using CpuOptionSets = std::array<CpuOptionSet, std::size_t(Mentality::count)>;

// The weights of the options' scores; default.ini explains each.
struct CpuTeamValues
{
    int maxOptionValue = 0;
    int shotDistance = 0, shotAngle = 0, shotDefenders = 0;
    int clearance = 0, cross = 0;
    int dribbleForward = 0, dribbleSafe = 0, dribble = 0, dribbleBreakaway = 0, dribbleMomentum = 0;
    int sprintDribble = 0, sprintDribbleNetDistance = 0, sprintDribbleSafe = 0;
    int diagonalCross = 0, longPassKillTime = 0;
    int lobPassForward = 0, lobReceiverSafe = 0, minLobPassDistance = 0, maxLobPassDistance = 0;
    int passForward = 0, passSafe = 0, receiverSafe = 0;
    int minPassDistance = 0, maxGroundPassDistance = 0, maxPassDistance = 0;
    int throughPassForward = 0, throughPassSafe = 0, minThroughPassDistance = 0, maxThroughPassDistance = 0;
    int wallPass = 0;

    void addTo(StateHash& hash) const
    {
        hash.add(maxOptionValue, shotDistance, shotAngle, shotDefenders, clearance, cross, dribbleForward,
                 dribbleSafe, dribble, dribbleBreakaway, dribbleMomentum, sprintDribble,
                 sprintDribbleNetDistance, sprintDribbleSafe, diagonalCross, longPassKillTime, lobPassForward,
                 lobReceiverSafe, minLobPassDistance, maxLobPassDistance, passForward, passSafe, receiverSafe,
                 minPassDistance, maxGroundPassDistance, maxPassDistance, throughPassForward, throughPassSafe,
                 minThroughPassDistance, maxThroughPassDistance, wallPass);
    }
};

// Which wings the team counts as wide positions.
enum class WingSetting : std::uint8_t
{
    left = 0,
    neither = 1,
    right = 2,
    both = 3
};

struct CpuTeamTuning
{
    CpuTeamValues values;
    CpuOptionSets teamSets;
    std::array<CpuOptionSets, MatchTeam::kPlayers> playerSets; // by his place in the team
    WingSetting wingSetting = WingSetting::left;

    void addTo(StateHash& hash) const { hash.add(values, teamSets, playerSets, wingSetting); }
};

void CPUAI_resetState();              // at match start, then
void CPUAI_loadTeamOptions(int team); // for each side
// The settings keep what the last player's layers gave them.
void CPUAI_loadTuningFiles(int team, int teamId);
CpuOptionSet CPUAI_captureOptionSet(Mentality level, int ownerId); // from the settings

// For his side's present mentality. Who came on later, or moved up in the team's list, has the side's.
const CpuOptionSet& CPUAI_getOptionSet(const MatchPlayer& player);
