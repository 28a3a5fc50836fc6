// A file of the scene in memory. It stays there until the last copy of this record is gone.
#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <string>

namespace SGSM
{

struct LoadedFile
{
    std::string name;
    std::shared_ptr<std::byte> data; // null if the file is missing
    std::size_t size = 0;

    std::span<std::byte> bytes() const { return {data.get(), size}; }
};

} // namespace SGSM
