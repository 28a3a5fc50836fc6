/*
 * Runs query texts against the small world and compares the rows with short expected strings. A
 * text goes through ParseQuery and RunQuery, and a helper flattens the result into one string. The
 * second test stops after ParseQuery and looks at rest alone, so it loads no database. The
 * expected answers depend on the row order and the gaps in small_world.h.
 */
#include "db/query_text.h"
#include "small_world.h"

// Rows with their cells parted by blanks, "/" between them; "-" for a missing partner.
static std::string answer(const std::string& text)
{
    const DB::QueryText query = DB::ParseQuery(text);
    const DB::RowSet rows = DB::RunQuery(query);
    std::string all;
    for (std::size_t row = 0; row < rows.Count(); ++row)
        for (const std::string& name : query.fields)
        {
            const DB::Field field = rows.FieldIndex(name);
            // Addresses are compared, not names, so a field asked for twice still gets its blank.
            // A later row's first field gets the slash.
            all += &name != &query.fields[0] ? " " : row > 0 ? "/" : "";
            // Null is asked first, since an outer join leaves cells with no row behind them.
            // Derived names have no column and are fetched by name.
            all += rows.IsNull(row, field) ? "-"
                   : name.starts_with('_') ? rows.GetStringByName(row, name)
                                           : rows.GetString(row, field);
        }
    return all;
}

// In the outer join of four tables, "rank ge 2" keeps teams 10 and 30. Team 10 brings players 1, 3
// and 2 in link order, and of these just player 2 has goals. Team 30 has no links but still gives
// one row, "- - 2".
TEST(DbQuery, answersText)
{
    loadSmallWorld();
    const struct
    {
        const char* query;
        const char* answer;
    } kCases[] = {
        {"select teamid rank from teams", "10 3/20 1/30 2"},
        {"select teamid from teams where teamid ne 0 sortby rank", "20/30/10"},
        {" select\tteamid from teams where rank gt 1 and rank le 2\n", "30"},
        {"select teamid from teams where rank eq many", ""}, // letters are 0
        {"select playerid from teamplayerlinks where position eq 33 and teamid eq 10", "3"},
        {"select playerid from teamplayerlinks where teamid eq 10 and teamid eq 20", ""},
        // Joined rows keep the order of the first table.
        {"select surname position from teamplayerlinks join players where teamid eq 10 sortby position",
         "Stone 0/Brook 5/Reed 33"},
        {"select surname teamid from players join teamplayerlinks",
         "Stone 10/Brook 10/Reed 10/Hill 20/Moor 20"},
        {"select teamid playerid from teams join teamplayerlinks", "10 1/10 3/10 2/20 4/20 5"},
        {"select surname goals from teamplayerlinks join players playerstats where teamid ne 0",
         "Hill 1/Brook 7"},
        {"select surname goals from players outerjoin playerstats where playerid lt 4 reversedsortby goals",
         "Brook 7/Stone -/Reed -"},
        {"select surname goals rank from teams outerjoin teamplayerlinks players playerstats where rank ge 2",
         "Stone - 3/Reed - 3/Brook 7 3/- - 2"},
        // Derived fields are shown, tested and sorted by.
        {"select _name _teamname15 from teamplayerlinks join players where _injured eq 0 sortby _name",
         "É Brook Tenfold/A Stone Tenfold/Flash Twenty/Moo Twenty/Reed Tenfold"},
        {"select weight from players where playerid le 2 reversedsortby weight", "80.5/70.0"},
        {"select missing from teams", "10/20/30"}, // the first column
        {"select teamid from nowhere", ""},
        {"select teamid from teams join nowhere", ""},
        {"select teamid from teams join teams teams teams teams", ""}, // one too many
    };
    for (const auto& expected : kCases)
        EXPECT_EQ(answer(expected.query), expected.answer) << expected.query;
}

// No value in rest means that the whole text was understood. An empty string means that the text
// ended while more was needed; otherwise rest begins at the first word that did not fit.
TEST(DbQuery, saysWhereItStoppedReading)
{
    // Built to sit right at the limits: 32 fields, 8 conditions and, below, a name of 31
    // characters. Later cases go one over.
    std::string fields32, conditions8 = "a eq 1";
    for (int i = 0; i < 32; ++i)
        fields32 += "f ";
    for (int i = 1; i < 8; ++i)
        conditions8 += " and a eq 1";
    const std::string name31(31, 'n');

    // Four joined tables are still read and the fifth stops the reading, although running a query
    // with four gives no rows in the test above.
    const std::pair<std::string, std::optional<std::string>> kCases[] = {
        {"select a b from t join u v where a eq -1 and b ne 2 reversedsortby c", std::nullopt},
        {"select " + fields32 + "from " + name31 + " where " + conditions8, std::nullopt},
        {"", ""},
        {"show a from t", "show a from t"},
        {"select from t", "from t"},
        {"select a from", ""},
        {"select a from t u", "u"},
        {"select a from t sortby a", "sortby a"}, // sorting requires a condition before it
        {"select a from t join u sortby a", "sortby a"},
        {"select a from t where a is 1", "is 1"},
        {"select a from t where a eq", ""},
        {"select a from t where a eq 1 and", ""},
        {"select a from t where eq eq 1", "eq eq 1"},
        {"select " + fields32 + "g from t", "g from t"},
        {"select a from t join u v w x y", "y"},
        {"select a from t where " + conditions8 + " and b eq 1", "b eq 1"},
        {"select a from " + name31 + "n", name31 + "n"},
    };
    for (const auto& [text, rest] : kCases)
        EXPECT_EQ(DB::ParseQuery(text).rest, rest) << text;
}
