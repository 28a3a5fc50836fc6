// The handlers of the team's screens: line-up, tactics and takers. Each comes up to three times, for a screen
// of its own: plainly (for the coming match), "_pause" (the running match) and "_extended" (for good).
// Without an open edit they answer nothing and change nothing.

#include "gui/screens/teams/tactics_request.h"
#include "gui/team_sheet/team_info.h"
#include "match/line_up/sheet.h"
#include "match/line_up/substitutions.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "tm/bridge/match_set_up.h"
#include "tm/season/match_type.h"

namespace
{

using GUI::FE_findTeam;
using GUI::FE_KickTakers;
using GUI::FE_PlayerInfo;
using GUI::FE_TeamInfo;

constexpr int kNoValueText = 4017;

FE_TeamInfo* teamOf(const FeArgs& arguments)
{
    return FE_findTeam(FEARGS_getInt(arguments, "side"));
}

// ---- Beginning and end of an edit

void openBothTeams(const FeArgs& arguments)
{
    const int home = FEARGS_getInt(arguments, "home"), away = FEARGS_getInt(arguments, "away");
    if (FE_inFrontEnd)
        TM::setMatchTeams(home, away);
    GUI::FE_openTeam(0, home, GUI::EditPurpose::match);
    GUI::FE_openTeam(1, away, GUI::EditPurpose::match);
}

void forgetChanges(const FeArgs&)
{
    GUI::FE_restoreTeams();
    if (FE_inFrontEnd)
        TEAMSHEET_store().sheetsBuilt = false;
    GUI::FE_closeTeams();
}

// ---- The squad

FeReply answerSquad(const FeArgs& arguments)
{
    constexpr int kColumns = 6;
    constexpr std::size_t kUsualLength = 5000;
    FeReply reply;
    const FE_TeamInfo* const team = teamOf(arguments);
    if (!team)
        return reply;
    reply.reserve(kUsualLength);
    std::vector<const FE_PlayerInfo*> players = team->startingPlayers();
    std::ranges::copy(team->benchPlayers(), std::back_inserter(players));
    int row = 0, starters = 0;
    for (const FE_PlayerInfo* const player : players)
    {
        if (player->playerId < 1 || player->jerseyNumber < 0)
            continue;
        FEREPLY_addCell(reply, row, 0, player->jerseyNumber);
        FEREPLY_addCell(reply, row, 1, player->positionString);
        FEREPLY_addCell(reply, row, 2, player->shortName);
        FEREPLY_addCell(reply, row, 3, player->skill);
        FEREPLY_addCell(reply, row, 4, "");
        FEREPLY_addCell(reply, row, 5, "");
        FEREPLY_addIndexedInt(reply, "playerId", row, player->playerId);
        FEREPLY_addIndexedInt(reply, "yellowCard", row, player->yellowCardCount);
        FEREPLY_addIndexedInt(reply, "redCard", row, player->redCardCount);
        FEREPLY_addIndexedBool(reply, "injured", row, player->injured);
        FEREPLY_addIndexedBool(reply, "unavailable", row, player->unavailable);
        FEREPLY_addIndexedInt(reply, "morale", row, player->morale);
        FEREPLY_addIndexedBool(reply, "isGoale", row, player->preferredPosition == 0);
        if (player->unavailable || player->isSubstitute)
            FEREPLY_addIndexedString(reply, "rColor", row,
                                     player->unavailable ? "unavailableColor" : "substituteColor");
        starters += player->starts();
        ++row;
    }
    FEREPLY_addInt(reply, "starters", starters);
    FEREPLY_addInt(reply, "subsLeft", SUBST_getRemaining(FEARGS_getInt(arguments, "side")));
    FEREPLY_addTableSize(reply, row, kColumns);
    return reply;
}

// Headings and legends of the whole squad's table, by text id.
struct SquadColumn
{
    int heading, legend;
};
constexpr SquadColumn kChampionshipColumns[] = {{9265, 9265}, {8522, 8522},   {7318, 7318}, {9027, 9065},
                                                {8995, 9033}, {10980, 12151}, {9031, 9069}, {9025, 9063}};
constexpr SquadColumn kUsualColumns[] = {{9265, 9265}, {8522, 8522},   {7318, 7318},
                                         {8995, 9033}, {10980, 12151}, {9031, 9069},
                                         {9025, 9063}, {9016, 9054},   {9008, 9046}};

FeReply answerWholeSquad(const FeArgs&)
{
    constexpr std::size_t kFinalsSquad = 22, kStarters = 11;
    FeReply reply;
    const FE_TeamInfo* const team = FE_findTeam(0);
    if (!team)
        return reply;
    const bool championship = TM::TMFE_isQuorMode();
    const std::span<const SquadColumn> columns =
        championship ? std::span<const SquadColumn>(kChampionshipColumns) : kUsualColumns;
    for (int column = 0; column < int(columns.size()); ++column)
    {
        FEREPLY_addIndexedInt(reply, "t", column, columns[column].heading);
        FEREPLY_addIndexedInt(reply, "columnLegend", column, columns[column].legend);
    }
    const std::size_t most =
        championship && TM::TMFE_isQuorKnockoutMatch() ? kFinalsSquad : FE_TeamInfo::kMostPlayers;
    const std::span players = std::span(team->players()).first(std::min(most, team->players().size()));
    int row = 0;
    for (const FE_PlayerInfo& player : players)
    {
        const std::string label = row < int(kStarters)  ? std::to_string(player.jerseyNumber)
                                  : player.isSubstitute ? "$632"
                                                        : "$633";
        FEREPLY_addCell(reply, row, 0, label);
        FEREPLY_addCell(reply, row, 1, player.positionString);
        FEREPLY_addCell(reply, row, 2, player.shortName);
        int column = 3;
        if (championship)
            FEREPLY_addCell(reply, row, column++, ""); // the movie draws the morale here
        for (const int value : {player.skill, player.pace, player.shooting(), player.tackling})
            FEREPLY_addCell(reply, row, column++, value);
        if (championship)
            FEREPLY_addCell(reply, row, column, "");
        else
        {
            FEREPLY_addCell(reply, row, column++, player.passing);
            FEREPLY_addCell(reply, row, column, player.dribbling);
        }
        FEREPLY_addIndexedInt(reply, "playerId", row, player.playerId);
        FEREPLY_addIndexedInt(reply, "morale", row, player.morale);
        FEREPLY_addIndexedBool(reply, "isGoale", row, player.preferredPosition == 0);
        if (player.isSubstitute || player.isReserve)
            FEREPLY_addIndexedString(reply, "rColor", row,
                                     player.isSubstitute ? "substituteColor" : "reserveColor");
        ++row;
    }
    FEREPLY_addTableSize(reply, row, int(columns.size()));
    return reply;
}

FeReply answerPlayer(const FeArgs& arguments)
{
    FeReply reply;
    const FE_TeamInfo* const team = teamOf(arguments);
    if (!team)
        return reply;
    const auto player =
        std::ranges::find(team->players(), FEARGS_getInt(arguments, "playerIndex"), &FE_PlayerInfo::playerId);
    if (player == team->players().end())
        return reply;
    const std::pair<int, int> values[] = {{8995, player->skill},      {10980, player->pace},
                                          {9031, player->shooting()}, {9025, player->tackling},
                                          {9008, player->dribbling},  {9016, player->passing}};
    FEREPLY_addString(reply, "playerName", player->shortName);
    int count = 0;
    for (const auto& [text, value] : values)
    {
        const bool isShown = count == 0 || player->preferredPosition != 0;
        FEREPLY_addIndexedString(reply, "StatName", count, "$" + std::to_string(text));
        FEREPLY_addIndexedString(reply, "StatValue", count++,
                                 isShown ? std::to_string(value) : "$" + std::to_string(kNoValueText));
    }
    FEREPLY_addInt(reply, "numStats", count);
    return reply;
}

void swapForMatch(const FeArgs& arguments)
{
    FE_TeamInfo *const team = teamOf(arguments), *const home = FE_findTeam(0), *const away = FE_findTeam(1);
    const int first = FEARGS_getInt(arguments, "player1"), second = FEARGS_getInt(arguments, "player2");
    if (!team || !home || !away || first == second)
        return;
    if (FE_inFrontEnd)
        TM::setMatchTeams(home->teamId(), away->teamId());
    team->swapSheetPlayers(first, second);
}

void swapForGood(const FeArgs& arguments)
{
    const int first = FEARGS_getInt(arguments, "player1"), second = FEARGS_getInt(arguments, "player2");
    if (FE_TeamInfo* const team = teamOf(arguments); team && first != second)
        team->swapPlayers(first, second);
}

// ---- Tactics

FeReply answerTactics(const FeArgs& arguments)
{
    FeReply reply;
    const FE_TeamInfo* const team = teamOf(arguments);
    if (!team)
        return reply;
    GUI::FE_addTactics(reply, team->getTactics());
    return reply;
}

template<void (FE_TeamInfo::*set)(const GUI::FE_Tactics&)>
void changeTactics(const FeArgs& arguments)
{
    const std::optional<GUI::FE_Tactics> tactics = GUI::FE_readTactics(
        arguments, {"formation0", "formation1", "formation2", "formation3", "formation4"});
    if (FE_TeamInfo* const team = teamOf(arguments); team && tactics)
        (team->*set)(*tactics);
}

FeReply answerFormationDrawing(const FeArgs& arguments)
{
    FeReply reply;
    const FE_TeamInfo* const team = teamOf(arguments);
    if (!team)
        return reply;
    GUI::FE_Tactics tactics;
    if (FEARGS_has(arguments, "side"))
        tactics = team->getTactics();
    else
    {
        tactics.formation = FEARGS_getInt(arguments, "formationId");
        tactics.mentality = SheetMentality(FEARGS_getInt(arguments, "mentalityId"));
    }
    const GUI::DrawingArea area = {float(FEARGS_getInt(arguments, "field_width")),
                                   float(FEARGS_getInt(arguments, "field_height"))};
    int count = 0;
    for (const GUI::FormationIcon& icon :
         team->getFormationMatrix(tactics.formation, tactics.mentality, area))
    {
        FEREPLY_addIndexedFloat(reply, "x_formation", count, icon.x);
        FEREPLY_addIndexedFloat(reply, "y_formation", count, icon.y);
        FEREPLY_addIndexedInt(reply, "playerId", count++, icon.playerId);
    }
    FEREPLY_addInt(reply, "numPlayers", count);
    return reply;
}

// ---- Takers

// The menus number the right corner first.
constexpr std::array<std::size_t, FE_KickTakers::kRoles> kRolesOfMenu = {
    FE_KickTakers::rightCorner, FE_KickTakers::leftCorner, FE_KickTakers::freeKick, FE_KickTakers::penalty};

FeReply answerTakers(const FeArgs& arguments, bool inPause)
{
    FeReply reply;
    FE_TeamInfo* const team = teamOf(arguments);
    if (!team)
        return reply;
    const FE_TeamInfo::TakerChoice choice = team->getValidKickTakers();
    int count = 0;
    for (const FE_PlayerInfo* const player : choice.candidates)
    {
        FEREPLY_addIndexedString(reply, "player_name", count, player->shortName);
        FEREPLY_addIndexedInt(reply, "player_id", count, player->playerId);
        if (!inPause)
        {
            FEREPLY_addIndexedString(reply, "player_position", count, player->positionString);
            FEREPLY_addIndexedInt(reply, "player_skill", count, player->skill);
        }
        ++count;
    }
    const int labels[] = {196, 195, 3227, inPause ? 9079 : 5642};
    for (int kicker = 0; kicker < int(kRolesOfMenu.size()); ++kicker)
        FEREPLY_addIndexedInt(reply, "kick_taker_label", kicker, labels[kicker]);
    for (int kicker = 0; kicker < int(kRolesOfMenu.size()); ++kicker)
        FEREPLY_addIndexedInt(reply, "kicker_id", kicker, choice.takers.ids[kRolesOfMenu[kicker]]);
    FEREPLY_addInt(reply, "num_players", count);
    return reply;
}

template<void (FE_TeamInfo::*set)(const FE_KickTakers&)>
void changeTakers(const FeArgs& arguments)
{
    FE_KickTakers takers;
    for (std::size_t kicker = 0; kicker < kRolesOfMenu.size(); ++kicker)
        takers.ids[kRolesOfMenu[kicker]] = FEARGS_getInt(arguments, "kicker" + std::to_string(kicker));
    FE_TeamInfo* const team = teamOf(arguments);
    if (!team)
        return;
    for (const int id : takers.ids)
        if (std::ranges::count(team->players(), id, &FE_PlayerInfo::playerId) == 0)
            return;
    (team->*set)(takers);
}

const CommandHandler kOpen("quor_init_team_mgmt", openBothTeams);
const CommandHandler kOpenInPause("quor_init_team_mgmt_pause", openBothTeams);
const CommandHandler
    kOpenSquad("quor_init_team_mgmt_extended", [](const FeArgs& arguments)
               { GUI::FE_openTeam(0, FEARGS_getInt(arguments, "teamId"), GUI::EditPurpose::lasting); });
const CommandHandler kForget("quor_clear_subs", forgetChanges);
const CommandHandler kCommit("quor_commit_changes", [](const FeArgs&) { GUI::FE_closeTeams(); });
const CommandHandler kCommitInPause("quor_commit_changes_pause", [](const FeArgs&) { GUI::FE_closeTeams(); });
const DataHandler kSquad("quor_player_list", answerSquad);
const DataHandler kWholeSquad("quor_extended_player_list", answerWholeSquad);
const DataHandler kPlayer("quor_get_player_stats", answerPlayer);
const DataHandler kPlayerInPause("quor_get_player_stats_pause", answerPlayer);
const CommandHandler kSwap("quor_fe_sub", swapForMatch);
const CommandHandler kSwapInPause("quor_fe_sub_pause", swapForGood);
const DataHandler kTactics("quor_get_formations", answerTactics);
const DataHandler kTacticsInPause("quor_get_formations_pause", answerTactics);
const CommandHandler kSetTactics("quor_set_formations", changeTactics<&FE_TeamInfo::setTactics>);
const CommandHandler kSetTacticsInPause("quor_set_formations_pause",
                                        changeTactics<&FE_TeamInfo::commitTactics>);
const CommandHandler kSetSquadTactics("quor_set_formations_extended",
                                      changeTactics<&FE_TeamInfo::commitTactics>);
const DataHandler kDrawing("quor_get_formation_matrix", answerFormationDrawing);
const DataHandler kTakers("quor_get_kick_takers",
                          [](const FeArgs& arguments) { return answerTakers(arguments, false); });
const DataHandler kTakersInPause("quor_get_kick_takers_pause",
                                 [](const FeArgs& arguments) { return answerTakers(arguments, true); });
const CommandHandler kSetTakers("quor_set_kick_takers", changeTakers<&FE_TeamInfo::setKickTakers>);
const CommandHandler kSetTakersInPause("quor_set_kick_takers_pause",
                                       changeTakers<&FE_TeamInfo::commitKickTakers>);
const CommandHandler kSetSquadTakers("quor_set_kick_takers_extended",
                                     changeTakers<&FE_TeamInfo::commitKickTakers>);

} // namespace
