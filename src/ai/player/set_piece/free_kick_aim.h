// How a direct free kick is aimed (the record is match().freeKickAim), and what launch follows from the aim.
#pragma once

#include "match/core/player.h"

// A direct free kick flies with constants of its own, so that it can dip behind the wall.
struct FreeKickFlight
{
    float dragXZ, dragY, gravity;
    float spin, speed;
};
FreeKickFlight SETPIECE_freeKickFlight(int location);

// How well the ball is struck.
struct FreeKickStrike
{
    int curl;          // -1 to the right, 0 none, 1 to the left
    bool overpowered;  // it flies over the bar
    bool wrongHeight;  // the aim's height does not suit the point at which the ball is struck
    float powerFactor; // 0 to 2; 1 is ideal
};

void SETPIECE_resetFreeKickAim(const MatchPlayer& taker);
// Runs one frame of a person's aiming and meter. Returns true when the third press has been made.
bool SETPIECE_freeKickAimStep(const MatchPlayer& taker, bool pressed);
void SETPIECE_computerFreeKickAim(const MatchPlayer& taker);
FreeKickStrike SETPIECE_freeKickPower(const MatchPlayer& taker, bool human);

struct FreeKickLaunch
{
    Vector3 velocity;
    float spin;
};
// The ball must have the constants of `flight` already.
FreeKickLaunch SETPIECE_freeKickVelocity(const MatchPlayer& taker, const FreeKickStrike& strike,
                                         const FreeKickFlight& flight);
