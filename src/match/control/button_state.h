// The state of one button of a match controller: the action that a press has started, while it runs.
#pragma once

#include "match/core/refs.h"

#include <optional>

// The values are bits, so that a mask can name several buttons.
enum class ButtonKey : std::uint8_t
{
    square = 1,
    cross = 2,
    circle = 4,
    L2 = 8,
    triangle = 16,
    R1 = 32,
    L1 = 64,
    R2 = 128
};

inline bool CONTROL_isShoulderButton(ButtonKey key)
{
    return key == ButtonKey::L1 || key == ButtonKey::L2 || key == ButtonKey::R1 || key == ButtonKey::R2;
}

// A point in the goal mouth, in pitch units: x from the goal's centre, y from the ground.
struct PenaltyAim
{
    float x = 0, y = 0;
};

struct ButtonState;
// Runs once a frame from the press on, and returns true when the action is finished.
using ButtonHandler = bool (*)(ButtonState& button, bool down);

// What a press installs on a button: how it is followed, and what it starts in the end.
struct ButtonBinding
{
    ButtonHandler handler = nullptr;
    void (*action)(MatchPlayer&) = nullptr;
    void (*holdAction)(MatchPlayer&) = nullptr;              // of CONTROL_tapOrHoldHandler
    void (*aimedAction)(MatchPlayer&, PenaltyAim) = nullptr; // of POWERUP_penaltyGaugeHandler
};

struct ButtonState
{
    ButtonKey key{};
    bool skip = false; // the button is ignored for one frame
    bool wasDown = false;
    bool closedMenu = false;               // pressed in a menu over the match, and still down
    ButtonBinding binding;                 // without a handler no action is running
    PlayerRef player;                      // whom the action works on
    PlayerRef sender;                      // whose kick brings the ball that the press is meant for
    bool waits = false;                    // the person has done his part, and the action is not possible yet
    std::optional<float> heading;          // of a kick: where he pointed then
    int pressFrame = 0;                    // the match frame that the person saw at the press
    std::optional<int> tackleFrame;        // in which it last asked for a tackle
    int heldFrames = 0;                    // since the press, until the action waits
    int charge = 0;                        // of a power gauge
    std::int64_t aimSumX = 0, aimSumY = 0; // of the penalty gauge: the stick's deflections, 16 fraction bits

    void addTo(StateHash& hash) const
    {
        hash.add(key, skip, wasDown, closedMenu, binding.handler != nullptr, player, sender, waits, heading,
                 pressFrame, tackleFrame, heldFrames, charge, aimSumX, aimSumY);
    }
};

// In the order of their values in a PadSnapshot.
struct ButtonStateList
{
    std::array<ButtonState, 8> entries = {{{ButtonKey::triangle},
                                           {ButtonKey::circle},
                                           {ButtonKey::cross},
                                           {ButtonKey::square},
                                           {ButtonKey::L2},
                                           {ButtonKey::R1},
                                           {ButtonKey::L1},
                                           {ButtonKey::R2}}};

    void addTo(StateHash& hash) const { hash.add(entries); }
};
