// All that a match knows lies in one Match: it can be reset and hashed. There is one on the pitch
// at a time. Nothing here is drawn from a clock, an address or an uninitialised byte: the same seed and the
// same input give the same match.
#pragma once

#include "ai/player/keeper/keeper_state.h"
#include "ai/player/set_piece/state.h"
#include "ai/team/decide/state.h"
#include "ai/team/formation/slots.h"
#include "ai/team/levels.h"
#include "ai/team/messages.h"
#include "ai/team/space/partition.h"
#include "ai/team/tactics/state.h"
#include "match/ball/state.h"
#include "match/control/control_state.h"
#include "match/control/controller.h"
#include "match/control/cues.h"
#include "match/core/actors_owner.h"
#include "match/core/debug_switches.h"
#include "match/core/player.h"
#include "match/core/state.h"
#include "match/core/team.h"
#include "match/flow/excitement.h"
#include "match/flow/flow_state.h"
#include "match/flow/player_points.h"
#include "match/flow/tracker.h"
#include "match/line_up/substitutions.h"
#include "match/pitch/pitch.h"
#include "match/restarts/kick_displays.h"
#include "match/restarts/penalty_state.h"
#include "match/rules/state.h"
#include "match/statistics/statistics.h"
#include "system/state_hash.h"

struct Match
{
    PitchModel pitch;
    std::array<MatchTeam, 2> teams;
    std::array<MatchPlayer, 22> players;
    MatchActorsOwner actors;
    std::array<MatchController, 20> controllers;
    ControlState control;
    std::array<KeeperState, 2> keepers;
    PenaltyState penalty;
    SetPieceState setPiece;
    FreeKickAim freeKickAim;
    KickCountdown kickCountdown;
    DebugSwitches debug;
    MatchState state;
    std::array<TeamGaugeRecord, 2> gauges;
    std::array<TeamCueState, 2> cues;
    BallState ball;
    MatchStatistics statistics;
    ContestState contest;

    RefereeState referee;
    std::array<LinesmanState, 2> linesmen;
    FoulRecord foul;
    OffsideSnapshot offside;
    ShootoutState shootout;

    std::array<TeamFormation, 2> formations;
    FormationSlots slots;
    PitchPartitions partitions;
    TacticsState tactics;
    std::array<CpuTeamTuning, 2> tuning;
    CpuDecisionState decision;
    DifficultyState difficulty;
    AiMessages messages;

    Substitutions substitutions;
    TrackerState tracker;
    MatchPoints points{};
    CrowdExcitement excitement;
    FlowState flow;

    void addTo(StateHash& hash) const
    {
        hash.add(actors, setPiece, freeKickAim, kickCountdown);
        hash.add(pitch, teams, players, controllers, control, keepers, penalty, debug, state, gauges, cues,
                 ball, statistics, formations, slots, partitions, tactics, tuning, difficulty, messages);
        hash.add(decision);
        hash.add(contest);
        hash.add(referee, linesmen, foul, offside, shootout);
        hash.add(substitutions, tracker, points, excitement, flow);
    }
};

extern Match MATCH_current;
inline Match& match()
{
    return MATCH_current;
}

template<>
inline MatchPlayer* MATCH_first()
{
    return MATCH_current.players.data();
}
template<>
inline MatchTeam* MATCH_first()
{
    return MATCH_current.teams.data();
}
template<>
inline MatchController* MATCH_first()
{
    return MATCH_current.controllers.data();
}
