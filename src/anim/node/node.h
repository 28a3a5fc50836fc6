// The base of everything an actor can play. A node moves the actor's root and poses its skeleton; its class
// decides how. Nodes come from a fixed pool (node_pool.h) and are shared through NodeRef.
//
// A new kind of node, on any layer, derives from AnimNode, declares `static constexpr NodeKind kKind`, names
// its own fields in addTo(), and is made with ANIM_allocNode<T>(). It needs no other registration.
//
// Angles are turns, times are frames of 1/60 s, speeds are pitch units per frame.
#pragma once

#include "anim/bank/bank_item.h"
#include "system/state_hash.h"

#include <limits>
#include <utility>

namespace Animation
{

class AnimHandleCache;
class AnimNode;
class RecordWriter;
class SequenceInstancePool;
class ShownStride;
struct PoseList;

enum class NodeKind : std::uint8_t
{
    blend = 1,
    sequence = 2,
    moveGroup = 3,
    dribble = 4,
    targetedMove = 5,
    marking = 6,
    jostle = 9,
    setSequence = 10,
    speedBlend = 11,
};

// The time left of a node that plays until it is replaced.
inline constexpr float kEndless = std::numeric_limits<float>::max();

// A counted reference to a node of the pool. The last reference returns the node's slot.
template<class Node = AnimNode>
class NodeRef
{
public:
    NodeRef() = default;
    NodeRef(std::nullptr_t) {}
    explicit NodeRef(Node* node) : m_node(node)
    {
        if (m_node)
            m_node->addReference();
    }
    NodeRef(const NodeRef& other) : NodeRef(other.m_node) {}
    NodeRef(NodeRef&& other) noexcept : m_node(std::exchange(other.m_node, nullptr)) {}
    template<class Derived>
    NodeRef(const NodeRef<Derived>& other) : NodeRef(other.get())
    {
    }
    NodeRef& operator=(NodeRef other) noexcept
    {
        std::swap(m_node, other.m_node);
        return *this;
    }
    ~NodeRef()
    {
        if (m_node)
            m_node->release();
    }

    Node* get() const { return m_node; }
    Node* operator->() const { return m_node; }
    Node& operator*() const { return *m_node; }
    explicit operator bool() const { return m_node; }

    // Adds the slot number only: the pool hashes the nodes themselves.
    void addTo(StateHash& hash) const { hash.add(m_node ? m_node->slot() : -1); }

private:
    Node* m_node = nullptr;
};

class AnimNode
{
public:
    virtual ~AnimNode() = default;

    NodeKind getKind() const { return m_kind; }
    // Returns the node as the class of that kind, or null when it is of another kind.
    template<class Node>
    Node* as()
    {
        return m_kind == Node::kKind ? static_cast<Node*>(this) : nullptr;
    }
    template<class Node>
    const Node* as() const
    {
        return m_kind == Node::kKind ? static_cast<const Node*>(this) : nullptr;
    }

    // Places the node and restarts its clock. Called when the node becomes the input of a blend node.
    virtual void start(Vector3 position, float facing) = 0;
    // Advances the node's clock, position and facing by that many frames.
    virtual void update(float frames) = 0;

    // Returns the frames until the node should hand over to its successor.
    virtual float getTimeLeft() const { return kEndless; }
    // Returns the node that follows this one; null when there is none or the pool is empty.
    virtual NodeRef<> makeSuccessor() const { return nullptr; }
    // Returns the length of the cross-fade into the successor.
    virtual float getBlendOutTime() const { return 0; }

    // Writes the present pose into an empty list; face and hands only when `withTracks` is set.
    virtual void evaluatePose(PoseList& pose, AnimHandleCache& handles, bool withTracks) const = 0;
    // Appends a record (node_record.h) from which the same pose can be evaluated later.
    virtual void writeRecord(RecordWriter& records) const = 0;

    // Returns the bank item played. Only an empty blend node has none.
    virtual const BankItem* getItem() const = 0;
    virtual std::uint32_t getItemId() const { return getItem()->id; }
    virtual bool usesBank(const SequenceBank& bank) const { return getItem()->bank == &bank; }

    virtual float getSpeed() const = 0;
    virtual float getMoveDirection() const = 0;
    virtual float getTime() const { return 0; }
    virtual float getRate() const { return 1; }

    Vector3 getPosition() const { return m_position; }
    float getFacing() const { return m_facing; }
    virtual void setPosition(Vector3 position) { m_position = position; }
    virtual void setFacing(float facing) { m_facing = facing; }

    // Nodes that steer a run themselves (targeted move, marking) return its phase, which the actor adopts.
    virtual std::optional<float> getSteeredPhase() const { return {}; }
    // Nodes that run show their stride with a delay. When one of them follows another, it goes on from there.
    virtual const ShownStride* getShownStride() const { return nullptr; }
    virtual void continueStride(const ShownStride&) {}
    // The dribble node returns a copy of the input that it mostly shows, which plays on without the ball.
    virtual NodeRef<> copyDominantInput() const { return nullptr; }

    // An override calls this one first. Bank items enter the hash by their id.
    virtual void addTo(StateHash& hash) const { hash.add(m_kind, m_position, m_facing); }

    int slot() const { return m_slot; } // in the pool; -1 for a node that is a member of its owner

protected:
    explicit AnimNode(NodeKind kind) : m_kind(kind) {}
    // A copy is a node of its own, without references.
    AnimNode(const AnimNode& other)
        : m_position(other.m_position), m_facing(other.m_facing), m_kind(other.m_kind)
    {
    }
    AnimNode& operator=(const AnimNode&) = delete;

    Vector3 m_position; // of the root, in the world
    float m_facing = 0;

private:
    template<class>
    friend class NodeRef;
    friend class SequenceInstancePool;

    void addReference() { ++m_references; }
    void release()
    {
        if (--m_references == 0)
            returnToPool();
    }
    void returnToPool();

    NodeKind m_kind;
    std::int16_t m_slot = -1;
    int m_references = 0;
};

} // namespace Animation
