#include "lab/league/counts.h"

#include "forge/motion/skeleton.h"
#include "lab/match/headless_match.h"
#include "lab/match/kick_kind.h"
#include "match/ball/kick.h"
#include "match/ball/predict.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/movement.h"
#include "shell/clock.h"

namespace Lab
{
namespace
{

using Motion::kUnitsPerMetre;

class MatchCounter
{
public:
    MatchCounts counts;

    void onEvent(GameEvent event, const EventPayload& payload)
    {
        const PlayerRef player = EVENT_read<PlayEvent>(payload).player;
        if (event == GameEvent::kickMade)
            onKick(*player);
        else if (event == GameEvent::ballGained)
            onTouch(*player);
        else if (event == GameEvent::restartSetUp)
            onRestart(match().state.restartKind);
        else if (event == GameEvent::goalAnnounced)
        {
            counts[Count::goalsAtPositiveEnd] += match().ball.position.z > 0;
            counts[Count::headedGoals] += m_lastKickHeaded;
        }
        else
            counts[event == GameEvent::tackleWon ? Count::tacklesWon : Count::rebounds]++;
    }

    void afterStep()
    {
        const bool open = match().state.playState == PlayState::open;
        counts[Count::steps]++;
        counts[Count::openSteps] += open;
        if (const PlayerRef holder = match().ball.possessor; open && holder)
            measureShape(*holder->team);
        for (const MatchTeam& team : match().teams)
            for (const PlayerRef player : team.onPitch())
            {
                counts[Count::metresRun] += open ? PLAYER_getSpeed(*player) / kUnitsPerMetre : 0;
                if (open && !AI_isInsidePitch(PLAYER_getPosition(*player), -kSurround))
                    fail("a player has left the ground, or has a position that is no number");
            }
        watchForStalls(open);
    }

    void finish()
    {
        const MatchStatistics& statistics = match().statistics;
        for (const TeamStatistics& team : statistics.teams)
        {
            counts[Count::goals] += team.goals;
            counts[Count::saves] += team.saves;
            counts[Count::fouls] += team.fouls;
            counts[Count::cards] += team.bookings;
            counts[Count::offsides] += team.offsides;
        }
        counts[Count::matches] = 1;
        counts[Count::homeGoals] = statistics.teams[0].goals;
        counts[Count::goalless] = counts[Count::goals] == 0;
        counts[Count::overSixGoals] = counts[Count::goals] > 6;
        counts[Count::injuries] = statistics.injuries.count;
        counts[Count::substitutions] = statistics.substitutions.count;
    }

    void fail(const char* what)
    {
        if (!counts.fault[0])
            std::snprintf(counts.fault.data(), counts.fault.size(), "frame %d: %s", match().state.clock.frame,
                          what);
    }

private:
    static constexpr float kSurround = 1000;

    void onKick(const MatchPlayer& kicker)
    {
        if (match().state.playState != PlayState::open)
            return;
        onTouch(kicker);
        const BallState& ball = match().ball;
        const KickKind kind = classifyKick(kicker);
        m_lastKickHeaded = kind == KickKind::header;
        if (std::exchange(m_teamInPossession, kicker.team) != kicker.team)
            counts[Count::possessions]++;
        if (ball.kickFlags & kKickShot)
        {
            counts[Count::shots]++;
            counts[Count::shotsOnTarget] += BALL_isSecondPathMarkValid();
            counts[Count::shotsFromArea] += FIELD_isInAnyPenaltyArea(ball.position);
            return;
        }
        m_passer = kicker;
        m_passStart = ball.position;
        counts[Count::passes]++;
        counts[Count::forwardPasses] +=
            ball.velocity.z * TEAM_forwardSign(*kicker.team) > std::fabs(ball.velocity.x);
        counts[Count::groundPasses] += kind == KickKind::groundPass || kind == KickKind::throughBall;
        counts[Count::lobs] += kind == KickKind::highBall || kind == KickKind::lobOverDefence;
        counts[Count::throughBalls] += kind == KickKind::throughBall || kind == KickKind::lobOverDefence;
        counts[Count::clearances] += kind == KickKind::clearance;
        counts[Count::crosses] += kind == KickKind::cross;
        counts[Count::crossesFromNearWing] += kind == KickKind::cross && ball.position.x > 0;
    }

    void onTouch(const MatchPlayer& player)
    {
        if (match().state.playState != PlayState::open || std::exchange(m_lastToucher, player) == player)
            return;
        counts[Count::spells]++;
        if (const PlayerRef passer = std::exchange(m_passer, nullptr))
        {
            const float metres =
                MATCHMATH_planarDistance(m_passStart, match().ball.position) / kUnitsPerMetre;
            counts.passLengths[std::min(int(metres), MatchCounts::kLongestPass)]++;
            counts[Count::completedPasses] += passer->team == player.team;
        }
    }

    void onRestart(PlayState kind)
    {
        m_passer = m_lastToucher = nullptr;
        m_teamInPossession = nullptr;
        counts[Count::corners] += kind == PlayState::cornerKick;
        counts[Count::throwIns] += kind == PlayState::throwIn;
        counts[Count::penalties] += kind == PlayState::penaltyKick;
    }

    // Returns the width (x) and the length (z) that the outfield players cover, in metres.
    static Vector3 extentOf(const MatchTeam& team)
    {
        Vector3 low{1e9f, 0, 1e9f}, high = -low;
        for (const PlayerRef player : team.onPitch())
            if (const Vector3 at = PLAYER_getPosition(*player); !player->isKeeper())
            {
                low = {std::min(low.x, at.x), 0, std::min(low.z, at.z)};
                high = {std::max(high.x, at.x), 0, std::max(high.z, at.z)};
            }
        return (high - low) / kUnitsPerMetre;
    }

    void measureShape(const MatchTeam& holders)
    {
        constexpr Count kThirds[] = {Count::ownThirdSteps, Count::middleThirdSteps, Count::lastThirdSteps};
        const Vector3 ball = match().ball.position, with = extentOf(holders),
                      without = extentOf(*holders.opponent);
        counts[Count::heldSteps]++;
        counts[kThirds[int(FIELD_getThird(holders.defendedEnd, ball.z))]]++;
        counts[Count::middleLaneSteps] += std::fabs(ball.x) < match().pitch.thirdWidth / 2;
        counts[Count::teamLength] += (with.z + without.z) / 2;
        counts[Count::widthWithBall] += with.x;
        counts[Count::widthWithoutBall] += without.x;
    }

    void watchForStalls(bool open)
    {
        constexpr int kLongestWait = 30 * kFramesPerSecond, kLongestRest = 5 * kFramesPerSecond;
        const BallState& ball = match().ball;
        m_stoppedSteps = open ? 0 : m_stoppedSteps + 1;
        m_restingSteps = open && !ball.possessor && ball.position == m_lastBall ? m_restingSteps + 1 : 0;
        m_keptSteps = open && ball.possessor && ball.possessor == m_lastHolder ? m_keptSteps + 1 : 0;
        m_lastBall = ball.position;
        m_lastHolder = ball.possessor;
        if (m_stoppedSteps > kLongestWait)
            fail("a restart has waited for 30 s");
        if (m_restingSteps > kLongestRest)
            fail("the ball has lain untouched for 5 s");
        if (m_keptSteps > kLongestWait)
            fail("one player has kept the ball for 30 s");
    }

    PlayerRef m_passer, m_lastToucher, m_lastHolder;
    TeamRef m_teamInPossession;
    Vector3 m_passStart, m_lastBall;
    bool m_lastKickHeaded = false;
    int m_stoppedSteps = 0, m_restingSteps = 0, m_keptSteps = 0;
};
MatchCounter g_counter;

} // namespace

MatchCounts countMatch(const std::vector<std::string>& settings, std::uint32_t seed)
{
    using enum GameEvent;
    constexpr int kLongestMatch = 150000;
    g_counter = {};
    const auto played = HeadlessMatch::enter(settings);
    if (!played)
        return g_counter.fail("the match was refused"), g_counter.counts;
    for (const GameEvent event : {kickMade, ballGained, restartSetUp, goalAnnounced, tackleWon, deflected})
        EVENT_register(event, [](GameEvent posted, const EventPayload& payload)
                       { g_counter.onEvent(posted, payload); });
    played->start(seed);
    for (int step = 0; step < kLongestMatch && !played->isOver(); step++)
    {
        played->step();
        g_counter.afterStep();
    }
    if (!played->isOver())
        g_counter.fail("the match does not end");
    g_counter.finish();
    return g_counter.counts;
}

} // namespace Lab
