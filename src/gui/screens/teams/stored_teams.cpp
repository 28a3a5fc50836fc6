// The handlers with which the squads' screen changes teams for good: line-ups, takers, tactics and trades.
// They work on the database alone, and everything they change is saved with the squads.

#include "db/database.h"
#include "db/select.h"
#include "gui/host/language.h"
#include "gui/screens/teams/tactics_request.h"
#include "gui/team_sheet/stored_team.h"
#include "match/core/player.h"
#include "match/line_up/sheet.h"
#include "tm/people/ratings.h"

namespace
{

using GUI::FE_KickTakers;

// ---- Ratings

// "rating" and the player's id: how good he is where he stands, as the team's screen before a match shows it.
// "own" and his id: whether that place has the same name as his best one.
FeReply answerRatings(const FeArgs& arguments)
{
    const DB::RowSet1 squad = DB::Select("teamplayerlinks", {"teamid", FEARGS_getInt(arguments, "team")});
    FeReply reply;
    for (std::size_t row = 0; row < squad.Count(); ++row)
    {
        const int id = squad.GetIntByName(row, "playerid"), position = squad.GetIntByName(row, "position");
        const DB::RowSet1 player = DB::Select("players", {"playerid", id});
        const int best = player.Count() ? player.GetIntByName(0, "preferredposition1") : position;
        FEREPLY_addIndexedInt(reply, "rating", id, TM::TMFE_playerRatingAtPosition(position, id));
        FEREPLY_addIndexedInt(reply, "own", id,
                              TM::TMFE_positionClass(position) == TM::TMFE_positionClass(best));
    }
    return reply;
}

// ---- Takers

FeReply answerStoredTakers(const FeArgs& arguments)
{
    constexpr int kRoles = int(FE_KickTakers::kRoles);
    constexpr std::string_view kNobody = "$10933";
    const int team = FEARGS_getInt(arguments, "team");
    FeReply reply;
    const std::optional<FE_KickTakers> takers = GUI::FE_storedTakers(team);
    if (!takers)
        return reply;
    DB::RowSet2 squad =
        DB::Query2::Run({DB::Join::inner, {"teamplayerlinks", {"teamid", team}}, {"players"}});
    squad.SortBy(DB::RowSet::Order::lowestFirst, "position");
    std::array<bool, FE_KickTakers::kRoles> isFound{};
    int count = 0;
    for (std::size_t row = 0; row < squad.Count(); ++row)
    {
        const int position = squad.GetIntByName(row, "position");
        if (position <= kKeeperPosition || position >= kPositionsOnPitch)
            continue;
        const int id = squad.GetIntByName(row, "playerid"), number = squad.GetIntByName(row, "jerseynumber");
        const std::string name = squad.GetStringByName(row, "_name");
        ++count;
        FEREPLY_addIndexedInt(reply, "player_number", count, number);
        FEREPLY_addIndexedString(reply, "player_name", count, name);
        FEREPLY_addIndexedInt(reply, "player_overall", count, squad.GetIntByName(row, "_quorskill"));
        FEREPLY_addIndexedInt(reply, "player_dbid", count, id);
        FEREPLY_addIndexedString(reply, "player_pos", count, GUI::Language::positionRef(position));
        for (int role = 0; role < kRoles; ++role)
            if (takers->ids[role] == id)
            {
                isFound[role] = true;
                FEREPLY_addIndexedInt(reply, "kicker_number", role + 1, number);
                FEREPLY_addIndexedString(reply, "kicker_name", role + 1, name);
                FEREPLY_addIndexedInt(reply, "kicker_dbid", role + 1, id);
                FEREPLY_addIndexedString(reply, "kicker_pos", role + 1, GUI::Language::positionRef(position));
            }
    }
    for (int role = 0; role < kRoles; ++role)
        if (!isFound[role])
        {
            FEREPLY_addIndexedInt(reply, "kicker_number", role + 1, 0);
            FEREPLY_addIndexedString(reply, "kicker_name", role + 1, kNobody);
            FEREPLY_addIndexedInt(reply, "kicker_dbid", role + 1, 0);
        }
    FEREPLY_addInt(reply, "num_players", count - 1); // without the last one
    return reply;
}

void storeTakers(const FeArgs& arguments)
{
    const int team = FEARGS_getInt(arguments, "team");
    std::array<int, FE_KickTakers::kRoles> takers;
    for (std::size_t role = 0; role < takers.size(); ++role)
    {
        takers[role] = FEARGS_getInt(arguments, "kicker" + std::to_string(role + 1));
        if (!GUI::FE_storedPosition(team, takers[role]))
            return;
    }
    for (std::size_t role = 0; role < takers.size(); ++role)
        GUI::FE_storeTaker(team, role, takers[role]);
    GUI::FE_markSquadsChanged();
}

// ---- Line-up and tactics

void exchangePlaces(const FeArgs& arguments)
{
    const int team = FEARGS_getInt(arguments, "team"), first = FEARGS_getInt(arguments, "player1"),
              second = FEARGS_getInt(arguments, "player2");
    const std::optional<int> firstPosition = GUI::FE_storedPosition(team, first),
                             secondPosition = GUI::FE_storedPosition(team, second);
    if (!firstPosition || !secondPosition || first == second)
        return;
    GUI::FE_storePosition(team, first, *secondPosition);
    GUI::FE_storePosition(team, second, *firstPosition);
    GUI::FE_markSquadsChanged();
}

FeReply answerStoredTactics(const FeArgs& arguments)
{
    FeReply reply;
    GUI::FE_addTactics(reply, GUI::FE_storedTactics(FEARGS_getInt(arguments, "team")));
    return reply;
}

void storeTactics(const FeArgs& arguments)
{
    const int team = FEARGS_getInt(arguments, "teamId");
    const std::optional<GUI::FE_Tactics> tactics = GUI::FE_readTactics(arguments);
    if (!tactics || DB::Select("teams", {"teamid", team}).Count() == 0)
        return;
    GUI::FE_storeTactics(team, *tactics);
    GUI::FE_markSquadsChanged();
}

// ---- Trades

// Keepers are only traded for keepers. A player who is in neither squad, or in both, can't be traded at all.
bool isFairTrade(int team, int player, int otherTeam, int otherPlayer)
{
    const std::optional<int> position = GUI::FE_storedPosition(team, player),
                             otherPosition = GUI::FE_storedPosition(otherTeam, otherPlayer);
    return position && otherPosition && !GUI::FE_storedPosition(team, otherPlayer) &&
           !GUI::FE_storedPosition(otherTeam, player) &&
           (*position == kKeeperPosition) == (*otherPosition == kKeeperPosition);
}

// Answers "badTrade" with a text that says why the trade was refused, or with 0.
FeReply tradePlayers(const FeArgs& arguments)
{
    constexpr std::uint32_t kRowsNeeded = 2;
    const int team = FEARGS_getInt(arguments, "team0"), otherTeam = FEARGS_getInt(arguments, "team1"),
              player = FEARGS_getInt(arguments, "player0"), otherPlayer = FEARGS_getInt(arguments, "player1");
    FeReply reply;
    if (!DB::OpenTable("teamplayerlinks").HasRoom(kRowsNeeded))
        FEREPLY_addString(reply, "badTrade", "$11012");
    else if (team != otherTeam && !isFairTrade(team, player, otherTeam, otherPlayer))
        FEREPLY_addString(reply, "badTrade", "$9925");
    else
    {
        if (team != otherTeam)
        {
            GUI::FE_tradePlayers(team, player, otherTeam, otherPlayer);
            GUI::FE_markSquadsChanged();
        }
        FEREPLY_addInt(reply, "badTrade", 0);
    }
    return reply;
}

const DataHandler kRatings("data_squad_ratings", answerRatings);
const DataHandler kStoredTakers("data_tm_fe_kick", answerStoredTakers);
const CommandHandler kStoreTakers("game_tm_fe_kick", storeTakers);
const CommandHandler kExchangePlaces("game_fe_sub", exchangePlaces);
const DataHandler kStoredTactics("data_tm_fe_tactics", answerStoredTactics);
const CommandHandler kStoreTactics("game_tm_fe_tactics", storeTactics);
const DataHandler kTrade("data_tm_fe_swap", tradePlayers);

} // namespace
