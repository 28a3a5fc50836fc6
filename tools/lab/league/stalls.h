// Watches a match for what must never happen in it.
#pragma once

#include "match/core/refs.h"
#include "shell/clock.h"
#include "system/vector.h"

#include <array>

namespace Lab
{

// The match's clock runs on during cut-scenes and replays, but nobody can play.
bool isSceneOrReplayOn();

// Tells when a restart is never taken, so that a match stands still for ever. People in a practice may wait.
class RestartWatch
{
public:
    static constexpr const char* kFault = "a restart has waited for a minute";

    // Returns whether that has happened, not counting cut-scenes, replays and menus.
    bool isStuckAfterStep();

private:
    // For a person who presses nothing, the taker waits up to 25 s, and at a direct free kick up to 40 s.
    static constexpr int kLongestWait = 60 * kFramesPerSecond;
    int m_waitingSteps = 0;
};

class StallWatch
{
public:
    // A player has taken the ball from the other team. Returns whether that has happened six times in 3 s.
    bool onChangeOfSides();
    void onRebound(); // the ball has bounced off a body
    // Returns what is wrong in this step, or null.
    const char* afterStep();

private:
    // Tells when something happens six times within a time.
    class Series
    {
    public:
        bool isTooFast(int frames);

    private:
        static constexpr int kMany = 6;
        std::array<int, kMany> m_frames{}; // of the last times, the oldest at m_next
        std::size_t m_next = 0;
    };
    Series m_changes, m_rebounds;
    RestartWatch m_restarts;
    const char* m_pingPong = nullptr; // what was wrong since the last step
    PlayerRef m_lastHolder;
    Vector3 m_lastBall;
    int m_restingSteps = 0, m_keptSteps = 0;
};

} // namespace Lab
