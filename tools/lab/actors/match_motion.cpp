// The checks "match" and "match anthems": what people's bodies do from one frame to the next, in open play
// and before the match.

#include "anim/node/node_record.h"
#include "geom2d/measure.h"
#include "lab/actors/dribbler.h"
#include "lab/camera/projection.h"
#include "lab/motion/motion_play.h"
#include "match/core/match.h"
#include "pres/camera/camera.h"
#include "pres/cut_scene/engine.h"
#include "system/angle.h"

namespace Lab
{
namespace
{

using namespace Animation;

constexpr std::size_t kPelvis = 0, kLimbs[] = {11, 17, 20, 24}; // the pelvis, wrists and ankles
constexpr float kFastRun = 5;                                   // units per frame
constexpr float kJump = 0.4f;                                   // metres in a frame
constexpr const char* kLimbNames[] = {"left wrist", "right wrist", "left ankle", "right ankle"};

struct Posture
{
    std::array<Vector3, std::size(kLimbs)> limbs; // from the pelvis, in metres
    Vector3 side;                                 // to which the pelvis has its left hip
    std::array<Vector3, 4> soles;                 // both heels and balls of the feet, on the pitch, in metres
    const char* move;                             // the name of the sequence or group that is played
};

Posture postureOf(const VORNActor& actor, AnimHandleCache& handles)
{
    const FrameRecord record = actor.writeRecord();
    const WorldBones bones =
        POSE_buildWorldMatrices({}, ANIM_evaluatePoseAt(record, nullptr, 0, handles, {}));
    const auto placeOf = [&](std::size_t bone) { return MAT4_transformpoint({}, bones[bone]); };
    Posture posture;
    posture.move = actor.currentNode().getItem()->name.c_str();
    for (std::size_t i = 0; i < posture.limbs.size(); i++)
        posture.limbs[i] = (placeOf(kLimbs[i]) - placeOf(kPelvis)) * kMetres;
    const float* const side = bones[kPelvis][2];
    posture.side = {side[0], side[1], side[2]};
    const BodyShot body = shotOfBones(bones, ANIM_getPoseEngine().defaultPose, {});
    const Vector3 root = actor.getPosition() * kMetres;
    posture.soles = {body.heels[0] + root, body.heels[1] + root, body.ballsOfFeet[0] + root,
                     body.ballsOfFeet[1] + root};
    return posture;
}

// Returns by how many degrees the hips have turned about the vertical, or 0 for somebody who lies on a side.
float hipTurn(const Posture& before, const Posture& after)
{
    constexpr float kUpright = 0.7f;
    if (MATCHMATH_planarLength(before.side) < kUpright || MATCHMATH_planarLength(after.side) < kUpright)
        return 0;
    return 360 *
           MATCHMATH_absWrapTurn(MATCHMATH_heading({}, after.side) - MATCHMATH_heading({}, before.side));
}

class MotionTally
{
public:
    void observe(AnimHandleCache& handles);
    void report(Findings& findings) const;

private:
    void compare(int player, const Posture& before, const Posture& now);
    void measureSlide(const Posture& before, const Posture& now);
    void measurePush(const MatchPlayer& player);

    std::array<std::optional<Posture>, MatchActors::kPlayers> m_last;
    int m_steps = 0, m_playerFrames = 0, m_jumps = 0, m_turns = 0;
    double m_slide = 0; // the sum, in metres
    int m_standingFrames = 0;
    int m_pushes = 0, m_farPushes = 0;
};

// Only open play counts: after that players are put in their places.
void MotionTally::observe(AnimHandleCache& handles)
{
    if (match().state.playState != PlayState::open)
    {
        m_last = {};
        return;
    }
    m_steps++;
    for (const MatchPlayer& player : match().players)
    {
        const int number = PlayerRef(player).number();
        std::optional<Posture>& last = m_last[number];
        if (player.slot >= player.team->playerCount)
        {
            last.reset();
            continue;
        }
        measurePush(player);
        const Posture now = postureOf(ACTOR_of(player), handles);
        if (last)
        {
            compare(number, *last, now);
            if (ACTOR_of(player).getSpeed() >= kFastRun)
                measureSlide(*last, now);
        }
        last = now;
    }
}

void MotionTally::compare(int player, const Posture& before, const Posture& now)
{
    constexpr float kSharpTurn = 17; // degrees in a frame
    constexpr int kListed = 5;
    m_playerFrames++;
    for (std::size_t limb = 0; limb < now.limbs.size(); limb++)
        if (const float jump = VEC3_distance(now.limbs[limb], before.limbs[limb]);
            jump > kJump && ++m_jumps <= kListed)
            std::printf("frame %d, player %d: the %s jumps by %.0f cm, from %s to %s\n",
                        match().state.clock.frame, player, kLimbNames[limb], double(jump * 100), before.move,
                        now.move);
    m_turns += hipTurn(before, now) > kSharpTurn;
}

// A point of the sole that touches the ground in both frames should stay in its place.
void MotionTally::measureSlide(const Posture& before, const Posture& now)
{
    constexpr float kOnGround = 0.01f;
    for (std::size_t i = 0; i < now.soles.size(); i++)
        if (before.soles[i].y <= kOnGround && now.soles[i].y <= kOnGround)
        {
            m_slide += MATCHMATH_planarDistance(before.soles[i], now.soles[i]);
            m_standingFrames++;
        }
}

// Counts the pushes that a dribbler makes within his run, and those for which no foot is near the ball.
void MotionTally::measurePush(const MatchPlayer& player)
{
    constexpr float kFar = 0.25f;
    const auto* const dribble = ACTOR_of(player).currentNode().as<DribbleNode>();
    if (!dribble || dribble->getTouchCount() == 0 || dribble->getFramesSinceTouch() > 0 ||
        dribble->getActiveInput()->getKind() != NodeKind::moveGroup)
        return;
    m_pushes++;
    m_farPushes += footGap(bodyOf(ACTOR_of(player)), match().ball.path.launchPosition) > kFar;
}

void MotionTally::report(Findings& findings) const
{
    constexpr double kStepsPerMinute = 3600;
    findings.atMost("wrists and ankles that jump by 40 cm in a frame, a minute",
                    m_jumps * kStepsPerMinute / std::max(m_steps, 1), 2);
    findings.atMost("hips that turn by 17 degrees in a frame, of 10,000 players' frames",
                    m_turns * 10000.0 / std::max(m_playerFrames, 1), 15);
    findings.atMost("slide of a standing foot in a fast run, cm a frame",
                    m_slide * 100 / std::max(m_standingFrames, 1), 0.85);
    findings.atMost("plain pushes of the ball with the foot over 25 cm away, %",
                    m_farPushes * 100.0 / std::max(m_pushes, 1), 30);
}

// The camera passes close by both teams while they stand in line for the anthems.
class AnthemTally
{
public:
    void observe(AnimHandleCache& handles);
    void report(Findings& findings) const;

private:
    std::array<std::optional<Posture>, MatchActors::kCount> m_last;
    int m_seen = 0, m_jumps = 0; // people's frames in the picture; wrists and ankles
};

void AnthemTally::observe(AnimHandleCache& handles)
{
    constexpr Vector3 kChest{0, 70, 0};
    if (NIS_currentMoment().shot != "line_up")
    {
        m_last = {};
        return;
    }
    for (std::size_t body = 0; body < m_last.size(); body++)
    {
        const VORNActor& actor = match().actors->all[body];
        const std::optional<Posture> last = std::exchange(m_last[body], postureOf(actor, handles));
        if (!last || !isInPicture(*CAMERA_state(), actor.getPosition() + kChest))
            continue;
        m_seen++;
        for (std::size_t limb = 0; limb < last->limbs.size(); limb++)
            m_jumps += VEC3_distance(m_last[body]->limbs[limb], last->limbs[limb]) > kJump;
    }
}

void AnthemTally::report(Findings& findings) const
{
    findings.atLeast("people's frames in the picture during the anthems", m_seen, 1000);
    findings.atMost("wrists and ankles that jump by 40 cm in them", m_jumps, 0);
}

void checkMatchMotion(Drill& drill, Findings& findings)
{
    constexpr int kSteps = 18000;
    AnimHandleCache handles(ANIM_getPoseEngine());
    MotionTally tally;
    for (const std::uint32_t seed : {7, 8, 9, 10, 11, 12})
    {
        drill.startMatch(seed);
        for (int step = 0; step < kSteps; step++)
        {
            drill.stepMatch();
            tally.observe(handles);
        }
    }
    tally.report(findings);
}

void checkAnthems(Drill& drill, Findings& findings)
{
    constexpr int kStepsOfWalkOut = 1500;
    AnimHandleCache handles(ANIM_getPoseEngine());
    AnthemTally tally;
    drill.startMatch(1);
    for (int step = 0; step < kStepsOfWalkOut; step++)
    {
        drill.stepMatch();
        tally.observe(handles);
    }
    tally.report(findings);
}

const ActorCheck kMatchMotion("match", checkMatchMotion);
const ActorCheck kAnthems("match anthems", checkAnthems, Presentation::full);

} // namespace
} // namespace Lab
