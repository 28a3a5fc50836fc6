// A table of text ids with their place and style, such as a video's subtitles. Its text form has tabs between
// the cells, and the column names, in any order, in its first line:
//
//     FRAME   STRINGID   Y     JUSTIFY_X
//     25      1040       380   left
//     140     1041
//
// A cell that is empty or unreadable repeats the one above.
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

// Parse, Create and Release each replace all rows.
struct TextLayoutTable
{
    // Ignores a last line without a line feed. The table is empty if the text names no column.
    void Parse(std::string_view text);
    // Creates rows with the same box and the text ids 0, 1, 2 …; the first row has frame 0.
    void Create(std::uint32_t count, std::int32_t x, std::int32_t y, std::int32_t width, std::int32_t height);
    void Release() { rows = std::vector<TextLayoutRow>(); }

    std::vector<TextLayoutRow> rows;
};

} // namespace QVGL
