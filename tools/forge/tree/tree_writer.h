// Writes the tagged trees that System::UGroup reads: the HUD's layout, transitions and particle effects.
#pragma once

#include "forge/records.h"

#include <cstdint>
#include <span>

namespace Forge
{

struct TreeGroup
{
    struct Data
    {
        std::uint32_t id = 0;
        std::vector<std::byte> bytes;
    };

    std::uint32_t id = 0; // UGROUP_id()
    std::vector<TreeGroup> groups;
    std::vector<Data> data;

    template<class Record>
    void add(std::uint32_t dataId, std::span<const Record> records)
    {
        Data& added = data.emplace_back(dataId);
        for (const Record& record : records)
            appendRecord(added.bytes, record);
    }
};

std::vector<std::byte> writeTree(const TreeGroup& root);

} // namespace Forge
