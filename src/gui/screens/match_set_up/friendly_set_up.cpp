// The commands that prepare a match which belongs to no competition: who plays in which kit, and where. The
// front end hands it on when it is left (tm/bridge/match_set_up.h).

#include "db/select.h"
#include "gui/screens/match_set_up/soak.h"
#include "match/line_up/sheet.h"
#include "match/pitch/conditions.h"
#include "save/saved_files.h"
#include "shell/moments.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "system/settings.h"
#include "tm/bridge/match_set_up.h"
#include "tm/control/control.h"
#include "tm/modes/friendly_mode.h"
#include "tm/modes/shootout.h"
#include "tm/people/morale.h"

namespace
{

int kitArgument(const FeArgs& arguments, std::string_view name)
{
    constexpr int kThirdChoice = 2, kThirdKit = 3; // type 2 is the goalkeeper's
    const int kit = FEARGS_getInt(arguments, name);
    return kit == kThirdChoice ? kThirdKit : std::max(kit, 0);
}

// Stores the facts about the match that crowd and commentary use.
void describeMatch(int home, int away, int ground)
{
    constexpr int kUsualCapacity = 25897;
    const DB::RowSet1 rows = DB::Select("stadiums", {"stadiumid", ground});
    MatchSheet& sheet = TEAMSHEET_store();
    sheet.stadiumCapacity = rows.Count() == 1 ? rows.GetFirstIntByName("capacity") : kUsualCapacity;
    sheet.smallStadium = sheet.stadiumCapacity < VAR_getint("SMALL_STADIUM_MAXCAPACITY");
    const DB::Condition rivals = DB::Condition("hometeamid", home).And("awayteamid", away);
    sheet.derby = DB::Select("teamrivalry", rivals).Count() > 0;
}

void setUpFriendly(const FeArgs& arguments)
{
    constexpr int kGround = 46;
    const int home = FEARGS_getInt(arguments, "home_team"), away = FEARGS_getInt(arguments, "away_team");
    for (const int team : {home, away})
        if (DB::Select("teams", {"teamid", team}).Count() == 0)
            return;
    VAR_setint("HOME_TEAM", home);
    VAR_setint("AWAY_TEAM", away);
    VAR_setint("HOME_KIT", kitArgument(arguments, "home_kit"));
    VAR_setint("AWAY_KIT", kitArgument(arguments, "away_kit"));
    const int ground = GUI::FE_chooseSoakMatch().value_or(kGround);
    describeMatch(VAR_getint("HOME_TEAM"), VAR_getint("AWAY_TEAM"), ground);
}

void fillTeamSheets(const FeArgs& arguments)
{
    if (TM::friendlyMode() != MatchMode::dreamMatch)
        TM::setMatchTeams(FEARGS_getInt(arguments, "home_team"), FEARGS_getInt(arguments, "away_team"));
}

void selectMode(const FeArgs& arguments)
{
    const char* const name = FEARGS_getString(arguments, "game_mode_select");
    if (!name)
        return;
    if (strcasecmp(name, "pk") == 0)
        TM::PKShootout::get().enter();
    else
        TM::CompetitionControl::get().setMode(name);
}

// Resets all special modes when the main menu opens.
void resetModes(const FeArgs&)
{
    for (const SaveType type : {SaveType::tournament, SaveType::career})
        GUI::GuioStatus::Get().RemoveType(type);
    TM::setFriendlyMode(MatchMode::ordinary);
    TM::PKShootout::destroy();
    TM::CompetitionControl::get().end();
    TM::Morale::get().teams.clear();
    VAR_setint("PRACTICE_MODE", 0);
}

// Kits and ground are chosen for one match. Before the first one they may come from the command line.
void forgetKitsAndGround()
{
    if (GAME_pass < 2)
        return;
    VAR_setint("HOME_KIT", 0);
    VAR_unset("AWAY_KIT"); // the one that differs from the home side's
    VAR_setint("STADIUM", -1);
    VAR_setint("LIGHTING", int(Lighting::sun));
    VAR_setint("OPTIONS/WEATHER", int(Weather::dry));
}

const ShellStep kForget(FrontEndEntry::modes, "kits and ground", forgetKitsAndGround);
const CommandHandler kSetUp("game_general", setUpFriendly);
const CommandHandler kTeamSheets("game_load_valmo", fillTeamSheets);
const CommandHandler kSelectMode("game_mode_select", selectMode);
const CommandHandler kResetModes("game_mode_reset", resetModes);

} // namespace
