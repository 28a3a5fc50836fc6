// The handler of the report on an opponent: how the side lines up and plays, its last results, who scores,
// who leads it, and who is missing.

#include "ai/team/formation/formation_names.h"
#include "db/names.h"
#include "db/select.h"
#include "gui/screens/championship/season_replies.h"
#include "match/line_up/sheet.h"
#include "system/settings.h"
#include "tm/control/control.h"
#include "tm/control/team_select.h"
#include "tm/people/ratings.h"

namespace
{

// Stands in the report wherever there is no one to name, and also for a form guide without
// results.
constexpr std::string_view kNobody = "-";

// A player who may be named in the report. The goals stay 0 except in TMFE_scoutTopScorers, which
// fills them in afterwards.
struct Candidate
{
    System::VornString name;
    int rating = 0, goals = 0, id = 0;
};

// Works with rows of different queries, as long as they carry the player's id, first preferred
// position and names.
Candidate candidateOf(const DB::RowSet& squad, std::size_t row)
{
    const int id = squad.GetIntByName(row, "playerid");
    return {FE_playerDisplayName2(squad, row),
            TM::TMFE_playerRatingAtPosition(squad.GetIntByName(row, "preferredposition1"), id), 0, id};
}

// ---- How it plays

// "4-4-2" for "4_4_2N": the letter tells the mentality.
std::string TMFE_scoutFormationName(int formation)
{
    std::string name =
        DB::Select("teamformationnames", {"formationid", formation}).GetFirstStringByName("formationname");
    std::ranges::replace(name, '_', '-');
    // Only a final A, N or D is cut off, so "4_3_3" keeps its last digit and becomes "4-3-3". The
    // test for an empty name has to come first, since back() needs a character.
    if (!name.empty() && std::string_view("AND").find(name.back()) != std::string_view::npos)
        name.pop_back();
    return name;
}

// The last five results as letters, the oldest first
std::string TMFE_scoutFormGuide(int team)
{
    constexpr TextId kWon{9202}, kLost{9203}, kDrawn{9204};
    constexpr std::size_t kShown = 5;
    // Kept as separate strings because a translated letter may take more than one byte; cutting a
    // joined text could split it or miscount the results.
    std::vector<std::string> results;
    if (TM::Season* const season = TM::CompetitionControl::get().season())
    {
        // Starts from the beginning of the season, so that the results come in the order of the
        // schedule.
        season->resetSearch();
        for (TM::FixtureInfo fixture; season->findNextFixtureOfTeam(team, fixture);)
        {
            if (!fixture.played)
                continue;
            // The shoot-out is added to the goals so that it decides a draw. With 1-1 and 4-3 on
            // penalties the lead is 1 + 4 - 1 - 3 = 1: won for the home side, and -1, so lost, for
            // the away side.
            const int lead =
                          fixture.homeGoals + fixture.homeShootout - fixture.awayGoals - fixture.awayShootout,
                      own = fixture.homeTeamId == team ? lead : -lead;
            results.push_back(DB::GetLocalizedText(own > 0 ? kWon : own < 0 ? kLost : kDrawn));
        }
    }
    std::string letters;
    // Of eight results this takes numbers 3 to 7, of three all from 0. The smaller number is
    // subtracted so that the unsigned difference cannot fall below zero.
    for (std::size_t i = results.size() - std::min(results.size(), kShown); i < results.size(); ++i)
        letters += results[i];
    return letters.empty() ? std::string(kNobody) : letters;
}

// ---- Who scores, and who leads

std::string TMFE_scoutTopScorers(int team)
{
    DB::RowSet squad =
        DB::Query3::Run(DB::MakeQuery2Args({"teamplayerlinks", {"teamid", team}}, "players", "playerstats"));
    std::vector<Candidate> scorers;
    // Players without a goal are left out, so a side that has not scored yet gets the dash.
    for (std::size_t row = 0; row < squad.Count(); ++row)
        if (const int goals = squad.GetIntByName(row, "goals"); goals > 0)
        {
            scorers.push_back(candidateOf(squad, row));
            scorers.back().goals = goals;
        }
    std::ranges::sort(
        scorers, [](const Candidate& a, const Candidate& b)
        { return std::tuple(-a.goals, -a.rating, a.id) < std::tuple(-b.goals, -b.rating, b.id); });
    std::string text;
    // Two scorers at most, in the form "A(5), B(3)".
    for (const Candidate& scorer : std::span(scorers).first(std::min<std::size_t>(scorers.size(), 2)))
        text +=
            (text.empty() ? "" : ", ") + std::string(scorer.name) + "(" + std::to_string(scorer.goals) + ")";
    return text.empty() ? std::string(kNobody) : text;
}

// ---- Who is missing

bool isSuspended(const DB::RowSet& squad, std::size_t row)
{
    // Looks only at the cards and not at the option, so callers have to ask areSuspensionsOn as
    // well.
    return squad.GetIntByName(row, "currentredcardcount") >= 1 ||
           squad.GetIntByName(row, "currentyellowcardcount") >= TM::TeamSelect::get().yellowCardLimit;
}

bool areSuspensionsOn()
{
    return VAR_getint("OPTIONS/SUSPENSIONS") != 0;
}

// The best player of the starting eleven who is available
System::VornString TMFE_scoutKeyPlayer(int team)
{
    const DB::RowSet squad = DB::Query3::Run(
        DB::MakeQuery2ArgsForm1({"teamplayerlinks", {"teamid", team}}, "players", "playerstasis"));
    // Must come before the squad's first row is read below.
    if (squad.Count() == 0)
        return System::VornString(kNobody);
    Candidate best = candidateOf(squad, 0);
    for (std::size_t row = 1; row < squad.Count(); ++row)
    {
        // Positions from kPositionsOnPitch upwards are outside the starting eleven. The option is
        // tested first, so the cards are not read while suspensions are off.
        if (squad.GetIntByName(row, "position") >= kPositionsOnPitch ||
            squad.GetIntByName(row, "injurytype") >= 1 || (areSuspensionsOn() && isSuspended(squad, row)))
            continue;
        // Only a strictly better rating replaces the best so far, so among equals the one who
        // comes first in the squad stays.
        if (Candidate player = candidateOf(squad, row); player.rating > best.rating)
            best = std::move(player);
    }
    return best.name;
}

// Returns the names of one or two missing players. If more are missing, names the weakest ones.
std::string scoutMissing(int team, auto isMissing)
{
    // Serves both suspensions and injuries; the caller passes the test that decides who is
    // missing.
    constexpr std::size_t kNamed = 2;
    const DB::RowSet squad =
        DB::Query3::Run(DB::MakeQuery2Args({"teamplayerlinks", {"teamid", team}}, "players", "playerstasis"));
    std::vector<Candidate> missing;
    for (std::size_t row = 0; row < squad.Count(); ++row)
        if (isMissing(squad, row))
            missing.push_back(candidateOf(squad, row));
    // Sorted from the lowest rating up, and only if names have to be dropped: ratings 80, 70 and
    // 75 leave the players with 70 and 75. One or two players stay in the order of the squad.
    if (missing.size() > kNamed)
        std::ranges::stable_sort(missing, {}, &Candidate::rating);
    std::string names;
    for (const Candidate& player : std::span(missing).first(std::min(missing.size(), kNamed)))
        names += (names.empty() ? "" : ", ") + std::string(player.name);
    return names.empty() ? std::string(kNobody) : names;
}

std::string TMFE_scoutSuspensions(int team)
{
    // With suspensions off the database is not asked at all, and the dash is returned.
    return areSuspensionsOn() ? scoutMissing(team, isSuspended) : std::string(kNobody);
}

std::string TMFE_scoutInjuries(int team)
{
    // Goes by the days left, whereas TMFE_scoutKeyPlayer goes by the type of injury. A player with
    // a type but no days left is therefore not listed here, yet is passed over there.
    return scoutMissing(team, [](const DB::RowSet& squad, std::size_t row)
                        { return squad.GetIntByName(row, "injurydaysout") >= 1; });
}

// ----

FeReply answerReport(const FeArgs& arguments)
{
    const int team = FEARGS_getInt(arguments, "teamid");
    const DB::RowSet side = DB::Select("teams", {"teamid", team});
    // Read once and used twice: for the mentality as a number and, at the end, for the name
    // without its letter.
    const int formation = side.GetFirstIntByName("formationid");
    FeReply reply;
    FEREPLY_addString(reply, "formguide", TMFE_scoutFormGuide(team));
    FEREPLY_addInt(reply, "teammentality", int(FORMATION_mentalityOf(formation)));
    // Both systems are sent as the numbers in the team's record, without turning them into text.
    FEREPLY_addInt(reply, "attackingsystem", side.GetFirstIntByName("attack"));
    FEREPLY_addInt(reply, "defensivesystem", side.GetFirstIntByName("withoutball"));
    FEREPLY_addString(reply, "topgoalscorers", TMFE_scoutTopScorers(team));
    FEREPLY_addString(reply, "keyplayers", TMFE_scoutKeyPlayer(team));
    FEREPLY_addString(reply, "injuries", TMFE_scoutInjuries(team));
    FEREPLY_addString(reply, "suspensions", TMFE_scoutSuspensions(team));
    FEREPLY_addString(reply, "preferredformation", TMFE_scoutFormationName(formation));
    return reply;
}

const DataHandler kReport("data_scouting_report", answerReport);

} // namespace
