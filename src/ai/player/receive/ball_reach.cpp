/*
 * Finds who can get to a loose ball first and starts his reception. BESIM_updateFreeBall first
 * checks that the ball is really free, then has a BallReachSearch walk the predicted path twice
 * and rank the players. The coarse pass must come first, because the frames it finds bound the
 * fine pass. Both passes and the ranking share the earliest frame at which somebody is certain to
 * be there, and drop whoever comes later. The first player in the ranking who is free to go gets
 * the ball.
 */
#include "ai/player/receive/ball_reach.h"

#include "ai/player/receive/reception.h"
#include "ai/player/set_piece/set_pieces.h"
#include "match/ball/predict.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "system/settings.h"
#include "system/sort.h"

namespace
{

// The path is sampled coarsely for everybody, and then finely for those who come near it.
class BallReachSearch
{
public:
    BallReachSearch()
    {
        // Place 0 in a team is the keeper, so the lists start at 1. The min keeps subspan valid
        // for a team with nobody on the pitch.
        for (const MatchTeam& team : match().teams)
            for (const PlayerRef player : team.onPitch().subspan(std::min(team.playerCount, 1)))
                m_runners[m_runnerCount++] = {{player, kUnreached, BallReachEntry::kNever},
                                              PLAYER_getPosition(*player)};
    }

    BallReachList run()
    {
        searchCoarsely();
        if (m_candidateCount > 0)
            searchFinely();
        return ranking();
    }

private:
    static constexpr int kUnreached = std::numeric_limits<int>::max();
    static constexpr int kHorizon = 180, kCoarseStep = 9, kFineStep = 3;

    // An open flag means that the current pass has not yet settled that frame for him.
    struct Runner
    {
        BallReachEntry entry;
        Vector3 position;
        bool bestOpen = true, worstOpen = true;

        // Tells whether he gets to the point in that time at that speed.
        bool reaches(Vector3 point, int frames, float speed) const
        {
            const float dx = point.x - position.x, dz = point.z - position.z;
            // Without the clamp, a delay longer than the elapsed time would square to a positive
            // radius: frame 9 less a delay of 20 would count like 11 frames. A radius of 0 reaches
            // nothing, as the comparison is strict.
            const float radius = float(std::max(frames, 0)) * speed;
            return dx * dx + dz * dz < radius * radius;
        }
    };

    // Calls `visit` with each frame and point at which the ball can be played, while it is on the pitch.
    template<class Visit>
    void walkPath(int first, int last, int step, Visit visit) const
    {
        for (int frame = first; frame <= last; frame += step)
        {
            const BallForecast ball = BALL_predictPositionEx(frame, Extend::no);
            if (!ball.known)
                return;
            // A ball that is too high now may come down later, so the point is skipped and the
            // walk goes on.
            if (ball.position.y > m_highest)
                continue;
            if (ball.flags & kPathOut)
                return;
            visit(frame, ball.position);
        }
    }

    void settleWorst(Runner& runner, int frame)
    {
        runner.entry.worstFrame = frame;
        runner.worstOpen = false;
        // Taking the minimum keeps the bound of the coarse pass until the fine pass finds an
        // earlier one.
        m_earliestWorst = std::min(m_earliestWorst, frame);
    }

    void searchCoarsely()
    {
        const int bestDelay = VAR_getint("EVALBALL_BESTCASEDELAY"),
                  worstDelay = VAR_getint("EVALBALL_WORSTCASEDELAY");
        walkPath(kCoarseStep, kHorizon - 1, kCoarseStep,
                 [&](int frame, Vector3 ball)
                 {
                     for (Runner& runner : std::span(m_runners).first(m_runnerCount))
                     {
                         // Someone not yet seen at the ball matters only before the first certain
                         // arrival. Once his best frame is known, he stays in until his worst is
                         // found too.
                         const bool open = runner.bestOpen ? frame < m_earliestWorst : runner.worstOpen;
                         if (!open || !runner.reaches(ball, frame - bestDelay, m_bestSpeed))
                             continue;
                         if (std::exchange(runner.bestOpen, false))
                         {
                             // The true frame lies after the previous sample. If he reaches the
                             // ball at 27 but not at 18, the earliest possible frame is 19, and
                             // the fine pass starts from there.
                             runner.entry.bestFrame = frame - (kCoarseStep - 1);
                             m_candidates[m_candidateCount++] = &runner;
                         }
                         if (runner.reaches(ball, frame - worstDelay, m_worstSpeed))
                             settleWorst(runner, frame);
                     }
                 });
    }

    // Returns the frames lost in turning towards the ball. Angles are in whole turns, so a quarter
    // turn, 0.25, falls below 1/3 and costs 45 frames.
    static int turnDelay(const Runner& runner, Vector3 ball)
    {
        const float turn = MATCHMATH_absWrapTurn(MATCHMATH_heading(runner.position, ball) -
                                                 PLAYER_getFacing(*runner.entry.player));
        return turn < 1 / 12.0f   ? 5
               : turn < 1 / 6.0f  ? 20
               : turn < 1 / 3.0f  ? 45
               : turn < 5 / 12.0f ? 65
                                  : 80;
    }

    void searchFinely()
    {
        const auto candidates = std::span(m_candidates).first(m_candidateCount);
        // Only the flags are reset. The frames keep their coarse values, which serve as each
        // candidate's window below.
        for (Runner* runner : candidates)
            runner->bestOpen = runner->worstOpen = true;
        // Candidates were added in order of frame, so the front one has the earliest best frame.
        // With 19 there, the walk starts at 18, the coarse sample before it. There must be at
        // least one candidate, which run() checks.
        walkPath(candidates.front()->entry.bestFrame - 1, kHorizon, kFineStep,
                 [&](int frame, Vector3 ball)
                 {
                     for (Runner* runner : candidates)
                     {
                         if (frame < runner->entry.bestFrame || frame > runner->entry.worstFrame)
                             continue;
                         if (runner->bestOpen && runner->reaches(ball, frame, m_bestSpeed))
                         {
                             // Same rounding as in the coarse pass, with the smaller step: reached
                             // at 24 but not at 21 gives 22.
                             runner->entry.bestFrame = frame - (kFineStep - 1);
                             runner->bestOpen = false;
                         }
                         // The worst frame is only sought once the best is settled. The test
                         // without the delay is the looser one and saves working out the turn for
                         // those who are too far away anyway.
                         if (!runner->bestOpen && runner->worstOpen &&
                             runner->reaches(ball, frame, m_worstSpeed) &&
                             runner->reaches(ball, frame - turnDelay(*runner, ball), m_worstSpeed))
                             settleWorst(*runner, frame);
                     }
                 });
    }

    BallReachList ranking() const
    {
        std::array<std::int32_t, 22> keys, places;
        BallReachList list;
        // A candidate whose best frame the fine pass did not confirm is dropped, and so is one who
        // now comes no earlier than the first certain arrival.
        for (int i = 0; i < m_candidateCount; i++)
            if (const Runner& runner = *m_candidates[i];
                !runner.bestOpen && runner.entry.bestFrame < m_earliestWorst)
            {
                // Packs both frames into one key, in which the best frame decides and the worst
                // breaks ties: 22 and 40 give -22040. This works because a worst frame is at most
                // kNever, 999. The minus gives earlier arrivals the larger key.
                keys[list.count] =
                    -runner.entry.bestFrame * (BallReachEntry::kNever + 1) - runner.entry.worstFrame;
                places[list.count++] = i;
            }
        SORT_shellpairs(std::span(keys).first(list.count), std::span(places).first(list.count));
        for (int i = 0; i < list.count; i++)
            list.places[i] = m_candidates[places[i]]->entry;
        return list;
    }

    const float m_highest = MATCHMATH_feetToUnits(float(VAR_getint("EVALBALL_MAX_PLAYABLE_HEIGHT")));
    const float m_bestSpeed = VAR_getfloat("EVALBALL_BESTCASESPEED");
    const float m_worstSpeed = VAR_getfloat("EVALBALL_WORSTCASESPEED");
    std::array<Runner, 22> m_runners;
    // These point into m_runners, so a search must not be copied or moved once it has begun.
    std::array<Runner*, 22> m_candidates{};
    int m_runnerCount = 0, m_candidateCount = 0;
    // Starts at the largest int, so that no frame is ruled out before somebody's worst is known.
    int m_earliestWorst = kUnreached;
};

// Tells whether the player only positions himself or runs, so that he can go for the ball instead.
bool isFreeToChase(const MatchPlayer& player)
{
    return player.task == Task::openPlay || player.task == Task::runToPoint ||
           player.task == Task::supportRun;
}

// With only a few players on the pitch, a ball can roll out where nobody gets to it within the horizon.
PlayerRef findNearestToSlowBall()
{
    constexpr float slow = 2;
    if (match().ball.horizontalSpeed > slow)
        return nullptr;
    NearestPlayer nearest;
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch().subspan(std::min(team.playerCount, 1)))
            if (const float distance = PLAYER_distanceTo(*player, match().ball.position);
                isFreeToChase(*player) && (!nearest || distance < nearest.distance))
                nearest = {player, distance};
    return nearest;
}

bool isKeeperOnHisWay(const MatchTeam& team)
{
    // A team without players gets a harmless task here, so that it does not hold up the search.
    const Task task = team.playerCount > 0 ? team.players[0]->task : Task::keeperAlert;
    return task == Task::keeperSave || task == Task::keeperRecover || task == Task::runTackle;
}

bool BESIM_needsBallReach()
{
    constexpr int reactionFrames = 5, lostCauseFrames = 45;
    const BallState& ball = match().ball;
    const PlayerRef control = ball.controlPlayer;
    // A ball that leaves the pitch within 45 frames is let go. The mark is only read if it is
    // valid.
    const bool leavesSoon =
        BALL_isFirstPathMarkValid() && ball.path.marks[PathMark::leftPitch] - ball.pathBase < lostCauseFrames;
    // A controlling player blocks the search if he is busy with the ball, but not if he is merely
    // positioning himself, running or on alert in goal.
    return match().state.playState == PlayState::open && !ball.possessor && !SETPIECE_anyFinishingRun() &&
           (!control || isFreeToChase(*control) || control->task == Task::keeperAlert) &&
           BALL_framesSinceKick() >= reactionFrames && !leavesSoon &&
           std::ranges::none_of(match().teams, isKeeperOnHisWay);
}

} // namespace

BallReachList AI_evaluateBallReach()
{
    return BallReachSearch().run();
}

void BESIM_updateFreeBall()
{
    if (!BESIM_needsBallReach())
        return;
    const MatchState& state = match().state;
    // By the laws of the game, the thrower may not touch the ball again before somebody else has.
    const PlayerRef thrower =
        state.previousPlayState == PlayState::throwIn ? state.lastRestartTaker : nullptr;
    const BallReachList list = AI_evaluateBallReach();
    // The list is in order of arrival, so the first who qualifies is taken, and at most one
    // reception starts per call.
    for (const BallReachEntry& entry : list.entries())
        if (entry.player != thrower && isFreeToChase(*entry.player))
            return AI_startReception(*entry.player);
    // The fallback is for an empty list only, not for one whose players were all passed over.
    if (const PlayerRef player = list.count == 0 ? findNearestToSlowBall() : nullptr)
        AI_startReception(*player);
}
