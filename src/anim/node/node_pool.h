// The fixed pool that all animation nodes come from, so that nothing is allocated during play. One pool
// exists at a time; its owner (the match) must release all references before it destroys the pool.
#pragma once

#include "anim/node/node.h"

#include <array>
#include <new>

namespace Animation
{

class SequenceInstancePool
{
public:
    static constexpr int kSlots = 200;
    static constexpr std::size_t kSlotBytes = 640; // the largest node class must fit

    SequenceInstancePool();
    ~SequenceInstancePool();
    SequenceInstancePool(const SequenceInstancePool&) = delete;
    SequenceInstancePool& operator=(const SequenceInstancePool&) = delete;

    // Returns the pool that exists now.
    static SequenceInstancePool& current();

    // Constructs a node in a free slot. Returns null when there is none, and logs that the first time.
    template<class Node, class... Arguments>
    NodeRef<Node> alloc(Arguments&&... arguments)
    {
        static_assert(sizeof(Node) <= kSlotBytes && alignof(Node) <= alignof(Slot), "raise kSlotBytes");
        const int slot = takeSlot();
        if (slot < 0)
            return nullptr;
        Node* const node = new (&m_slots[slot]) Node(std::forward<Arguments>(arguments)...);
        adopt(*node, slot);
        return NodeRef<Node>(node);
    }

    int inUse() const { return kSlots - m_freeCount; }
    int highWaterMark() const { return m_highWaterMark; }
    // Returns a number that tells a node from the earlier ones in the same slot.
    std::uint32_t getSerial(const AnimNode& node) const { return m_serials[node.slot()]; }

    void addTo(StateHash& hash) const;

private:
    friend class AnimNode;

    struct alignas(16) Slot
    {
        std::byte bytes[kSlotBytes];
    };

    int takeSlot();
    void adopt(AnimNode& node, int slot);
    void free(AnimNode& node);

    std::array<Slot, kSlots> m_slots;
    std::array<AnimNode*, kSlots> m_nodes{}; // null for a free slot
    std::array<std::uint32_t, kSlots> m_serials{};
    std::array<std::int16_t, kSlots> m_free; // a stack: the slot freed last is taken first
    int m_freeCount = kSlots;
    int m_highWaterMark = 0;
    std::uint32_t m_lastSerial = 0;
    bool m_wasExhausted = false;
};

// Makes a node in the current pool. Returns null when the pool is empty; an actor that is given a null node
// keeps the one it plays.
template<class Node, class... Arguments>
NodeRef<Node> ANIM_allocNode(Arguments&&... arguments)
{
    return SequenceInstancePool::current().alloc<Node>(std::forward<Arguments>(arguments)...);
}

} // namespace Animation
