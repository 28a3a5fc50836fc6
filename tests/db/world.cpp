// The game's world hangs together, and `lab db --check` finds what would break it.
#include "db/database.h"
#include "db/update.h"
#include "file/config.h"
#include "lab/db/db_check.h"

#include <gtest/gtest.h>

TEST(DbWorld, isCheckedForWhatDoesNotFit)
{
    CONFIG_load({});
    DB::LoadFrontEndDatabases();
    DB::SetLanguageDatabase("data/cmn/fe/eng.db");
    // Gives what the check printed, or an empty string if it counted no faults. Output must be
    // captured around the count, since that is when the faults are printed.
    const auto check = []
    {
        testing::internal::CaptureStdout();
        const int faults = countFaultsOfWorld();
        const std::string said = testing::internal::GetCapturedStdout();
        return faults == 0 ? "" : said;
    };
    // The undamaged world must pass first, or a later message could come from the data rather than
    // the damage.
    EXPECT_EQ(check(), "");

    constexpr int kTeam = 1354;
    DB::RowSet2 squad =
        DB::Query2::Run({DB::Join::inner, {"teamplayerlinks", {"teamid", kTeam}}, {"players"}});
    squad.SortBy(DB::RowSet::Order::lowestFirst, "position");
    // Sorted by position, row 0 is the goalkeeper at position 0, and row 1 is the next man. Moving
    // him to 0 therefore makes two in goal.
    const DB::Condition defender("playerid", squad.GetIntByName(1, "playerid"));
    const DB::Condition homeKit = DB::Condition("teamid", kTeam).And("kittype", 0);
    const auto set = [](const char* table, const DB::Condition& rows, const char* column, int value)
    { DB::FieldRef::FromTable(table, rows).Apply({DB::ColumnSet(column, value)}); };

    // The deleted text has the id 1354 * 10 + 30000002 = 30013542, which the message must name.
    // For the kits, 1 - darkkit turns 0 into 1 and back, so that home and away match.
    const std::pair<std::function<void()>, const char*> kDamages[] = {
        {[&] { DB::DeleteRows("players", defender); }, "which players lacks"},
        {[&] { DB::DeleteRows("language", DB::Condition("textid", kTeam * 10 + 30000002)); },
         "no text 30013542"},
        {[&] { DB::DeleteRows("language", DB::Condition("textid", 604)); }, "no text 604"},
        {[&] { set("teamplayerlinks", defender, "position", 0); }, "2 in goal"},
        {[&] { set("teamplayerlinks", defender, "jerseynumber", 1); }, "cannot wear number 1"},
        {[&] { set("teams", DB::Condition("teamid", kTeam), "rank", 51); }, "has rank 51"},
        {[&] {
             set("teamkits", homeKit, "darkkit",
                 1 - DB::Select("teamkits", homeKit).GetFirstIntByName("darkkit"));
         },
         "both kits are"},
    };
    for (const auto& [damage, said] : kDamages)
    {
        damage();
        EXPECT_NE(check().find(said), std::string::npos) << said;
        // Damages must not add up, or an earlier fault could hide that a later one goes unnoticed.
        DB::ResetAllTables();
    }
}
