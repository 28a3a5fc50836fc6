// The format of database files: tables with their columns and rows. forge writes them.
#pragma once

#include "db/records.h"

#include <optional>

namespace DB
{

struct TableFile
{
    std::string name;
    std::uint32_t spare = 0; // rows that may be added at run time
    Records records;
};

std::vector<std::byte> WriteDatabase(std::span<const TableFile> tables);
// Returns nothing if the file is damaged.
std::optional<std::vector<TableFile>> ReadDatabase(std::span<const std::byte> file);

} // namespace DB
