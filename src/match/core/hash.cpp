#include "match/core/hash.h"

#include "match/core/actors.h"
#include "match/core/match.h"

namespace
{

// Value by value: what lies between them in memory is no part of the match.
class MatchHash
{
public:
    template<class... Values>
    void add(const Values&... values)
    {
        (mix(values), ...);
    }
    std::uint64_t result() const { return m_sum; }

private:
    void mixWord(std::uint32_t word)
    {
        m_sum = (m_sum ^ word) * 0x9E3779B97F4A7C15;
        m_sum ^= m_sum >> 32;
    }
    void mix(float value) { mixWord(std::bit_cast<std::uint32_t>(value + 0.0f)); }
    void mix(Vector3 v) { add(v.x, v.y, v.z); }
    template<class T>
    requires std::is_integral_v<T> || std::is_enum_v<T>
    void mix(T value) { mixWord(std::uint32_t(value)); }
    template<class T, std::size_t size>
    void mix(const std::array<T, size>& values)
    {
        for (const T& value : values)
            mix(value);
    }
    template<class T>
    void mix(MatchRef<T> ref)
    {
        mixWord(std::uint32_t(ref.number()));
    }

    std::uint64_t m_sum = 0x9E3779B97F4A7C15;
};

void addPlayer(MatchHash& hash, const MatchPlayer& player)
{
    const Animation::VORNActor& actor = ACTOR_of(player);
    hash.add(player.id, player.positionCode, player.formationSlot, player.flags, player.task, player.subState,
             player.subStateFrames, player.energy, player.stamina, player.controller, player.marks,
             player.lastGainFrame, actor.getPosition(), actor.getFacing(), actor.getSpeed());
}

void addTeam(MatchHash& hash, const MatchTeam& team)
{
    hash.add(team.defendedEnd, team.playerCount, team.focusPlayer, team.settledChaser, team.bestChaser,
             team.designatedReceiver, team.possession, team.attacking);
    for (const PlayerRef player : team.onPitch())
        addPlayer(hash, *player);
}

void addPlanning(MatchHash& hash, const Match& all)
{
    const TacticsState& tactics = all.tactics;
    for (const TeamFormation& formation : all.formations)
        hash.add(formation.poolIndex, formation.turned);
    hash.add(all.slots.positions, all.slots.attackWeights, all.slots.builtFor);
    hash.add(tactics.attackingTeam, tactics.attackingSince, tactics.reference.player,
             tactics.reference.points, tactics.reference.play);
    for (const TeamPlan& plan : tactics.plans)
        hash.add(plan.mentality, plan.defenceSetting);
    hash.add(all.difficulty.weights, all.difficulty.shotBoost, all.difficulty.shotDamp);
    hash.add(all.partitions.rebuilds, all.partitions.rebuildAll, all.partitions.enabled);
    for (const Partition partition : {Partition::home, Partition::away, Partition::combined})
        for (const VoronoiFace& face : AISPACE_diagram(partition).sites())
            hash.add(face.owner, face.site.x, face.site.z, face.lowest.x, face.lowest.z, face.highest.x,
                     face.highest.z);
}

} // namespace

std::uint64_t MATCH_hash()
{
    MatchHash hash;
    const MatchState& state = match().state;
    const MatchClock& clock = state.clock;
    const BallState& ball = match().ball;
    hash.add(clock.frame, clock.period, clock.periodTime, clock.addedTime, clock.framesTowardSecond,
             clock.flags, state.playState, state.restartKind, state.restartTeam, state.flags,
             state.possessionFrames);
    hash.add(ball.position, ball.velocity, ball.spin, ball.kickCount, ball.possessor, ball.lastKicker,
             ball.holder, ball.ballFlags, ball.path.count, ball.path.position, ball.path.velocity);
    for (const MatchTeam& team : match().teams)
    {
        addTeam(hash, team);
        hash.add(match().statistics.teams[std::size_t(team.index)].goals);
    }
    addPlanning(hash, match());
    return hash.result();
}
