#include "db/database.h"
#include "db/update.h"
#include "file/config.h"
#include "hot_path.h"
#include "match/line_up/squad.h"
#include "system/settings.h"

// In every pass another starter is injured, so the line-up always changes.
HOT_PATH("line-up: an automatic line-up", at_most(1, "ms"))
{
    CONFIG_load({});
    DB::LoadFrontEndDatabases();
    const int team = VAR_getint("HOME_TEAM");
    const auto injure = [](int id, int days)
    {
        DB::FieldRef::FromKeyedTable("playerstasis", DB::Condition("playerid", id))
            .Apply({DB::ColumnSet("injurydaysout", days)});
    };
    for (auto _ : state)
    {
        DB::RowSet links =
            DB::SelectSorted(DB::Selection::Make({"teamid", team}, "teamplayerlinks"), "position");
        const int starter = links.GetIntByName(5, "playerid");
        injure(starter, 3);
        LINEUP_buildAutomaticLineup(team);
        injure(starter, 0);
    }
    DB::ResetAllTables();
}
