// What a sequence bank holds: sequences (sequence.h), groups for running in all directions (move_group.h),
// sets of clips for several speeds (speed_set.h), and scripts for scenes. This is what they have in common,
// and what follows what.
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

// An item of the same bank: the file gives the index, the loader the item.
template<class Item>
struct ItemReference
{
    std::uint16_t index = 0;
    const Item* item = nullptr;

    const Item* operator->() const { return item; }
    const Item& operator*() const { return *item; }
};

// From one item to another.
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

    std::uint16_t startFrame = 0;        // of a sequence
    float speed = 0, phase = 0, way = 0; // of a group; the way he runs, from where he looks
};

// Where an item begins in a frame that all items of the bank share: moves for two are laid out by it. Items
// that belong together form a chain.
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
    std::uint32_t id = 0;    // the bank's in the high 16 bits, the index in the low ones
    std::uint32_t flags = 0; // what they mean depends on the category
    std::uint16_t category = 0;
    const SequenceBank* bank = nullptr;

    // What may take over before the end: each exit is a run of links.
    struct Exit
    {
        std::uint16_t count = 0, first = 0;
    };
    std::vector<Exit> exits;
    std::uint16_t defaultLink = 0xFFFF;
    ItemLink successorLink; // what follows by itself

    // How it is entered: the pace, foot and way of the run before it. Null when the bank says nothing.
    const ItemLink* getDefaultLink() const;
    std::span<const ItemLink> getExitLinks(std::size_t exit) const;
};

struct ItemList : BankItem
{
    ItemList() : BankItem(ItemType::list) {}

    std::vector<ItemReference<BankItem>> items;
};

// Moves the ball of a scene.
struct BankItem2 : BankItem
{
    BankItem2() : BankItem(ItemType::ballScript) {}

    struct Key
    {
        std::int16_t keyFrame = 0, endFrame = 0;
        float distance = 0, angle = 0, height = 0;
        std::uint32_t lob = 0;
    };
    std::uint16_t heldSequence = 0; // its second point carries the ball
    std::vector<Key> keys;
    std::vector<SequenceEvent> events;
};

// Values that change smoothly over time, for cameras.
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
