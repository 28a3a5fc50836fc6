// lab actors: a player runs to a pass, traps it and dribbles on.

#include "lab/actors/dribbler.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/body/marking_node.h"

namespace Lab
{

using namespace Animation;

namespace
{

constexpr float kDribbleSpeed = 5.5f;

MatchPlayer& receivingPlayer()
{
    return match().players[5];
}

// Does what the reception task does when the run ends: slides the chosen trap onto the ball and starts the
// dribble with it.
void dribbleFromTrap(Actor&, NodeChange& next, int)
{
    VORNActor& actor = ACTOR_of(receivingPlayer());
    const NodeRef<> successor = actor.currentNode().makeSuccessor();
    const NodeRef<ClipNode> trap(static_cast<ClipNode*>(successor.get()));
    const SequenceEvent& contact = *trap->getSequence().findEvent(EventKind::ballContact);
    const Vector3 way = ANIM_getContactStart(contact, next.facing) - actor.getPosition();
    actor.setPositionCorrection(way.x, way.z, contact.frame);
    next.node =
        ANIM_allocNode<DribbleNode>(receivingPlayer(), Dribbler::kCallbacks, trap->getSequence(), trap);
    next.blend = 6;
}

struct Pass
{
    Vector3 from, to;
    int frames;
    bool lofted;
};

// Plays the pass to a player who stands at that point. Returns whether he ends up dribbling in that
// direction.
bool receives(Drill& drill, Dribbler& dribbler, const Pass& pass, Vector3 position, float heading)
{
    constexpr int kLongestRun = 360, kFramesToSettle = 200;
    MatchPlayer& player = receivingPlayer();
    drill.place(player, position, MATCHMATH_heading(position, pass.from));
    BALL_reset(pass.from, KeepHolder::no);
    if (pass.lofted)
        BALL_kickWithCurl(pass.to, pass.frames, match().players[6], kKickPass, {});
    else
        BALL_kickToTarget(pass.to, pass.frames, match().players[6], kKickPass);
    ACTOR_of(player).setNode(ANIM_allocNode<MarkingNode>(player, 0.0f, 0.0f), PLAYER_getFacing(player), 4,
                             {dribbleFromTrap});
    dribbler.steer(heading, kDribbleSpeed);
    for (int frame = 0; frame < kLongestRun && !dribbler.node(); ++frame)
        dribbler.play(1);
    dribbler.play(kFramesToSettle);
    return dribbler.isDribblingTowards(heading, kDribbleSpeed);
}

// Lobs the ball to that height before a standing player, who controls it there and then traps it with his
// foot.
bool receivesStanding(Drill& drill, Dribbler& dribbler, float height)
{
    constexpr int kFlightFrames = 60, kFramesToSettle = 200;
    MatchPlayer& player = receivingPlayer();
    drill.place(player, {}, 0);
    const auto trap = ANIM_allocNode<SpeedBlendNode>(*MOVEGROUP_find("S_TRAP_CP"), height, 0.0f);
    const SequenceEvent& contact = *trap->getSequence().findEvent(EventKind::ballContact);
    BALL_reset({0, 0, 800}, KeepHolder::no);
    BALL_kickWithCurl(PLANE_offset({0, height, 0}, contact.contact.distance, contact.contact.angle),
                      kFlightFrames, match().players[6], kKickPass, {.corrects = true});
    dribbler.steer(0, kDribbleSpeed);
    dribbler.play(kFlightFrames - contact.frame);
    ACTOR_of(player).setNode(
        ANIM_allocNode<DribbleNode>(player, Dribbler::kCallbacks, trap->getSequence(), trap), 0, 6);
    dribbler.play(kFramesToSettle);
    return dribbler.isDribblingTowards(0, kDribbleSpeed);
}

void playChestTrap(Drill& drill, Trace& trace)
{
    Dribbler dribbler(drill, receivingPlayer(), &trace);
    receivesStanding(drill, dribbler, 70);
}

void playGroundPass(Drill& drill, Trace& trace)
{
    Dribbler dribbler(drill, receivingPlayer(), &trace);
    receives(drill, dribbler, {{600, 0, -500}, {0, 0, 100}, 70, false}, {-100, 0, -200}, 0);
}

void playLoftedPass(Drill& drill, Trace& trace)
{
    Dribbler dribbler(drill, receivingPlayer(), &trace);
    receives(drill, dribbler, {{700, 0, -900}, {0, 0, 100}, 90, true}, {-100, 0, -300}, 0);
}

// The passes are 10 to 25 metres long, the lofted ones up to 30, and aimed up to 5 metres from the player.
void checkReceiving(Drill& drill, Findings& findings)
{
    Dribbler dribbler(drill, receivingPlayer());
    const int cases = findings.cases(200);
    int received = 0;
    for (int i = 0; i < cases; ++i)
    {
        const bool lofted = i % 2;
        const float length = lofted ? drill.draw(800, 1600) : drill.draw(500, 1300);
        const float speed = drill.draw(11, 17);
        const Pass pass = {MATCHMATH_fromHeading(drill.draw(0, 1), length), {}, int(length / speed), lofted};
        const float miss = drill.draw(0, 260);
        const Vector3 position = MATCHMATH_fromHeading(drill.draw(0, 1), miss);
        received += receives(drill, dribbler, pass, position, drill.draw(0, 1));
    }
    findings.atLeast("ground and lofted passes trapped and dribbled on", received, cases * 9 / 10);
    constexpr int kHeights = 10;
    received = 0;
    for (int i = 0; i < kHeights; ++i)
        received += receivesStanding(drill, dribbler, 10 * float(i));
    findings.atLeast("balls from foot to head height controlled standing", received, kHeights);
    findings.atMost("frames in which anything but a kick moves the ball",
                    dribbler.figures().framesMovedByOther, 0);
}

const ActorScene kReceiveScene("receive", "runs to a ground pass, traps it and dribbles on", playGroundPass);
const ActorScene kLoftedScene("lofted", "the same with a lofted pass", playLoftedPass);
const ActorScene kChestScene("chest", "standing, takes a ball on the chest and then with the foot",
                             playChestTrap);
const ActorCheck kReceiveCheck("receiving", checkReceiving);

} // namespace

} // namespace Lab
