// The moment at which a shot is struck, by a human or by the computer: its final direction, speed, elevation
// and spin, and the computer's misses. Called at the touch frame of a powered kick.
#pragma once

#include "match/core/player.h"

// What the kicking move says about the shot.
enum ShotStyleFlag : std::uint32_t
{
    kShotDrivenHeader = 0x001, // comes with kShotHeader
    kShotPlaced = 0x002,
    kShotHeader = 0x004,
    kShotFirstTouch = 0x008,
    kShotPreferredFoot = 0x010,
    kShotSpinPositive = 0x020,
    kShotSpinNegative = 0x040,
    kShotLessSpin = 0x080,
    kShotOffBalance = 0x100, // a human's may be ballooned
    kShotSoft = 0x200
};

// Kicks the ball, lets the goalkeeper react and counts the shot. `aim` is the direction in which the move
// sends the ball, `direction` the one that was planned, `loft` the power from 0 to 1 and `style` a set of
// ShotStyleFlag.
void CPUAI_executeShot(MatchPlayer& shooter, float aim, float direction, float loft, std::uint32_t style);

// Describes a shot in GameEvent::kickMade.
enum ShotEventFlag : std::uint32_t
{
    kShotEventClose = 0x002,
    kShotEventLongOrTight = 0x008,
    kShotEventUnpressed = 0x020,
    kShotEventOffFrame = 0x100,
    kShotEventFarWide = 0x200
};
// Returns the ShotEventFlag bits of the shot that was just struck. Call it once for each shot.
std::uint32_t CPUAI_shotEventFlags(const MatchPlayer& shooter);
