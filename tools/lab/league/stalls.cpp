#include "lab/league/stalls.h"

#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/core/movement.h"
#include "match/flow/flow_state.h"

namespace Lab
{
namespace
{

// Players run on a little beyond the lines, but not into the stands.
bool isAnybodyAstray()
{
    constexpr float kSurround = 1000;
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
            if (!AI_isInsidePitch(PLAYER_getPosition(*player), -kSurround))
                return true; // a position that is no number is not inside either
    return false;
}

} // namespace

bool isSceneOrReplayOn()
{
    return MATCH_hooks.cutScenes.state() != CutSceneState::idle || match().flow.highlightPlays;
}

bool RestartWatch::isStuckAfterStep()
{
    const PlayState play = match().state.playState;
    if (play == PlayState::open || play == PlayState::shootoutKickInPlay || match().state.isPractice())
        m_waitingSteps = 0;
    else if (!isSceneOrReplayOn() && !match().flow.screen)
        m_waitingSteps++;
    return m_waitingSteps > kLongestWait;
}

bool StallWatch::Series::isTooFast(int frames)
{
    const int now = match().state.clock.frame;
    const int sixthLast = std::exchange(m_frames[m_next++ % kMany], now);
    return sixthLast > 0 && now - sixthLast < frames;
}

bool StallWatch::onChangeOfSides()
{
    return m_changes.isTooFast(3 * kFramesPerSecond);
}

void StallWatch::onRebound()
{
    if (m_rebounds.isTooFast(kFramesPerSecond / 2) && match().state.playState == PlayState::open)
        m_pingPong = "the ball has bounced off bodies six times in half a second";
}

const char* StallWatch::afterStep()
{
    constexpr int kLongestRest = 5 * kFramesPerSecond, kLongestHold = 30 * kFramesPerSecond;
    const BallState& ball = match().ball;
    const bool open = match().state.playState == PlayState::open;
    m_restingSteps = open && !ball.possessor && ball.position == m_lastBall ? m_restingSteps + 1 : 0;
    m_keptSteps = open && ball.possessor && ball.possessor == m_lastHolder ? m_keptSteps + 1 : 0;
    m_lastBall = ball.position;
    m_lastHolder = ball.possessor;
    if (m_restarts.isStuckAfterStep())
        return RestartWatch::kFault;
    if (m_restingSteps > kLongestRest)
        return "the ball has lain untouched for 5 s";
    if (m_keptSteps > kLongestHold)
        return "one player has kept the ball for 30 s";
    if (const char* what = std::exchange(m_pingPong, nullptr))
        return what;
    if (open && isAnybodyAstray())
        return "a player has left the ground, or has a position that is no number";
    return nullptr;
}

} // namespace Lab
