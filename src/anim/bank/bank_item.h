// What a sequence bank holds: sequences (sequence.h), groups for running in all directions (move_group.h),
// sets of clips for several speeds (speed_set.h), and scripts for scenes. This file has their common base and
// the links that say which item follows which.
#pragma once

#include "anim/bank/sequence_event.h"
#include "system/vector.h"

#include <span>
#include <string>
#include <vector>

namespace Animation
{

class SequenceBank;
struct BankItem;

enum class ItemType : std::uint32_t
{
    sequence = 1,
    ballScript,
    speedSet,
    speedGroup,
    moveGroup,
    list, // of speed sets or of move groups
    sceneKeys,
};

// Refers to an item of the same bank. The file stores the index; the loader fills in the pointer.
template<class Item>
struct ItemReference
{
    std::uint16_t index = 0;
    const Item* item = nullptr;

    const Item* operator->() const { return item; }
    const Item& operator*() const { return *item; }
};

// Says with which item a move goes on, and in which state that item starts.
struct ItemLink
{
    enum class Kind : std::uint16_t
    {
        none,
        sequence = 1,
        moveGroup = 5
    };

    float facingChange = 0; // turns, at the hand-over
    Kind kind = Kind::none;
    std::uint16_t blendFrames = 0;
    std::int16_t time = 0; // frame of the source from which it applies
    ItemReference<BankItem> target;

    std::uint16_t startFrame = 0;        // when the target is a sequence
    float speed = 0, phase = 0, way = 0; // when it is a move group; way = movement direction minus facing
};

// An item's start position and facing in the bank's own coordinates, which lays out moves for several
// players. Items that belong together form a chain.
struct ItemPlacement
{
    static constexpr std::uint16_t kEnd = 0xFFFF;

    std::uint16_t member = kEnd, next = kEnd, chainHead = kEnd;
    Vector3 position = {};
    float facing = 0;
};

struct BankItem
{
    explicit BankItem(ItemType itemType) : type(itemType) {}
    virtual ~BankItem() = default;

    const ItemType type;
    std::string name;
    std::uint32_t id = 0;    // the bank number in the high 16 bits, the index in the low ones
    std::uint32_t flags = 0; // what they mean depends on the category
    std::uint16_t category = 0;
    const SequenceBank* bank = nullptr;

    // Points at which another item may take over early. Each exit is a range of the bank's links.
    struct Exit
    {
        std::uint16_t count = 0, first = 0;
    };
    std::vector<Exit> exits;
    std::uint16_t defaultLink = 0xFFFF;
    ItemLink successorLink; // what follows when the item has played to its end

    // Returns the speed, phase and direction of the run that the item is entered from; null when not known.
    const ItemLink* getDefaultLink() const;
    std::span<const ItemLink> getExitLinks(std::size_t exit) const;
};

struct ItemList : BankItem
{
    ItemList() : BankItem(ItemType::list) {}

    std::vector<ItemReference<BankItem>> items;
};

// A ball script: the keys and events that move the ball of a cut-scene (scene/ball_prop.h).
struct BankItem2 : BankItem
{
    BankItem2() : BankItem(ItemType::ballScript) {}

    struct Key
    {
        std::int16_t keyFrame = 0, endFrame = 0;
        float distance = 0, angle = 0, height = 0;
        std::uint32_t lob = 0;
    };
    std::uint16_t heldSequence = 0; // index of the sequence whose ball track carries the ball
    std::vector<Key> keys;
    std::vector<SequenceEvent> events;
};

// The keys of eight interpolated channels, for cameras (scene/scene_track.h).
struct SceneKeys : BankItem
{
    SceneKeys() : BankItem(ItemType::sceneKeys) {}

    struct Key
    {
        std::uint16_t keyFrame = 0, unused = 0, channel = 0, eventFlag = 0;
        float inValue = 0, outValue = 0, inTangent = 0, outTangent = 0;
    };
    std::vector<Key> keys;
};

} // namespace Animation
