// Every column has a price, and a row holds the column that is cheapest for it after the price is taken off.
// Two quick rounds settle most rows; each of the rest gets its column along a shortest path of exchanges.

#include "ai/team/space/assignment.h"

#include <array>
#include <limits>
#include <optional>
#include <utility>

namespace
{

using Numbers = std::array<std::int32_t, kAssignMost>;
constexpr std::int32_t kNotFound = std::numeric_limits<std::int32_t>::max();
constexpr int kNoRow = -1;

// The search from one free row. `columns` holds first those that are done, from `low` on those at the least
// distance, from `up` on the others.
struct PathSearch
{
    Numbers columns, distance, reachedFrom;
    int low = 0, up = 0;
    int done = 0; // when the least distance last rose
    std::int32_t least = 0;
};

class Solver
{
public:
    Solver(std::span<const std::int32_t* const> costs, std::span<int> rowToColumn, std::span<int> columnToRow)
        : m_size(int(costs.size())), m_costs(costs.data()), m_columnOf(rowToColumn.data()),
          m_rowOf(columnToRow.data())
    {
    }

    bool solve(int stepLimit)
    {
        reduceColumns();
        int stepsLeft = stepLimit;
        reduceRows(stepsLeft);
        if (stepsLeft > 0)
            reduceRows(stepsLeft);
        for (int i = 0; i < m_freeCount; i++)
            augment(m_free[i]);
        return stepsLeft > 0;
    }

private:
    std::int32_t reduced(int row, int column) const { return m_costs[row][column] - m_price[column]; }

    void give(int column, int row)
    {
        m_columnOf[row] = column;
        m_rowOf[column] = row;
    }

    // Every column goes to its cheapest row, unless that has one.
    void reduceColumns()
    {
        Numbers chosen;
        std::fill_n(chosen.begin(), m_size, 0);
        for (int column = m_size - 1; column >= 0; column--)
        {
            int cheapest = 0;
            std::int32_t price = m_costs[0][column];
            for (int row = 1; row < m_size; row++)
            {
                cheapest = m_costs[row][column] < price ? row : cheapest;
                price = std::min(price, m_costs[row][column]);
            }
            m_price[column] = price;
            m_rowOf[column] = kNoRow;
            if (chosen[cheapest]++ == 0)
                give(column, cheapest);
        }
        for (int row = 0; row < m_size; row++)
            if (chosen[row] == 0)
                m_free[m_freeCount++] = row;
            else if (chosen[row] == 1 && m_size > 1)
                transferReduction(row);
    }

    // The row's column becomes as dear to it as its next best.
    void transferReduction(int row)
    {
        const int own = m_columnOf[row];
        std::int32_t next = kNotFound;
        for (int column = 0; column < m_size; column++)
            next = std::min(next, column == own ? kNotFound : reduced(row, column));
        m_price[own] -= next;
    }

    struct Offer
    {
        std::int32_t cost;
        int column;
    };
    std::pair<Offer, Offer> twoBest(int row) const
    {
        // Cost and column in one number, so that of equal costs the lower column comes first.
        std::int64_t best = std::numeric_limits<std::int64_t>::max(), second = best;
        for (int column = 0; column < m_size; column++)
        {
            const std::int64_t offer = std::int64_t(reduced(row, column)) << 8 | column;
            second = std::min(second, std::max(best, offer));
            best = std::min(best, offer);
        }
        return {{std::int32_t(best >> 8), int(best & 255)}, {std::int32_t(second >> 8), int(second & 255)}};
    }

    // One pass: every free row takes its best column. Whom it outbids is next; whom it only equals waits.
    void reduceRows(int& stepsLeft)
    {
        const int waiting = std::exchange(m_freeCount, 0);
        for (int next = 0; next < waiting && stepsLeft > 0; stepsLeft--)
        {
            const int row = m_free[next++];
            const auto [best, second] = twoBest(row);
            const bool outbids = best.cost < second.cost;
            const int column = outbids || m_rowOf[best.column] == kNoRow ? best.column : second.column;
            const int displaced = m_rowOf[column];
            m_price[column] -= second.cost - best.cost;
            give(column, row);
            if (displaced != kNoRow)
                m_free[outbids ? --next : m_freeCount++] = displaced;
        }
    }

    // Gathers the open columns at the least distance; answers one of them that is free.
    std::optional<int> gatherNearest(PathSearch& path) const
    {
        path.done = path.low;
        path.least = path.distance[path.columns[path.up++]];
        for (int at = path.up; at < m_size; at++)
            if (const std::int32_t distance = path.distance[path.columns[at]]; distance <= path.least)
            {
                if (distance < path.least)
                    path.up = path.low;
                path.least = distance;
                std::swap(path.columns[at], path.columns[path.up++]);
            }
        for (int at = path.low; at < path.up; at++)
            if (m_rowOf[path.columns[at]] == kNoRow)
                return path.columns[at];
        return {};
    }

    // Goes on through the row of the next nearest column; answers a free column that is no farther.
    std::optional<int> extend(PathSearch& path) const
    {
        const int through = path.columns[path.low++], row = m_rowOf[through];
        const std::int32_t offset = reduced(row, through) - path.least;
        for (int at = path.up; at < m_size; at++)
        {
            const int column = path.columns[at];
            const std::int32_t distance = reduced(row, column) - offset;
            if (distance >= path.distance[column])
                continue;
            path.reachedFrom[column] = row;
            if (distance == path.least)
            {
                if (m_rowOf[column] == kNoRow)
                    return column;
                std::swap(path.columns[at], path.columns[path.up++]);
            }
            path.distance[column] = distance;
        }
        return {};
    }

    void augment(int freeRow)
    {
        PathSearch path;
        for (int column = 0; column < m_size; column++)
        {
            path.columns[column] = column;
            path.distance[column] = reduced(freeRow, column);
            path.reachedFrom[column] = freeRow;
        }
        std::optional<int> end;
        while (!end)
            end = path.low == path.up ? gatherNearest(path) : extend(path);
        for (int at = 0; at < path.done; at++)
            m_price[path.columns[at]] += path.distance[path.columns[at]] - path.least;
        for (int column = *end, row = kNoRow; row != freeRow;)
        {
            row = path.reachedFrom[column];
            m_rowOf[column] = row;
            std::swap(column, m_columnOf[row]);
        }
    }

    int m_size;
    const std::int32_t* const* m_costs;
    int *m_columnOf, *m_rowOf;
    Numbers m_price, m_free;
    int m_freeCount = 0;
};

} // namespace

bool ASSIGN_solve(std::span<const std::int32_t* const> costs, std::span<int> rowToColumn,
                  std::span<int> columnToRow, int stepLimit)
{
    return costs.size() <= kAssignMost && Solver(costs, rowToColumn, columnToRow).solve(stepLimit);
}

bool ASSIGN_solveFlat(std::span<const std::int32_t> costs, std::span<int> rowToColumn, int stepLimit)
{
    const std::size_t size = rowToColumn.size();
    if (size > kAssignMost)
        return false;
    std::array<const std::int32_t*, kAssignMost> rows;
    std::array<int, kAssignMost> columnToRow;
    for (std::size_t row = 0; row < size; row++)
        rows[row] = &costs[row * size];
    return ASSIGN_solve({rows.data(), size}, rowToColumn, columnToRow, stepLimit);
}
