// The drills of `lab play` for buttons that are pressed before the ball arrives.

#include "lab/play/trial.h"
#include "match/control/handover.h"
#include "match/core/commands.h"
#include "match/core/events.h"
#include "match/core/movement.h"
#include "match/flow/flow_state.h"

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

// Presses shoot right after a pass, for the man before the goal.
bool shootsAfterPass(Trial& trial)
{
    constexpr int halfGauge = 15, longestPass = 300; // frames
    const float goalLine = match().pitch.halfLength;
    trial.clearPitch();
    trial.hold(trial.place(Trial::opponent(0), {2000, 0, 0}));
    dribbleFrom(trial, {trial.draw(-800, 800), 0, goalLine - 2600});
    const int sprint = trial.number % 3 ? Button::R1 : 0;
    trial.play(30, {trial.stickFor(0), sprint});
    const MatchPlayer& striker =
        trial.place(Trial::mate(kRunner), {trial.draw(-300, 300), 0, goalLine - 750});
    trial.seat.forgetSights();
    trial.play(Trial::kTapFrames, {trial.stickAt(striker), Button::cross | sprint});
    trial.play(int(trial.draw(1, 15)), {trial.stickAt(striker), sprint});
    trial.play(halfGauge, {trial.stickFor(0), Button::circle | sprint});
    return trial.playUntil(longestPass, [] { return match().statistics.teams[0].shots > 0; });
}

// Passes to the man before the empty goal and shoots right away, with the arrow of the pass still down.
bool scoresAfterSquarePass(Trial& trial)
{
    constexpr int halfGauge = 15, longestPass = 300; // frames
    const float side = trial.number % 3 ? 1 : -1, goalLine = match().pitch.halfLength;
    trial.clearPitch();
    trial.hold(trial.place(Trial::opponent(0), {2000, 0, 0}));
    dribbleFrom(trial, {side * trial.draw(400, 900), 0, goalLine - 1100});
    const MatchPlayer& striker =
        trial.place(Trial::mate(kRunner), {trial.draw(-150, 150), 0, goalLine - 650});
    trial.seat.forgetSights();
    const float stick = trial.stickAt(striker);
    trial.play(Trial::kTapFrames, {stick, Button::cross});
    trial.play(int(trial.draw(1, 30)), {stick});
    trial.play(halfGauge, {stick, Button::circle});
    return trial.playUntil(
        longestPass, [] { return match().statistics.teams[0].goals > 0; }, [&] { return Hands{stick}; });
}

// Crosses, and presses shoot right away. The man before the goal must shoot.
bool shootsAfterCross(Trial& trial)
{
    constexpr int longestCross = 300; // frames
    const float side = trial.number % 3 ? 1 : -1, goalLine = match().pitch.halfLength;
    trial.clearPitch();
    trial.hold(trial.place(Trial::opponent(0), {2000, 0, 0}));
    dribbleFrom(trial, {side * 1600, 0, goalLine - 1200});
    const MatchPlayer& striker =
        trial.place(Trial::mate(kRunner), {trial.draw(-300, 300), 0, goalLine - trial.draw(550, 750)});
    trial.seat.forgetSights();
    trial.play(8, {trial.stickAt(striker), Button::square});
    trial.play(int(trial.draw(1, 30)), {trial.stickAt(striker)});
    trial.play(int(trial.draw(5, 30)), {trial.stickFor(0), Button::circle});
    return trial.playUntil(longestCross, [] { return match().statistics.teams[0].shots > 0; });
}

// Lobs to a man, and taps lob again before the ball has come down to him. He must play it on with his first
// touch.
bool playsHighBallOn(Trial& trial)
{
    constexpr int halfGauge = 9, longestFlight = 300; // frames
    constexpr int launchesOfKick = 2;                 // a trap before it would be a further one
    const float side = trial.number % 3 ? 1 : -1;
    trial.clearPitch();
    dribbleFrom(trial, {-side * 500, 0, 300});
    const MatchPlayer& winger =
        trial.place(Trial::mate(kRunner), {side * trial.draw(700, 1000), 0, trial.draw(600, 1000)});
    trial.seat.forgetSights();
    if (!trial.kick({trial.stickAt(winger), Button::square}, halfGauge))
        return false;
    const BallState& ball = match().ball;
    const int lob = ball.kickCount;
    trial.play(int(trial.draw(1, 50)), {});
    trial.play(Trial::kTapFrames, {trial.stickFor(0), Button::square});
    return trial.playUntil(longestFlight,
                           [&] { return ball.lastKicker == winger && ball.possessor != winger; }) &&
           ball.kickCount <= lob + launchesOfKick;
}

// Means to tap pass, and touches lob at about the same time. The receiver must keep the ball.
bool passesTouchingLob(Trial& trial)
{
    constexpr int longestPass = 300, afterwards = 60; // frames
    trial.clearPitch();
    dribbleFrom(trial, {0, 0, -500});
    const MatchPlayer& receiver = trial.place(Trial::mate(kRunner), {trial.draw(-300, 300), 0, 700}, 0.5f);
    trial.seat.forgetSights();
    const float stick = trial.stickAt(receiver);
    trial.play(int(trial.draw(1, 4)), {stick, Button::cross});
    trial.play(int(trial.draw(4, 7)), {stick, Button::cross | Button::square});
    const auto hasBall = [&] { return match().ball.possessor == receiver; };
    if (!trial.playUntil(longestPass, hasBall))
        return false;
    trial.play(afterwards, {});
    return hasBall();
}

// Taps pass, and calls for a run at once. The pass must be played, and the passer must run on for the return.
bool runsOnAfterPass(Trial& trial)
{
    constexpr int longestWait = 120; // frames
    trial.clearPitch();
    const MatchPlayer& passer = dribbleFrom(trial, {0, 0, -500});
    const MatchPlayer& receiver =
        trial.place(Trial::mate(kRunner), {trial.draw(-300, 300), 0, 700}, trial.draw(0, 1));
    trial.seat.forgetSights();
    trial.play(Trial::kTapFrames, {trial.stickAt(receiver), Button::cross});
    trial.play(int(trial.draw(1, 20)), {trial.stickAt(receiver)});
    trial.play(Trial::kTapFrames, {trial.stickAt(receiver), Button::L2});
    return trial.playUntil(longestWait, [&] { return passer.task == Task::runToPoint; }) &&
           trial.nextToTouch() == receiver;
}

// Presses three times in quick succession: the first man passes to the second, who passes on to the third,
// who must shoot.
bool playsCombination(Trial& trial)
{
    constexpr int quarterGauge = 9, longestWait = 400; // frames
    const float side = trial.number % 3 ? 1 : -1, goalLine = match().pitch.halfLength;
    trial.clearPitch();
    trial.hold(trial.place(Trial::opponent(0), {2000, 0, 0}));
    dribbleFrom(trial, {0, 0, goalLine - 2000});
    const MatchPlayer& second = trial.place(Trial::mate(kRunner), {0, 0, goalLine - 900}, 0.5f);
    const MatchPlayer& third =
        trial.place(Trial::mate(kRunner + 1), {side * trial.draw(600, 800), 0, goalLine - 850});
    trial.seat.forgetSights();
    trial.play(Trial::kTapFrames, {trial.stickAt(second), Button::cross});
    trial.play(int(trial.draw(3, 20)), {trial.stickAt(second)});
    trial.play(Trial::kTapFrames, {trial.stickFor(side * 0.25f), Button::cross});
    trial.play(int(trial.draw(3, 20)), {trial.stickFor(side * 0.25f)});
    trial.play(quarterGauge, {trial.stickFor(0), Button::circle});
    return trial.playUntil(longestWait, [] { return match().statistics.teams[0].shots > 0; }) &&
           match().ball.lastKicker == third;
}

// Pauses the match, and goes on as the menu does, which changes the sides anew. `closing` is the button that
// chooses "Resume" and is still down then.
bool pauseMatch(Trial& trial, int held, int closing)
{
    constexpr int longestWait = 30, pauseFrames = 20;
    const auto isPaused = [] { return bool(match().flow.screen); };
    if (!trial.playUntil(longestWait, isPaused, [&] { return Hands{{}, held | Button::start}; }))
        return false;
    trial.play(pauseFrames, {{}, held});
    trial.step({{}, held | closing});
    EVENT_post(GameEvent::matchScreenClosed, ScreenEvent{*match().flow.screen});
    AICMD_recordSides();
    AICMD_endFrame();
    return true;
}

// Chooses "Resume" with cross, which is also pass. The man on the ball must keep it.
bool keepsBallAfterPause(Trial& trial)
{
    constexpr int longPress = 6, second = 60; // frames
    trial.clearPitch();
    const MatchPlayer& player = dribbleFrom(trial, {0, 0, -500});
    if (!pauseMatch(trial, 0, Button::cross))
        return false;
    trial.play(longPress, {{}, Button::cross});
    trial.play(second, {});
    return match().ball.possessor == player && player.controller;
}

// Holds a shot while somebody pauses the match. It must be played afterwards.
bool shootsAfterPause(Trial& trial)
{
    constexpr int quarterGauge = 9, longestWait = 120; // frames
    trial.clearPitch();
    dribbleFrom(trial, {trial.draw(-300, 300), 0, match().pitch.halfLength - 1200});
    trial.play(quarterGauge, {trial.stickFor(0), Button::circle});
    if (!pauseMatch(trial, Button::circle, 0))
        return false;
    trial.play(quarterGauge, {trial.stickFor(0), Button::circle});
    return trial.playUntil(longestWait, [] { return match().statistics.teams[0].shots > 0; });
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
                                        {"shot-after-pass", shootsAfterPass, 90},
                                        {"goal-after-pass", scoresAfterSquarePass, 90},
                                        {"shot-after-cross", shootsAfterCross, 90},
                                        {"lob-after-lob", playsHighBallOn, 85},
                                        {"two-buttons", passesTouchingLob, 90},
                                        {"run-after-pass", runsOnAfterPass, 90},
                                        {"pass-on", passesOnRollingBall, 80},
                                        {"double-tap", tapsPassTwice, 90},
                                        {"combination", playsCombination, 90},
                                        {"resume", keepsBallAfterPause, 100},
                                        {"shot-over-pause", shootsAfterPause, 90}};

} // namespace

std::span<const PlayDrill> receiveDrills()
{
    return kReceiveDrills;
}

} // namespace Lab
