// Planned runs to a point: the scene "arrive", and the check that plans are kept.

#include "anim/node/targeted_move_node.h"
#include "lab/actors/actor_lab.h"

namespace Lab
{

using namespace Animation;

namespace
{

NodeRef<TargetedMoveNode> makeMove()
{
    return ANIM_allocNode<TargetedMoveNode>(*ANIM_findMoveGroup("PLAYER_MARKING_MG"));
}

MoveRequest requestFor(const VORNActor& actor, Vector3 target, LocomotionState end, float duration)
{
    const PlaneHeading way = PLANE_distanceheading(target, actor.getPosition());
    return {.start = {actor.getFacing(), actor.getNodeFacing(), actor.getPhase(), actor.getSpeed()},
            .end = end,
            .distance = way.distance,
            .heading = way.heading,
            .duration = duration};
}

void playArrive(Drill& drill, Trace& trace)
{
    struct Stop
    {
        Vector3 target;
        float degrees, speed, duration;
        const char* kick = nullptr;
    };
    constexpr Stop kStops[] = {{{300, 0, -500}, -45, 6, 0},
                               {{-200, 0, -700}, 0, 3, 130},
                               {{-100, 0, 0}, 90, 0, 0, "J_SHOT_0_RF"},
                               {{200, 0, 600}, 180, 0, 0}};
    MatchPlayer& player = match().players[5];
    VORNActor& actor = ACTOR_of(player);
    drill.place(player, {0, 0, -1100}, 0);
    for (const Stop& stop : kStops)
    {
        const float facing = stop.degrees / 360;
        const MoveRequest request =
            requestFor(actor, stop.target, {facing, facing, 0, stop.speed}, stop.duration);
        const auto move = makeMove();
        stop.kick ? move->planIntoSequence(*ANIM_findSequence(stop.kick), request)
                  : move->initMoveRequest(request);
        actor.setNode(move, actor.getFacing(), 4);
        actor.setMoveTarget(PLANE_offset(stop.target, 1000, facing), false);
        actor.setTargetFacing(facing);
        actor.setSpeed(stop.speed);
        trace.mark(stop.target);
        for (int framesAfter = 0; framesAfter < 15; framesAfter += actor.isInLocomotion() || actor.isIdling())
        {
            drill.step();
            trace.record(player, &actor.currentNode() == move.get() ? "targeted move" : "");
        }
    }
}

struct PlanErrors
{
    int plans = 0;
    float position = 0, frames = 0, stride = 0;
};

void tryDrawnMove(Drill& drill, MatchPlayer& player, PlanErrors& worst)
{
    const auto drawSpeed = [&] { return std::max(drill.draw(-2, 8), 0.0f); };
    VORNActor& actor = ACTOR_of(player);
    drill.place(player, {500, 0, 0}, drill.draw(0, 1));
    actor.currentNode().as<LocomotionNode>()->setSpeed(drawSpeed());
    const Vector3 target =
        PLANE_offset(actor.getPosition(), drill.draw(0, 1) * drill.draw(0, 900), drill.draw(0, 1));
    const float direction = drill.draw(-0.5f, 0.5f);
    const LocomotionState end{direction + drill.draw(-0.2f, 0.2f), direction, drill.draw(0, 1), drawSpeed()};
    const float duration = drill.draw(0, 1) < 0.5f ? 0 : drill.draw(30, 200);
    const auto move = makeMove();
    if (!move->initMoveRequest(requestFor(actor, target, end, duration)))
        return;

    constexpr int kMostFrames = 1000;
    actor.setNode(move, actor.getFacing(), 4);
    int frames = 0;
    for (; move->getTimeLeft() > 0 && frames < kMostFrames; frames++)
    {
        const Vector3 before = actor.getPosition();
        drill.step();
        worst.stride = std::max(worst.stride, MATCHMATH_planarDistance(before, actor.getPosition()));
    }
    worst.plans++;
    worst.position = std::max(worst.position, MATCHMATH_planarDistance(actor.getPosition(), target));
    worst.frames =
        std::max(worst.frames, std::fabs(float(frames) - (duration > 0 ? duration : move->getDuration())));
}

void checkTargetedMoves(Drill& drill, Findings& findings)
{
    PlanErrors worst;
    const int moves = findings.cases(1000);
    for (int i = 0; i < moves; i++)
        tryDrawnMove(drill, match().players[5], worst);
    findings.atLeast("share of the requests that have a plan", double(worst.plans) / moves, 0.7);
    findings.atMost("farthest end from the target, units", worst.position, 5);
    findings.atMost("largest difference from the planned time, frames", worst.frames, 1);
    findings.atMost("longest way in one frame, units", worst.stride, 10.01);
}

const ActorScene kArrive("arrive", "targeted moves: fastest, on time, into a shot and to a stand",
                         playArrive);
const ActorCheck kTargeted("targeted", checkTargetedMoves);

} // namespace

} // namespace Lab
