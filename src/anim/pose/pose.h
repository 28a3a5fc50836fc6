// The pose engine: the clips of the pose archive by name, what they say about a player's way, and the small
// trees that a player's pose is mixed from.
//
// A clip's time counts four units to each stored frame. Angles are turns. Lengths are the pitch's.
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

// A name of the pose archive. It stays at its address as long as the engine; an archive loaded later may
// bring another clip for it.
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

// Where the clip's player looks and stands, from the clip's start at 0, 0, 0 along +z; and its second point,
// the ball's centre. Mirrored, left is right.
float POSE_getFacingAt(const PoseAnimation& animation, float time, bool mirror);
Vector3 POSE_getFirstVectorAt(const PoseAnimation& animation, float time, bool mirror);
Vector3 POSE_getSecondVectorAt(const PoseAnimation& animation, float time, bool mirror);

class PoseLists;
struct PoseNode;

// Shares a node. The last one gives it back, and with it what it was mixed from.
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
        turn,      // a, turned about the upright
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
    Pose defaultPose; // a pose begins as this one: the first frame of the clip "AAAAAA"
    // What is shown where a sequence gives no face or hands: records of the animation bank, -1 for none.
    int defaultFace, defaultHands;
};

// The clips of an archive, which need not stay in memory. A damaged one is refused whole, with a message.
bool POSE_loadAnimationNames(MOPoseEngine& engine, std::span<const std::byte> archive,
                             std::string_view source);
void POSE_unloadAnimationNames(MOPoseEngine& engine, std::string_view source);
const PoseAnimation* POSE_findAnimation(const MOPoseEngine& engine, std::string_view name);
// The record of the animation bank that holds a face or hands of this name; -1 when there is none.
int POSE_findBankClip(const MOPoseEngine& engine, ClipKind kind, std::string_view name);

// Inputs of a blend whose share is less than the threshold are left out.
void POSE_evaluateNode(const PoseNode& node, Pose& pose, float threshold);
void POSE_turnRoot(Pose& pose, float angle);
// Chest and head, for who looks at something: to the side, and up (less than 0) or down.
void POSE_twistUpperBodySplit(Pose& pose, float yaw);
void POSE_twistUpperBody(Pose& pose, float pitch);

WorldBones POSE_buildWorldMatrices(Vector3 root, const Pose& pose);
Matrix44 POSE_boneWorldMatrix(int bone, Vector3 root, const Pose& pose);

} // namespace Animation
