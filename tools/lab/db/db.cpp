// lab db shows the game's database: queries, team sheets and tables.

#include "comm/service/http_download.h"
#include "db/database.h"
#include "db/query_text.h"
#include "db/texts.h"
#include "file/config.h"
#include "file/files.h"
#include "lab/db/db_check.h"
#include "lab/lab.h"
#include "match/line_up/sheet.h"
#include "save/saved_files.h"

namespace
{

// Cells in columns, each as wide as its longest; numbers stand to the right.
class Sheet
{
public:
    // The heads become row 0, so there is always a row for print to take the number of columns
    // from.
    explicit Sheet(std::vector<std::string> heads) : m_rows{std::move(heads)} {}
    // A row may have fewer cells than the heads but never more, since print uses a cell's place as
    // index into the widths.
    void add(std::vector<std::string> cells) { m_rows.push_back(std::move(cells)); }

    void print() const
    {
        std::vector<std::size_t> widths(m_rows[0].size());
        // A sheet of heads alone has no numbers to judge by, so its columns count as text.
        std::vector<bool> numbers(widths.size(), m_rows.size() > 1);
        for (const auto& row : m_rows)
            for (std::size_t i = 0; i < row.size(); ++i)
            {
                widths[i] = std::max(widths[i], length(row[i]));
                // The head is let off the test, but a single other cell that is no number turns
                // the whole column to text.
                numbers[i] = numbers[i] && (&row == &m_rows[0] || isNumber(row[i]));
            }
        for (const auto& row : m_rows)
        {
            std::string line;
            for (std::size_t i = 0; i < row.size(); ++i)
            {
                const std::string blanks(widths[i] - length(row[i]), ' ');
                line += (numbers[i] ? blanks + row[i] : row[i] + blanks) + "  ";
            }
            // Cuts the blanks that pad the last cells. A line of nothing but blanks becomes empty,
            // as npos + 1 is 0.
            std::printf("%s\n", line.substr(0, line.find_last_not_of(' ') + 1).c_str());
        }
    }

private:
    // Counts characters and not bytes, so that names with accents stay in line. Each decoding
    // takes one character off the front of the text, which is what ends the loop.
    static std::size_t length(std::string_view text)
    {
        std::size_t characters = 0;
        for (; !text.empty(); System::utf8Decode(text))
            ++characters;
        return characters;
    }
    static bool isNumber(const std::string& text)
    {
        // An empty cell passes as a number too, as it has no character outside the set.
        return text == "-" || text.find_first_not_of("-0123456789.") == std::string::npos;
    }

    std::vector<std::vector<std::string>> m_rows;
};

} // namespace

// What is wrong with the names in a query, "" for a good one.
static std::string findUnknownName(const DB::QueryText& query)
{
    std::vector<const DB::Table*> tables = {DB::FindNamedEntry(query.from)};
    if (!tables[0])
        return "there is no table " + query.from;
    // The pointer is pushed first and tested at once, so no null is left in the list when
    // FindField gets it.
    for (const std::string& name : query.joined)
        if (tables.push_back(DB::FindNamedEntry(name)); !tables.back())
            return "there is no table " + name;
    // The table after "from" counts as one of the four, which leaves three to be joined.
    if (tables.size() > 4)
        return "more than four tables are not joined";
    std::vector<std::string> fields = query.fields;
    for (const DB::QueryCondition& condition : query.conditions)
        fields.push_back(condition.field);
    if (!query.sortField.empty())
        fields.push_back(query.sortField);
    // Fields that are shown, compared or sorted by all go through the same test.
    for (const std::string& field : fields)
        if (!DB::FindField(tables, field))
            return "these tables have no " + field;
    return "";
}

// Returns 1 for a text that cannot be parsed or that names something unknown, and runs the query
// only after both tests. A query that finds no rows is still a success.
static int showQuery(const std::string& text)
{
    const DB::QueryText query = DB::ParseQuery(text);
    if (query.rest)
    {
        // The width puts the caret under the first character that was not understood: with 7
        // characters read it is 8, so the caret stands in the eighth column.
        std::printf("%s\n%*s\nis not understood from here on\n", text.c_str(),
                    int(text.size() - query.rest->size()) + 1, "^");
        return 1;
    }
    if (const std::string fault = findUnknownName(query); !fault.empty())
    {
        std::printf("%s\n", fault.c_str());
        return 1;
    }
    const DB::RowSet rows = DB::RunQuery(query);
    Sheet sheet(query.fields);
    for (std::size_t row = 0; row < rows.Count(); ++row)
    {
        // A null is shown as "-", which the sheet takes for a number, so gaps do not push a column
        // of numbers to the left.
        std::vector<std::string> cells;
        for (const std::string& field : query.fields)
            cells.push_back(rows.IsNull(row, rows.FieldIndex(field)) ? "-"
                                                                     : rows.GetStringByName(row, field));
        sheet.add(std::move(cells));
    }
    sheet.print();
    std::printf("%zu rows\n", rows.Count());
    return 0;
}

static int showTeam(int team)
{
    const DB::RowSet1 about = DB::Select("teams", DB::Condition("teamid", team));
    // The links are narrowed to the team before the players are joined to them. A link whose
    // player does not exist drops out of the inner join.
    DB::RowSet2 squad =
        DB::Query2::Run({DB::Join::inner, {"teamplayerlinks", {"teamid", team}}, {"players"}});
    if (about.Count() == 0)
    {
        std::printf("there is no team %d\n", team);
        return 1;
    }
    const DB::RowSet1 formation = DB::Select(
        "teamformationnames", DB::Condition("formationid", about.GetFirstIntByName("formationid")));
    std::printf("%s, rank %d, plays %s\n\n", about.GetFirstStringByName("_teamname15").c_str(),
                about.GetFirstIntByName("rank"), formation.GetFirstStringByName("formationname").c_str());
    // Puts the keeper at place 0 on top, then the others on the pitch, then those with higher
    // places.
    squad.SortBy(DB::RowSet::Order::lowestFirst, "position");
    Sheet sheet({"no", "name", "position", "age", "rating", "height", "foot"});
    for (std::size_t row = 0; row < squad.Count(); ++row)
    {
        const int place = squad.GetIntByName(row, "position");
        const int best = squad.GetIntByName(row, "preferredposition1");
        // The texts of the positions start at 600, so place 3 is text 603. Whoever is not on the
        // pitch has a place that names no position, so his preferred one is shown instead, in
        // brackets.
        const std::string position =
            DB::GetLocalizedText(TextId{600 + (place < kPositionsOnPitch ? place : best)});
        sheet.add({squad.GetStringByName(row, "jerseynumber"), squad.GetStringByName(row, "_fullname"),
                   place < kPositionsOnPitch ? position : "(" + position + ")",
                   squad.GetStringByName(row, "_age"), squad.GetStringByName(row, "_overall"),
                   squad.GetStringByName(row, "height"),
                   squad.GetIntByName(row, "preferredfoot") == 1 ? "left" : "right"});
    }
    sheet.print();
    return 0;
}

static int showTables()
{
    Sheet sheet({"table", "rows", "columns"});
    for (const DB::Table* table : DB::AllTables())
        sheet.add({table->Name(), std::to_string(table->Count()), std::to_string(table->Columns().size())});
    sheet.print();
    return 0;
}

// Writes the squads as the player has saved them, trades included, for a lobby to offer.
static int writeSquads(const std::string& file)
{
    const std::vector<SavedFile> files = SAVE_list(); // the newest first
    // The list starts with the newest, so the first match is the latest squads file that is not
    // damaged. If there is none, the links are written as they were loaded.
    const auto saved = std::ranges::find_if(files, [](const SavedFile& one)
                                            { return !one.damaged && one.type == SaveType::rosters; });
    if (saved != files.end() && !GUI::GUIO::Get().LoadFile(saved->name))
        return 1;
    const DB::Table& links = DB::OpenTable("teamplayerlinks");
    std::vector<std::byte> squads(links.BlobSize(DB::BlobForm::full));
    // The order matters: SaveBlob fills the buffer first, and the file is written only if that
    // worked and the size is within what a download may have.
    if (links.SaveBlob(squads, DB::BlobForm::full) == 0 || squads.size() > kLongestDownload ||
        !FILE_save(file, squads.data(), squads.size()))
    {
        std::printf("cannot write %s\n", file.c_str());
        return 1;
    }
    std::printf("%s: %zu bytes, %s. Whoever runs a lobby can offer it in the folder squads/ there.\n",
                file.c_str(), squads.size(),
                saved != files.end() ? "your squads" : "the game's own squads, since you changed none");
    return 0;
}

// The databases and the language are loaded before the options are looked at, because each of them
// reads tables or texts. If several options are given, the first one tested here wins: the check,
// then the roster, then the team.
static int show(const Lab::Arguments& arguments)
{
    CONFIG_load({});
    DB::LoadFrontEndDatabases();
    if (!DB::SetLanguageDatabase("data/cmn/fe/" + arguments.value("--language", "eng") + ".db"))
        return 1;
    // Compared with 0, so that the exit code is 0 or 1 however many faults there are.
    if (arguments.has("--check"))
        return countFaultsOfWorld() > 0;
    if (arguments.has("--roster"))
        return writeSquads(arguments.value("--roster"));
    if (arguments.has("--team"))
        return showTeam(arguments.number("--team", 0));
    // Only the first word is read, so a query has to be quoted as a single argument.
    return arguments.words().empty() ? showTables() : showQuery(arguments.words()[0]);
}

static const Lab::Subject kSubject(
    "db", "the game's world: queries, team sheets, tables",
    {{"QUERY", "e.g. \"select surname from players where pace gt 90\"; without it the tables are listed"},
     {"--team N", "prints that squad as a team sheet"},
     {"--roster FILE", "writes your squads to the file, which a lobby can then offer for download"},
     {"--language CODE", "of the texts (eng)"},
     {"--check", "fails if the tables do not fit together"}},
    show);
