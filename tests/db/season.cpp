/*
 * Plays the effect of a long season on the real game data and then measures the tables. Ids of
 * players and teams are read first, then statistics, squads, tactics and kick takers are
 * overwritten with widely spread numbers. At the end the blob of each listed table must be no
 * larger than its place in a saved game. The tables are shared by the whole program, so they are
 * reset before the test ends.
 */
#include "db/database.h"
#include "db/update.h"
#include "file/config.h"

#include <gtest/gtest.h>

// A saved season has a place of fixed size for each table. All of the world must fit after a long season in
// which every squad, shirt and tactic was changed.
TEST(DbSeason, fitsIntoASavedGame)
{
    CONFIG_load({});
    DB::LoadFrontEndDatabases();
    DB::SetLanguageDatabase("data/cmn/fe/eng.db");
    const auto idsOf = [](const char* table, const char* key)
    {
        const DB::RowSet rows = DB::Select(DB::Selection::AllRows(table));
        std::vector<int> ids;
        for (std::size_t row = 0; row < rows.Count(); ++row)
            ids.push_back(rows.GetIntByName(row, key));
        return ids;
    };
    // Numbers as different as they get.
    const auto fill = [](const char* table, const char* key, int id, int most)
    {
        // A keyed reference makes the row if it is missing, so players and teams without
        // statistics get a row too and the table grows as it would in play.
        const DB::FieldRef row = DB::FieldRef::FromKeyedTable(table, DB::Condition(key, id));
        int number = id;
        // The key column is left alone, or the reference would lose its row. Other columns take a
        // running number within 0..most: id 10 with most 200 gives 70, then 490 % 201 = 88, then
        // 616 % 201 = 13.
        for (const DB::Column& column : DB::OpenTable(table).Columns())
            if (column.name != key)
                row.Apply({DB::ColumnSet(column.name, number = number * 7 % (most + 1))});
    };
    const std::vector<int> players = idsOf("players", "playerid"), teams = idsOf("teams", "teamid");
    for (const int player : players)
    {
        fill("playerstats", "playerid", player, 4000);
        fill("playerstasis", "playerid", player, 200);
        // The id is widened before it is multiplied, and the remainder keeps the index inside the
        // list.
        const int other = players[std::size_t(player) * 31 % players.size()];
        // Links are looked up by their present player, so one that was handed to a player later in
        // the list is found and changed again.
        DB::FieldRef::FromTable("teamplayerlinks", DB::Condition("playerid", player))
            .Apply({DB::ColumnSet("teamid", teams[std::size_t(player) % teams.size()]),
                    DB::ColumnSet("playerid", other), DB::ColumnSet("position", player % 38),
                    DB::ColumnSet("jerseynumber", player % 99)});
    }
    for (const int team : teams)
    {
        fill("teamstats", "teamid", team, 1000);
        DB::FieldRef::FromTable("teams", DB::Condition("teamid", team))
            .Apply({DB::ColumnSet("formationid", team % 23), DB::ColumnSet("attack", team % 3),
                    DB::ColumnSet("withoutball", team % 3), DB::ColumnSet("offsidetrap", team % 2)});
        for (const char* taker :
             {"captain", "leftcornerkicktakerid", "rightcornerkicktakerid", "kicktakerid", "penaltytakerid"})
            DB::FieldRef::FromTable("specialteamplayers", DB::Condition("teamid", team))
                .Apply({DB::ColumnSet(taker, players[std::size_t(team) * 17 % players.size()])});
    }

    const std::pair<const char*, std::size_t> kPlaces[] = {
        {"teams", 1620},
        {"players", 380},
        {"teamplayerlinks", 24896},
        {"playerstats", 56436},
        {"playerstasis", 16216},
        {"playergrowth", 128},
        {"leagueteamlinks", 128},
        {"specialteamplayers", 984},
        {"teamstats", 1760},
        {"teamkits", 148},
        {"language", 916},
    };
    // EXPECT lets the loop go on, so one run names all tables that are too large.
    for (const auto& [table, size] : kPlaces)
        EXPECT_LE(DB::OpenTable(table).BlobSize(), size) << table;
    DB::ResetAllTables();
}
