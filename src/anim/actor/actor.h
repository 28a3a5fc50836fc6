// The base of every animated character. An actor plays one node at a time through its root blend node, hands
// over to the next node when the present one runs out, and gives the pose that results.
//
// Angles are turns, times are frames of 1/60 s, speeds are pitch units per frame.
#pragma once

#include "anim/node/blend_node.h"
#include "anim/node/node_pool.h"
#include "anim/pose/bones.h"

namespace Animation
{

class Actor;
struct FrameRecord;
struct MOPoseEngine;
struct NodeChange;

// Asked for the next node when the present one runs out. The function may fill in `next`, which arrives
// without a node and with the present facing and blend-out time, or call setNode() on the actor. When it does
// neither, the node's own successor plays. It is called once unless it names itself in `next.followUp`.
struct FollowUp
{
    void (*function)(Actor& actor, NodeChange& next, int data) = nullptr;
    int data = 0; // for instance a player's number

    void addTo(StateHash& hash) const { hash.add(function != nullptr, data); }
};

struct NodeChange
{
    NodeRef<> node;
    float facing = 0; // with which the node starts
    float blend = 0;  // frames of cross-fade
    FollowUp followUp;
};

// What all actors of a match share. It must outlive them.
struct ActorWorld
{
    SequenceInstancePool nodes;
    int idleRepeats = 0;        // how often the actors together have repeated the idle before a kick-off
    bool awaitsKickOff = false; // idles then go on even when the actor is asked to move
    bool frozen = false;        // stops all actors; cut-scenes set it

    void addTo(StateHash& hash) const { hash.add(nodes, idleRepeats, awaitsKickOff, frozen); }
};

struct BonePoint
{
    Vector3 position;
    Matrix44 bone; // from the bone's axes to the world's
};

class Actor
{
public:
    Actor(const Actor&) = delete;
    Actor& operator=(const Actor&) = delete;

    // Plays that many frames. When the node ends on the way, the next one starts at that moment and gets the
    // rest of the time.
    void advance(float frames);

    // Makes the node the current one and fades it in over `blend` frames. A null node changes nothing.
    void setNode(NodeRef<> node, float facing, float blend, FollowUp followUp = {});
    // As setNode(), with the present facing and without a cross-fade.
    void setNodeAtOnce(NodeRef<> node, FollowUp followUp = {});
    void setFollowUp(FollowUp followUp) { m_followUp = followUp; }

    AnimNode& currentNode() { return *m_root.primary(); }
    const AnimNode& currentNode() const { return *m_root.primary(); }
    const BlendNode& root() const { return m_root; }

    Vector3 getPosition() const { return m_root.getPosition(); }
    float getFacing() const { return m_root.getFacing(); }
    float getSpeed() const { return m_root.getSpeed(); }
    // Moves the actor at once. Its speed and its node stay as they are.
    void setPosition(Vector3 position) { m_root.setPosition(position); }

    // Returns the world matrices of the body's bones. They are computed once a frame, on the first call. For
    // the simulation only: drawing uses writeRecord().
    const WorldBones& getPoseMatrices();
    // Returns the last frame's matrices, or null when nobody asked for them then.
    const WorldBones* getPreviousMatrices() const;
    // Returns where a point given in a bone's axes is in the world.
    BonePoint getBoneWorldPosition(int bone, Vector3 point = {}) const;
    // Writes the present pose into an empty list; face and hands only when `withTracks` is set.
    void evaluatePose(PoseList& pose, AnimHandleCache& handles, bool withTracks) const;
    // Returns the present pose as a record (node_record.h).
    FrameRecord writeRecord() const;

protected:
    Actor(ActorWorld& world, MOPoseEngine& poses) : m_world(world), m_poses(poses) {}
    ~Actor() = default;

    // Plays one part of a step: that before a hand-over, or the rest (which is all of most steps).
    virtual void update(float frames, bool handOverStep);
    // Carries out setNode(). The node is not null.
    virtual void changeNode(NodeChange change);
    void addTo(StateHash& hash) const { hash.add(m_root, m_followUp, m_lookYaw, m_lookPitch); }

    ActorWorld& m_world;
    BlendNode m_root;
    float m_lookYaw = 0, m_lookPitch = 0; // of the head, relative to the body

private:
    void handOver();

    MOPoseEngine& m_poses;
    FollowUp m_followUp;
    NodeChange* m_pendingChange = nullptr; // where setNode() stores its arguments during a follow-up call

    std::array<WorldBones, 2> m_matrices; // this frame's and the last frame's, in turn
    std::uint8_t m_presentMatrices = 0;
    bool m_hasMatrices = false, m_hasPreviousMatrices = false;
};

} // namespace Animation
