// The drills of `lab play` for balls that an opponent has kicked away or lost.

#include "lab/play/trial.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/core/movement.h"

namespace Lab
{
namespace
{

constexpr int kLongestFlight = 300; // frames

// Has an opponent clear the ball high to a steered man before the other goal, and returns him.
MatchPlayer& clearBallTo(Trial& trial)
{
    constexpr float apex = 500, ballAhead = 30;
    trial.clearPitch();
    MatchPlayer& striker = trial.place(Trial::mate(kRunner), {trial.draw(-300, 300), 0, 2000});
    MatchPlayer& defender = trial.place(Trial::opponent(kRunner), {trial.draw(-300, 300), 0, 2950}, 0.5f);
    trial.hold(defender);
    trial.steer(striker);
    BALL_reset(PLANE_offset(PLAYER_getPosition(defender), ballAhead, PLAYER_getFacing(defender)),
               KeepHolder::no);
    BALL_kickLob(PLAYER_getPosition(striker), apex, defender, 0, true);
    return striker;
}

// Returns whether the player plays the ball on before it has come to rest with him.
bool playsBallOn(Trial& trial, const MatchPlayer& player)
{
    const BallState& ball = match().ball;
    return trial.playUntil(kLongestFlight, [&] { return ball.lastKicker == player && !ball.possessor; });
}

// Presses shoot while an opponent's high ball is still on its way up.
bool shootsAtClearance(Trial& trial)
{
    constexpr int halfGauge = 15; // frames
    clearBallTo(trial);
    trial.play(int(trial.draw(20, 60)), {});
    trial.play(halfGauge, {trial.stickFor(0), Button::circle});
    return trial.playUntil(kLongestFlight, [] { return match().statistics.teams[0].shots > 0; });
}

// Presses pass as soon as he sees that an opponent has kicked the ball.
bool passesClearanceOn(Trial& trial)
{
    const MatchPlayer& player = clearBallTo(trial);
    trial.play(int(trial.draw(16, 24)), {});
    trial.play(Trial::kTapFrames, {trial.stickFor(0.5f), Button::cross});
    return playsBallOn(trial, player);
}

// Taps pass twice to change the player as an opponent kicks the ball. The man under it mustn't head it on.
bool changesAtClearance(Trial& trial)
{
    const MatchPlayer& player = clearBallTo(trial);
    const Hands tap{trial.stickFor(0.5f), Button::cross};
    trial.play(int(trial.draw(6, 8)), {});
    trial.play(Trial::kTapFrames, tap);
    trial.play(int(trial.draw(5, 8)), {});
    trial.play(Trial::kTapFrames, tap);
    return !playsBallOn(trial, player);
}

// Takes the ball off an opponent 25 to 40 yards from the goal, and shoots at once.
bool shootsWithWonBall(Trial& trial)
{
    constexpr float latest = 25; // frames
    trial.clearPitch();
    const Vector3 place = {trial.draw(-600, 600), 0, trial.draw(1400, 1900)};
    trial.giveBall(trial.place(Trial::opponent(kCarrier), place + Vector3{200, 0, 100}));
    trial.play(Trial::kTapFrames, {});
    trial.giveBall(trial.place(Trial::mate(kRunner), place));
    trial.play(int(trial.draw(0, latest)), {});
    return trial.kick({.stick = trial.stickFor(0), .buttons = Button::circle});
}

constexpr PlayDrill kWonBallDrills[] = {{"shot-at-clearance", shootsAtClearance, 90},
                                        {"pass-at-clearance", passesClearanceOn, 90},
                                        {"change-at-clearance", changesAtClearance, 80},
                                        {"shot-with-won-ball", shootsWithWonBall, 95}};

} // namespace

std::span<const PlayDrill> wonBallDrills()
{
    return kWonBallDrills;
}

} // namespace Lab
