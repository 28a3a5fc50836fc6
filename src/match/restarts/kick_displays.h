// What the takers of set pieces show on the HUD while they prepare their kick.
#pragma once

#include "system/state_hash.h"
#include "system/vector.h"

enum class MeterPhase : std::uint8_t
{
    none, // the computer takes the kick, or it is under way
    aiming,
    rising,
    falling,
    done
};

// The aim and the three-press meter of a direct free kick. The meter's values run from 0 to 100.
struct FreeKickAim
{
    MeterPhase phase = MeterPhase::none;
    int team = 0;
    Vector3 aimPoint;                  // in the plane of the goal
    float power = 0;                   // the moving value
    float lockedPower = 0;             // where the second press stopped it
    float accuracyMark = 0;            // where the third press stopped it
    float lowMark = 0, sweetWidth = 0; // the zone for the third press
    float targetPower = 0;             // more than this overhits the kick
    float opacity = 0;                 // of the display, 0 to 1
    float curlX = 0, curlY = 0;        // where the ball is struck: -100 to 100 across, 0 to 100 downwards
    float distance = 0;                // from the ball to the aim point

    void addTo(StateHash& hash) const
    {
        hash.add(phase, team, aimPoint, power, lockedPower, accuracyMark, lowMark, sweetWidth, targetPower,
                 opacity, curlX, curlY, distance);
    }
};

enum class CountdownOwner : std::uint8_t
{
    none,
    neutral,
    team0,
    team1
};

// The time left until a set play's ball is struck.
struct KickCountdown
{
    CountdownOwner owner = CountdownOwner::none;
    float percent = 0;

    void addTo(StateHash& hash) const { hash.add(owner, percent); }
};
