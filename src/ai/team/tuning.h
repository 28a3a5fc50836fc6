// The preferences of computer-controlled players on the ball. At match start these settings files are applied
// in order, each overriding the ones before:
//
//     default.ini                             in the archive, from content/settings/ai
//     dribble.ini, longball.ini or pass.ini   there too, from content/styles: by the side's way to attack
//     tm<team id>.ini, pl<player id>.ini      optional, beside the program or in its folder AI
//
// The result is stored in the match, so that decisions need no look-ups by name.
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

// All values are percentages, except shotDistance and shotAngle. The last value of each line is 100 minus the
// others, and may be negative.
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
    std::array<CpuOptionSets, MatchTeam::kPlayers> playerSets; // indexed by the player's place in the team
    WingSetting wingSetting = WingSetting::left;

    void addTo(StateHash& hash) const { hash.add(values, teamSets, playerSets, wingSetting); }
};

void CPUAI_resetState();              // call at match start, before CPUAI_loadTeamOptions
void CPUAI_loadTeamOptions(int team); // call for both teams
// Afterwards the settings store holds the values of the last player's files.
void CPUAI_loadTuningFiles(int team, int teamId);
CpuOptionSet CPUAI_captureOptionSet(Mentality level, int ownerId); // from the settings

// Returns the player's options for his team's current mentality. A substitute, or a player whose place in the
// team's list has changed, gets the team's options.
const CpuOptionSet& CPUAI_getOptionSet(const MatchPlayer& player);
