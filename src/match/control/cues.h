// What each side's pads let people feel and the display repeats: a kick whose power was chosen, the other
// goal near.
#pragma once

#include "match/core/refs.h"
#include "system/state_hash.h"

// The power of a side's next kick while the button is held.
struct TeamGaugeRecord
{
    bool active = false;
    int kind = 0; // 1 pass, 2 high ball, 4 shot
    float value = 0;
    float shownValue = 0; // stays after the button is let go until somebody has taken it
    bool consumed = true;

    PlayerRef lastKicker;
    int lastKickFrame = 0;
    float lastKickValue = 0;

    void addTo(StateHash& hash) const
    {
        hash.add(active, kind, value, shownValue, consumed, lastKicker, lastKickFrame, lastKickValue);
    }
};
// The value that was shown last, once.
float POWERUP_takeShownValue(int team);

struct TeamCueState
{
    float flash = 0; // 1 with a new gauge value, then fading
    float ramp = 0;  // 0..1, rises near the other goal
    float gauge = 0;
    float pulse = 0;
    int mode = 0; // 0 nothing, 1 pulse, 2 and 3 by the gauge's kind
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
