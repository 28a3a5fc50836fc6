// The handlers of the squad's screen in a season: who plays, who sits on the bench, who stays at home. Before
// the championship's finals each side names the squad with which it plays them.

#include "match/line_up/squad.h"
#include "db/select.h"
#include "db/update.h"
#include "gui/screens/championship/season_replies.h"
#include "gui/team_sheet/automatic_squad.h"
#include "gui/team_sheet/team_info.h"
#include "match/line_up/sheet.h"
#include "save/squads.h"
#include "tm/control/control.h"
#include "tm/control/season_file.h"
#include "tm/modes/quor.h"
#include "tm/season/match_type.h"

namespace
{

using TM::CompetitionControl;

// Index in TmControlImpl::optionBytes of the state of the finals' squads
constexpr std::size_t kFinalSquads = 6;
enum FinalSquads : std::uint8_t
{
    kNotSeen = 0,
    kSeen = 1, // the squads were requested, but the program may have ended before all sides had chosen theirs
    kNamed = 2
};

std::vector<int> listUserFinalists()
{
    if (!TM::TMFE_isQuorMode()) // finalsTeams may still hold those of a championship before
        return {};
    std::vector<int> teams = TM::Quor::get().finalsTeams;
    std::erase_if(teams, [](int team) { return !GUI::FE_isUserTeam(team); });
    return teams;
}

// With the best eleven of those who can play. It must come before the bench is filled for the finals, which
// takes in all reserves: from then on nothing tells who has lost his place and recovered.
void prepareFinalSquad(int team)
{
    GUI::TMFE_autoSelectSquad(team);
    GUI::TMFE_bringBackRecovered(team);
}

// ---- The squad of one side

void openSquad(const FeArgs& arguments)
{
    const int team = FEARGS_getInt(arguments, "teamId");
    if (!CompetitionControl::get().hasSeason() || !GUI::FE_isUserTeam(team))
        return;
    // While the squads of the finals are named, the bench is the player's choice: who is out now may travel.
    const std::uint8_t state = CompetitionControl::get().definition().optionBytes[kFinalSquads];
    const bool isNaming = state == kSeen;
    if (state == kNotSeen && std::ranges::count(listUserFinalists(), team) > 0)
        prepareFinalSquad(team);
    else if (!isNaming)
        GUI::TMFE_autoSelectSquad(team);
    LINEUP_buildAutomaticLineup(team); // the bench of the finals is longer
    if (isNaming)
        LINEUP_completeBench(team);
    GUI::FE_openTeam(0, team, GUI::EditPurpose::lasting);
}

// Headings and legends of the columns, by text id.
constexpr std::pair<int, int> kSquadColumns[] = {{9265, 9265}, {8522, 8522},   {7318, 7318}, {9027, 9065},
                                                 {8995, 9033}, {10980, 12151}, {9031, 9069}, {9025, 9063}};

// Returns whether the player was injured or suspended and is available again. He stays a reserve until the
// user selects him.
bool isFitAgain(const GUI::FE_PlayerInfo& player)
{
    return player.position == kLostPlacePosition && !player.unavailable &&
           DB::Select("playerstasis", {"playerid", player.playerId}).Count() > 0;
}

FeReply answerSquadTable(const FeArgs&)
{
    constexpr std::size_t kUsualLength = 8000;
    constexpr int kStarters = 11;
    FeReply reply;
    const GUI::FE_TeamInfo* const team = GUI::FE_findTeam(0);
    if (!team)
        return reply;
    reply.reserve(kUsualLength);
    for (int column = 0; column < int(std::size(kSquadColumns)); ++column)
    {
        FEREPLY_addIndexedInt(reply, "t", column, kSquadColumns[column].first);
        FEREPLY_addIndexedInt(reply, "columnLegend", column, kSquadColumns[column].second);
    }
    int row = 0;
    for (const GUI::FE_PlayerInfo& player : team->players())
    {
        FEREPLY_addCell(reply, row, 0,
                        row < kStarters       ? std::to_string(player.jerseyNumber)
                        : player.isSubstitute ? "$632"
                                              : "$633");
        FEREPLY_addCell(reply, row, 1, player.positionString);
        FEREPLY_addCell(reply, row, 2, player.shortName);
        FEREPLY_addCell(reply, row, 3, ""); // the movie draws the morale here
        int column = 4;
        for (const int value : {player.skill, player.pace, player.shooting(), player.tackling})
            FEREPLY_addCell(reply, row, column++, value);
        FEREPLY_addIndexedInt(reply, "playerId", row, player.playerId);
        FEREPLY_addIndexedInt(reply, "morale", row, player.morale);
        FEREPLY_addIndexedBool(reply, "isGoale", row, player.preferredPosition == 0);
        FEREPLY_addIndexedInt(reply, "yellowCard", row, player.yellowCardCount);
        FEREPLY_addIndexedInt(reply, "redCard", row, player.redCardCount);
        FEREPLY_addIndexedBool(reply, "injured", row, player.injured);
        FEREPLY_addIndexedInt(reply, "daysOut", row, player.injuryDaysOut);
        FEREPLY_addIndexedBool(reply, "unavailable", row, player.unavailable);
        FEREPLY_addIndexedBool(reply, "fitAgain", row, isFitAgain(player));
        if (player.unavailable || player.isSubstitute || player.isReserve)
            FEREPLY_addIndexedString(reply, "rColor", row,
                                     player.unavailable    ? "unavailableColor"
                                     : player.isSubstitute ? "substituteColor"
                                                           : "reserveColor");
        ++row;
    }
    FEREPLY_addTableSize(reply, row, int(std::size(kSquadColumns)));
    return reply;
}

void exchangePlayers(const FeArgs& arguments)
{
    GUI::FE_TeamInfo* const team = GUI::FE_findTeam(0);
    if (team && CompetitionControl::get().hasSeason())
        team->swapPlayers(FEARGS_getInt(arguments, "player1"), FEARGS_getInt(arguments, "player2"));
}

void keepSquad(const FeArgs&)
{
    GUI::FE_closeTeams();
    if (CompetitionControl::get().hasSeason())
        TM::noteSeasonChange();
}

// ---- The squads of the finals

FeReply answerFinalists(const FeArgs&)
{
    FeReply reply;
    int count = 0;
    if (CompetitionControl::get().hasSeason())
        for (const int team : listUserFinalists())
            FEREPLY_addIndexedInt(reply, "userTeam", count++, team);
    FEREPLY_addInt(reply, "numUserTeams", count);
    return reply;
}

// Answers whether the squads were seen before, and takes them for seen from now on. They are named once all
// sides have chosen.
FeReply answerFinalSquadSeen(const FeArgs&)
{
    CompetitionControl& control = CompetitionControl::get();
    std::uint8_t& state = control.definition().optionBytes[kFinalSquads];
    FeReply reply;
    FEREPLY_addBool(reply, "hasSeen", state != kNotSeen);
    FEREPLY_addBool(reply, "areNamed", state == kNamed);
    if (control.hasSeason() && state == kNotSeen)
    {
        state = kSeen;
        for (const int team : listUserFinalists())
            prepareFinalSquad(team);
    }
    return reply;
}

// Whoever is not among a side's 22 stays at home: his row goes to no team's squad, with the id's sign
// changed.
void cutSquads(const FeArgs&)
{
    if (!CompetitionControl::get().hasSeason() || !TM::TMFE_isQuorKnockoutMatch())
        return;
    Quor::SavedSquads::Get().saved = false;
    for (const int team : TM::Quor::get().finalsTeams)
    {
        LINEUP_buildAutomaticLineup(team);
        LINEUP_completeBench(team);
    }
    const DB::RowTest isReserve = DB::AndTest(DB::FieldIntGe("position", kReservePosition),
                                              DB::FieldIntLe("position", kLostPlacePosition));
    DB::UpdateWhere("teamplayerlinks", DB::AndTest(DB::FieldIntGt("teamid", 0), isReserve), "teamid", -1);
    TEAMSHEET_store().sheetsBuilt = false;
    CompetitionControl::get().definition().optionBytes[kFinalSquads] = kNamed;
    TM::noteSeasonChange();
}

const CommandHandler kOpenSeasonSquad("quor_squad_init", openSquad);
const DataHandler kSquadTable("quor_squad_select", answerSquadTable);
const CommandHandler kExchangePlayers("quor_squad_sub", exchangePlayers);
const CommandHandler kKeepSquad("quor_squad_commit", keepSquad);
const CommandHandler kDropSquad("quor_squad_cancel", [](const FeArgs&) { GUI::FE_closeTeams(); });
const DataHandler kFinalists("quor_get_user_teams_finals", answerFinalists);
const DataHandler kFinalSquadSeenBefore("quor_seen_final_squad", answerFinalSquadSeen);
const CommandHandler kCutSquads("quor_finals_squad_commit", cutSquads);

} // namespace
