#include "match/core/match.h"

#include "ai/player/keeper/keeper_state.h"
#include "ai/player/set_piece/state.h"
#include "ai/player/tackle/tackle_state.h"
#include "ai/team/decide/state.h"
#include "ai/team/formation/formation.h"
#include "ai/team/formation/slots.h"
#include "ai/team/levels.h"
#include "ai/team/messages.h"
#include "ai/team/space/partition.h"
#include "ai/team/tactics/state.h"
#include "ai/team/tuning.h"
#include "match/control/control_state.h"
#include "match/control/cues.h"
#include "match/core/actors_owner.h"
#include "match/core/debug_switches.h"
#include "match/core/hash.h"
#include "match/flow/excitement.h"
#include "match/flow/flow_state.h"
#include "match/flow/player_points.h"
#include "match/flow/tracker.h"
#include "match/line_up/substitutions.h"
#include "match/restarts/kick_displays.h"
#include "match/restarts/penalty_state.h"
#include "match/rules/state.h"
#include "system/random.h"

// constinit: steps and tests that run before main() find the states ready.
constinit PitchModel Match::pitch{};
constinit std::array<MatchTeam, 2> Match::teams{};
constinit std::array<MatchPlayer, 22> Match::players{};
constinit MatchActorsOwner Match::actors{};
constinit std::array<MatchController, 20> Match::controllers{};
constinit ControlState Match::control{};
constinit std::array<KeeperState, 2> Match::keepers{};
constinit PenaltyState Match::penalty{};
constinit SetPieceState Match::setPiece{};
constinit FreeKickAim Match::freeKickAim{};
constinit KickCountdown Match::kickCountdown{};
constinit DebugSwitches Match::debug{};
constinit MatchState Match::state{};
constinit std::array<TeamGaugeRecord, 2> Match::gauges{};
constinit std::array<TeamCueState, 2> Match::cues{};
constinit BallState Match::ball{};
constinit MatchStatistics Match::statistics{};
constinit ContestState Match::contest{};
constinit RefereeState Match::referee{};
constinit std::array<LinesmanState, 2> Match::linesmen{};
constinit FoulRecord Match::foul{};
constinit OffsideSnapshot Match::offside{};
constinit ShootoutState Match::shootout{};
constinit std::array<TeamFormation, 2> Match::formations{};
constinit FormationSlots Match::slots{};
constinit PitchPartitions Match::partitions{};
constinit TacticsState Match::tactics{};
constinit std::array<CpuTeamTuning, 2> Match::tuning{};
constinit CpuDecisionState Match::decision{};
constinit DifficultyState Match::difficulty{};
constinit AiMessages Match::messages{};
constinit Substitutions Match::substitutions{};
constinit TrackerState Match::tracker{};
constinit MatchPoints Match::points{};
constinit CrowdExcitement Match::excitement{};
constinit FlowState Match::flow{};

namespace
{

// Calls `use` with every state, in the order of the hash. A new state must be added here.
template<class Use>
void withAllStates(Use use)
{
    Match& m = match();
    use(m.actors, m.setPiece, m.freeKickAim, m.kickCountdown, m.pitch, m.teams, m.players, m.controllers,
        m.control, m.keepers, m.penalty, m.debug, m.state, m.gauges, m.cues, m.ball, m.statistics,
        m.formations, m.slots, m.partitions, m.tactics, m.tuning, m.difficulty, m.messages, m.decision,
        m.contest, m.referee, m.linesmen, m.foul, m.offside, m.shootout, m.substitutions, m.tracker, m.points,
        m.excitement, m.flow);
}

} // namespace

void Match::addTo(StateHash& hash) const
{
    withAllStates([&](const auto&... states) { hash.add(states...); });
}

std::vector<std::uint64_t> MATCH_hashStates()
{
    std::vector<std::uint64_t> hashes;
    const auto add = [&](const auto& state)
    {
        StateHash hash;
        hash.add(state);
        hashes.push_back(hash.result());
    };
    withAllStates([&](const auto&... states) { (add(states), ...); });
    StateHash random;
    RAND_addTo(random);
    hashes.push_back(random.result());
    return hashes;
}

void MATCH_reset()
{
    withAllStates([](auto&... states) { ((states = {}), ...); });
}
