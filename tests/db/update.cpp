/*
 * Changes rows of the small world through field references, UpdateWhere and DeleteRows, and reads
 * the tables back after the steps. Within a test the steps build on one another, so an expected
 * string holds the effect of all the changes before it. Loading the small world again gives the
 * next test a fresh start.
 */
#include "db/update.h"
#include "small_world.h"

static std::string rows(std::string_view table)
{
    const DB::RowSet set = DB::Select(DB::Selection::AllRows(table));
    std::string all;
    for (std::size_t row = 0; row < set.Count(); ++row)
    {
        all += row > 0 ? "/" : "";
        // Finding the first column by its address relies on Columns() handing out the same storage
        // at each call.
        for (const DB::Column& column : DB::OpenTable(table).Columns())
            all += (&column != &DB::OpenTable(table).Columns()[0] ? " " : "") +
                   set.GetStringByName(row, column.name);
    }
    return all;
}

TEST(DbUpdate, writesWhatMatches)
{
    loadSmallWorld();
    const auto stats = [](int player)
    { return DB::FieldRef::FromKeyedTable("playerstats", DB::Condition("playerid", player)); };

    stats(2).Apply({DB::ColumnSet("goals", 3), DB::ColumnAdd("fatigue", 200)}); // stops at 100
    // Subtracting stops at 0, so 1 - 5 does not become -4. The unknown column is passed over and
    // the goals are still written.
    stats(4).Apply({DB::ColumnSubtract("goals", 5), DB::ColumnSet("asists", 9)});
    stats(9).Apply({DB::ColumnAdd("goals", 1)}); // a new row
    EXPECT_EQ(rows("playerstats"), "2 3 100/4 0 0/9 1 0");

    // Nothing has such a key, and no row is made for it.
    DB::FieldRef::FromKeyedTable("playerstats", DB::Condition("player", 2))
        .Apply({DB::ColumnSet("goals", 0)});
    DB::FieldRef::FromTable("playerstats", DB::Condition("playerid", 8)).Apply({DB::ColumnSet("goals", 0)});
    // Just player 2 has fatigue above 0, and 100 - 73 leaves 27.
    DB::FieldRef::FromTable("playerstats", {}, DB::FieldIntGt("fatigue", 0))
        .Apply({DB::ColumnSubtract("fatigue", 73)});
    EXPECT_EQ(rows("playerstats"), "2 3 27/4 0 0/9 1 0");

    // Two rows were loaded and three are spare. Player 9 took the first spare row, 10 and 11 take
    // the others.
    stats(10).Apply({});
    stats(11).Apply({});
    stats(12).Apply({}); // no room
    DB::DeleteRows("playerstats", DB::Condition("goals", 0));
    EXPECT_EQ(rows("playerstats"), "2 3 27/9 1 0");
}

TEST(DbUpdate, rowsAreFoundByTheirNewKeys)
{
    loadSmallWorld();
    const auto squad = [](int team)
    {
        const DB::RowSet set = DB::Select("teamplayerlinks", DB::Condition("teamid", team));
        std::vector<int> players;
        for (std::size_t row = 0; row < set.Count(); ++row)
            players.push_back(set.GetIntByName(row, "playerid"));
        return players;
    };
    EXPECT_EQ(squad(10), (std::vector{1, 3, 2}));

    // The value is a factor, not a new value: 10 becomes -10 for player 3 and 20 becomes -20 for
    // player 4. Player 1 is in neither half of the condition.
    DB::UpdateWhere("teamplayerlinks",
                    DB::AndTest(DB::FieldIntGt("position", 0),
                                DB::OrTest(DB::FieldIntEq("playerid", 3), DB::FieldIntEq("playerid", 4))),
                    "teamid", -1);
    EXPECT_EQ(squad(10), (std::vector{1, 2}));
    EXPECT_EQ(squad(-10), (std::vector{3}));
    DB::UpdateWhere("teamplayerlinks", DB::FieldIntLt("team", 0), "teamid", 0); // no such field
    // The row of player 4 keeps its place in the table, so he comes between 1 and 2 in the squad.
    DB::FieldRef::FromTable("teamplayerlinks", DB::Condition("teamid", -20))
        .Apply({DB::ColumnSet("teamid", 10)});
    EXPECT_EQ(squad(10), (std::vector{1, 4, 2}));
    // Player 5 is linked to team 20 alone, so no row has both keys and one is added at the end.
    DB::FieldRef::FromKeyedTable("teamplayerlinks", DB::Condition("teamid", 10).And("playerid", 5)).Apply({});
    DB::DeleteRows("teamplayerlinks", DB::Condition("playerid", 1));
    EXPECT_EQ(squad(10), (std::vector{4, 2, 5}));

    DB::ResetAllTables();
    EXPECT_EQ(squad(10), (std::vector{1, 3, 2}));
}

TEST(DbUpdate, rowsFromBeforeAResetAreGone)
{
    loadSmallWorld();
    DB::RowSet set = DB::Select("playerstats", {});
    // Both the row set and this reference are taken before the reset. Afterwards they must act as
    // if empty, without reading or writing rows that are gone.
    const DB::FieldRef first = DB::FieldRef::FromTable("playerstats", DB::Condition("playerid", 2));
    EXPECT_EQ(set.Count(), 2u);
    EXPECT_EQ(set.GetIntByName(1, "goals"), 1);
    DB::OpenTable("playerstats").Reset();

    EXPECT_EQ(set.Count(), 0u);
    EXPECT_EQ(set.GetFirstIntByName("goals"), 0);
    set.SortBy(DB::RowSet::Order::lowestFirst, "goals");
    first.Apply({DB::ColumnSet("goals", 3)});
    EXPECT_EQ(rows("playerstats"), "");
}
