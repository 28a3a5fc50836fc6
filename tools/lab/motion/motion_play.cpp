/*
 * Poses the match skeleton from clips, mixed clips or move groups and turns the result into body
 * shots in metres. The shot methods fill a pose list, shotOf evaluates it into world matrices, and
 * shotOfBones reads joints and skin points from these. They share the handle cache, which exists
 * only if the animation could be set up, so ready() must hold before a pose or shot is asked for.
 */
#include "lab/motion/motion_play.h"

#include "file/config.h"

namespace Lab
{

using namespace Animation;

MovePlayer::MovePlayer()
{
    CONFIG_load({});
    // The cache doubles as the mark of a successful start, by which the destructor decides whether
    // there is anything to shut down.
    if (ANIM_initMatchAnimation())
        m_handles.emplace(ANIM_getPoseEngine());
}

MovePlayer::~MovePlayer()
{
    if (m_handles)
    {
        // The handles were made from the pose engine and must go before it is shut down; left to
        // the member's own destructor they would go after.
        m_handles.reset();
        ANIM_shutdownMatchAnimation();
        ANIM_releaseMatchSkeleton();
    }
}

// A finger has two bones, the second right behind the first in the skeleton.
static std::array<Vector3, 3> fingerOf(const Pose& pose, std::size_t bone, const Matrix44& wrist)
{
    const auto placed = [&](std::size_t at, const Matrix44& parent) {
        return MAT4_multiply(Matrix44::Compose(pose[at].scale, pose[at].rotation, pose[at].translation),
                             parent);
    };
    const Matrix44 knuckle = placed(bone, wrist), middle = placed(bone + 1, knuckle);
    // No bone marks the fingertip, so the second bone's offset is applied once more: if it sits 3
    // cm from the first, the tip is put 3 cm further on.
    return {MAT4_transformpoint({}, knuckle) * kMetres, MAT4_transformpoint({}, middle) * kMetres,
            MAT4_transformpoint(pose[bone + 1].translation, middle) * kMetres};
}

BodyShot MovePlayer::shotOf(PoseList&& list, Vector3 root) const
{
    Pose pose = ANIM_getPoseEngine().defaultPose;
    POSELIST_evaluate(list, true, pose, 0);
    return shotOfBones(POSE_buildWorldMatrices(root, pose), pose, root);
}

BodyShot shotOfBones(const WorldBones& world, const Pose& pose, Vector3 root)
{
    const MOPoseEngine& engine = ANIM_getPoseEngine();
    BodyShot shot;
    for (int i = 0; i < kClipBones; ++i)
        shot.joints[i] = Vector3{world[i][3][0], world[i][3][1], world[i][3][2]} * kMetres;
    // A place on the skin of one who stands straight, carried along by its bone.
    const auto carried = [&](int bone, Vector3 standing)
    {
        // The bind matrix takes a place on the standing body into the space of the bone, in units,
        // and the bone's world matrix then takes it to where the bone is now.
        const Vector3 inBone =
            MAT4_transformpoint(standing / kMetres, engine.match.skeleton->bones()[bone].bind);
        return MAT4_transformpoint(inBone, world[bone]) * kMetres;
    };
    for (const int side : {0, 1})
    {
        const float x = side == 0 ? 0.087f : -0.087f;
        // The ankles are bones 20 and 24. The toes follow one after, and the bone above the knee
        // comes two before, so the knee's point does not move with the shin.
        const int ankle = 20 + 4 * side;
        shot.heels[side] = carried(ankle, {x, 0, -0.08f});
        shot.ballsOfFeet[side] = carried(ankle, {x, 0, 0.105f});
        shot.toeTips[side] = carried(ankle + 1, {x, 0, 0.15f});
        shot.knees[side] = carried(ankle - 2, {x, 0.54f, 0.1f});
        shot.elbows[side] = carried(8 + 6 * side, {side == 0 ? 0.16f : -0.16f, 1.272f, -0.1f});
        shot.fingertips[side] = carried(11 + 6 * side, {side == 0 ? 0.16f : -0.16f, 0.84f, 0.01f});
        constexpr std::size_t kLeftIndex = 42, kHandBones = 5;
        // The left hand's two fingers start at bones 42 and 44, the right hand's at 47 and 49.
        for (const std::size_t finger : {0, 1})
            shot.fingers[side][finger] =
                fingerOf(pose, kLeftIndex + kHandBones * side + 2 * finger, world[11 + 6 * side]);
    }
    shot.nose = carried(5, {0, 1.80f, 0.14f});
    shot.crown = carried(5, {0, 1.91f, 0.04f});
    shot.root = root * kMetres;
    return shot;
}

Pose MovePlayer::pose(const Sequence& move, float time)
{
    PoseList list;
    move.evaluatePose(0, false, time, list, *m_handles, false);
    Pose pose = ANIM_getPoseEngine().defaultPose;
    POSELIST_evaluate(list, false, pose, 0);
    return pose;
}

BodyShot MovePlayer::shot(const Sequence& move, float time, bool mirror)
{
    PoseList list;
    move.evaluatePose(0, mirror, time, list, *m_handles, true);
    BodyShot shot = shotOf(std::move(list), move.getRootPosition(time, mirror));
    const Vector3 ball = move.getSecondPointPosition(time, mirror) * kMetres;
    // A second point within 1 cm of the root means that the clip has no ball, and shot.ball stays
    // empty.
    if (VEC3_distance(ball, shot.root) > 0.01f)
        shot.ball = ball;
    shot.time = time;
    return shot;
}

BodyShot MovePlayer::shot(const SpeedSet::Bracket& mixed, float time)
{
    PoseList list;
    mixed.evaluatePose(0, false, time, list, *m_handles, false);
    BodyShot shot = shotOf(std::move(list), mixed.getPosition(time, false));
    shot.time = time;
    return shot;
}

BodyShot MovePlayer::shot(const MoveGroup& group, float metresPerSecond, float looks, float phase)
{
    // Back to units a frame and parts of a turn, the reverse of what the header promises callers.
    const float speed = metresPerSecond / kMetres / 60, direction = looks / 360;
    PoseList list;
    MOVEGROUP_evaluatePose(
        group, {.moveDirection = 0, .speed = speed, .phase = phase, .relativeDirection = direction}, list,
        *m_handles, false);
    // The root moves ahead by as much as the speed covers in this part of the cycle, so a foot's
    // slide shows in the world positions. At speed 5 and phase 0.5 of 40 frames it is at 100
    // units, or 1.9 m.
    const float frames = phase * MOVEGROUP_getCycleLength(group, direction, speed);
    BodyShot shot = shotOf(std::move(list), {0, 0, speed * frames});
    shot.time = frames;
    return shot;
}

} // namespace Lab
