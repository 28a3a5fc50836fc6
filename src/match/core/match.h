// All that a match knows: it can be reset and hashed. There is one match on the pitch at a time. Nothing here
// is drawn from a clock, an address or an uninitialised byte: the same seed and the same input give the same
// match.
//
// Most states are only declared here, so that a change to one recompiles only the files that use it: include
// the header of each state that you use.
#pragma once

#include "match/ball/state.h"
#include "match/control/controller.h"
#include "match/core/player.h"
#include "match/core/state.h"
#include "match/core/team.h"
#include "match/pitch/pitch.h"
#include "match/statistics/statistics.h"
#include "system/state_hash.h"

struct AiMessages;
struct ContestState;
struct ControlState;
struct CpuDecisionState;
struct CpuTeamTuning;
struct CrowdExcitement;
struct DebugSwitches;
struct DifficultyState;
struct FlowState;
struct FormationSlots;
struct FoulRecord;
struct FreeKickAim;
struct KeeperState;
struct KickCountdown;
struct LinesmanState;
struct MatchActorsOwner;
struct OffsideSnapshot;
struct PenaltyState;
struct PitchPartitions;
struct PlayerPoints;
struct RefereeState;
struct SetPieceState;
struct ShootoutState;
struct Substitutions;
struct TacticsState;
struct TeamCueState;
struct TeamFormation;
struct TeamGaugeRecord;
struct TrackerState;

// The states are static members, so that their types need only be declared here. match.cpp defines them and
// lists them for the hash and the reset.
struct Match
{
    static PitchModel pitch;
    static std::array<MatchTeam, 2> teams;
    static std::array<MatchPlayer, 22> players;
    static MatchActorsOwner actors;
    static std::array<MatchController, 20> controllers;
    static ControlState control;
    static std::array<KeeperState, 2> keepers;
    static PenaltyState penalty;
    static SetPieceState setPiece;
    static FreeKickAim freeKickAim;
    static KickCountdown kickCountdown;
    static DebugSwitches debug;
    static MatchState state;
    static std::array<TeamGaugeRecord, 2> gauges;
    static std::array<TeamCueState, 2> cues;
    static BallState ball;
    static MatchStatistics statistics;
    static ContestState contest;

    static RefereeState referee;
    static std::array<LinesmanState, 2> linesmen;
    static FoulRecord foul;
    static OffsideSnapshot offside;
    static ShootoutState shootout;

    static std::array<TeamFormation, 2> formations;
    static FormationSlots slots;
    static PitchPartitions partitions;
    static TacticsState tactics;
    static std::array<CpuTeamTuning, 2> tuning;
    static CpuDecisionState decision;
    static DifficultyState difficulty;
    static AiMessages messages;

    static Substitutions substitutions;
    static TrackerState tracker;
    static std::array<std::array<PlayerPoints, 22>, 2> points; // MatchPoints
    static CrowdExcitement excitement;
    static FlowState flow;

    Match() = default;
    Match(const Match&) = delete; // a copy would hold the same states
    Match& operator=(const Match&) = delete;

    void addTo(StateHash& hash) const;
};

inline Match MATCH_current;
inline Match& match()
{
    return MATCH_current;
}

// Gives every state its first value again.
void MATCH_reset();

template<>
inline MatchPlayer* MATCH_first()
{
    return Match::players.data();
}
template<>
inline MatchTeam* MATCH_first()
{
    return Match::teams.data();
}
template<>
inline MatchController* MATCH_first()
{
    return Match::controllers.data();
}
