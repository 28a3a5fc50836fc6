// The moment in which a planned kick leaves the foot or the head.
#pragma once

#include "ai/player/receive/receive_plan.h"

// Bits of PlayEvent::subKind in GameEvent::kickMade, beside the KickKind.
enum TouchFlag : std::uint32_t
{
    kTouchInAir = 0x008, // by the head, or by the foot with one of the next two
    kTouchOverheadKick = 0x010,
    kTouchBackHeel = 0x400,
    kTouchDivingHeader = 0x800,
    kTouchVolley = 0x1000
};
inline bool AI_isHeader(std::uint32_t touchFlags)
{
    return touchFlags & kTouchInAir && !(touchFlags & (kTouchOverheadKick | kTouchVolley));
}
// Bits of PlayEvent::flags for a shot, beside those of CPUAI_shotEventFlags.
enum ShotLineFlag : std::uint32_t
{
    kShotLineAtKeeper = 0x04,
    kShotLineAwayFromKeeper = 0x10
};

// Kicks the ball as the plan says, sends the receiver on his way and ends the kicker's possession. The plan
// is a copy, because the kicker's own ends with his task.
void AI_performTouch(MatchPlayer& player, ReceivePlan plan);
// Tells the commentary, the sound and the tracker of a player's first touch. Later ones are not reported.
void AI_recordDribbleTouch(const MatchPlayer& player, const ReceivePlan& plan);
