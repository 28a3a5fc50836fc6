// Per-team feedback for pads and HUD: the power gauge of the next kick, and the pulse near the opponents'
// goal.
#pragma once

#include "match/core/refs.h"
#include "system/state_hash.h"

enum class GaugeKind : std::uint8_t
{
    none = 0,
    highBall = 1,
    pass = 2,
    shot = 4
};

// The power of a side's next kick while the button is held.
struct TeamGaugeRecord
{
    bool active = false;
    GaugeKind kind = GaugeKind::none;
    float value = 0;
    float shownValue = 0; // kept after the button is released, until POWERUP_takeShownValue() reads it
    bool consumed = true;

    PlayerRef lastKicker;
    int lastKickFrame = 0;
    float lastKickValue = 0;

    void addTo(StateHash& hash) const
    {
        hash.add(active, kind, value, shownValue, consumed, lastKicker, lastKickFrame, lastKickValue);
    }
};
// Returns the gauge value that was shown last and marks it as consumed.
float POWERUP_takeShownValue(int team);

enum class CueMode : std::uint8_t
{
    none,
    pulse, // near the other goal, or while a shot is charged
    passGauge,
    highBallGauge
};

struct TeamCueState
{
    float flash = 0; // 1 with a new gauge value, then fading
    float ramp = 0;  // 0..1, rises near the other goal
    float gauge = 0; // the last gauge value, until the flash has faded
    float pulse = 0; // the share of a shot's gauge that overhits it
    CueMode mode = CueMode::none;
    bool human = false;
    int end = 0;
    bool attackingZone = false;

    void addTo(StateHash& hash) const
    {
        hash.add(flash, ramp, gauge, pulse, mode, human, end, attackingZone);
    }
};
const TeamCueState& AIMSG_teamCue(int team);
void AIMSG_resetTeamCues();
void BESIM_updatePadFeedback(); // once a step
