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

// The name of an injury by its type, from 1; the first has none.
static TextId injuryName(int injuryType)
{
    constexpr TextId names[] = {
        TextId{},     TextId{},     TextId{9333}, TextId{9335}, TextId{9340}, TextId{9334}, TextId{9341},
        TextId{9342}, TextId{9343}, TextId{9345}, TextId{9331}, TextId{9330}, TextId{9314}, TextId{9336},
        TextId{9315}, TextId{9327}, TextId{9328}, TextId{9323}, TextId{9325}, TextId{9326}, TextId{9324},
        TextId{9316}, TextId{9320}, TextId{9322}, TextId{9317}, TextId{9318}, TextId{9319}, TextId{9321},
        TextId{9346}, TextId{9347}, TextId{9349}};
    return injuryType > 0 && injuryType < int(std::size(names)) ? names[injuryType] : TextId{};
}

void Event::postInjuryNews(int playerId, int teamId, const InjuryRoll& injury)
{
    constexpr int firstText = 10825; // from here on a text for each severity
    const int severity = injurySeverityIndex(injury.injuryType, injury.kind);
    const auto player = DB::FindRecord("players", "playerid", playerId);
    static const DB::DerivedField* const fullName = DB::FindDerivedField("_fullname");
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
