// A series of texts and where they stand, such as the subtitles of a film. The table only keeps the numbers.
// As a text it has tabs between its cells and the names of the columns, in any order, in its first line:
//
//     FRAME   STRINGID   Y     JUSTIFY_X
//     25      1040       380   left
//     140     1041
//
// A cell that is empty or cannot be read is as in the row above.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace QVGL
{

enum class Justify : std::int32_t
{
    right,
    top,
    centre,
    left,
    bottom
};

struct TextLayoutRow
{
    std::int32_t x = 32, y = 350, width = 600, height = 50;
    std::int32_t stringId = -1, frame = -1;
    Justify justifyX = Justify::centre, justifyY = Justify::centre;
    std::int32_t shape = 0;
    std::uint8_t a = 255, r = 255, g = 255, b = 255;

    void SetX(std::int32_t value) { x = value; }
    void SetY(std::int32_t value) { y = value; }
    void SetWidth(std::int32_t value) { width = value; }
    void SetHeight(std::int32_t value) { height = value; }
    void SetStringId(std::int32_t value) { stringId = value; }
    void SetFrame(std::int32_t value) { frame = value; }
    void SetJustifyX(Justify value) { justifyX = value; }
    void SetJustifyY(Justify value) { justifyY = value; }
    void SetShape(std::int32_t value) { shape = value; }
    void SetA(std::uint8_t value) { a = value; }
    void SetR(std::uint8_t value) { r = value; }
    void SetG(std::uint8_t value) { g = value; }
    void SetB(std::uint8_t value) { b = value; }

    friend bool operator==(const TextLayoutRow&, const TextLayoutRow&) = default;
};

// Each of these replaces the rows.
struct TextLayoutTable
{
    // Only lines with a line feed count. Empty when the text names no column.
    void Parse(std::string_view text);
    // Rows with one box and the texts 0, 1, 2 …; the first has frame 0.
    void Create(std::uint32_t count, std::int32_t x, std::int32_t y, std::int32_t width, std::int32_t height);
    void Release() { rows = std::vector<TextLayoutRow>(); }

    std::vector<TextLayoutRow> rows;
};

} // namespace QVGL
