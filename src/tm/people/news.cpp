/*
 * Collects the competition's winners and news in one shared Event object, to be read from its
 * public lists. Texts are built in their final form when news is posted, so later changes to a
 * fixture or player don't alter them. The rings drop their oldest entry when full.
 */
#include "tm/people/news.h"

#include "db/derived.h"
#include "db/texts.h"
#include "tm/control/team_select.h"
#include "tm/people/lookups.h"
#include "tm/season/fixture.h"

namespace TM
{

Event& Event::get()
{
    static Event event;
    return event;
}

void Event::clear()
{
    *this = {};
}

// Injury news and statisticsOff survive this. Result news is switched on again, so turning it off
// has to come afterwards.
void Event::startCompetition()
{
    winners.clear();
    generalNews.entries.clear();
    resultNewsOff = false;
}

void Event::addWinner(CompetitionEvent event, int competition, int stage, int teamId)
{
    winners.push_back({event, competition, stage, teamId});
}

void Event::postResultNews(const Fixture& fixture)
{
    if (resultNewsOff)
        return;
    const auto home = teamShortName(fixture.homeTeamId), away = teamShortName(fixture.awayTeamId);
    // The entry is filed under the home team and its league only, even though the text names both
    // teams.
    NewsEntry entry{.teamId = fixture.homeTeamId,
                    .leagueId = TeamSelect::get().leagueOfTeam(fixture.homeTeamId)};
    if (fixture.played)
        entry.text = FEFMT_format("{0} {1} - {2} {3}", std::string_view(home), fixture.homeGoals,
                                  fixture.awayGoals, std::string_view(away));
    else
        entry.text =
            FEFMT_format("{0} {1} {2}", std::string_view(home),
                         std::string_view(DB::GetLocalizedText(TextId{5012})), std::string_view(away));
    generalNews.add(std::move(entry));
}

void Event::postInjuryNews(int playerId, int teamId, const InjuryRoll& injury)
{
    constexpr int firstText = 10825; // the first of several consecutive texts, one for each severity
    const int severity = injurySeverityIndex(injury.injuryType, injury.kind);
    const auto player = DB::FindRecord("players", "playerid", playerId);
    // Looked up once, at the first call, so the field must be registered by then.
    static const DB::DerivedField* const fullName = DB::FindDerivedField("_fullname");
    // Severity 0 isn't news, so the first text used is 10826; severity 2 gives 10827.
    if (severity == 0 || !player)
        return;
    const auto name = DB::GetDerivedStringField(*fullName, *player);
    const auto what = DB::GetLocalizedText(injuryName(injury.injuryType));
    injuryNews.add(
        {.subject = playerId,
         .teamId = teamId,
         .text = FEFMT_lang(TextId{firstText + severity}, std::string_view(name), std::string_view(what))});
}

} // namespace TM
