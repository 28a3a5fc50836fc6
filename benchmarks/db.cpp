/*
 * Measures loading the databases, reading a squad through a join, and updating single rows by key.
 * The last two load the data before their loops, so their figures hold only the query or the
 * update, while the first one times the loading itself.
 */
#include "db/database.h"
#include "db/query_text.h"
#include "db/update.h"
#include "file/config.h"
#include "file/files.h"
#include "hot_path.h"

static constexpr int kTeam = 1354;

static void loadWorld()
{
    CONFIG_load({});
    DB::LoadFrontEndDatabases();
}

HOT_PATH("db: load all databases", at_most(20, "ms"))
{
    CONFIG_load({});
    for (auto _ : state)
    {
        DB::LoadFrontEndDatabases();
        // The file is read inside the loop, so its reading counts towards the budget. The database
        // is built from a view of this text, which lives until the end of the pass.
        const auto english = FILE_readtext("data/cmn/fe/eng.db");
        if (!english || !DB::LoadDatabase(std::as_bytes(std::span(*english)), "eng.db"))
            state.SkipWithError("no texts");
    }
}

// Eight fields of each player, sorted by position.
HOT_PATH("db: a team's squad", at_most(50, "us"))
{
    loadWorld();
    for (auto _ : state)
    {
        DB::RowSet2 squad =
            DB::Query2::Run({DB::Join::inner, {"teamplayerlinks", {"teamid", kTeam}}, {"players"}});
        squad.SortBy(DB::RowSet::Order::lowestFirst, "position");
        // Fails the benchmark when the squad is small, since the figure would then stand for less
        // work than intended.
        if (squad.Count() < 23)
            state.SkipWithError("too few players");
        for (std::size_t row = 0; row < squad.Count(); ++row)
        {
            for (const char* number :
                 {"playerid", "jerseynumber", "position", "preferredposition1", "pace", "height"})
                benchmark::DoNotOptimize(squad.GetIntByName(row, number));
            // Text fields are read through another call than the numbers, so both ways of access
            // are part of the figure.
            for (const char* text : {"surname", "_name"})
                benchmark::DoNotOptimize(squad.GetStringByName(row, text));
        }
    }
}

// As after a match: a player's row is found by its key and three numbers change.
HOT_PATH("db: update by key", at_most(1, "us"))
{
    loadWorld();
    const DB::RowSet1 players = DB::Select(DB::Selection::AllRows("players"));
    // The keys are collected before the loop, so that the search for a row by its key is timed,
    // but not the walk through the whole table.
    std::vector<int> ids;
    for (std::size_t row = 0; row < players.Count(); ++row)
        ids.push_back(players.GetIntByName(row, "playerid"));
    std::size_t next = 0;
    for (auto _ : state)
        DB::FieldRef::FromKeyedTable("playerstats", DB::Condition("playerid", ids[next++ % ids.size()]))
            .Apply({DB::ColumnAdd("goals", 1), DB::ColumnSet("fatigue", 20),
                    DB::ColumnAdd("minutesonpitch", 90)});
}
