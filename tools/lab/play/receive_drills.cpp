// The drills of `lab play` for buttons that are pressed before the ball arrives.

#include "lab/play/trial.h"
#include "match/control/handover.h"
#include "match/core/movement.h"

namespace Lab
{
namespace
{

// Waits until the ball seems to be that near to the steered player, who is the pass's receiver.
bool waitForBall(Trial& trial, const MatchPlayer& receiver, float near)
{
    constexpr int longestPass = 300;
    return trial.playUntil(longestPass,
                           [&]
                           {
                               return trial.sight().steered == PlayerRef(receiver).number() &&
                                      MATCHMATH_planarDistance(trial.sight().me(), trial.sight().ball) < near;
                           });
}

// Presses shoot while a cross comes down on a free man before the goal.
bool shootsAtCross(Trial& trial)
{
    constexpr int halfGauge = 15;
    const float side = trial.number % 3 ? 1 : -1;
    trial.clearPitch();
    trial.hold(trial.place(Trial::opponent(0), {2000, 0, 0}));
    dribbleFrom(trial, {side * 1600, 0, 2300});
    const MatchPlayer& striker = trial.place(Trial::mate(kRunner), {trial.draw(-300, 300), 0, 2450});
    trial.seat.forgetSights();
    return trial.kick({trial.stickAt(striker), Button::square}, 8) &&
           waitForBall(trial, striker, trial.draw(250, 800)) &&
           trial.kick({trial.stickFor(0), Button::circle}, halfGauge);
}

// Taps pass while the ball rolls to a man who stands. He must play it on, to the man meant.
bool passesOnRollingBall(Trial& trial)
{
    trial.clearPitch();
    dribbleFrom(trial, {0, 0, -500});
    const MatchPlayer& receiver =
        trial.place(Trial::mate(kRunner), {trial.draw(-300, 300), 0, 700}, trial.draw(0, 1));
    const float side = trial.number % 3 ? 1 : -1;
    const MatchPlayer& next = trial.place(Trial::mate(kRunner + 1), {side * 900, 0, trial.draw(400, 1000)});
    trial.seat.forgetSights();
    return trial.kick({trial.stickAt(receiver), Button::cross}) &&
           waitForBall(trial, receiver, trial.draw(200, 750)) &&
           trial.kick({trial.stickAt(next), Button::cross}) && trial.nextToTouch() == next;
}

// Taps pass twice in quick succession. Control must go to the receiver, and stay with him.
bool tapsPassTwice(Trial& trial)
{
    constexpr int longestPass = 300;
    trial.clearPitch();
    dribbleFrom(trial, {0, 0, -500});
    const MatchPlayer& receiver = trial.place(Trial::mate(kRunner), {trial.draw(-300, 300), 0, 700}, 0.5f);
    trial.place(Trial::mate(kRunner + 1), {trial.draw(500, 900), 0, 300});
    trial.seat.forgetSights();
    const float stick = trial.stickAt(receiver);
    const int secondTap = Trial::kTapFrames + int(trial.draw(2, 16));
    int frame = 0;
    const auto hands = [&]
    {
        const int sinceTap = frame < secondTap ? frame : frame - secondTap;
        frame++;
        return Hands{stick, sinceTap < Trial::kTapFrames ? Button::cross : 0};
    };
    return trial.playUntil(
               longestPass, [&] { return bool(receiver.controller); }, hands) &&
           trial.playUntil(
               longestPass, [&] { return !receiver.controller || match().ball.possessor == receiver; },
               hands) &&
           receiver.controller;
}

constexpr PlayDrill kReceiveDrills[] = {{"shot-at-cross", shootsAtCross, 75},
                                        {"pass-on", passesOnRollingBall, 80},
                                        {"double-tap", tapsPassTwice, 90}};

} // namespace

std::span<const PlayDrill> receiveDrills()
{
    return kReceiveDrills;
}

} // namespace Lab
