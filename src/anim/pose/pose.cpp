/*
 * Evaluates trees of pose nodes: clips write bones into a pose, a turn rotates its root, and a
 * blend evaluates two inputs and mixes them. Nodes come from the fixed free list of a PoseLists
 * and return there when their last PoseRef goes, so the list must outlive its references. Finished
 * poses become world matrices by way of the bones' parents. The engine keeps the clips by name,
 * with a version for each source that was loaded, and the default pose that evaluation can start
 * from.
 */
#include "anim/pose/pose.h"

#include "file/archive.h"
#include "system/angle.h"
#include "system/print.h"

namespace Animation
{

static constexpr std::size_t kNodes = 600;

static constexpr int kChest = 3, kHead = 5;

static constexpr Vector3 kUp = {0, 1, 0};

// The clip's two frames around a time.
namespace
{
struct Moment
{
    Moment(const PoseClip& clip, float time)
    {
        // Frames are four units of time apart: time 10 is position 2.5, halfway between frames 2
        // and 3. Times outside the clip hold its first or last position.
        const float position = std::clamp(time / 4, 0.0f, float(clip.count - 1));
        const int index = int(position);
        a = clip.frame(index);
        b = clip.frame(index + 1);
        fraction = position - float(index);
    }
    const std::int16_t *a, *b;
    float fraction;
};
} // namespace

float POSE_getFacingAt(const PoseAnimation& animation, float time, bool mirror)
{
    const PoseClip* clip = animation.clip();
    if (!clip)
        return 0;
    const Moment at(*clip, time);
    // The shorter way round.
    const int from = at.a[PoseWord::facing];
    // A full turn has 1024 steps, and the sum brings the difference into -512 to 511. From 1000 to
    // 20 the difference is -980, which becomes 44, so the facing runs on to 1044 instead of going
    // back.
    const int way = ((at.b[PoseWord::facing] - from) % 1024 + 1536) % 1024 - 512;
    const float facing = (float(from) + float(way) * at.fraction) * kFacingScale;
    return mirror ? -facing : facing;
}

static Vector3 vectorAt(const PoseAnimation& animation, float time, bool mirror, int word)
{
    const PoseClip* clip = animation.clip();
    if (!clip)
        return {};
    const Moment at(*clip, time);
    const auto value = [&](int axis)
    {
        const float a = at.a[word + axis], b = at.b[word + axis];
        return (a + (b - a) * at.fraction) * kLengthScale;
    };
    // The mirror is the plane x = 0, so only x changes its sign.
    return {mirror ? -value(0) : value(0), value(1), value(2)};
}

Vector3 POSE_getFirstVectorAt(const PoseAnimation& animation, float time, bool mirror)
{
    return vectorAt(animation, time, mirror, PoseWord::root);
}

Vector3 POSE_getSecondVectorAt(const PoseAnimation& animation, float time, bool mirror)
{
    return vectorAt(animation, time, mirror, PoseWord::ball);
}

PoseRef::PoseRef(PoseNode* node) : m_node(node)
{
    if (m_node)
        ++m_node->references;
}

PoseRef::~PoseRef()
{
    if (!m_node || --m_node->references > 0)
        return;
    // The owner is fetched before the destructor runs, because the node cannot be read afterwards.
    PoseLists& owner = *m_node->owner;
    m_node->~PoseNode();
    FREELIST_return(owner.m_free, m_node);
}

PoseLists::PoseLists(const MOQvglAnim& theMatch) : match(theMatch), m_memory(kNodes * sizeof(PoseNode))
{
    FREELIST_init(m_free, m_memory, sizeof(PoseNode));
}

PoseRef PoseLists::take(PoseNode::Kind kind)
{
    void* memory = FREELIST_take(m_free);
    // When all nodes are in use the caller gets an empty reference and must be ready for it.
    if (!memory)
        return {};
    auto* node = new (memory) PoseNode{.kind = kind};
    node->owner = this;
    return PoseRef(node);
}

// Turns about the upright axis: a quarter turn takes (0, 0, 1) to (1, 0, 0).
static Vector3 turned(Vector3 v, float turns)
{
    const auto [sine, cosine] = MATH_sincos(turns);
    return {cosine * v.x + sine * v.z, v.y, cosine * v.z - sine * v.x};
}

void POSE_turnRoot(Pose& pose, float angle)
{
    // The translation turns too, so the root swings round the origin and does not just spin on the
    // spot.
    pose[0].translation = turned(pose[0].translation, angle);
    // The turn stands on the left to act about the world's axis; twist() has it on the right, for
    // the bone's own axes.
    pose[0].rotation = QUAT_rotation(kUp, angle) * pose[0].rotation;
}

static Float4 readWords(const std::int16_t* at)
{
    using Words = std::int16_t __attribute__((vector_size(16)));
    using Integers = std::int32_t __attribute__((vector_size(16)));
    using Halves = std::uint64_t __attribute__((vector_size(16)));
    // Copied byte by byte, as the words need not be aligned for a wider read.
    std::uint64_t all;
    std::memcpy(&all, at, sizeof all);
    const auto words = std::bit_cast<Words>(Halves{all, 0});
    // Each word fills both halves of a 32-bit lane, and the shift then leaves it with its sign
    // extended: -2 is FFFE, doubled FFFEFFFE, shifted FFFFFFFE, which is -2 again.
    const Words twice = __builtin_shufflevector(words, words, 0, 0, 1, 1, 2, 2, 3, 3);
    return __builtin_convertvector(std::bit_cast<Integers>(twice) >> 16, Float4);
}

// Interpolates the four words at this position between two frames.
static Float4 mix(const std::int16_t* a, const std::int16_t* b, float fraction, float scale)
{
    const Float4 first = readWords(a), second = readWords(b);
    return (first + (second - first) * fraction) * scale;
}

static void evaluateTrack(const PoseNode& node, Pose& pose)
{
    const PoseClip* clip = node.animation->clip();
    if (!clip)
        return;
    const Moment at(*clip, node.time);
    const std::int16_t *a = at.a + PoseWord::bones, *b = at.b + PoseWord::bones;
    const auto target = [&](int bone) -> QVGLAnim::BonePose&
    { return pose[node.mirror ? kBonePartners[bone] : bone]; };

    // Each set bit is a bone that the frame has values for, lowest first; left & (left - 1) clears
    // the lowest bit. With bits 0 and 3 set, bone 0 has words 0 to 2 and bone 3 words 3 to 5. The
    // rotations follow directly, so a and b are not reset between the loops.
    for (std::uint32_t left = clip->translations; left; left &= left - 1, a += 3, b += 3)
    {
        const int bone = std::countr_zero(left);
        // Reads four words though a translation has three; the fourth belongs to what follows and
        // is not used.
        const Float4 v = mix(a, b, at.fraction, kLengthScale);
        Vector3& translation = target(bone).translation;
        translation = {v[0], v[1], v[2]};
        // The root is mirrored in the world's axes, along x; the other bones are mirrored in their
        // parents' axes, along z.
        if (node.mirror)
            (bone == 0 ? translation.x : translation.z) *= -1;
    }
    const Float4 side = node.mirror ? Float4{-1, -1, 1, 1} : Float4{1, 1, 1, 1}; // see QVGLAnim::mirrored()
    for (std::uint32_t left = clip->rotations; left; left &= left - 1, a += 4, b += 4)
    {
        const Float4 rotation = mix(a, b, at.fraction, kRotationScale) * side;
        std::memcpy(static_cast<void*>(&target(std::countr_zero(left)).rotation), &rotation, sizeof rotation);
    }
    // Turned only if this clip wrote the rotation; otherwise the pose still holds an earlier one.
    if (node.mirror && (clip->rotations & 1)) // the pelvis stands in the world, whose mirror is y and z
        pose[0].rotation = QVGLAnim::turnedRound(pose[0].rotation);
    // Clips are stored relative to the facing at their end, so that is subtracted.
    const float end = POSE_getFacingAt(*node.animation, float(4 * clip->count), node.mirror);
    POSE_turnRoot(pose, node.turn - end);
}

static void evaluateBankClip(const PoseNode& node, Pose& pose)
{
    // Bank clips count time half as fast: 30 here is 15 there.
    const float time = node.time * 0.5f;
    // Hands are made for the second one: the first one is its mirror image.
    if (node.mirror == (node.clipKind == ClipKind::firstHand))
    {
        node.channel->EvaluateMasked(time, pose, nullptr);
        return;
    }
    // Evaluated into a copy, so that the clip's own bones stay as they are in the pose and only
    // their partners receive the mirrored rotations.
    Pose seen = pose;
    node.channel->EvaluateMasked(time, seen, nullptr);
    const MOQvglAnim& match = node.owner->match;
    const QVGLAnim::BoneMask& mask = node.clipKind == ClipKind::face ? match.face : match.hand;
    const auto bones = match.skeleton->bones();
    for (std::size_t i = 0; i < bones.size(); ++i)
        if (mask.test(i))
            pose[bones[i].mirror].rotation = QVGLAnim::mirrored(seen[i].rotation);
}

static float dot(Float4 a, Float4 b)
{
    const Float4 products = a * b;
    return (products[0] + products[1]) + (products[2] + products[3]);
}

// Rotations of length 1, mixed by the shorter way. The length is set right to 0.1 %, without a root.
static Quaternion mix(Quaternion from, Quaternion to, float weight)
{
    const auto a = std::bit_cast<Float4>(from);
    auto b = std::bit_cast<Float4>(to);
    // A quaternion and its negative are the same rotation, so the one nearer to the first is
    // taken.
    if (dot(a, b) < 0)
        b = -b;
    const Float4 sum = a + (b - a) * weight;
    const float square = dot(sum, sum);
    // A straight line close to 1 / sqrt(x) near 1. Short sums are corrected again with the length
    // that is left: for a square of 0.5, the smallest possible here, the scale goes 1.266, 1.399,
    // 1.414.
    const auto inverse = [](float x) { return 1.0214351f - 0.5325156f * (x - 0.959066f); };
    float scale = inverse(square);
    if (square <= 0.915212f)
        scale *= inverse(scale * scale * square);
    if (square <= 0.6521197f)
        scale *= inverse(scale * scale * square);
    return std::bit_cast<Quaternion>(sum * scale);
}

static void evaluateBlend(const PoseNode& node, Pose& pose, float threshold)
{
    const float weight = node.weight;
    // An input with too small a share is skipped and the other one is evaluated alone. This also
    // keeps the divisions below away from zero.
    if (weight <= 0 || weight >= 1 || weight < threshold || 1 - weight < threshold)
        return POSE_evaluateNode(weight < 0.5f ? *node.a : *node.b, pose, threshold);

    // Both inputs start from the same pose, so bones that neither of them animates come out
    // unchanged.
    Pose second = pose;
    POSE_evaluateNode(*node.a, pose, threshold / (1 - weight));
    // Raised so that the threshold still refers to the whole pose: at weight 0.25 and threshold
    // 0.1, an input further down needs a share of 0.4, as 0.4 * 0.25 is 0.1.
    POSE_evaluateNode(*node.b, second, threshold / weight);
    // Bones outside the range keep the first input's rotation, which is already in the pose.
    for (auto i = std::size_t(node.firstBone); i <= std::size_t(node.lastBone); ++i)
        pose[i].rotation = mix(pose[i].rotation, second[i].rotation, weight);
    if (node.firstBone == 0)
        pose[0].translation += (second[0].translation - pose[0].translation) * weight;
}

void POSE_evaluateNode(const PoseNode& node, Pose& pose, float threshold)
{
    switch (node.kind)
    {
    case PoseNode::Kind::animation:
        return evaluateTrack(node, pose);
    case PoseNode::Kind::bankClip:
        return evaluateBankClip(node, pose);
    case PoseNode::Kind::blend:
        return evaluateBlend(node, pose, threshold);
    case PoseNode::Kind::turn:
        // The input must be evaluated first, since the turn acts on the root it leaves in the
        // pose.
        POSE_evaluateNode(*node.a, pose, threshold);
        return POSE_turnRoot(pose, node.turn);
    }
}

static void twist(Pose& pose, int bone, Vector3 axis, float turns)
{
    Quaternion& rotation = pose[bone].rotation;
    rotation = rotation * QUAT_rotation(axis, turns);
}

void POSE_twistUpperBodySplit(Pose& pose, float yaw)
{
    // The head hangs from the chest, so the two parts add up: a yaw of 0.2 turns the chest by 0.05
    // and the head by another 0.15.
    twist(pose, kChest, kUp, yaw * 0.25f);
    twist(pose, kHead, kUp, yaw * 0.75f);
}

void POSE_twistUpperBody(Pose& pose, float pitch)
{
    // The pitch is not divided like the yaw; each of the two bones takes it whole.
    twist(pose, kChest, {0, 0, 1}, pitch);
    twist(pose, kHead, {0, 0, 1}, pitch);
}

static Matrix44 place(const QVGLAnim::BonePose& bone)
{
    Matrix44 matrix = QUAT_tomatrix(bone.rotation);
    matrix[3][0] = bone.translation.x;
    matrix[3][1] = bone.translation.y;
    matrix[3][2] = bone.translation.z;
    return matrix;
}

static void move(Matrix44& matrix, Vector3 way)
{
    matrix[3][0] += way.x;
    matrix[3][1] += way.y;
    matrix[3][2] += way.z;
}

WorldBones POSE_buildWorldMatrices(Vector3 root, const Pose& pose)
{
    WorldBones world;
    world[0] = place(pose[0]);
    move(world[0], root);
    // Every parent has a lower number than its child, so its matrix is ready by now.
    for (std::size_t i = 1; i < world.size(); ++i)
        world[i] = MAT4_multiply(place(pose[i]), world[kBoneParents[i]]);
    return world;
}

// Climbs from the bone to the root, where the parent is -1, and so needs no other matrices: for
// the head it passes bones 4, 3, 2, 1 and 0. The bone must be one of the body, as only those are
// in the table.
Matrix44 POSE_boneWorldMatrix(int bone, Vector3 root, const Pose& pose)
{
    Matrix44 matrix = place(pose[bone]);
    while ((bone = kBoneParents[bone]) >= 0)
        matrix.Multiply(place(pose[bone]));
    move(matrix, root);
    return matrix;
}

MOPoseEngine::MOPoseEngine(const MOQvglAnim& theMatch)
    : match(theMatch), nodes(match), defaultFace(POSE_findBankClip(*this, ClipKind::face, "FACEDFLT")),
      defaultHands(POSE_findBankClip(*this, ClipKind::firstHand, "HANDFTL"))
{
    // The skeleton must not be null here, which holds for what ANIM_loadMatchSkeleton returns on
    // success.
    match.skeleton->SetRestPose(defaultPose);
}

static bool isAnimationName(std::string_view name)
{
    return !name.starts_with("!qvgl") && !name.starts_with("!skel") && name.find('.') == name.npos;
}

bool POSE_loadAnimationNames(MOPoseEngine& engine, std::span<const std::byte> archive,
                             std::string_view source)
{
    const auto directory = Archive::open(archive, source);
    if (!directory)
        return false;
    // Clips are gathered here first, so that a damaged one leaves the engine as it was.
    std::vector<std::pair<std::string, PoseClip>> clips;
    for (std::uint32_t i = 0; i < directory->count(); ++i)
    {
        const ArchiveMember member = directory->member(i);
        if (!isAnimationName(member.name))
            continue;
        auto clip = POSE_readClip(archive.subspan(member.offset, member.size));
        if (!clip)
        {
            PRINT_message("POSE_loadAnimationNames - %.*s: the clip %.*s is damaged\n", int(source.size()),
                          source.data(), int(member.name.size()), member.name.data());
            return false;
        }
        clips.emplace_back(member.name, std::move(*clip));
    }
    for (auto& [name, clip] : clips)
        engine.animations[name].versions.push_back({std::string(source), std::move(clip)});

    PoseNode still{.kind = PoseNode::Kind::animation, .animation = POSE_findAnimation(engine, "AAAAAA")};
    // Overwrites the bones that this animation has in the default pose; without the animation the
    // pose stays as it is.
    if (still.animation)
        POSE_evaluateNode(still, engine.defaultPose, 0);
    return true;
}

void POSE_unloadAnimationNames(MOPoseEngine& engine, std::string_view source)
{
    // Only the versions go. The named entry stays, so pointers to it remain good, but its clip may
    // then be null, as evaluateTrack allows for.
    for (auto& [name, animation] : engine.animations)
        std::erase_if(animation.versions, [&](const auto& version) { return version.source == source; });
}

const PoseAnimation* POSE_findAnimation(const MOPoseEngine& engine, std::string_view name)
{
    const auto at = engine.animations.find(name);
    return at != engine.animations.end() && at->second.clip() ? &at->second : nullptr;
}

int POSE_findBankClip(const MOPoseEngine& engine, ClipKind kind, std::string_view name)
{
    // Both hand kinds share one name in the bank, as evaluateBankClip makes one hand from the
    // other: FACEDFLT becomes FACEDFLT_face, HANDFTL becomes HANDFTL_hands.
    return QVGLANIM_findChannelByName(*engine.match.bank,
                                      std::string(name) + (kind == ClipKind::face ? "_face" : "_hands"));
}

} // namespace Animation
