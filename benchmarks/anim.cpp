/*
 * Measures turning a pose into matrices, blending two clips and loading the animation data. The
 * first two share one pose engine, which is built and filled on its first use and from whose pool
 * play() takes its nodes. The third builds a new engine in each pass.
 */
#include "anim/pose/pose.h"
#include "file/files.h"
#include "hot_path.h"

using namespace Animation;

static std::span<const std::byte> bytesOf(const std::string& text)
{
    return std::as_bytes(std::span(text));
}

static const std::string& skeletonFile()
{
    // Static because bytesOf() gives only a view: the text has to outlive the spans made from it.
    static const std::string kFile = FILE_readtext("data/cmn/be/qvglanim.big").value();
    return kFile;
}

static MOPoseEngine& engine()
{
    static const MOQvglAnim match(bytesOf(skeletonFile()));
    static MOPoseEngine engine(match);
    // The clips are loaded once and the result is kept, so after a failed load every later call
    // throws again.
    static const bool kLoaded = POSE_loadAnimationNames(
        engine, bytesOf(FILE_readtext("data/cmn/be/moai.viv").value()), "data/cmn/be/moai.viv");
    return kLoaded ? engine : throw std::runtime_error("the clips are damaged");
}

static PoseRef play(const char* name, float time)
{
    PoseRef node = engine().nodes.take(PoseNode::Kind::animation);
    node->animation = POSE_findAnimation(engine(), name);
    node->time = time;
    return node;
}

HOT_PATH("anim: 51-bone pose to skin matrices", at_most(3, "us"))
{
    Pose pose = engine().defaultPose;
    std::array<Matrix44, kPoseBones> skin;
    for (auto _ : state)
    {
        // Changes the input in each pass, so that the compiler can't treat the pose as constant.
        pose[0].rotation.x += 1e-9f;
        engine().match.skeleton->BuildSkinMatricesFromPose(pose, skin);
        benchmark::DoNotOptimize(skin);
    }
}

HOT_PATH("anim: blended 26-bone frame", at_most(1, "us"))
{
    PoseRef blend = engine().nodes.take(PoseNode::Kind::blend);
    blend->a = play("run0b", 5);
    blend->b = play("run0c", 9);
    blend->weight = 0.4f;
    blend->lastBone = kClipBones - 1;
    Pose pose = engine().defaultPose;
    for (auto _ : state)
    {
        // Only the first clip moves; the second stays at 9. The time goes 5, 8.7, 12.4 and so on,
        // and after 97.5 it wraps to about 1.2, so the samples rarely fall on the same place.
        blend->a->time = std::fmod(blend->a->time + 3.7f, 100.0f);
        POSE_evaluateNode(*blend, pose, 0.05f);
        benchmark::DoNotOptimize(pose);
    }
}

HOT_PATH("anim: load skeleton, faces, hands and clips", at_most(30, "ms"))
{
    const std::string clips = FILE_readtext("data/cmn/be/moai.viv").value();
    for (auto _ : state)
    {
        // The clip file is read before the loop, but the skeleton file is read in the first pass
        // if it isn't cached yet.
        const MOQvglAnim match(bytesOf(skeletonFile()));
        MOPoseEngine fresh(match);
        if (!POSE_loadAnimationNames(fresh, bytesOf(clips), "clips"))
            state.SkipWithError("damaged");
    }
}
