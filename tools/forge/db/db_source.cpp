/*
 * Parses the written sources of the databases: the schema, CSV rows, texts whose lines are rows,
 * languages, and the text ids in program code. The parsers share one line reader, which numbers
 * the lines and adds what is wrong to a Faults list instead of throwing, so reading goes on after
 * a bad line. The schema has to be read first, because its sorted columns fix the cell positions
 * that the row readers fill. Results can be incomplete when faults were added, so a caller must
 * look at the list before using them.
 */
#include "forge/db/db_source.h"

#include "forge/text/words.h"
#include "system/number.h"
#include "system/text.h"

#include <set>

namespace Forge
{

namespace
{

// A text line by line, with the place of each for what is wrong with it.
class Lines
{
public:
    // Keeps references to the file and the faults and a view into the text, so both must outlive
    // this object.
    Lines(const SourceFile& file, Faults& faults) : m_file(file), m_faults(faults), m_rest(file.text)
    {
        if (m_rest.starts_with("\xEF\xBB\xBF")) // some editors put it before UTF-8
            m_rest.remove_prefix(3);
    }

    // Gives the next line without its trailing blanks, or false at the end, leaving the argument
    // as it was. "a\nb\n" is two lines: a final line break opens no third one.
    bool next(std::string_view& line)
    {
        if (m_rest.empty())
            return false;
        // Without another line break find gives npos, and the minimum makes the line run to the
        // end of the text.
        const std::size_t end = std::min(m_rest.find('\n'), m_rest.size());
        line = m_rest.substr(0, end);
        m_rest.remove_prefix(std::min(end + 1, m_rest.size()));
        // For a line of blanks only, npos + 1 wraps to 0 and the line becomes empty.
        line = line.substr(0, line.find_last_not_of(" \t\r") + 1);
        ++m_number;
        // Decodes a copy, so the caller still gets the whole line. One bad place is enough: the
        // line gets a single fault, however many bad bytes it has.
        for (std::string_view rest = line; !rest.empty();)
            if (System::utf8Decode(rest) == 0)
            {
                fault("is no UTF-8");
                break;
            }
        return true;
    }
    int number() const { return m_number; }
    // Names the line that next gave last, so a fault belongs before the next call.
    void fault(const std::string& what)
    {
        m_faults.push_back(m_file.name + ":" + std::to_string(m_number) + ": " + what);
    }

private:
    const SourceFile& m_file;
    Faults& m_faults;
    std::string_view m_rest;
    int m_number = 0;
};

} // namespace

// "NAME [lines FILE] [spare N]"
static bool readTableWords(std::span<const std::string> words, TableSchema& table)
{
    if (words.empty())
        return false;
    table.name = words[0];
    // Takes the options in pairs and in either order. An odd word left over ends the loop with
    // words not empty, which makes the line wrong.
    for (words = words.subspan(1); words.size() >= 2; words = words.subspan(2))
        if (words[0] == "lines")
            table.lines = words[1];
        else if (const auto spare = NUMBER_read<std::uint32_t>(words[1]); words[0] == "spare" && spare)
            table.spare = *spare;
        else
            return false;
    return words.empty();
}

// "COLUMN TYPE [key]"
static bool readColumnWords(std::span<const std::string> words, DB::Column& column)
{
    if (words.size() < 2)
        return false;
    column.name = words[0];
    const std::string& type = words[1];
    words = words.subspan(2);
    if (type == "float")
        column.kind = DB::ColumnKind::floating;
    else if (type == "string")
        column.kind = DB::ColumnKind::text;
    else if (type.starts_with("0.."))
    {
        // "0..255" gives the highest value 255. "0..0" is refused, and as the number is read
        // signed, the highest value never exceeds 2147483647; readCell relies on that.
        const auto highest = NUMBER_read<std::int32_t>(type.substr(3));
        if (!highest || *highest < 1)
            return false;
        column.kind = DB::ColumnKind::bits;
        column.highest = std::uint32_t(*highest);
    }
    else if (type != "int")
        return false;
    // A key must be the last word and stand on an integer column. Any other remaining word leaves
    // key false and so fails the line below.
    column.key = words.size() == 1 && words[0] == "key" && column.IsInteger();
    return words.empty() || column.key;
}

std::vector<TableSchema> readSchema(const SourceFile& file, Faults& faults)
{
    std::vector<TableSchema> tables;
    // Holds table names and "table.column" names together. Table names must therefore be unique
    // across all databases, not just within one.
    std::set<std::string> names;
    std::string database;
    Lines lines(file, faults);
    for (std::string_view line; lines.next(line);)
    {
        const std::vector<std::string> words = splitWords(line);
        if (words.empty())
            continue;
        if (words[0] == "database" && words.size() == 2)
            database = words[1];
        else if (words[0] == "table")
        {
            // The table is added even when its line is faulty, so that the columns below it don't
            // each give a further fault or land in the table before.
            TableSchema& table = tables.emplace_back();
            table.database = database;
            if (!readTableWords(std::span(words).subspan(1), table) || database.empty())
                lines.fault("is no \"table NAME [lines FILE] [spare N]\" below a \"database NAME\"");
            else if (!names.insert(table.name).second)
                lines.fault("there is a table " + table.name + " already");
        }
        else if (DB::Column column; tables.empty() || !readColumnWords(words, column))
            lines.fault("is no \"COLUMN int|0..N|float|string [key]\" below a table");
        else if (!names.insert(tables.back().name + "." + column.name).second)
            lines.fault(tables.back().name + " has a column " + column.name + " already");
        else
            tables.back().columns.push_back(column);
    }
    for (TableSchema& table : tables)
    {
        // Sorts by the order of the ColumnKind values, and columns of one kind keep their order in
        // the schema. From here on a column's index is its place in this sorted list, not in the
        // schema.
        std::stable_sort(table.columns.begin(), table.columns.end(),
                         [](const DB::Column& a, const DB::Column& b) { return a.kind < b.kind; });
        // Checked after the sort, so the number and the string may be declared in either order.
        // readLines writes to cells 0 and 1 and depends on this.
        if (!table.lines.empty() && (table.columns.size() != 2 || !table.columns[0].IsInteger() ||
                                     table.columns[1].kind != DB::ColumnKind::text))
            faults.push_back(file.name + ": " + table.name +
                             " has lines for rows and needs a number and a string");
    }
    return tables;
}

// The cells of a line; nothing when a quote is left open.
static std::optional<std::vector<std::string>> splitCells(std::string_view line)
{
    // Starts with one cell, so even an empty line has one, an empty one.
    std::vector<std::string> cells(1);
    bool quoted = false;
    for (std::size_t i = 0; i < line.size(); ++i)
        if (line[i] == '"')
        {
            // Inside quotes a doubled quote stands for one, and the extra step of i skips its
            // partner. The line "a ""b"", c",5 gives the two cells a "b", c and 5: the comma
            // within the quotes does not divide.
            if (quoted && i + 1 < line.size() && line[i + 1] == '"')
                cells.back() += line[i++];
            else
                quoted = !quoted;
        }
        else if (line[i] == ',' && !quoted)
            cells.emplace_back();
        else
            cells.back() += line[i];
    return quoted ? std::nullopt : std::optional(cells);
}

// What is wrong with a cell, "" for a good one.
static std::string readCell(const DB::Column& column, const std::string& text, DB::Records& records,
                            std::uint32_t& cell)
{
    if (column.kind == DB::ColumnKind::text)
        cell = records.AddText(text);
    else if (column.kind == DB::ColumnKind::floating)
    {
        const auto number = NUMBER_read<float>(text);
        // Infinity and NaN are refused too, should the reader accept them as numbers.
        if (!number || !std::isfinite(*number))
            return "\"" + text + "\" is no number";
        // Cells are 32-bit words, so a float is stored by its bits: 1.0 becomes 0x3F800000.
        cell = std::bit_cast<std::uint32_t>(*number);
    }
    else
    {
        const auto number = NUMBER_read<std::int32_t>(text);
        if (!number)
            return "\"" + text + "\" is no whole number";
        // A negative number turns into a large unsigned one, -1 into 4294967295. The single
        // comparison below thus catches values under 0 as well as those over the highest.
        cell = std::uint32_t(*number);
        if (column.kind == DB::ColumnKind::bits && cell > column.highest)
            return text + " is not within 0.." + std::to_string(column.highest);
    }
    return "";
}

namespace
{

// Finds rows with the same keys.
class KeyCheck
{
public:
    // Keeps a reference, so it sees rows added later; the records must outlive it.
    explicit KeyCheck(const DB::Records& records) : m_records(records) {}

    // The line of an earlier row with the keys of this one; 0 when it is the first.
    int findTwin(std::uint32_t row, int line)
    {
        // The row's cells must be filled before this call, since its keys are read from the
        // records.
        std::vector<std::uint32_t> keys;
        for (std::size_t column = 0; column < m_records.columns.size(); ++column)
            if (m_records.columns[column].key)
                keys.push_back(m_records.Cell(row, column));
        const auto [first, isNew] = m_lines.emplace(keys, line);
        // In a table without key columns all rows share the empty key list, which must not count
        // as a match.
        return keys.empty() || isNew ? 0 : first->second;
    }

private:
    const DB::Records& m_records;
    std::map<std::vector<std::uint32_t>, int> m_lines;
};

} // namespace

// For each cell of the file its column in the table.
static std::vector<std::size_t> readHeader(const TableSchema& table, const std::vector<std::string>& names,
                                           Lines& lines)
{
    std::vector<std::size_t> order;
    std::set<std::size_t> seen;
    for (const std::string& name : names)
    {
        const auto found = std::ranges::find(table.columns, name, &DB::Column::name);
        if (found == table.columns.end())
            lines.fault("the table has no column \"" + name + "\"");
        // For an unknown name this is one past the last column. The order may be used only if the
        // header gave no fault; it then holds each column exactly once.
        order.push_back(std::size_t(found - table.columns.begin()));
        if (!seen.insert(order.back()).second)
            lines.fault(name + " stands there twice");
    }
    for (std::size_t column = 0; column < table.columns.size(); ++column)
        if (!seen.contains(column))
            lines.fault("lacks the column " + table.columns[column].name);
    return order;
}

// The header line may name the columns in any order; readHeader maps each cell to its column, and
// the rows follow that mapping.
DB::Records readRows(const TableSchema& table, const SourceFile& file, Faults& faults)
{
    DB::Records records{.columns = table.columns};
    KeyCheck keys(records);
    Lines lines(file, faults);
    std::string_view line;
    // The list may already hold faults from other files, so only growth from here on tells whether
    // this header is bad.
    const std::size_t before = faults.size();
    lines.next(line);
    // A header with an open quote counts as having no names, so each column of the table is
    // reported as lacking.
    const std::vector<std::size_t> order =
        readHeader(table, splitCells(line).value_or(std::vector<std::string>()), lines);
    // Without a sound header no cell can be matched to a column, so the rows are not read.
    if (faults.size() > before)
        return records;
    while (lines.next(line))
    {
        if (line.empty())
            continue;
        const auto cells = splitCells(line);
        if (!cells || cells->size() != order.size())
        {
            lines.fault(!cells ? "a quote is left open"
                               : "has " + std::to_string(cells->size()) + " cells, not " +
                                     std::to_string(order.size()));
            // Skipped before AddRow, so a line with the wrong number of cells leaves no row
            // behind.
            continue;
        }
        const std::uint32_t row = records.AddRow();
        for (std::size_t i = 0; i < order.size(); ++i)
            if (const std::string fault =
                    readCell(table.columns[order[i]], (*cells)[i], records, records.Cell(row, order[i]));
                !fault.empty())
                lines.fault(table.columns[order[i]].name + ": " + fault);
        // Comes after the loop that fills the cells, as findTwin reads the keys from there.
        if (const int twin = keys.findTwin(row, lines.number()))
            lines.fault("has the same keys as line " + std::to_string(twin));
    }
    return records;
}

// Each line becomes a row of its row number and its text, so the place of a line in the file is
// its id. Inserting a line shifts the ids of those after it.
DB::Records readLines(const TableSchema& table, const SourceFile& file, Faults& faults)
{
    DB::Records records{.columns = table.columns};
    Lines lines(file, faults);
    for (std::string_view line; lines.next(line);)
    {
        // Reported but still added as a row, so the numbers of the following lines stay true to
        // the file.
        if (line.empty())
            lines.fault("is empty, but each line is a row");
        const std::uint32_t row = records.AddRow();
        records.Cell(row, 0) = row;
        records.Cell(row, 1) = records.AddText(line);
    }
    return records;
}

LanguageSource readLanguage(const SourceFile& file, Faults& faults)
{
    LanguageSource language;
    Lines lines(file, faults);
    for (std::string_view line; lines.next(line);)
    {
        if (line.empty() || line.starts_with("//"))
            continue;
        // Divides "9087  Kick off" into "9087" and "Kick off". The minimums turn npos into the
        // line's length, so an id with nothing after it gets an empty text rather than an
        // exception from substr.
        const std::size_t blank = std::min(line.find_first_of(" \t"), line.size());
        const std::string_view first = line.substr(0, blank);
        std::string text(line.substr(std::min(line.find_first_not_of(" \t", blank), line.size())));
        if (language.code.empty())
        {
            // Set even if the line is wrong, so that the lines after it are read as texts and not
            // judged as the first line again.
            language.code = text;
            if (first != "language" || text.size() != 3)
                lines.fault("the first line is \"language\" and three letters");
            continue;
        }
        // A backslash and an n in the source become a real line break. The search goes on from
        // that break, which cannot match again.
        for (std::size_t at = 0; (at = text.find("\\n", at)) != std::string::npos;)
            text.replace(at, 2, "\n");
        const auto id = NUMBER_read<std::int32_t>(first);
        if (!id)
            lines.fault("\"" + std::string(first) + "\" is no text id");
        else if (!language.texts.emplace(*id, text).second)
            lines.fault("there is a text " + std::string(first) + " already");
    }
    return language;
}

void findTextIds(const SourceFile& file, std::map<std::int32_t, std::string>& places)
{
    static constexpr std::string_view kMark = "TextId{";
    // Faults of the line reader are dropped here, because program code is only searched and its
    // encoding doesn't matter.
    Faults none;
    Lines lines(file, none);
    for (std::string_view line; lines.next(line);)
    {
        line = line.substr(0, line.find("//"));
        // Goes on behind each mark, so several ids on a line are found. "TextId{9087}" gives 9087,
        // and emplace keeps the first place of an id, even across files when the same map is
        // passed again.
        for (std::size_t at = 0; (at = line.find(kMark, at)) != std::string_view::npos;)
        {
            at += kMark.size();
            // An id that is computed is no number.
            if (const auto id = NUMBER_read<std::int32_t>(line.substr(at, line.find('}', at) - at)))
                places.emplace(*id, file.name + ":" + std::to_string(lines.number()));
        }
    }
}

} // namespace Forge
