// The database file: tables with their columns and rows, as forge writes them.
#pragma once

#include "db/records.h"

#include <optional>

namespace DB
{

struct TableFile
{
    std::string name;
    std::uint32_t spare = 0; // rows that may be added
    Records records;
};

std::vector<std::byte> WriteDatabase(std::span<const TableFile> tables);
std::optional<std::vector<TableFile>> ReadDatabase(std::span<const std::byte> file); // nothing when damaged

} // namespace DB
