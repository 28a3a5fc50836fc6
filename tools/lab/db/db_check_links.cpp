/*
 * Checks that ids in one table are found in another, and that ids of texts lead to a text that is
 * not empty. The table of links is worked through column by column and row by row, then come names
 * whose text ids are reckoned from the id of a thing, and last some fixed runs of texts. Every
 * miss goes to the shared WorldFaults and the search goes on, so one run shows them all. The
 * databases and a language must be loaded before.
 */
#include "lab/db/db_check.h"

#include "db/database.h"
#include "db/select.h"
#include "db/texts.h"

#include <sstream>

namespace
{

// Stands for a link that has no number for "none". With it a 0 is looked up like any other value,
// whereas the second stadium of a team may be 0 without a fault.
constexpr int kMustBe = std::numeric_limits<int>::min();

// Every value of the columns is found in the other table, or is the number that stands for none.
struct Link
{
    // Several columns can be named with blanks between them if they all lead to the same key.
    const char *table, *columns, *to, *key;
    int none = kMustBe;
};

// Some tables are linked in both directions, and each direction finds something else: from
// teamplayerlinks to players it is a link to nobody, from players to teamplayerlinks a player
// without any team.
constexpr Link kLinks[] = {
    {"teams", "formationid", "teamformationnames", "formationid"},
    {"teams", "homestadiumid1", "stadiums", "stadiumid"},
    {"teams", "homestadiumid2", "stadiums", "stadiumid", 0},
    {"teams", "teamid", "leagueteamlinks", "teamid"},
    {"teams", "teamid", "specialteamplayers", "teamid"},
    {"players", "playerid", "teamplayerlinks", "playerid"},
    {"teamplayerlinks", "teamid", "teams", "teamid"},
    {"teamplayerlinks", "playerid", "players", "playerid"},
    {"specialteamplayers", "teamid", "teams", "teamid"},
    {"leagueteamlinks", "leagueid", "leagues", "leagueid"},
    {"leagueteamlinks", "teamid", "teams", "teamid"},
    {"teamkits", "jerseycolor1 jerseycolor2 jerseycolor3 numbercolor namecolor", "coloridtorgb", "colorid"},
    {"teamkits", "shortcolor1 shortcolor2 shortcolor3 shortnumbercolor", "coloridtorgb", "colorid"},
    {"teamkits", "sockcolor1 sockcolor2", "coloridtorgb", "colorid"},
    {"teamrivalry", "hometeamid awayteamid", "teams", "teamid"},
    {"dreamteamplayers", "playerid", "players", "playerid"},
    {"morale_init_events", "teamid", "teams", "teamid"},
    {"morale_init_events", "stringid", "language", "textid", -1},
    {"morale_world_events", "teamid", "teams", "teamid"},
    {"morale_world_events", "playerid", "players", "playerid"},
    {"morale_world_events", "stringid", "language", "textid", -1},
    {"stadiums", "stadiumid", "stadiumconditions", "stadiumid"},
    {"stadiumconditions", "stadiumid", "stadiums", "stadiumid"},
    {"screens", "title", "language", "textid", -1},
    {"popups", "title text0 text1 text2 button0 button1 button2", "language", "textid", -1},
    {"help", "triangle circle x select l2 r1 r2 l1r1 l2r2", "language", "textid", -1},
};

// The value for none is tested before the lookup, so it passes even though the other table lacks
// it. Rows are reported counting from 1.
void checkColumn(WorldFaults& faults, const Link& link, const std::string& column)
{
    const DB::Table& to = DB::OpenTable(link.to);
    const std::size_t key = to.GetColumn(link.key);
    const DB::RowSet rows = DB::Select(DB::Selection::AllRows(link.table));
    for (std::size_t row = 0; row < rows.Count(); ++row)
        if (const int value = rows.GetIntByName(row, column);
            value != link.none && to.FindRow(key, value) == DB::kNoRow)
            faults.report("%s, row %zu: %s is %d, which %s lacks", link.table, row + 1, column.c_str(), value,
                          link.to);
}

// Things whose names lie side by side in the texts, ten ids for each.
struct NameTexts
{
    const char *table, *key;
    // The first is the text id that a thing with id 0 would have. The count must not pass ten, or
    // the names would run into those of the next id.
    int first, count;
};

void checkNames(WorldFaults& faults)
{
    // Team 12 has its names at 12 * 10 + 30000001 = 30000121 and the two ids after it; stadium 5
    // has four, from 20000050 to 20000053.
    constexpr NameTexts kNames[] = {{"teams", "teamid", 30000001, 3},
                                    {"stadiums", "stadiumid", 20000000, 4},
                                    {"leagues", "leagueid", 40000002, 2}};
    for (const NameTexts& names : kNames)
    {
        const DB::RowSet rows = DB::Select(DB::Selection::AllRows(names.table));
        for (std::size_t row = 0; row < rows.Count(); ++row)
            for (int i = 0; i < names.count; ++i)
                if (const int thing = rows.GetIntByName(row, names.key), text = thing * 10 + names.first + i;
                    DB::GetLocalizedText(TextId{text}).empty())
                    faults.report("%s %d: there is no text %d", names.key, thing, text);
    }
    // News of everybody bear the name of a text.
    const DB::RowSet news = DB::Select(DB::Selection::AllRows("morale_init_events"));
    // A playerid above 0 must be a player. Any other is a text id with its sign turned, so -700
    // asks for text 700.
    for (std::size_t row = 0; row < news.Count(); ++row)
        if (const int player = news.GetIntByName(row, "playerid");
            player > 0 ? DB::Select("players", DB::Condition("playerid", player)).Count() == 0
                       : DB::GetLocalizedText(TextId{-player}).empty())
            faults.report("morale_init_events, row %zu: nobody is called %d", row + 1, player);
}

// The build finds only ids that code writes out, not those it counts up to.
void checkRowsOfTexts(WorldFaults& faults)
{
    // Both ends belong to the row: 5700 to 5711 are twelve months.
    constexpr std::pair<int, int> kRows[] = {
        {600, 637},     // positions
        {5700, 5711},   // months
        {10293, 10296}, // injuries by how bad they are
        {10826, 10844}, // how long they last
        {12214, 12224}, // a player's match from worst to best
    };
    for (const auto& [first, last] : kRows)
        for (int text = first; text <= last; ++text)
            if (DB::GetLocalizedText(TextId{text}).empty())
                faults.report("there is no text %d", text);
}

} // namespace

void checkLinks(WorldFaults& faults)
{
    for (const Link& link : kLinks)
    {
        // Reading by words splits the names at the blanks, so "sockcolor1 sockcolor2" is checked
        // in two rounds.
        std::istringstream columns(link.columns);
        for (std::string column; columns >> column;)
            checkColumn(faults, link, column);
    }
    checkNames(faults);
    checkRowsOfTexts(faults);
}
