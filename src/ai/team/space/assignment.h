// Who takes which job, so that all together cost least: players to the positions of a formation, defenders to
// roles, runners to the places of a set play. Rows are the players, columns the jobs.
#pragma once

#include <cstdint>
#include <span>

inline constexpr int kAssignMost = 50; // rows

// Each row has as many costs as there are rows; their differences fit 32 bits. Among equally good answers the
// same one is always chosen.
//
// Rows that want the same column outbid each other, which can go on for long; `stepLimit` ends it. False
// then, and for too many rows: the arrays are no assignment. A row that got no column keeps what it held.
bool ASSIGN_solve(std::span<const std::int32_t* const> costs, std::span<int> rowToColumn,
                  std::span<int> columnToRow, int stepLimit);
// The same for rows that lie one behind the other, as many as `rowToColumn` has entries.
bool ASSIGN_solveFlat(std::span<const std::int32_t> costs, std::span<int> rowToColumn, int stepLimit);
