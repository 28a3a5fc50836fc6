// A hash index that finds the rows of a table by the value of one column, in the table's order.
#pragma once

#include <bit>
#include <cstdint>
#include <vector>

namespace DB
{

inline constexpr std::uint32_t kNoRow = ~std::uint32_t(0);

// All rows whose values fall into one hash slot form one chain, so the caller must compare the values.
class KeyIndex
{
public:
    KeyIndex(std::uint32_t rows, auto&& valueOf) : m_next(rows, kNoRow)
    {
        m_first.assign(std::bit_ceil(rows * 2 + 16), kNoRow);
        for (std::uint32_t row = rows; row-- > 0;)
        {
            std::uint32_t& first = m_first[SlotOf(valueOf(row))];
            m_next[row] = std::exchange(first, row);
        }
    }

    std::uint32_t First(std::uint32_t value) const { return m_first[SlotOf(value)]; }
    std::uint32_t Next(std::uint32_t row) const { return m_next[row]; }
    // Whether so many rows were added that the chains are getting long and the index should be rebuilt.
    bool IsCrowded() const { return m_next.size() > m_first.size(); }

    void Insert(std::uint32_t row, std::uint32_t value)
    {
        if (row >= m_next.size())
            m_next.resize(row + 1, kNoRow);
        std::uint32_t* at = &m_first[SlotOf(value)];
        while (*at < row) // kNoRow, the chain's end, is larger than any row
            at = &m_next[*at];
        m_next[row] = std::exchange(*at, row);
    }
    void Remove(std::uint32_t row, std::uint32_t value)
    {
        std::uint32_t* at = &m_first[SlotOf(value)];
        while (*at != row)
            at = &m_next[*at];
        *at = m_next[row];
    }

private:
    std::size_t SlotOf(std::uint32_t value) const
    {
        return value * std::uint64_t(0x9E3779B97F4A7C15) >> (64 - std::countr_zero(m_first.size()));
    }

    std::vector<std::uint32_t> m_first, m_next;
};

} // namespace DB
