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

// How the terms are meant is written beside the bands, in bands.txt.
class MatchCounter
{
public:
    MatchCounts counts;

    void onEvent(GameEvent event, const EventPayload& payload)
    {
        const PlayerRef player = EVENT_read<PlayEvent>(payload).player;
        switch (event)
        {
        case GameEvent::kickMade:
            return onKick(*player);
        case GameEvent::ballGained:
            return onContact(*player);
        case GameEvent::bodyContact:
        case GameEvent::deflected:
            return onRebound(*player);
        case GameEvent::tackleWon:
            return onTackle(EVENT_read<ContactEvent>(payload));
        case GameEvent::restartSetUp:
            return onRestart(match().state.restartKind);
        case GameEvent::playResumed:
            return onResumed();
        default:
            return onGoal(EVENT_read<GoalEvent>(payload));
        }
    }

    void afterStep()
    {
        noteTouch(std::exchange(m_contact, nullptr));
        const bool open = match().state.playState == PlayState::open;
        counts[Count::steps]++;
        counts[Count::openSteps] += open;
        if (open)
            followPossession();
        else
            endPass(match().ball.position, nullptr);
        judgeTackles(open);
        for (const MatchTeam& team : match().teams)
            for (const PlayerRef player : team.onPitch())
            {
                counts[Count::metresRun] +=
                    open && !player->isKeeper() ? PLAYER_getSpeed(*player) / kUnitsPerMetre : 0;
                if (open && !AI_isInsidePitch(PLAYER_getPosition(*player), -kSurround))
                    fail("a player has left the ground, or has a position that is no number");
            }
        watchForStalls(open);
    }

    void finish()
    {
        const MatchStatistics& statistics = match().statistics;
        endShot(false);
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

    struct Pass
    {
        PlayerRef passer;
        Vector3 from;
    };
    struct Shot
    {
        bool pending = false, onTarget = false, blocked = false;
    };
    struct Tackle
    {
        PlayerRef tackler;
        int frame = 0;
        bool reachedBall = false;
    };

    static int now() { return match().state.clock.frame; }

    void onKick(const MatchPlayer& kicker)
    {
        const PlayState play = match().state.playState;
        const BallState& ball = match().ball;
        const KickKind kind = classifyKick(kicker);
        m_lastKickHeaded = kind == KickKind::header;
        if (ball.kickFlags & kKickShot && play != PlayState::shootoutKick)
            onShot(play == PlayState::penaltyKick);
        if (play != PlayState::open || (now() == m_resumedFrame && kicker == m_toucher))
            return;
        m_contact = nullptr;
        noteTouch(kicker);
        notePossession(*kicker.team);
        if (!(ball.kickFlags & kKickShot))
            onPass(kicker, kind);
    }

    void onShot(bool penalty)
    {
        endShot(false);
        m_shot = {.pending = true, .onTarget = BALL_isSecondPathMarkValid()};
        counts[Count::shots]++;
        counts[Count::shotsFromArea] += !penalty && FIELD_isInAnyPenaltyArea(match().ball.position);
    }

    void endShot(bool scored)
    {
        const Shot shot = std::exchange(m_shot, {});
        counts[Count::shotsOnTarget] += shot.pending && (scored || (shot.onTarget && !shot.blocked));
        counts[Count::shotsBlocked] += shot.pending && !scored && shot.blocked;
    }

    void onPass(const MatchPlayer& kicker, KickKind kind)
    {
        const BallState& ball = match().ball;
        m_pass = {kicker, ball.position};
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

    void endPass(Vector3 end, PlayerRef receiver)
    {
        const Pass pass = std::exchange(m_pass, {});
        if (!pass.passer)
            return;
        const float metres = MATCHMATH_planarDistance(pass.from, end) / kUnitsPerMetre;
        counts.passLengths[std::min(int(metres), MatchCounts::kLongestPass)]++;
        counts[Count::completedPasses] += receiver && pass.passer->team == receiver->team;
    }

    // Only the end of the step tells whether the ball has merely bounced off the player.
    void onContact(const MatchPlayer& player)
    {
        if (m_contact != player)
            noteTouch(std::exchange(m_contact, player));
        for (Tackle& tackle : m_tackles)
            tackle.reachedBall |= tackle.tackler == player;
    }

    void onRebound(const MatchPlayer& player)
    {
        counts[Count::rebounds]++;
        m_shot.blocked |= !player.isKeeper();
        if (m_contact == player)
            m_contact = nullptr;
    }

    void noteTouch(PlayerRef player)
    {
        if (!player || match().state.playState != PlayState::open)
            return;
        if (std::exchange(m_toucher, player) != player)
        {
            endShot(false);
            endPass(match().ball.position, player);
            counts[Count::spells]++;
            m_spellFrame = now();
        }
        m_touchFrame = now();
    }

    void notePossession(const MatchTeam& team)
    {
        if (std::exchange(m_teamInPossession, team) != team)
            counts[Count::possessions]++;
    }

    void followPossession()
    {
        constexpr int kRun = kFramesPerSecond;
        if (!m_toucher)
            return;
        if (match().ball.possessor == m_toucher)
        {
            counts[Count::spellSteps] += now() - m_touchFrame;
            m_touchFrame = now();
            if (now() - m_spellFrame > kRun)
                notePossession(*m_toucher->team);
        }
        measureShape(*m_toucher->team);
    }

    void onTackle(const ContactEvent& tackle)
    {
        if (tackle.victim && tackle.victim->team != tackle.offender->team)
        {
            counts[Count::tackles]++;
            m_tackles.push_back({.tackler = tackle.offender, .frame = now()});
        }
    }

    void judgeTackles(bool open)
    {
        constexpr int kSettled = 2 * kFramesPerSecond;
        std::erase_if(m_tackles,
                      [&](const Tackle& tackle)
                      {
                          const bool due = now() - tackle.frame >= kSettled;
                          counts[Count::tacklesWon] +=
                              open && due && tackle.reachedBall && m_toucher->team == tackle.tackler->team;
                          return due || !open;
                      });
    }

    void onRestart(PlayState kind)
    {
        counts[Count::corners] += kind == PlayState::cornerKick;
        counts[Count::throwIns] += kind == PlayState::throwIn;
        counts[Count::penalties] += kind == PlayState::penaltyKick;
    }

    void onResumed()
    {
        const MatchState& state = match().state;
        m_resumedFrame = now();
        m_toucher = state.restartPlayer;
        m_contact = nullptr;
        m_teamInPossession = nullptr;
        m_lastKickHeaded = false;
        if (state.restartKind == PlayState::cornerKick || state.restartKind == PlayState::freeKick)
            m_setPieceFrame = now();
        notePossession(match().teams[state.restartTeam]);
    }

    void onGoal(const GoalEvent& goal)
    {
        constexpr int kAfterSetPiece = 10 * kFramesPerSecond;
        endShot(!goal.ownGoal);
        counts[Count::goalsAtPositiveEnd] += match().ball.position.z > 0;
        counts[Count::headedGoals] += m_lastKickHeaded && !goal.ownGoal;
        counts[Count::ownGoals] += goal.ownGoal;
        counts[Count::setPieceGoals] += now() - m_setPieceFrame < kAfterSetPiece;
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
        counts[Count::narrowerWithoutBall] += with.x - without.x;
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

    Pass m_pass;
    Shot m_shot;
    std::vector<Tackle> m_tackles;
    PlayerRef m_contact;                    // the ball has met him in this step
    PlayerRef m_toucher;                    // the last one who played the ball
    int m_spellFrame = 0, m_touchFrame = 0; // his first and his last touch
    TeamRef m_teamInPossession;
    int m_resumedFrame = -1, m_setPieceFrame = -kFramesPerSecond * 60;
    bool m_lastKickHeaded = false;

    PlayerRef m_lastHolder;
    Vector3 m_lastBall;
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
    for (const GameEvent event :
         {kickMade, ballGained, bodyContact, deflected, tackleWon, restartSetUp, playResumed, goalAnnounced})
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
