/*
 * Keeps the free slots as a stack and destroys a node when its last reference goes. takeSlot()
 * reserves a slot, adopt() ties the node to it, and free(), reached through
 * AnimNode::returnToPool(), gives it back. One pool can exist at a time, and it must outlive its
 * nodes.
 */
#include "anim/node/node_pool.h"

#include "system/assert.h"
#include "system/print.h"

namespace Animation
{

static SequenceInstancePool* s_currentPool = nullptr;

SequenceInstancePool::SequenceInstancePool()
{
    VORN_ASSERT(!s_currentPool);
    s_currentPool = this;
    // Filled backwards, so that slot 0 is on top of the stack and goes out first.
    for (int i = 0; i < kSlots; i++)
        m_free[i] = std::int16_t(kSlots - 1 - i);
}

SequenceInstancePool::~SequenceInstancePool()
{
    VORN_ASSERT(inUse() == 0);
    s_currentPool = nullptr;
}

SequenceInstancePool& SequenceInstancePool::current()
{
    VORN_ASSERT(s_currentPool);
    return *s_currentPool;
}

int SequenceInstancePool::takeSlot()
{
    if (m_freeCount == 0)
    {
        if (!std::exchange(m_wasExhausted, true))
            PRINT_message("ANIM_allocNode - all %d animation nodes are in use\n", kSlots);
        return -1;
    }
    const int slot = m_free[--m_freeCount];
    m_serials[slot] = ++m_lastSerial;
    m_highWaterMark = std::max(m_highWaterMark, inUse());
    return slot;
}

void SequenceInstancePool::adopt(AnimNode& node, int slot)
{
    node.m_slot = std::int16_t(slot);
    m_nodes[slot] = &node;
}

void SequenceInstancePool::free(AnimNode& node)
{
    const std::int16_t slot = node.m_slot;
    VORN_ASSERT(slot >= 0 && m_nodes[slot] == &node);
    m_nodes[slot] = nullptr;
    node.~AnimNode(); // may free further nodes
    // Given back only after the destructor, so the slot cannot be handed out while that still
    // runs. The number was read beforehand because the node is gone by now.
    m_free[m_freeCount++] = slot;
}

void SequenceInstancePool::addTo(StateHash& hash) const
{
    hash.add(m_lastSerial);
    for (const AnimNode* node : m_nodes)
        if (node)
            hash.add(node->m_slot, node->m_references, *node);
}

void AnimNode::returnToPool()
{
    SequenceInstancePool::current().free(*this);
}

} // namespace Animation
