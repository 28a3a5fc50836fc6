// The moves that a match or a scene can play, by name, by id and by category. A loaded bank never changes.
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
    // Nothing, with one message that names the source, when the file is damaged, names a clip that the pose
    // engine does not have, or five banks are loaded already.
    static std::unique_ptr<SequenceBank> load(std::span<const std::byte> file, std::string_view source,
                                              const MOPoseEngine& poses);
    ~SequenceBank();
    SequenceBank(const SequenceBank&) = delete;
    SequenceBank& operator=(const SequenceBank&) = delete;

    std::uint16_t id() const { return m_id; }
    std::span<const std::unique_ptr<BankItem>> items() const { return m_file.items; }
    std::span<const ItemLink> links() const { return m_file.links; }
    // The bank's number in an id does not matter here.
    const Sequence* getSequence(std::uint32_t itemId) const;

    // The next item of a type and category after the previous one, or the first. -1 is any category.
    struct Query
    {
        ItemType type = ItemType::sequence;
        int category = -1;
        std::int32_t flags = -1; // one of these; none at all for 0, any for -1
        bool exact = false;      // all of them
    };
    const BankItem* findItem(const Query& query, const BankItem* previous = nullptr) const;

    // Chains: the items that belong to one move, such as those of two players.
    std::size_t getChainLength(std::uint32_t itemId) const;
    const BankItem* getChainHead(std::uint32_t itemId) const;
    const BankItem* getChainEntry(std::uint32_t itemId, std::size_t number) const; // null behind the last
    // How the other one begins, seen from where the first begins and looks.
    float getTurnBetween(std::uint32_t first, std::uint32_t other) const;
    PlaneHeading getDisplacementBetween(std::uint32_t first, std::uint32_t other) const;
    // Where it begins in a scene.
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

// Of whichever bank the id names; null when it is not loaded.
const BankItem* ANIM_getItem(std::uint32_t id);
// Any item, not only groups; null when there is none.
const BankItem* MOVEGROUP_findByName(const SequenceBank& bank, std::string_view name);
// Returns the item with that name, or null when there is none or it is of another type.
template<class Item>
const Item* ANIM_findItem(const SequenceBank& bank, std::string_view name)
{
    return dynamic_cast<const Item*>(MOVEGROUP_findByName(bank, name));
}

} // namespace Animation
