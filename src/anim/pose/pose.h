// The pose engine: the clips of the pose archive by name, their root motion, and the blend trees from which a
// player's pose is evaluated.
//
// A clip's time counts four units to each stored frame. Angles are turns. Lengths are pitch units.
#pragma once

#include "anim/pose/match_skeleton.h"
#include "anim/pose/pose_clip.h"
#include "qvgl/anim/channel.h"
#include "system/free_list.h"
#include "system/hash_table.h"
#include "system/matrix.h"

namespace Animation
{

using Pose = std::array<QVGLAnim::BonePose, kPoseBones>;

// A named clip. Its address is stable while the engine lives; an archive loaded later may override the clip.
struct PoseAnimation
{
    struct Version
    {
        std::string source; // archive
        PoseClip clip;
    };
    std::vector<Version> versions; // the last one plays

    const PoseClip* clip() const { return versions.empty() ? nullptr : &versions.back().clip; }
};

// These return the facing, the root position (first vector) and the ball's centre (second vector) at a time,
// for a clip that starts at the origin facing +z.
float POSE_getFacingAt(const PoseAnimation& animation, float time, bool mirror);
Vector3 POSE_getFirstVectorAt(const PoseAnimation& animation, float time, bool mirror);
Vector3 POSE_getSecondVectorAt(const PoseAnimation& animation, float time, bool mirror);

class PoseLists;
struct PoseNode;

// A counted reference to a pose node. The last one returns the node to the pool and releases its inputs.
class PoseRef
{
public:
    PoseRef() = default;
    PoseRef(std::nullptr_t) {}
    PoseRef(const PoseRef& other) : PoseRef(other.m_node) {}
    PoseRef(PoseRef&& other) noexcept : m_node(std::exchange(other.m_node, nullptr)) {}
    PoseRef& operator=(PoseRef other) noexcept
    {
        std::swap(m_node, other.m_node);
        return *this;
    }
    ~PoseRef();

    PoseNode* get() const { return m_node; }
    PoseNode* operator->() const { return m_node; }
    PoseNode& operator*() const { return *m_node; }
    explicit operator bool() const { return m_node; }

private:
    friend class PoseLists;
    explicit PoseRef(PoseNode* node);

    PoseNode* m_node = nullptr;
};

// What a clip moves.
enum class ClipKind : std::uint8_t
{
    body = 1,
    face = 2,
    firstHand = 4,  // bones 46 to 50
    secondHand = 8, // bones 41 to 45
};

struct PoseNode
{
    enum class Kind
    {
        animation, // a clip of the pose archive
        bankClip,  // a face or a hand, from the animation bank
        blend,     // of a and b
        turn,      // a, rotated about the vertical
    };
    Kind kind;

    const PoseAnimation* animation = nullptr;
    std::unique_ptr<QVGLAnim::Controller> channel = {};
    ClipKind clipKind = ClipKind::body;
    bool mirror = false;
    float time = 0;
    float turn = 0; // of animation and turn nodes

    float weight = 0; // b's share
    int firstBone = 0, lastBone = 0;
    PoseRef a = {}, b = {};

    PoseLists* owner = nullptr;
    int references = 0;
};

// The pool of nodes.
class PoseLists
{
public:
    explicit PoseLists(const MOQvglAnim& match);
    PoseRef take(PoseNode::Kind kind); // null when all are in use

    const MOQvglAnim& match;

private:
    friend class PoseRef;

    std::vector<std::byte> m_memory;
    FreeList m_free;
};

struct MOPoseEngine
{
    explicit MOPoseEngine(const MOQvglAnim& match);

    const MOQvglAnim& match;
    System::HASHTABLE<PoseAnimation> animations;
    PoseLists nodes;
    Pose defaultPose; // what evaluation starts from: the first frame of the clip "AAAAAA"
    // The animation bank's records for face and hands where a sequence has no track; -1 for none.
    int defaultFace, defaultHands;
};

// Copies the clips out of an archive. A damaged one is refused whole, with a message.
bool POSE_loadAnimationNames(MOPoseEngine& engine, std::span<const std::byte> archive,
                             std::string_view source);
void POSE_unloadAnimationNames(MOPoseEngine& engine, std::string_view source);
const PoseAnimation* POSE_findAnimation(const MOPoseEngine& engine, std::string_view name);
// Returns the animation bank's record for the face or hand clip of this name; -1 when there is none.
int POSE_findBankClip(const MOPoseEngine& engine, ClipKind kind, std::string_view name);

// Evaluates a blend tree into the pose. Inputs whose share is less than the threshold are left out.
void POSE_evaluateNode(const PoseNode& node, Pose& pose, float threshold);
void POSE_turnRoot(Pose& pose, float angle);
// These turn chest and head towards something: by a yaw, and by a pitch that is negative upwards.
void POSE_twistUpperBodySplit(Pose& pose, float yaw);
void POSE_twistUpperBody(Pose& pose, float pitch);

WorldBones POSE_buildWorldMatrices(Vector3 root, const Pose& pose);
Matrix44 POSE_boneWorldMatrix(int bone, Vector3 root, const Pose& pose);

} // namespace Animation
