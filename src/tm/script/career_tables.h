// Tables that tune careers. The file data/cmn/fe/career.trm can replace the built-in values table by table.
// Each table in it begins with two bytes: the number of rows and of columns, or the number of values and 0.
// Numbers have their highest byte first.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

namespace TM
{

struct xTable
{
    std::array<std::int32_t, 8> valueBands{0, 1000, 2500, 5000, 10000, 25000, 50000, 100000};
    std::array<std::array<std::int32_t, 3>, 6> valueRows{{{1000, 2000, 3000},
                                                          {1500, 3000, 4500},
                                                          {2000, 4000, 6000},
                                                          {2500, 4500, 7000},
                                                          {3000, 6000, 8000},
                                                          {5000, 10000, 20000}}};
    std::array<std::array<std::int32_t, 6>, 6> differenceMatrix = defaultMatrix();
    std::array<std::int8_t, 19> resultAdjust{5,   10, 15, 25, 40, 2, -5, -10, -15, -25,
                                             -40, -2, 2,  5,  7,  2, -2, 3,   -3};
    std::array<std::uint16_t, 8> shortValues{954, 800, 800, 800, 800, 800, 800, 800};

    static xTable& get(); // reads the file, if there is one, on the first call

    std::vector<std::byte> write() const;
    // Reads tables from the stream. Tables that it doesn't contain keep their values. If a table in it is too
    // large, the call logs a message, returns false and changes nothing.
    bool read(std::span<const std::byte> stream, std::string_view source);

    bool operator==(const xTable&) const = default;

private:
    static constexpr std::array<std::array<std::int32_t, 6>, 6> defaultMatrix()
    {
        std::array<std::array<std::int32_t, 6>, 6> matrix{};
        for (int row = 0; row < 6; row++)
            for (int column = 0; column < 6; column++)
                matrix[row][column] = 10 * (column - row);
        return matrix;
    }
};

} // namespace TM
