/*
 * Turns tab-separated text into rows. A constant table pairs each column name with a function that
 * stores a cell in one row member, and the header line decides which of these functions serves
 * each cell position. Parsing carries a single row down the lines, so whatever a line leaves out
 * keeps its earlier value. Rows can also be created without text.
 */
#include "qvgl/font/layout_table.h"

#include "qvgl/state/param_text.h"
#include "system/text.h"

namespace QVGL
{

namespace
{

using Row = TextLayoutRow;

template<auto kField>
void readNumber(Row& row, std::string_view cell)
{
    // A cell that yields no number leaves the member untouched. The cast narrows to the member's
    // type.
    if (const std::optional<int> number = ParseInteger(std::string(cell)))
        row.*kField = std::remove_reference_t<decltype(row.*kField)>(*number);
}

template<auto kField>
void readJustify(Row& row, std::string_view cell)
{
    // The order must match the Justify enumerators, because the index is cast to one.
    static constexpr std::string_view kWords[] = {"RIGHT", "TOP", "CENTER", "LEFT", "BOTTOM"};
    // Case is ignored, and the carriage return of a Windows line end is cut off. An unknown word
    // changes nothing.
    for (std::size_t i = 0; i < std::size(kWords); ++i)
        if (std::ranges::equal(cell.substr(0, cell.find('\r')), kWords[i], {}, System::upperCase))
            row.*kField = Justify(i);
}

struct Column
{
    std::string_view name;
    void (*read)(Row& row, std::string_view cell);
};
constexpr Column kColumns[] = {{"FRAME", readNumber<&Row::frame>},
                               {"STRINGID", readNumber<&Row::stringId>},
                               {"X", readNumber<&Row::x>},
                               {"Y", readNumber<&Row::y>},
                               {"WIDTH", readNumber<&Row::width>},
                               {"HEIGHT", readNumber<&Row::height>},
                               {"JUSTIFY_X", readJustify<&Row::justifyX>},
                               {"JUSTIFY_Y", readJustify<&Row::justifyY>},
                               {"SHAPE", readNumber<&Row::shape>},
                               {"A", readNumber<&Row::a>},
                               {"R", readNumber<&Row::r>},
                               {"G", readNumber<&Row::g>},
                               {"B", readNumber<&Row::b>}};

// The first name anywhere in the text, be it in a later cell or within a word.
const Column* findName(std::string_view text)
{
    // An earlier position beats the table's order, so JUSTIFY_X is found as itself before the X at
    // its end.
    for (; !text.empty(); text.remove_prefix(1))
        for (const Column& column : kColumns)
            if (text.starts_with(column.name))
                return &column;
    return nullptr;
}

// The parts are views into the text, which must outlive them. There is at least one part, and a
// mark at the end adds an empty one.
std::vector<std::string_view> split(std::string_view text, char mark)
{
    std::vector<std::string_view> parts;
    for (std::size_t at = 0; at <= text.size(); at += parts.back().size() + 1)
        parts.push_back(text.substr(at, text.find(mark, at) - at));
    return parts;
}

// By the number of the cell; null for one that is not read. A name belongs to the last cell that finds it.
std::vector<const Column*> readHeader(std::string_view header, std::string_view text)
{
    std::vector<const Column*> columns;
    // Splitting an empty header would give one cell, which could pick up a name from the lines
    // below.
    if (header.empty())
        return columns;
    for (const std::string_view cell : split(header, '\t'))
    {
        // The search runs on past the cell. With the header "FOO", "X", cell 0 first finds X, then
        // cell 1 claims it and cell 0 becomes null.
        const Column* column = findName(text.substr(std::size_t(cell.data() - text.data())));
        std::ranges::replace(columns, column, nullptr);
        columns.push_back(column);
    }
    return columns;
}

} // namespace

void TextLayoutTable::Parse(std::string_view text)
{
    Release();
    if (!findName(text))
        return;
    const std::vector<std::string_view> lines = split(text, '\n');
    const std::vector<const Column*> columns = readHeader(lines[0], text);
    Row row;
    // The last part is what follows the final line feed: "FRAME\n25\n" splits into three parts and
    // gives one row.
    for (std::size_t line = 1; line + 1 < lines.size(); ++line)
    {
        const std::vector<std::string_view> cells = split(lines[line], '\t');
        for (std::size_t i = 0; i < std::min(cells.size(), columns.size()); ++i)
            if (columns[i])
                columns[i]->read(row, cells[i]);
        rows.push_back(row);
    }
}

void TextLayoutTable::Create(std::uint32_t count, std::int32_t x, std::int32_t y, std::int32_t width,
                             std::int32_t height)
{
    Release();
    for (std::uint32_t i = 0; i < count; ++i)
        rows.push_back({x, y, width, height, std::int32_t(i), i ? -1 : 0});
}

} // namespace QVGL
