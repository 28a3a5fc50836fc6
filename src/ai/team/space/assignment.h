// Solves the assignment problem: matches rows (players) to columns (jobs) at the least total cost. It is used
// to give players their positions in a formation, defenders their roles, and runners their places in a set
// play.
#pragma once

#include <cstdint>
#include <span>

inline constexpr int kAssignMost = 50; // rows

// The cost matrix is square, and differences between costs must fit 32 bits. Ties are always broken the same
// way.
//
// This is an auction algorithm, in which rows that want the same column may outbid each other for a long
// time. It returns false after `stepLimit` steps, or if there are too many rows; the arrays are then not a
// valid assignment, and the entry of a row without a column is unchanged.
bool ASSIGN_solve(std::span<const std::int32_t* const> costs, std::span<int> rowToColumn,
                  std::span<int> columnToRow, int stepLimit);
// The same for a matrix stored row after row. Its size is that of `rowToColumn`.
bool ASSIGN_solveFlat(std::span<const std::int32_t> costs, std::span<int> rowToColumn, int stepLimit);
