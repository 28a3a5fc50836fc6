// A sequence bank as its file holds it. The loader (bank.h) reads it, the compiler of moves writes it.
//
//     header | names | texts of events | first item of each type and category | links | placements | items
//
// Items are sorted by type, then by category.
#pragma once

#include "anim/bank/move_group.h"
#include "anim/bank/speed_set.h"

#include <memory>
#include <optional>

namespace Animation
{

struct BankFile
{
    static constexpr std::size_t kTypes = 8;

    std::vector<ItemLink> links;           // indexed by the items' exits and default links
    std::vector<ItemPlacement> placements; // one per item
    std::vector<std::unique_ptr<BankItem>> items;
    // [type][category]: the first such item, -1 for none. The writer makes it.
    std::uint32_t categories = 0;
    std::vector<std::int32_t> firstItems;
};

// Returns nothing, with one message that names the source, when the file is damaged. All indices, counts and
// chains are checked.
std::optional<BankFile> ANIM_readBankFile(std::span<const std::byte> file, std::string_view source);
// Returns the file's bytes; none when a text or a list is too long for the format.
std::vector<std::byte> ANIM_writeBankFile(BankFile& bank);

} // namespace Animation
