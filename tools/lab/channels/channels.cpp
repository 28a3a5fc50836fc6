// lab channels: encodes some of the game's clips in every compressed type and measures size and error.

#include "lab/channels/encoded_channel.h"
#include "lab/lab.h"
#include "lab/motion/motion_play.h"
#include "qvgl/anim/cycle_blend.h"
#include "qvgl/object/debug_print.h"
#include "system/angle.h"

#include <random>

using namespace Animation;
using namespace QVGLAnim;
using Forge::BoneKeys;

namespace
{

constexpr const char* kClips[] = {"run0h", "shot_s", "tr180"}; // a sprint, a shot, a turn
constexpr float kTimeUnitsPerFrame = 4;
constexpr int kKneesAndElbows[] = {9, 15, 19, 23};

enum class Stores
{
    all,
    rotations,
    hinges,
    translations,
};

struct Encoding
{
    const char* name;
    RecordType type;
    Stores stores;
    float limit; // in degrees
    int codeBits = 8;
};

constexpr Encoding kEncodings[] = {
    {"stream, 16 bits", RecordType::stream, Stores::all, 0.3f, 16},
    {"stream, 8 bits", RecordType::stream, Stores::all, 0.3f},
    {"stream, 4 bits", RecordType::stream, Stores::all, 3, 4},
    {"quaternion stream, 8 bits", RecordType::quatStream, Stores::rotations, 0.3f},
    {"quaternion stream, 4 bits", RecordType::quatStream, Stores::rotations, 3, 4},
    {"keyed stream", RecordType::keyedStream, Stores::all, 0.3f},
    {"keyed quaternion stream", RecordType::keyedQuatStream, Stores::rotations, 0.3f},
    {"packed, three parts", RecordType::packedQuats3, Stores::rotations, 0.3f},
    {"packed, four parts", RecordType::packedQuats, Stores::rotations, 0.8f},
    {"packed knees and elbows", RecordType::packedHinges, Stores::hinges, 3},
    {"packed vectors", RecordType::packedVectors, Stores::translations, 0.3f},
    {"packed floats", RecordType::packedFloats, Stores::all, 0.3f},
    {"half-floats, linked vectors", RecordType::halfQuats, Stores::all, 0.3f},
    {"fixed-point vectors", RecordType::fixedVectors, Stores::translations, 0.3f},
};
constexpr float kMetresPerDegree = 0.001f; // turns a limit for rotations into one for translations

struct Errors
{
    float degrees = 0, metres = 0;
    bool leftMask = false; // a bone outside the mask was written
};

std::vector<Pose> framesOf(const char* name)
{
    MOPoseEngine& engine = ANIM_getPoseEngine();
    const PoseRef node = engine.nodes.take(PoseNode::Kind::animation);
    node->animation = POSE_findAnimation(engine, name);
    if (!node->animation)
        throw std::runtime_error(std::string("there is no clip ") + name);
    std::vector<Pose> frames(std::size_t(node->animation->clip()->count), engine.defaultPose);
    for (Pose& pose : frames)
    {
        POSE_evaluateNode(*node, pose, 0);
        node->time += kTimeUnitsPerFrame;
    }
    return frames;
}

BoneKeys keysOf(std::span<const Pose> frames, Stores stores)
{
    BoneKeys keys;
    for (const Pose& pose : frames)
    {
        for (int bone = 0; bone < kClipBones && stores != Stores::translations; ++bone)
            if (stores != Stores::hinges || std::ranges::count(kKneesAndElbows, bone))
                keys.rotations[bone].push_back(pose[bone].rotation);
        if (stores == Stores::all || stores == Stores::translations)
            keys.translations[0].push_back(pose[0].translation);
    }
    return keys;
}

float degreesBetween(Quaternion a, Quaternion b)
{
    const Quaternion difference = a * Quaternion{-b.x, -b.y, -b.z, b.w};
    return 720 * MATH_atan2(VEC3_length({difference.x, difference.y, difference.z}), std::abs(difference.w));
}

// Compares what the channel gives at a time, counted in keys, with the interpolated keys.
void measure(Controller& channel, const BoneKeys& keys, float time, const BoneMask* mask, Errors& errors)
{
    const auto key = std::size_t(time);
    const float fraction = time - float(key);
    const std::size_t next = key + (fraction > 0);
    const float frame =
        keys.frames.empty() ? time : std::lerp(float(keys.frames[key]), float(keys.frames[next]), fraction);
    Pose pose;
    channel.EvaluateMasked(frame, pose, mask);
    for (const auto& [bone, list] : keys.rotations)
        if (const Quaternion played = pose[bone].rotation; mask && !mask->test(std::size_t(bone)))
            errors.leftMask |= played != Quaternion();
        else
            errors.degrees =
                std::max(errors.degrees, degreesBetween(played, QUAT_blend(list[key], list[next], fraction)));
    for (const auto& [bone, list] : keys.translations)
        if (const Vector3 played = pose[bone].translation; mask && !mask->test(std::size_t(bone)))
            errors.leftMask |= played != Vector3();
        else
            errors.metres = std::max(
                errors.metres,
                Lab::kMetres * VEC3_distance(played, list[key] + fraction * (list[next] - list[key])));
}

// Plays forwards, backwards, in jumps, and forwards again under a mask whose contents keep changing.
void playEveryWay(Controller& channel, const BoneKeys& keys, int keyCount, Errors& errors)
{
    constexpr float kStep = 0.25f;
    const int steps = int(float(keyCount - 1) / kStep) + 1;
    std::minstd_rand random;
    for (int step = 0; step < steps; ++step)
        measure(channel, keys, kStep * float(step), nullptr, errors);
    for (int step = steps - 1; step >= 0; --step)
        measure(channel, keys, kStep * float(step), nullptr, errors);
    for (int jump = 0; jump < steps; ++jump)
        measure(channel, keys, kStep * float(random() % unsigned(steps)), nullptr, errors);
    BoneMask mask;
    for (int step = 0; step < steps; ++step)
    {
        if (step % 11 == 0)
            mask = random();
        measure(channel, keys, kStep * float(step), step % 37 < 30 ? &mask : nullptr, errors);
    }
}

bool showEncoding(const Encoding& encoding, std::span<const std::vector<Pose>> clips)
{
    std::printf("%2d %-28s", int(encoding.type), encoding.name);
    bool good = true;
    for (const std::vector<Pose>& frames : clips)
    {
        BoneKeys keys = keysOf(frames, encoding.stores);
        const Forge::ChannelOptions options = {.codeBits = encoding.codeBits};
        const Lab::EncodedChannel even(encoding.type, keys, options);
        Errors errors;
        playEveryWay(*even.play(), keys, int(frames.size()), errors);
        if (encoding.type != RecordType::stream && encoding.type != RecordType::quatStream)
        {
            for (int key = 0; key < std::ssize(frames); ++key)
                keys.frames.push_back(2 * key + key / 3);
            playEveryWay(*Lab::EncodedChannel(encoding.type, keys, options).play(), keys, int(frames.size()),
                         errors);
        }
        std::printf(" %8zu %6.2f %5.2f", even.size(), double(errors.degrees), double(errors.metres * 1000));
        good = good && errors.degrees <= encoding.limit &&
               errors.metres <= encoding.limit * kMetresPerDegree && !errors.leftMask;
    }
    std::printf(" %6.1f%s\n", double(encoding.limit), good ? "" : "  FAILS");
    return good;
}

// A cycle whose pose tells its phase: bone 0 lies at x = sine, z = cosine.
BoneKeys phaseCycle(int frames)
{
    BoneKeys keys;
    for (int frame = 0; frame <= frames; ++frame)
    {
        const auto [sine, cosine] = MATH_sincos(float(frame) / float(frames));
        keys.translations[0].push_back({sine, 0, cosine});
    }
    return keys;
}

// Returns by how much of a cycle the controller's pose strays from the phase that its rate promises.
float phaseError(CycleController& controller)
{
    constexpr int kFrames = 400, kBlendChangeFrame = 150;
    controller.SetBlend(0.5f);
    float phase = 0, error = 0;
    for (int frame = 0; frame < kFrames; ++frame, phase += controller.rate() / 2)
    {
        Pose pose;
        if (!controller.EvaluateMasked(float(frame), pose, nullptr))
            return 1;
        // Two sides that are out of step would shorten the blended vector.
        const auto [sine, cosine] = MATH_sincos(phase);
        error = std::max(error, VEC3_distance(pose[0].translation, {sine, 0, cosine}) * kTurnsPerRadian);
        if (frame == kBlendChangeFrame)
            controller.SetBlend(0.8f);
    }
    return error;
}

bool showCycles()
{
    constexpr float kLimit = 0.005f;
    const Lab::EncodedChannel quick(RecordType::packedVectors, phaseCycle(30));
    const Lab::EncodedChannel slow(RecordType::packedVectors, phaseCycle(40));
    const Record* const clips[] = {&quick.record(), &slow.record()};
    const CycleRecord cycles[] = {{{}, 31, 0, CycleRecord::kStartsAtFirstFrame, 0, 15, 15},
                                  {{}, 41, 0, CycleRecord::kStartsAtFirstFrame, 0, 20, 20}};
    std::array<CycleBlendController, 3> blends;
    for (CycleBlendController& blend : blends)
    {
        blend.skeleton = ANIM_getPoseEngine().match.skeleton;
        blend.clips = clips;
        blend.cycles = cycles;
    }
    blends[1].SetBlend(0);
    blends[2].SetBlend(1);
    CycleBlendController* const children[] = {&blends[1], &blends[2]};
    CycleMixController mix;
    mix.skeleton = blends[0].skeleton;
    mix.children = children;
    QVGL::SetPrintHook([](const char*, va_list) {}); // the mix logs every alignment
    const float blendError = phaseError(blends[0]), mixError = phaseError(mix);
    std::printf("\ncycles of 30 and 40 frames are out of step by %.4f (blend) and %.4f (mix) of a cycle, "
                "limit %.3f\n",
                double(blendError), double(mixError), double(kLimit));
    return blendError <= kLimit && mixError <= kLimit;
}

int show(const Lab::Arguments& arguments)
{
    const Lab::MovePlayer player;
    if (!player.ready())
        return 1;
    std::vector<std::vector<Pose>> clips;
    std::printf("%-31s", "type");
    for (const char* name : kClips)
    {
        clips.push_back(framesOf(name));
        std::printf(" %10s, %3zu frames", name, clips.back().size());
    }
    std::printf("\n%31s", "");
    for (std::size_t i = 0; i < clips.size(); ++i)
        std::printf(" %8s %6s %5s", "bytes", "degree", "mm");
    std::printf("  limit\n");
    bool good = true;
    for (const Encoding& encoding : kEncodings)
        good = showEncoding(encoding, clips) && good;
    good = showCycles() && good;
    return good || !arguments.has("--check") ? 0 : 1;
}

const Lab::Subject
    kSubject("channels", "a sprint, a shot and a turn in every compressed type: size and error",
             {{"--check", "fails if an error is above its limit or blended cycles drift apart"}}, show);

} // namespace
