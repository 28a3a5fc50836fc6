// The part of the human controls' state that belongs to no single controller.
#pragma once

#include "match/core/refs.h"

#include <string_view>

// How the taker of a throw-in aims; the scene draws an indicator from it. Angles are in turns.
struct RestartAimState
{
    PlayerRef aimingPlayer;
    float heading = 0;
    float curl = 0;
    float elevation = 0;
    float indicatorScale = 0; // 65536 is the full size

    void addTo(StateHash& hash) const { hash.add(aimingPlayer, heading, curl, elevation, indicatorScale); }
};

// A hint about the buttons. It stays until the next one; its reader checks the duration.
struct ControlPrompt
{
    int shownFrame = 0;
    int duration = 0; // in frames
    std::array<char, 72> characters{};

    std::string_view text() const { return characters.data(); }

    void addTo(StateHash& hash) const { hash.add(shownFrame, duration, characters); }
};

// Sniper mode: the human on the ball picks one of three highlighted team-mates for the next pass.
struct SniperState
{
    static constexpr int kCandidates = 3;
    static constexpr int kNone = -1; // as an index or a frame

    bool active = false;
    std::array<PlayerRef, kCandidates> candidates;
    int firstShown = kNone, selected = kNone;
    PlayerRef owner;
    int startFrame = kNone, selectFrame = kNone, steerFrame = kNone;
    Vector3 aimPoint; // where the selected team-mate's run is steered
    float runSpeed = 0;

    void addTo(StateHash& hash) const
    {
        hash.add(active, candidates, firstShown, selected, owner, startFrame, selectFrame, steerFrame,
                 aimPoint, runSpeed);
    }
};

struct ControlState
{
    float snapAngle = 0;        // DIGITAL_SNAPTOANGLE, in turns
    int stopThreshold = 0;      // PAD_STOP_THRESHOLD, in frames
    bool firstTimeKick = false; // a gauge was released early because the pass was about to arrive
    RestartAimState restartAim;
    ControlPrompt prompt;
    SniperState sniper;

    void addTo(StateHash& hash) const
    {
        hash.add(snapAngle, stopThreshold, firstTimeKick, restartAim, prompt, sniper);
    }
};
