// lab actors: a player runs with the ball, turns, cuts and stops.

#include "anim/actor/locomotion_tables.h"
#include "lab/actors/dribbler.h"

namespace Lab
{

using namespace Animation;

namespace
{

// Headings count full turns, so an eighth is 0.125, the 45 degrees that checkTurn prints for each.
constexpr float kEighth = 0.125f;
constexpr int kFramesForTurn = 150, kAttempts = 40;

// The Dribbler is built on this player, while stops() and leavesBallAlone() look him up here
// again. Both must mean the same one.
MatchPlayer& dribblingPlayer()
{
    return match().players[5];
}

void playDribble(Drill& drill, Trace& trace)
{
    Dribbler dribbler(drill, dribblingPlayer(), &trace);
    dribbler.begin({0, 0, -1200}, 0, kJog);
    dribbler.play(90);
    // The sum of the turns so far: 0.125, -0.125, 0.25, 0.75 and 1 in the five legs.
    float heading = 0;
    for (const int eighths : {1, -2, 3, 4, 2})
    {
        dribbler.steer(heading += kEighth * float(eighths), kJog);
        dribbler.play(100);
    }
    // The cut leads to 0.875, an eighth to the negative side, while the steering stays at 1.
    dribbler.node()->requestTurn(heading, heading - kEighth, false);
    dribbler.steer(heading, kJog);
    dribbler.play(100);
    for (const int eighths : {0, 1, 4})
    {
        dribbler.steer(heading += kEighth * float(eighths), kSprint);
        dribbler.play(110);
    }
    dribbler.steer(heading, 0);
    dribbler.play(180);
    dribbler.steer(heading + 2 * kEighth, kJog);
    dribbler.play(120);
}

// Starts a dribble in any direction and runs for a while, so that foot and distance to the ball vary.
float runUp(Drill& drill, Dribbler& dribbler, float speed)
{
    const float heading = drill.draw(-0.5f, 0.5f);
    // He starts 700 units behind the origin as seen in his direction, so the run leads towards the
    // middle whichever way he faces.
    dribbler.begin(MATCHMATH_fromHeading(heading, -700), heading, speed);
    dribbler.node()->setTurnLevel(int(drill.draw(0, 4)));
    dribbler.play(int(drill.draw(90, 150)));
    // Drops the touches of the run-up, so that moves[0] in the callers is the first move made
    // after their new order.
    dribbler.takeTouchedMoves();
    return heading;
}

// Every attempt must end in the new direction. Most must get there by the turn made for that angle; a player
// who is just about to push the ball takes a part of the angle with that push.
void checkTurn(Drill& drill, Findings& findings, Dribbler& dribbler, float speed, int eighths)
{
    const int cases = findings.cases(kAttempts);
    int turned = 0, withOwnMove = 0;
    for (int i = 0; i < cases; ++i)
    {
        const float turn = kEighth * float(eighths), heading = runUp(drill, dribbler, speed) + turn;
        dribbler.steer(heading, speed);
        dribbler.play(kFramesForTurn);
        const auto moves = dribbler.takeTouchedMoves();
        turned += dribbler.isDribblingTowards(heading, speed);
        // Only the first move counts. For two eighths its exit direction has to fall into the same
        // sector as 0.25.
        withOwnMove += !moves.empty() &&
                       ANIM_directionSector(ANIM_getExitDirection(*moves[0])) == ANIM_directionSector(turn);
    }
    findings.atLeast("turns by " + std::to_string(45 * eighths) + " degrees " +
                         (speed == kJog ? "at a jog" : "in a sprint"),
                     turned, cases);
    // Multiplies before it divides, to keep the integer exact for longer: 40 cases need 30, and 5
    // would need 3.
    findings.atLeast("  with the move for that angle", withOwnMove, cases * 3 / 4);
}

bool cuts(Drill& drill, Dribbler& dribbler, int side)
{
    const float heading = runUp(drill, dribbler, kJog), wanted = heading + kEighth * float(side);
    // The old heading stays in force until the node has taken up the request, so that the cut is
    // not mixed with a turn ordered by steer(). If the frames run out first, he is steered all the
    // same and the test of the category decides.
    dribbler.node()->requestTurn(heading, wanted, false);
    for (int frame = 0; frame < kFramesForTurn && dribbler.node()->hasMoveRequest(); ++frame)
        dribbler.play(1);
    dribbler.steer(wanted, kJog);
    dribbler.play(kFramesForTurn);
    const auto moves = dribbler.takeTouchedMoves();
    return dribbler.isDribblingTowards(wanted, kJog) && !moves.empty() &&
           moves[0]->category == kCategoryFeint && ANIM_getExitDirection(*moves[0]) * float(side) > 0;
}

bool stops(Drill& drill, Dribbler& dribbler, float speed)
{
    constexpr float kAtHisFeet = 48;
    dribbler.steer(runUp(drill, dribbler, speed), 0);
    dribbler.play(kFramesForTurn + 60);
    // Both speeds have to be exactly 0: a player or ball that still creeps counts as a failure.
    return PLAYER_getSpeed(dribblingPlayer()) == 0 && match().ball.horizontalSpeed == 0 &&
           MATCHMATH_planarDistance(PLAYER_getPosition(dribblingPlayer()), match().ball.position) <
               kAtHisFeet;
}

// Replaces the dribble just before a touch, with a long cross-fade.
bool leavesBallAlone(Drill& drill, Dribbler& dribbler)
{
    constexpr int kFade = 20;
    dribbler.steer(runUp(drill, dribbler, kJog) + 2 * kEighth, kJog);
    for (int frame = 0; frame < kFramesForTurn && dribbler.node()->getFramesLeft() != 2; ++frame)
        dribbler.play(1);
    // Read after the run and before the change of node, since the touches up to here are kicks
    // too. The old dribble then has the whole fade in which a late touch would raise the count.
    const int kicks = match().ball.kickCount;
    ACTOR_of(dribblingPlayer()).playMoveGroup(*ANIM_getLocomotionTables().runGroup, kFade);
    dribbler.play(kFade);
    return match().ball.kickCount == kicks;
}

void checkDribbling(Drill& drill, Findings& findings)
{
    Dribbler dribbler(drill, dribblingPlayer());
    const int cases = findings.cases(kAttempts);
    const auto expectAll = [&](std::string_view what, auto attempt)
    {
        int good = 0;
        for (int i = 0; i < cases; ++i)
            good += attempt();
        findings.atLeast(what, good, cases);
    };
    // A half turn ends in the same direction on either side, so there is no -4.
    for (const int eighths : {1, -1, 2, -2, 3, -3, 4})
        checkTurn(drill, findings, dribbler, kJog, eighths);
    // The figures cover everything this dribbler has done so far. This one has to be read before
    // the sprints, which would otherwise count as a jog.
    findings.atLeast("the ball's greatest distance at a jog, in units", dribbler.figures().farthestBall, 40);
    for (const int eighths : {1, -1, 4})
        checkTurn(drill, findings, dribbler, kSprint, eighths);
    expectAll("cuts to the left", [&] { return cuts(drill, dribbler, 1); });
    expectAll("cuts to the right", [&] { return cuts(drill, dribbler, -1); });
    expectAll("stops from a jog", [&] { return stops(drill, dribbler, kJog); });
    expectAll("stops from a sprint", [&] { return stops(drill, dribbler, kSprint); });
    expectAll("no touch once the dribble is replaced", [&] { return leavesBallAlone(drill, dribbler); });

    const DribbleFigures& figures = dribbler.figures();
    findings.atMost("the ball's greatest distance, in units", figures.farthestBall, 240);
    findings.atMost("frames in which anything but a kick moves the ball", figures.framesMovedByOther, 0);
    findings.atMost("cm from foot to ball at a touch (" + figures.worstMove + ")",
                    figures.largestFootGap * 100, 15);
}

const ActorScene kDribbleScene("dribble",
                               "turns with the ball, a cut, a sprint with two turns, a stop and a new start",
                               playDribble);
const ActorCheck kDribbleCheck("dribbling", checkDribbling);

} // namespace

} // namespace Lab
