#include "tm/bridge/team_sheets.h"

#include "ai/team/formation/formation_names.h"
#include "db/select.h"
#include "gui/screens/teams/team_texts.h"
#include "match/core/setup.h"
#include "match/line_up/line_up.h"
#include "match/line_up/sheet.h"
#include "match/line_up/squad.h"
#include "system/settings.h"
#include "tm/control/competition_kinds.h"
#include "tm/modes/friendly_mode.h"
#include "tm/people/morale.h"
#include "tm/people/profile.h"

namespace TM
{

static constexpr std::string_view kTraits[] = {"leadership", "clinicalfinisher", "speedking", "reckless",
                                               "ballwinner", "workrate",         "diver",     "injuryprone",
                                               "greed",      "crossingmaster"};

int matchdaySquadSize()
{
    constexpr int dreamSquad = 16, finalsSquad = 22, usualSquad = 18;
    if (friendlyMode() == MatchMode::dreamMatch)
        return dreamSquad;
    return LINEUP_isFinalsMatch() ? finalsSquad : usualSquad;
}

// Reads the columns of one row of the squad by name.
struct SquadRow
{
    const DB::RowSet& squad;
    std::size_t row;

    int number(std::string_view name) const { return squad.GetIntByName(row, name); }
    std::string text(std::string_view name) const { return squad.GetStringByName(row, name); }
};

static void fillLooks(TeamSheetPlayer& player, const SquadRow& from)
{
    player.accessoryColor = from.number("accessorycolor1");
    for (std::size_t i = 0; i < player.accessories.size(); i++)
        player.accessories[i] = from.number("accessoryid" + std::to_string(i + 1));
    player.faceId = from.number("specificfaceid");
    player.legType = from.number("legtypeid");
    player.shoeColor = from.number("shoecolor");
    player.weight = from.number("weight");
    player.height = from.number("height");
    player.faceType = from.number("facetypeid");
    player.hairType = from.number("hairtypeid");
    player.hairColor = from.number("haircolorid");
    player.facialHair = from.number("facialhairstyleid");
}

static TeamSheetPlayer makePlayer(const SquadRow& from)
{
    TeamSheetPlayer player;
    player.playerId = from.number("playerid");
    player.displayName = from.text("_name");
    player.fullName = from.text("_fullname");
    player.surname = from.text("surname");
    player.shortName = from.text("shortname");
    player.position = from.number("position");
    player.preferredPosition = from.number("preferredposition1");
    player.lineupMark = LINEUP_isOnBench(player.position) ? player.position : kNoLineupMark;
    player.jerseyNumber = from.number("jerseynumber");
    player.starPlayer = from.number("starplayer");
    const int star = from.number("starattribute");
    player.starAttribute = star >= 1 && star <= 4 ? 5 - star : 0;
    player.leftFooted = from.number("preferredfoot") == 1;
    player.redCards = from.number("currentredcardcount");
    player.injured = from.number("injurydaysout") > 0;
    fillLooks(player, from);
    return player;
}

static MatchPlayerAttributes makeAttributes(const SquadRow& from, int teamId, bool played)
{
    MatchPlayerAttributes skills{};
    const auto set = [&](Attribute attribute, int value)
    { skills[std::size_t(attribute)] = std::uint8_t(std::clamp(value, 0, 255)); };
    set(Attribute::quorSkill, from.number("_quorskill"));
    // The match uses the same numbers for the skills as PlayerProfile.
    const PlayerProfile profile = profileFromRow(from.squad, from.row);
    for (std::size_t i = 0; i < profile.skills.size(); i++)
        set(Attribute(std::size_t(Attribute::aggression) + i), profile.skills[i]);
    const int fatigue = played ? from.number("fatigue") : 0;
    set(Attribute::fatigue, fatigue);
    set(Attribute::freshness, 100 - fatigue);
    set(Attribute::matchRating, played ? from.number("matchrating") : 5);
    constexpr int kUsualMorale = 50;
    set(Attribute::morale, playerMoraleValue(teamId, from.number("playerid")).value_or(kUsualMorale));
    for (std::size_t i = 0; i < std::size(kTraits); i++)
        set(Attribute(std::size_t(Attribute::leadership) + i), from.number(kTraits[i]));
    return skills;
}

// Adds first names to players who share a surname.
static void distinguishNames(std::span<TeamSheetPlayer> players)
{
    std::map<std::string, int> count;
    for (const TeamSheetPlayer& player : players)
        count[player.surname]++;
    for (TeamSheetPlayer& player : players)
        if (count[player.surname] > 1)
            player.surname = player.displayName;
}

static bool isSuspended(const SquadRow& from)
{
    return VAR_getint("OPTIONS/SUSPENSIONS") &&
           (from.number("currentredcardcount") > 0 ||
            from.number("currentyellowcardcount") >= MATCH_setup.yellowCardLimit);
}

static void fillPlayers(int side, int teamId)
{
    TeamSheet& sheet = TEAMSHEET_get(side);
    DB::RowSet squad = DB::Query4::Run(
        DB::MakeQuery3ArgsForm1(DB::Selection::Make(DB::Condition("teamid", teamId), "teamplayerlinks"),
                                "players", "playerstats", "playerstasis"));
    squad.SortBy(DB::RowSet::Order::lowestFirst, "position");
    const DB::Field fatigue = squad.FieldIndex("fatigue");
    const int squadSize = matchdaySquadSize();
    for (std::size_t row = 0; row < squad.Count(); row++)
    {
        const SquadRow from{squad, row};
        const int position = from.number("position");
        const bool reserve = position >= kPositionsOnPitch && !LINEUP_isOnBench(position);
        sheet.injuredCount += from.number("injurydaysout") > 0;
        sheet.suspendedCount += isSuspended(from);
        if (reserve || sheet.playerCount >= squadSize || !LINEUP_isPlayerAvailable(from.number("playerid")))
            continue;
        const std::size_t place = std::size_t(sheet.playerCount++);
        sheet.players[place] = makePlayer(from);
        TEAMSHEET_store().attributes[side][place] = makeAttributes(from, teamId, !squad.IsNull(row, fatigue));
    }
    distinguishNames(sheet.listed());
}

static void fillTeam(int side, int teamId)
{
    TeamSheet& sheet = TEAMSHEET_get(side);
    const DB::RowSet team = DB::Query2::Run(
        DB::Query1Arg(DB::Join::outer, DB::Selection::Make(DB::Condition("teamid", teamId), "teams"),
                      "specialteamplayers"));
    const auto number = [&](std::string_view name) { return team.GetFirstIntByName(name); };
    sheet.leagueId = kTournamentKey;
    sheet.speechCountryId = number("speechcountryid");
    sheet.useTeamKit = friendlyMode() != MatchMode::dreamMatch;
    sheet.wetKit = number("wetkit");
    sheet.genericKitId = number("generickitid");
    sheet.overallSkill = number("overallskill");
    sheet.captainId = number("captain");
    sheet.settings = {.mentality = FORMATION_mentalityOf(number("formationid")),
                      .formationId = number("formationid"),
                      .withoutBall = number("withoutball"),
                      .attack = number("attack"),
                      .offsideTrap = number("offsidetrap"),
                      .takers = {number("leftcornerkicktakerid"), number("rightcornerkicktakerid"),
                                 number("kicktakerid"), number("penaltytakerid")}};
    for (std::size_t i = 0; i < 6; i++)
        sheet.settings.takers[i + 4] = sheet.players[i + 5].playerId;
    sheet.initialSettings = sheet.settings;
    if (side == 0)
    {
        TEAMSHEET_store().ballType = number("balltype");
        TEAMSHEET_store().adBoardId = number("adboardid");
    }
}

void nameTeams()
{
    for (const int side : {0, 1})
    {
        TeamSheet& sheet = TEAMSHEET_get(side);
        const auto name = [&](TeamNameForm form)
        { return DB::GetLocalizedText(teamNameText(sheet.teamId, form)); };
        sheet.name15 = name(TeamNameForm::short15);
        sheet.name5 = name(TeamNameForm::letters3);
    }
}

void buildTeamSheets(int homeTeamId, int awayTeamId)
{
    if (friendlyMode() != MatchMode::dreamMatch)
        for (const int teamId : {homeTeamId, awayTeamId})
            LINEUP_buildAutomaticLineup(teamId);
    int side = 0;
    for (const int teamId : {homeTeamId, awayTeamId})
    {
        TEAMSHEET_get(side) = {};
        TEAMSHEET_get(side).teamId = teamId;
        fillPlayers(side, teamId);
        fillTeam(side, teamId);
        side++;
    }
    nameTeams();
    TEAMSHEET_store().sheetsBuilt = true;
}

} // namespace TM
