// For formats that write files of plain little-endian records.
#pragma once

#include <cstddef>
#include <cstring>
#include <type_traits>
#include <vector>

namespace Forge
{

template<class Record>
void appendRecord(std::vector<std::byte>& file, const Record& record)
{
    static_assert(std::is_trivially_copyable_v<Record>);
    file.resize(file.size() + sizeof record);
    std::memcpy(file.data() + file.size() - sizeof record, &record, sizeof record);
}

} // namespace Forge
