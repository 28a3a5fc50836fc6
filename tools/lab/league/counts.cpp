#include "lab/league/counts.h"

#include "ai/team/tactics/state.h"
#include "forge/motion/skeleton.h"
#include "lab/league/stalls.h"
#include "lab/match/kick_kind.h"
#include "match/ball/kick.h"
#include "match/ball/predict.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/movement.h"
#include "match/line_up/sheet.h"
#include "shell/clock.h"
#include "system/print.h"

#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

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
        counts[Count::steps] += !isSceneOrReplayOn();
        counts[Count::openSteps] += open;
        if (open)
            followPossession();
        else
            endPass(match().ball.position, nullptr);
        judgeTackles(open);
        for (const MatchTeam& team : match().teams)
            for (const PlayerRef player : team.onPitch())
                counts[Count::metresRun] +=
                    open && !player->isKeeper() ? PLAYER_getSpeed(*player) / kUnitsPerMetre : 0;
        m_use.afterStep(counts.use);
        if (const char* what = m_stalls.afterStep())
            fail(what);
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
        counts.map.halfWidth = match().pitch.halfWidth;
        counts.map.halfLength = match().pitch.halfLength;
        counts[Count::homeGoals] = statistics.teams[0].goals;
        counts[Count::homeWins] = statistics.teams[0].goals > statistics.teams[1].goals;
        counts[Count::draws] = statistics.teams[0].goals == statistics.teams[1].goals;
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
    struct Pass
    {
        PlayerRef passer;
        Vector3 from;
    };
    struct Shot
    {
        bool pending = false, onTarget = false, blocked = false;
        MatchMap::Shot mapped;
    };
    struct Tackle
    {
        PlayerRef tackler;
        int frame = 0;
        bool reachedBall = false;
    };

    static int now() { return match().state.clock.frame; }
    static bool isAfterSetPiece(int setPieceFrame)
    {
        constexpr int kAfterSetPiece = 10 * kFramesPerSecond;
        return now() - setPieceFrame < kAfterSetPiece;
    }

    // Returns the point as the team sees it that attacks upwards.
    static MapSpot spotOf(const MatchTeam& team, Vector3 point)
    {
        const float forward = TEAM_forwardSign(team);
        return {-point.x * forward, point.z * forward};
    }
    AttackCounts& attackOf(const MatchTeam& team)
    {
        return counts.byAttack[std::clamp(TEAMSHEET_get(team.index).settings.attack, 0, 2)];
    }

    void onKick(const MatchPlayer& kicker)
    {
        const PlayState play = match().state.playState;
        const BallState& ball = match().ball;
        const KickKind kind = classifyKick(kicker);
        const bool shot = ball.kickFlags & kKickShot,
                   takesRestart = now() == m_resumedFrame && kicker == m_toucher;
        m_lastKickHeaded = kind == KickKind::header;
        if (play == PlayState::open && !takesRestart)
        {
            m_contact = nullptr;
            noteTouch(kicker); // ends the shot before this one
            notePossession(*kicker.team);
            if (!shot)
                onPass(kicker, kind);
        }
        if (shot && play != PlayState::shootoutKick)
            onShot(kicker, play == PlayState::penaltyKick);
    }

    void onShot(const MatchPlayer& shooter, bool penalty)
    {
        endShot(false);
        m_shot = {.pending = true,
                  .onTarget = BALL_isSecondPathMarkValid(),
                  .mapped = {.from = spotOf(*shooter.team, match().ball.position),
                             .headed = m_lastKickHeaded,
                             .setPiece = penalty || isAfterSetPiece(m_setPieceFrame)}};
        m_use.onShot(counts.use);
        counts[Count::shots]++;
        counts[Count::shotsFromArea] += !penalty && FIELD_isInAnyPenaltyArea(match().ball.position);
    }

    void endShot(bool scored)
    {
        Shot shot = std::exchange(m_shot, {});
        if (!shot.pending)
            return;
        shot.mapped.end = scored          ? ShotEnd::scored
                          : shot.blocked  ? ShotEnd::blocked
                          : shot.onTarget ? ShotEnd::saved
                                          : ShotEnd::wide;
        counts.map.shots.add(shot.mapped);
        counts[Count::shotsOnTarget] += shot.mapped.end >= ShotEnd::saved;
        counts[Count::shotsBlocked] += shot.mapped.end == ShotEnd::blocked;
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
        counts[Count::crossesFromRight] +=
            kind == KickKind::cross && spotOf(*kicker.team, ball.position).x > 0;
        attackOf(*kicker.team).passes++;
    }

    void endPass(Vector3 end, PlayerRef receiver)
    {
        const Pass pass = std::exchange(m_pass, {});
        if (!pass.passer)
            return;
        constexpr float kLong = 30;
        const MatchTeam& team = *pass.passer->team;
        const bool completed = receiver && receiver->team == team;
        const float metres = MATCHMATH_planarDistance(pass.from, end) / kUnitsPerMetre;
        counts.passLengths[std::min(int(metres), MatchCounts::kLongestPass)]++;
        counts[Count::completedPasses] += completed;
        counts.map.passes.add({spotOf(team, pass.from), spotOf(team, end), completed});
        attackOf(team).completedPasses += completed;
        attackOf(team).longPasses += metres > kLong;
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
        m_stalls.onRebound();
        m_shot.blocked |= !player.isKeeper();
        if (m_contact == player)
            m_contact = nullptr;
    }

    void noteTouch(PlayerRef player)
    {
        if (!player || match().state.playState != PlayState::open)
            return;
        if (const PlayerRef before = std::exchange(m_toucher, player); before != player)
        {
            endShot(false);
            endPass(match().ball.position, player);
            counts[Count::spells]++;
            attackOf(*player->team).spells++;
            counts.map.touches.add(spotOf(*player->team, match().ball.position));
            m_spellFrame = now();
            if (before && before->team != player->team)
                onBallWon(*player);
        }
        m_touchFrame = now();
    }

    void onBallWon(const MatchPlayer& winner)
    {
        if (m_stalls.onChangeOfSides())
            counts[Count::scrambles] = 1;
        if (winner.isKeeper())
            return;
        const MatchTeam& team = *winner.team;
        BallWins& wins = counts.byDefence[std::size_t(match().tactics.plans[team.index].defenceSetting)];
        wins.count++;
        wins.height += FIELD_getDepth(team.defendedEnd, match().ball.position.z) / kUnitsPerMetre;
    }

    void notePossession(const MatchTeam& team)
    {
        if (std::exchange(m_teamInPossession, team) == team)
            return;
        counts[Count::possessions]++;
        attackOf(team).possessions++;
    }

    void followPossession()
    {
        constexpr int kRun = kFramesPerSecond;
        if (!m_toucher)
            return;
        if (match().ball.possessor == m_toucher)
        {
            counts[Count::spellSteps] += now() - m_touchFrame;
            attackOf(*m_toucher->team).spellSteps += now() - m_touchFrame;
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
        endShot(!goal.ownGoal);
        counts[Count::goalsAtPositiveEnd] += match().ball.position.z > 0;
        counts[Count::headedGoals] += m_lastKickHeaded && !goal.ownGoal;
        counts[Count::ownGoals] += goal.ownGoal;
        counts[Count::setPieceGoals] += isAfterSetPiece(m_setPieceFrame);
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

    Pass m_pass;
    Shot m_shot;
    std::vector<Tackle> m_tackles;
    PlayerRef m_contact;                    // the ball has met him in this step
    PlayerRef m_toucher;                    // the last one who played the ball
    int m_spellFrame = 0, m_touchFrame = 0; // his first and his last touch
    TeamRef m_teamInPossession;
    int m_resumedFrame = -1, m_setPieceFrame = -kFramesPerSecond * 60;
    bool m_lastKickHeaded = false;

    StallWatch m_stalls;
    UseWatch m_use;
};
MatchCounter g_counter;

} // namespace

MatchCounts countMatch(const Fixture& fixture)
{
    using enum GameEvent;
    constexpr int kLongestMatch = 150000;
    g_counter = {};
    const auto played = HeadlessMatch::enter(fixture.settings, fixture.presentation);
    if (!played)
        return g_counter.fail("the match was refused"), g_counter.counts;
    for (const GameEvent event :
         {kickMade, ballGained, bodyContact, deflected, tackleWon, restartSetUp, playResumed, goalAnnounced})
        EVENT_register(event, [](GameEvent posted, const EventPayload& payload)
                       { g_counter.onEvent(posted, payload); });
    played->setUpSides(fixture.sides);
    played->start(fixture.seed);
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

std::string Fixture::command() const
{
    // lab match would play shorter halves.
    std::string text = "lab match --seed " + std::to_string(seed) + sides.asOptions() + " HALF_SECONDS=240";
    if (presentation == Presentation::full)
        text += " --shown";
    for (const std::string& setting : settings)
        text += " " + setting;
    return text;
}

std::vector<MatchCounts> countMatches(std::span<const Fixture> fixtures, int jobs)
{
    constexpr unsigned kLongestSeconds = 240;
    const std::size_t bytes = fixtures.size() * sizeof(MatchCounts);
    auto* const shared = static_cast<MatchCounts*>(
        mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    std::fflush(stdout);
    for (std::size_t i = 0; i < fixtures.size(); i++)
    {
        if (int(i) >= jobs)
            wait(nullptr);
        std::ranges::copy("the process crashed or hung", shared[i].fault.begin());
        if (fork() == 0)
        {
            alarm(kLongestSeconds);
            PRINT_enablechannel(PrintChannel::general, false);
            shared[i] = countMatch(fixtures[i]);
            _exit(0);
        }
    }
    while (wait(nullptr) > 0)
        continue;
    std::vector<MatchCounts> results(shared, shared + fixtures.size());
    munmap(shared, bytes);
    return results;
}

} // namespace Lab
