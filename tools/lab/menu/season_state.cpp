#include "lab/menu/season_state.h"

#include "db/select.h"
#include "db/update.h"
#include "match/line_up/sheet.h"
#include "save/store.h"
#include "shell/requests/handlers.h"
#include "system/settings.h"
#include "tm/control/control.h"
#include "tm/control/season_image.h"
#include "tm/modes/custom.h"
#include "tm/modes/quor.h"
#include "tm/people/lookups.h"
#include "tm/people/morale.h"
#include "tm/people/simulated_match.h"

#include <map>
#include <vector>

namespace Lab
{

namespace
{

constexpr int kSeasonTeam = 1335;

// A side that lacks eleven men gives its match up.
bool nextUserMatch(TM::FixtureInfo& next)
{
    TM::CompetitionControl& control = TM::CompetitionControl::get();
    while (true)
        switch (control.nextFixture(next))
        {
        case TM::Advance::userMatch:
            return true;
        case TM::Advance::seasonOver:
            return false;
        case TM::Advance::homeTooFew:
            control.season()->forfeitNext(0);
            break;
        case TM::Advance::awayTooFew:
            control.season()->forfeitNext(1);
        }
}

void decide(TM::FixtureInfo match, bool wins)
{
    constexpr int kGoals = 2;
    (match.homeIsUser == wins ? match.homeGoals : match.awayGoals) = kGoals;
    // Two sides of people win 2:1 and 1:0 at home. The away goal would decide for one, penalties do for the
    // other.
    if (match.homeIsUser && match.awayIsUser && match.leg == 1)
        match.awayGoals = 1;
    if (match.homeIsUser && match.awayIsUser && match.isSecondLeg())
    {
        match.homeGoals = 1;
        match.awayShootout = VAR_getint("OPTIONS/AWAY_GOAL_RULE") == 0;
    }
    TM::moraleMatchStart(match.homeTeamId, match.awayTeamId);
    TM::recordSimulatedMatch(match);
    TM::CompetitionControl::get().season()->recordUserResult(match);
    TM::moraleMatchEnd(match.date);
}

// The squads that travel to the finals are named before the first match there.
void nameFinalSquads()
{
    KIVINTEGRATION_getData("quor_seen_final_squad");
    KIVINTEGRATION_doCommand("quor_finals_squad_commit", "");
}

// Of 16 sides, 10 in a league. People lead four of them.
bool prepareTournament(TM::CustomFormat format)
{
    constexpr int kTeams[] = {1335, 1354, 1318, 1362, 1337, 1343, 1328, 1325,
                              1356, 1363, 1330, 1355, 1357, 1361, 1365, 1366};
    constexpr std::size_t kInLeague = 10, kUsers = 4;
    constexpr int kMatchesPlayed = 5;
    TM::Custom& custom = TM::Custom::get();
    custom.setFormat(format, 1, 2, 1);
    custom.setTeams(
        std::span(kTeams).first(format == TM::CustomFormat::league ? kInLeague : std::size(kTeams)));
    custom.setUserTeams(std::span(kTeams).first(kUsers));
    if (!custom.start())
        return false;
    TM::FixtureInfo next;
    for (int i = 0; i < kMatchesPlayed && nextUserMatch(next); ++i)
        decide(next, i != 2);
    return nextUserMatch(next);
}

bool prepare(std::string_view moment)
{
    constexpr int kMatchesInQualifying = 3;
    constexpr std::pair<std::string_view, TM::CustomFormat> kTournaments[] = {
        {"league", TM::CustomFormat::league},
        {"cup", TM::CustomFormat::knockout},
        {"groups", TM::CustomFormat::groups}};
    for (const auto& [name, format] : kTournaments)
        if (name == moment)
            return prepareTournament(format);
    TM::Quor::get().resetTeamList();
    TM::Quor::get().setUserTeams(std::array{kSeasonTeam});
    if (!TM::Quor::get().start())
        return false;
    TM::FixtureInfo next;
    if (moment == "new")
        return true;
    if (moment == "qualifying")
    {
        for (int i = 0; i < kMatchesInQualifying && nextUserMatch(next); ++i)
            decide(next, i != 1);
        return nextUserMatch(next);
    }
    if (moment == "finals")
        return winUntil(MatchType::finalGroup);
    if (moment == "out")
    {
        while (nextUserMatch(next))
            decide(next, false);
        return true;
    }
    if (!winUntil(MatchType::finalGroup))
        return false;
    nameFinalSquads();
    if (!winUntil(MatchType::final) || !nextUserMatch(next))
        return false;
    if (moment != "final")
        decide(next, moment == "won");
    return true;
}

} // namespace

bool winUntil(MatchType kind)
{
    TM::FixtureInfo next;
    while (nextUserMatch(next))
    {
        if (TM::TMFE_matchKind(next) == kind)
            return true;
        decide(next, true);
    }
    return false;
}

void winAll()
{
    for (TM::FixtureInfo next; nextUserMatch(next);)
        decide(next, true);
}

void loseTwoPlayers()
{
    TM::FixtureInfo next;
    if (!nextUserMatch(next))
        return;
    const DB::RowSet1 links =
        DB::Select("teamplayerlinks", {"teamid", next.homeIsUser ? next.homeTeamId : next.awayTeamId});
    int lost = 0;
    for (std::size_t row = 0; row < links.Count() && lost < 2; ++row)
        if (const int position = links.GetIntByName(row, "position");
            position > 0 && position < kPositionsOnPitch)
        {
            const DB::FieldRef state = DB::FieldRef::FromKeyedTable(
                "playerstasis", {"playerid", links.GetIntByName(row, "playerid")});
            if (lost++ == 0)
                state.Apply({DB::ColumnSet("injurydaysout", 30), DB::ColumnSet("injurytype", 1)});
            else
                state.Apply({DB::ColumnSet("currentredcardcount", 1)});
        }
}

// The lab starts hundreds of sessions in the same seasons.
static std::map<std::string, std::vector<std::byte>, std::less<>> s_prepared;

void writeSavedSeason()
{
    constexpr std::string_view kMoment = "qualifying";
    if (!s_prepared.contains(kMoment) && enterSeason(kMoment))
        TM::CompetitionControl::get().end();
    SAVE_write("tournament0",
               {SaveType::tournament, System::VornString::toWide(TM::teamShortName(kSeasonTeam)), 1,
                s_prepared[std::string(kMoment)]});
}

bool enterSeason(std::string_view moment)
{
    if (std::ranges::find(kSeasonMoments, moment) == kSeasonMoments.end())
        return false;
    TM::CompetitionControl::get().end();
    const auto known = s_prepared.find(moment);
    if (known != s_prepared.end())
        return TM::loadSeason(known->second, moment);
    const bool ready = prepare(moment);
    TM::QuorUserStatus::get().teams.clear(); // as after a start with the saved season
    if (auto image = ready ? TM::saveSeason() : std::nullopt)
        s_prepared.emplace(moment, std::move(*image));
    return ready;
}

} // namespace Lab
