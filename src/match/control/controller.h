// One of the 20 controllers that people can play with. Each steers one player at most. Angles are in turns.
#pragma once

#include "input/snapshot.h"
#include "match/control/button_state.h"
#include "match/line_up/positions.h"

// The situation of the controlled player, which decides what each button does.
enum class ControlContext : std::int8_t
{
    none = -1, // no button works
    ballCarrier = 0,
    looseBall = 1, // high in the air
    defending = 2,
    supporting = 3,
    restartTaker = 4,
    shortFreeKick = 5,
    penalty = 6,
    restartMate = 7,
    keeperWithBall = 9,
    receiverChoice = 10,
    setPlay = 11
};

// The values of the setting PAD_STYLE.
enum class PadLayout : std::uint8_t
{
    classic,
    flickStick // the second stick plays the first touch, and some buttons change places
};

// Where the person points; see aim.h.
struct StickAim
{
    int x = 0, y = 0;   // the stick's deflection
    int framesLess = 0; // for how long the stick has been pushed clearly less far than that

    void addTo(StateHash& hash) const { hash.add(x, y, framesLess); }
};

// What the person has last asked for with a kick button.
struct KickRequest
{
    PlayerRef kicker;
    ButtonKey key{};
    int frame = 0;                // of the press
    std::optional<float> heading; // where he pointed
    bool ignoresArrow = false;    // a shot at the goal: the arrow was still down from the pass before it

    void addTo(StateHash& hash) const { hash.add(kicker, key, frame, heading, ignoresArrow); }
};

struct MatchController
{
    PlayerRef player;
    std::array<bool, kPositionGroups> lockedGroups{}; // it never takes over a player of these groups
    PadLayout layout = PadLayout::classic;

    // The pad's values in this frame and in the last one.
    std::array<PadSnapshot, 2> snapshots;
    int current = 0; // which of the two is this frame's

    float stickMagnitude = 0;
    float stickAngle = 0;     // as the stick is held
    float stickDirection = 0; // as a heading on the pitch
    StickAim aim;
    float forcedDirection = 0;
    int forcedEndFrame = 0;      // the forced direction replaces the stick's before this frame
    float smoothedDirection = 0; // follows small changes of the target direction slowly, large ones at once
    float targetDirection = 0, previousDirection = 0;
    int directionChangeFrame = 0;

    int moveFrame = 0;           // in which it last moved to another player
    bool movedByTactics = false; // that move was a switch to the best defender
    int manualSwitchFrame = 0;   // in which the human last asked for such a switch
    int switchCycle = 0;         // 0 to 2: repeated requests weigh the candidates differently

    ControlContext context = ControlContext::ballCarrier;
    ButtonStateList buttons;
    KickRequest lastKick;

    const PadSnapshot& now() const { return snapshots[current]; }
    const PadSnapshot& before() const { return snapshots[1 - current]; }
    void lockGroup(PositionGroup group) { lockedGroups[std::size_t(group)] = true; }
    bool mayTake(int position) const { return !lockedGroups[std::size_t(LINEUP_groupOf(position))]; }

    void addTo(StateHash& hash) const
    {
        hash.add(player, lockedGroups, layout, snapshots, current, stickMagnitude, stickAngle, stickDirection,
                 aim, forcedDirection, forcedEndFrame, smoothedDirection, targetDirection, previousDirection,
                 directionChangeFrame, moveFrame, movedByTactics, manualSwitchFrame, switchCycle, context,
                 buttons, lastKick);
    }
};
