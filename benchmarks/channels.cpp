/*
 * Measures the evaluation of a compressed animation channel. The keys are generated here as smooth
 * swings about a few axes, encoded once before the loop, and then sampled in rising order by one
 * channel object.
 */
#include "hot_path.h"
#include "lab/channels/encoded_channel.h"
#include "system/angle.h"

HOT_PATH("anim: steady step of 51 compressed rotations", at_most(1, "us"))
{
    constexpr int kBones = 51, kKeys = 240;
    Forge::BoneKeys keys;
    for (int bone = 0; bone < kBones; ++bone)
        for (int key = 0; key < kKeys; ++key)
            keys.rotations[bone].push_back(QUAT_rotation(VEC3_normalize({1, float(bone % 5), 2}),
                                                         0.1f * MATH_sin(float(key + bone) / 40)));
    const Lab::EncodedChannel encoded(QVGLAnim::RecordType::packedQuats3, keys);
    const auto channel = encoded.play();
    std::array<QVGLAnim::BonePose, kBones> pose;
    int frame = 0;
    for (auto _ : state)
    {
        // The 0.4 places the sample between two keys. The frame runs from 0 to 238, so the key
        // after it, 239 at most, exists.
        channel->EvaluateMasked(float(frame) + 0.4f, pose, nullptr);
        frame = (frame + 1) % (kKeys - 1);
        benchmark::DoNotOptimize(pose);
    }
}
