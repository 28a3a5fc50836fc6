// Actors that are sent from point to point: the scene "run", and the checks of arriving, gaits, turns and
// feet.

#include "anim/actor/locomotion_tables.h"
#include "anim/node/node_record.h"
#include "lab/actors/actor_lab.h"
#include "lab/motion/motion_play.h"
#include "match/core/actors.h"
#include "match/core/hash.h"

#include <set>

namespace Lab
{

using namespace Animation;

namespace
{

constexpr float kWalk = 1.5f; // metres a second
// In units. It is the limit for checkArriving, and runTo stops an actor one unit inside it.
constexpr float kNearEnough = 8;
constexpr std::uint32_t kAllIdles = ~0u;

// Makes the actor run to the target and look where it goes. Has to be called every frame.
void runTo(VORNActor& actor, Vector3 target, float speed, bool arrive)
{
    // An idle sways the root, which must not set the actor off again.
    const bool rests = actor.isIdling() && actor.getMoveTarget() == target;
    // Within 7 units the actor is told to stop. Once it idles there, it stays arrived even if the
    // sway carries it out to 9, until it is given another target.
    const bool there =
        arrive && (rests || MATCHMATH_planarDistance(actor.getPosition(), target) < kNearEnough - 1);
    // Has to come after the test for rest: with the new target already set, an idling actor would
    // seem to have arrived there and would never leave.
    actor.setMoveTarget(target, arrive);
    actor.setSpeed(there ? 0 : speed);
    // Close to the target a small shift would swing the direction to it widely, so the facing is
    // left as it is.
    if (!there)
        actor.setTargetFacing(target);
}

void playRun(Drill& drill, Trace& trace)
{
    struct Leg
    {
        float degrees, speed; // the turn before the leg
        int frames;
    };
    constexpr Leg kLegs[] = {{0, kWalk, 90},      {0, kJog, 90},       {80, kJog, 100},
                             {-140, kJog, 110},   {180, kJog, 100},    {-30, kSprint, 80},
                             {100, kSprint, 100}, {135, kSprint, 110}, {175, kSprint, 100}};
    MatchPlayer& player = match().players[5];
    VORNActor& actor = ACTOR_of(player);
    drill.place(player, {-1000, 0, -1500}, 0);
    actor.setIdleMask(kAllIdles);
    // The target is worked out once by the caller and stays fixed for the whole leg, while runTo
    // is repeated for each frame.
    const auto follow = [&](Vector3 target, float speed, bool arrive, int frames)
    {
        for (int frame = 0; frame < frames; frame++)
        {
            runTo(actor, target, speed, arrive);
            drill.step();
            trace.record(player);
        }
    };
    // Each turn is relative to the way he faces when the leg begins: 80 degrees add 0.222 of a
    // turn. The point lies far ahead and is not to be arrived at, so he does not brake between
    // legs.
    for (const Leg& leg : kLegs)
        follow(PLANE_offset(actor.getPosition(), 3000, actor.getNodeFacing() + leg.degrees / 360), leg.speed,
               false, leg.frames);
    const Vector3 stop = PLANE_offset(actor.getPosition(), 400, actor.getNodeFacing());
    trace.mark(stop);
    follow(stop, kSprint, true, 300);
    // Sets off again from rest, 0.3 of a turn or 108 degrees away from his facing.
    follow(PLANE_offset(stop, 1000, actor.getFacing() + 0.3f), kJog, false, 80);
}

// One actor's way from target to target. Every other target is given while the actor is in full run.
struct Errand
{
    Vector3 target;
    float speed = 0;
    int decoyFrames = 0; // for which it first runs towards another point
    Vector3 decoy;
    // The first counts from the start of the errand, the second only frames at rest in a row.
    int frames = 0, framesAtRest = 0;
    float miss = 0;
};

// Keeps all players busy at once: an errand that ends is replaced in the same step, so callers
// just repeat step() and read the two public figures.
class Errands
{
public:
    explicit Errands(Drill& drill) : m_drill(drill)
    {
        for (MatchPlayer& player : match().players)
        {
            ACTOR_of(player).setIdleMask(kAllIdles);
            renew(m_errands[PlayerRef(player).number()]);
        }
    }

    // Everybody is steered before the drill advances once, so each errand is judged by the
    // positions that the previous step has left.
    void step()
    {
        for (MatchPlayer& player : match().players)
            steer(ACTOR_of(player), m_errands[PlayerRef(player).number()]);
        m_drill.step();
    }

    // Includes errands that ran out of time. Their distance from the target goes into the worst
    // miss as well.
    int finished = 0;
    float worstMiss = 0;

private:
    Vector3 drawPoint() { return {m_drill.draw(-1500, 1500), 0, m_drill.draw(-2000, 2000)}; }

    void renew(Errand& errand)
    {
        // The count is shared by all players, so plain errands and those with a decoy alternate in
        // the order they are given, not for each player.
        const bool inFullRun = m_given++ % 2;
        const float pace = m_drill.draw(0, 1);
        // A pace of 0.05 gives the slow speed of 3 in a plain errand but a jog in one with a
        // decoy. The decoy is ten times as far out as a target, so that nobody has to slow down
        // for it. Assigning the whole errand also clears its counters and its miss.
        errand = {.target = drawPoint(),
                  .speed = !inFullRun && pace < 0.1f ? 2 * kWalk
                           : pace < 0.5f             ? kJog
                                                     : kSprint,
                  .decoyFrames = inFullRun ? int(m_drill.draw(60, 100)) : 0,
                  .decoy = drawPoint() * 10};
    }

    void steer(VORNActor& actor, Errand& errand)
    {
        constexpr int kRestFrames = 50, kMostFrames = 3000;
        // With 60 decoy frames, the counts 0 to 59 lead to the decoy and the 61st call turns to
        // the real target. With none, the first call already does.
        const bool decoyed = errand.frames++ < errand.decoyFrames;
        runTo(actor, decoyed ? errand.decoy : errand.target, errand.speed, !decoyed);
        // The stop is measured in its first frame, since an idle sways the root afterwards.
        const bool rests = (actor.getSpeed() < 0.1f || actor.isIdling()) && actor.getSpeedRequest() == 0;
        errand.framesAtRest = rests ? errand.framesAtRest + 1 : 0;
        // Renewed in every frame of the run and in the first one at rest, then kept. An actor that
        // never comes to rest therefore reports its distance at the time limit.
        if (errand.framesAtRest <= 1)
            errand.miss = MATCHMATH_planarDistance(actor.getPosition(), errand.target);
        // The 50 frames at rest leave time for an idle to start, which checkArriving collects. The
        // upper limit ends an errand whose actor never stops.
        if (errand.framesAtRest < kRestFrames && errand.frames < kMostFrames)
            return;
        worstMiss = std::max(worstMiss, errand.miss);
        finished++;
        renew(errand);
        actor.stopSequence(false);
    }

    Drill& m_drill;
    std::array<Errand, MatchActors::kPlayers> m_errands;
    int m_given = 0;
};

void checkArriving(Drill& drill, Findings& findings)
{
    const LocomotionTables& tables = ANIM_getLocomotionTables();
    std::set<const BankItem*> gaits, idles;
    // The angle is taken without its sign, so 135 degrees to the left and to the right are one
    // entry. Three angles at two paces make the six that are asked for.
    std::set<std::pair<int, SpeedBand>> turns; // eighths of a circle, to either side
    Errands errands(drill);
    // Counts finished errands, not steps. At least 400 are run even when fewer cases are asked
    // for, since the sets below need enough variety to fill.
    while (errands.finished < std::max(findings.cases(1000), 400))
    {
        errands.step();
        for (const MatchPlayer& player : match().players)
        {
            const BankItem* const item = ACTOR_of(player).currentNode().getItem();
            const Animation::Sequence& sequence = ACTOR_of(player).getCurrentSequence();
            if (item == tables.walkGroup || item == tables.runGroup)
                gaits.insert(item);
            else if (sequence.category == kCategoryIdle)
                idles.insert(item);
            else if (sequence.category == kCategoryTransition)
                turns.insert({ANIM_directionSector(std::fabs(sequence.getTurn(false, 0, sequence.length()))),
                              ANIM_speedBand(sequence.successorLink.speed)});
        }
    }
    findings.atMost("farthest stop from a target, units", errands.worstMiss, kNearEnough);
    findings.atLeast("gaits: walk and run", double(gaits.size()), 2);
    findings.atLeast("transitions: 90, 135 and 180 degrees at two paces", double(turns.size()), 6);
    findings.atLeast("different idles", double(idles.size()), 5);
}

// Returns how far, in metres, a point of the sole moves at most while it stays on the ground.
float largestSlide(Drill& drill, MatchPlayer& player, float speed)
{
    constexpr float kOnGround = 0.01f;
    constexpr int kRunUpFrames = 90, kFrames = 200;
    VORNActor& actor = ACTOR_of(player);
    const float heading = drill.draw(0, 1);
    drill.place(player, MATCHMATH_fromHeading(heading, -1000), heading);
    actor.setMaxSpeed(speed);
    // Where each point of the soles came down, or empty while it is in the air.
    std::array<std::optional<Vector3>, 4> planted;
    float largest = 0;
    for (int frame = 0; frame < kRunUpFrames + kFrames; frame++)
    {
        runTo(actor, MATCHMATH_fromHeading(heading, 5000), speed, false);
        drill.step();
        // The frames in which he gets up to speed are not measured.
        if (frame < kRunUpFrames)
            continue;
        const BodyShot body = bodyOf(actor);
        const std::array soles{body.heels[0], body.heels[1], body.ballsOfFeet[0], body.ballsOfFeet[1]};
        // The distance is taken from where the point came down, not from the previous frame, so a
        // slow creep adds up: 5 mm a frame over six frames count as 3 cm. Lifting the point above
        // 1 cm starts afresh.
        for (std::size_t i = 0; i < soles.size(); i++)
            if (soles[i].y > kOnGround)
                planted[i].reset();
            else if (!planted[i])
                planted[i] = soles[i];
            else
                largest = std::max(largest, MATCHMATH_planarDistance(*planted[i], soles[i]));
    }
    return largest;
}

void checkFeet(Drill& drill, Findings& findings)
{
    for (const float speed : {1.0f, 2.0f, 3.0f, 4.0f, 5.0f, 6.0f, 7.0f, 8.0f, 9.0f})
        findings.atMost("slide of a standing foot at speed " + std::to_string(int(speed)) + ", cm",
                        largestSlide(drill, match().players[5], speed) * 100, 3);
}

// Compares where the bones begin. A turn of a bone shows only in the bones that hang from it, and
// the worst bone decides.
float largestDifference(const Pose& a, const Pose& b)
{
    const WorldBones first = POSE_buildWorldMatrices({}, a), second = POSE_buildWorldMatrices({}, b);
    float largest = 0;
    for (std::size_t bone = 0; bone < first.size(); bone++)
        largest = std::max(largest, VEC3_distance(MAT4_transformpoint({}, first[bone]),
                                                  MAT4_transformpoint({}, second[bone])));
    return largest;
}

// Builds the pose from the nodes that the actor is playing, as the counterpart to the one made
// from a record. The look angles are taken from the record, and the twists follow the evaluation
// because they turn its result.
Pose livePose(const VORNActor& actor, const FrameRecord& record, AnimHandleCache& handles)
{
    PoseList list;
    actor.evaluatePose(list, handles, true);
    Pose pose = ANIM_getPoseEngine().defaultPose;
    POSELIST_evaluate(list, true, pose, 0);
    POSE_twistUpperBodySplit(pose, record.lookYaw);
    POSE_twistUpperBody(pose, record.lookPitch);
    return pose;
}

// Starts one of the nodes that running alone never uses.
void startOtherNode(VORNActor& actor, Drill& drill)
{
    // Each third of the range picks one kind of node. The height serves the first two only.
    const float choice = drill.draw(0, 3), height = drill.draw(0, 100);
    const Playback playback{.rate = drill.draw(0.8f, 1.2f), .mirror = drill.draw(0, 1) < 0.5f};
    const BankItem& traps = *MOVEGROUP_find("J_TRAP_CP");
    if (choice < 1)
        actor.setNode(ANIM_allocNode<SpeedBlendNode>(traps, height, drill.draw(-0.25f, 0.25f), playback),
                      actor.getFacing(), 6);
    else if (choice < 2)
        actor.setNode(ANIM_allocNode<MoveGroupSequenceInstance>(*ANIM_chooseClipSet(traps, height, 0).set,
                                                                height, playback),
                      actor.getFacing(), 6);
    else
        actor.playMoveGroup(*MOVEGROUP_find("KEEPER_ALERT_MMG"), 4);
}

void checkRecordsAndPool(Drill& drill, Findings& findings)
{
    constexpr int kStepsBetweenNodes = 20;
    Errands errands(drill);
    AnimHandleCache handles(ANIM_getPoseEngine());
    float worstError = 0, worstGap = 0;
    int hashesChanged = 0;
    for (int step = 0; step < findings.cases(100000); step++)
    {
        // Each player is watched for 20 steps in turn: step 45 gives 45 / 20 = 2, so player 2, who
        // also gets another node in that step since 45 % 20 is 5.
        VORNActor& watched = ACTOR_of(match().players[step / kStepsBetweenNodes % MatchActors::kPlayers]);
        // Taken before the change of node and the step, so that the interpolation below also has
        // to bridge the start of a cross-fade.
        const FrameRecord before = watched.writeRecord();
        if (step % kStepsBetweenNodes == 5)
            startOtherNode(watched, drill);
        // Repeated in each step so that the twists for the look take part in the comparison.
        watched.lookAt({});
        errands.step();
        const bool hashed = step % 100 == 0;
        // Taken after the step and before any pose is evaluated, so that only the evaluation lies
        // between this hash and the one compared with it below.
        const std::uint64_t hash = hashed ? MATCH_hash() : 0;
        const FrameRecord now = watched.writeRecord();
        const Pose live = livePose(watched, now, handles);
        const auto errorAt = [&](const FrameRecord& from, float fraction)
        { return largestDifference(live, ANIM_evaluatePoseAt(from, &now, fraction, handles, {true})); };
        // With a fraction of 0 the pose has to come from the record alone.
        worstError = std::max(worstError, errorAt(now, 0));
        worstGap = std::max(worstGap, errorAt(before, 0.9999f));
        hashesChanged += hashed && hash != MATCH_hash();
    }
    findings.atMost("a pose from its record against the live one, mm", worstError * kMetres * 1000, 1);
    // A cross-fade normalises its rotations to 0.1 % only, which is some millimetres at the end of a limb.
    findings.atMost("an interpolated pose just short of the next frame, mm", worstGap * kMetres * 1000, 5);
    findings.atMost("times that drawing changed the match's hash", hashesChanged, 0);

    // With one node each and no cross-fade, any further node in the pool is lost.
    for (VORNActor& actor : match().actors->all)
        actor.stopSequence(true);
    // Read only after the actors have been stopped, as nodes that are still fading out would count
    // as lost.
    const SequenceInstancePool& pool = match().actors->world.nodes;
    findings.atMost("nodes lost", pool.inUse() - MatchActors::kCount, 0);
    // At least one slot has to have stayed free throughout; a mark equal to the number of slots
    // means that the pool was full at some time.
    findings.atMost("most nodes in use at once", pool.highWaterMark(), SequenceInstancePool::kSlots - 1);
}

const ActorScene kRun("run", "from a walk to a sprint, sharp turns at both paces, a stop and an idle",
                      playRun);
const ActorCheck kArriving("arriving", checkArriving), kFeet("feet", checkFeet),
    kRecords("records", checkRecordsAndPool);

} // namespace

} // namespace Lab
