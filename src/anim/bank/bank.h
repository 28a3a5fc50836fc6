// A sequence bank: the moves of a match or a cut-scene, looked up by name, id or category. A loaded bank
// never changes.
#pragma once

#include "anim/bank/bank_file.h"
#include "anim/bank/move_group.h"
#include "anim/bank/speed_set.h"
#include "system/hash_table.h"

namespace Animation
{

struct MOPoseEngine;

class SequenceBank
{
public:
    // Returns null, with one message that names the source, when the file is damaged, names a clip that the
    // pose engine does not have, or five banks are loaded already.
    static std::unique_ptr<SequenceBank> load(std::span<const std::byte> file, std::string_view source,
                                              const MOPoseEngine& poses);
    ~SequenceBank();
    SequenceBank(const SequenceBank&) = delete;
    SequenceBank& operator=(const SequenceBank&) = delete;

    std::span<const std::unique_ptr<BankItem>> items() const { return m_file.items; }
    std::span<const ItemLink> links() const { return m_file.links; }
    // Returns null when the item is no sequence. The bank number in the id is ignored.
    const Sequence* getSequence(std::uint32_t itemId) const;

    // findItem() returns the first match, or the next one after `previous`. Category -1 matches any.
    struct Query
    {
        ItemType type = ItemType::sequence;
        int category = -1;
        std::int32_t flags = -1; // the item has one of these; 0: it has no flags; -1: any flags
        bool exact = false;      // the item has all of them
    };
    const BankItem* findItem(const Query& query, const BankItem* previous = nullptr) const;

    // A chain links the items of one move for several players, such as a tackle and the victim's fall.
    std::size_t getChainLength(std::uint32_t itemId) const;
    const BankItem* getChainHead(std::uint32_t itemId) const;
    const BankItem* getChainEntry(std::uint32_t itemId, std::size_t number) const; // null past the end
    // These return the other item's start facing and start position, relative to those of the first.
    float getTurnBetween(std::uint32_t first, std::uint32_t other) const;
    PlaneHeading getDisplacementBetween(std::uint32_t first, std::uint32_t other) const;
    // These return where an item starts in the bank's own coordinates, which a cut-scene then places.
    Vector3 getPlacementPosition(std::uint32_t itemId) const { return placement(itemId).position; }
    float getPlacementFacing(std::uint32_t itemId) const { return placement(itemId).facing; }

private:
    SequenceBank(BankFile file, std::uint16_t id);
    const ItemPlacement& placement(std::uint32_t itemId) const { return m_file.placements[itemId & 0xFFFF]; }
    std::string prepare(const MOPoseEngine& poses);

    friend const BankItem* MOVEGROUP_findByName(const SequenceBank& bank, std::string_view name);

    BankFile m_file;
    std::uint16_t m_id;
    System::HASHTABLE<const BankItem*> m_names;
};

// Returns the item with that id from any loaded bank, or null.
const BankItem* ANIM_getItem(std::uint32_t id);
// Returns the item of any type with that name, or null.
const BankItem* MOVEGROUP_findByName(const SequenceBank& bank, std::string_view name);
// Returns the item with that name, or null when there is none or it is of another type.
template<class Item>
const Item* ANIM_findItem(const SequenceBank& bank, std::string_view name)
{
    return dynamic_cast<const Item*>(MOVEGROUP_findByName(bank, name));
}

} // namespace Animation
