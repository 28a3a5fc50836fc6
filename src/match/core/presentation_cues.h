// The codes of GameEvent::presentationCue. Cut-scenes post them (content/scenes names them), and the
// commentary, the crowd and the match's screens answer.
#pragma once

#include <cstdint>

enum PresentationCue : std::int32_t
{
    kIntroductionCue = 0,
    kYellowCardCue = 1,
    kRedCardCue = 2,
    kTrophyCue = 3,
    kFirstRemarkCue = 4, // the commentator's, on what the scene shows
    kLastRemarkCue = 33,
    kCheerCue = 34,
    kBoosCue = 35,

    // These last, and the next code ends each of them. The loud ones are made by a larger group.
    kCheeringCue = 36,
    kLoudCheeringCue = 38,
    kAngerCue = 40,
    kLoudAngerCue = 42,
    kArguingCue = 44,
    kLoudArguingCue = 46,
    kRejoicingCue = 48,
    kLoudRejoicingCue = 50,
    kTunnelCue = 52,
    kHomeAnthemCue = 54,
    kAwayAnthemCue = 56,
    kOneAnthemCue = 58, // of a side that has one
    kFirstLastingCue = kCheeringCue,
    kLastCue = kOneAnthemCue + 1
};
