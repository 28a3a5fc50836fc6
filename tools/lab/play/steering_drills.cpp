// The drills of `lab play` for a player with the ball at rest or nearly so, who is steered another way. He
// must run there with it within a second.

#include "lab/play/trial.h"
#include "match/control/handover.h"
#include "match/core/movement.h"

namespace Lab
{
namespace
{

bool runsAsSteered(Trial& trial, const MatchPlayer& player, float heading)
{
    constexpr int second = 60, steadyFrames = 4;
    constexpr float running = 2, tolerance = 30.0f / 360;
    const float stick = trial.stickFor(heading);
    Vector3 before = PLAYER_getPosition(player);
    int steady = 0;
    const auto step = [&]
    {
        const Vector3 now = PLAYER_getPosition(player);
        const auto [distance, way] = PLANE_distanceheading(now, std::exchange(before, now));
        const bool obeys =
            distance > running && MATCHMATH_absWrapTurn(trial.sight().stickFor(way) - stick) < tolerance;
        steady = obeys ? steady + 1 : 0;
        return Hands{stick};
    };
    return trial.playUntil(
               second + steadyFrames, [&] { return steady == steadyFrames; }, step) &&
           match().ball.possessor == player;
}

// Lets go of the stick for half a second and pushes it back.
bool turnsAfterPause(Trial& trial)
{
    constexpr int halfASecond = 30;
    trial.clearPitch();
    const MatchPlayer& player = dribbleFrom(trial, {});
    trial.play(halfASecond, {});
    return runsAsSteered(trial, player, trial.draw(0.3f, 0.7f));
}

// Pushes the stick back or aside just after the first touch of a pass.
bool turnsAfterTrap(Trial& trial)
{
    constexpr int longestPass = 300;
    trial.clearPitch();
    dribbleFrom(trial, {0, 0, -500});
    const MatchPlayer& receiver =
        trial.place(Trial::mate(kRunner), {trial.draw(-300, 300), 0, trial.draw(300, 900)}, 0.5f);
    trial.seat.forgetSights();
    if (!trial.kick({trial.stickAt(receiver), Button::cross}) ||
        !trial.playUntil(longestPass, [&] { return match().ball.possessor == receiver; }))
        return false;
    trial.play(int(trial.draw(1, 12)), {});
    return runsAsSteered(trial, receiver, trial.draw(-0.25f, 0.25f));
}

bool runsAfterKickOff(Trial& trial)
{
    constexpr int longestWait = 2000;
    SeatSetUp setUp = trial.seat.setUp();
    setUp.period = match().state.periods[kFirstHalf].kickOffTeam;
    trial.seat.start(setUp);
    int frame = 0;
    return trial.playUntil(
               longestWait, [] { return match().state.playState == PlayState::open; },
               [&] {
                   return Hands{{}, frame++ / Trial::kTapFrames % 2 ? Button::cross : 0};
               }) &&
           runsAsSteered(trial, *CONTROL_findControlledPlayer(0), trial.draw(0, 1));
}

constexpr PlayDrill kSteeringDrills[] = {{"turn-after-pause", turnsAfterPause, 95},
                                         {"turn-after-trap", turnsAfterTrap, 95},
                                         {"run-after-kick-off", runsAfterKickOff, 95}};

} // namespace

std::span<const PlayDrill> steeringDrills()
{
    return kSteeringDrills;
}

} // namespace Lab
