// The handlers of the hub: the round, the people's group or ties, their coming matches, and the ticker.

#include "gui/screens/championship/season_replies.h"
#include "gui/screens/championship/ticker.h"
#include "tm/control/control.h"
#include "tm/season/match_type.h"

namespace
{

using TM::CompetitionControl;
using TM::FixtureInfo;
using TM::Season;

// Limits how many teams of people can make a league table longer than its usual rows.
constexpr std::size_t kMostUserTeams = TM::TmControlImpl::kMostUserTeams;
// Shared by the table, the ties and the coming matches. The first two can exceed it for the sake
// of the people's teams, the coming matches cannot.
constexpr int kShownRows = 5;
constexpr std::string_view kVersus = "$5012";

FixtureInfo nextUserFixture()
{
    // The result of the search is dropped: if there is no such match, callers get whatever the
    // fixture then holds, so they cannot tell the two cases apart.
    FixtureInfo next;
    TM::TMFE_nextUserFixture(next);
    return next;
}

// The team of people that plays next; at home if both are.
int nextUserTeam()
{
    // The away team is also the answer if neither side belongs to people, so the result is only
    // meaningful while a match of people is to come.
    const FixtureInfo next = nextUserFixture();
    return GUI::FE_isUserTeam(next.homeTeamId) ? next.homeTeamId : next.awayTeamId;
}

// ---- The round

// Nothing for a kind of match that has no round.
std::optional<std::string_view> nameOfRound(MatchType kind)
{
    // There are three outcomes: a text, an empty text, and no value. The last two differ for
    // answerRound, which sends an empty "roundType" for the one and leaves the key out for the
    // other.
    switch (kind)
    {
    case MatchType::qualifier:
        return "$2094";
    case MatchType::friendly:
        return "$6101";
    case MatchType::playOff:
        return "$6221";
    case MatchType::finalGroup:
        return "$10279";
    case MatchType::quarterFinal:
        return "$12108";
    case MatchType::semiFinal:
        return "$12115";
    case MatchType::final:
        return "$2062";
    case MatchType::none:
    case MatchType::league:
        return "";
    default:
        return {};
    }
}

FeReply answerRound(const FeArgs&)
{
    FixtureInfo next;
    // Having no match gives MatchType::none and so an empty round, not a missing one.
    const MatchType kind = TM::TMFE_nextUserFixture(next) ? TM::TMFE_matchKind(next) : MatchType::none;
    FeReply reply;
    // Tests whether there is a value, not whether the text is filled, so an empty name is sent as
    // well.
    if (const auto name = nameOfRound(kind))
        FEREPLY_addString(reply, "roundType", *name);
    return reply;
}

FeReply answerInFinals(const FeArgs&)
{
    FixtureInfo next;
    // Without a match the kind is taken as qualifier, which makes the answer false; a league sends
    // no answer at all.
    const MatchType kind = TM::TMFE_nextUserFixture(next) ? TM::TMFE_matchKind(next) : MatchType::qualifier;
    FeReply reply;
    if (kind != MatchType::league)
        FEREPLY_addBool(reply, "inQuorFinal", kind >= MatchType::finalGroup && kind <= MatchType::final);
    return reply;
}

// What the hub shows of the current stage. answerIsKnockout and answerStage both go by
// viewOfStage, so that the kind announced and the rows sent match.
enum class StageView
{
    none,
    table,
    ties
};

StageView viewOfStage(const FeArgs& arguments)
{
    switch (TM::TMFE_currentRoundType())
    {
    case MatchType::playOff:
    case MatchType::quarterFinal:
    case MatchType::semiFinal:
    case MatchType::final:
        return StageView::ties;
    case MatchType::finalGroup:
        // The condition covers both parts of the "or": a final group is a table if the caller
        // forces it or in quor mode, and otherwise appears as ties.
        return FEARGS_getInt(arguments, "forceLeague") || TM::TMFE_isQuorMode() ? StageView::table
                                                                                : StageView::ties;
    case MatchType::league:
        // This kind alone does not settle the view, so the stage of the people's next match
        // decides.
        return TM::isLeague(nextUserFixture().stageType) ? StageView::table : StageView::ties;
    case MatchType::none:
    case MatchType::unknown:
        return StageView::none;
    // Kinds not named above, such as qualifier and friendly, are shown as a table.
    default:
        return StageView::table;
    }
}

FeReply answerIsKnockout(const FeArgs& arguments)
{
    // StageView::none also gives 0, so 0 does not promise that there is a table.
    return FEREPLY_withInt("knockout", viewOfStage(arguments) == StageView::ties);
}

// ---- The group

std::optional<int> groupOfTeam(const Season& season, int team, MatchType round)
{
    // Every round but the final groups is looked up among the qualifying groups, a league
    // included.
    const TM::Round wanted = round == MatchType::finalGroup ? TM::Round::finalGroups : TM::Round::qualifying;
    for (std::size_t index = 0; index < season.groups().size(); ++index)
    {
        const TM::SeasonGroup& group = season.groups()[index];
        // Only groups of the first competition that are played as a league count, and the first
        // one that holds the team is taken. The index is what tableRow needs later.
        if (group.competitionIndex == 0 && TM::isLeague(group.stageType) && group.round == wanted &&
            std::ranges::count(group.teamIds, team) > 0)
            return int(index);
    }
    // Without a group addGroupTable reads no row and sends a table of size 0.
    return {};
}

void addStanding(FeReply& reply, int row, const TM::Standing& line, int team)
{
    FEREPLY_addCell(reply, row, 0, GUI::FE_seasonTeamName(line.teamId, TeamNameForm::short15));
    FEREPLY_addCell(reply, row, 1, line.played);
    FEREPLY_addCell(reply, row, 2, line.goalsFor);
    FEREPLY_addCell(reply, row, 3, line.goalsAgainst);
    FEREPLY_addCell(reply, row, 4, line.points);
    // Marks the row of the one team that plays next, whereas "userTeam" below marks each team of
    // people, of which there may be several.
    if (line.teamId == team)
        FEREPLY_addInt(reply, "userIndex", row);
    FEREPLY_addIndexedBool(reply, "userTeam", row, GUI::FE_isUserTeam(line.teamId));
}

// The first five computer teams with the people's between them. A league also shows people's teams that stand
// lower.
void addGroupTable(FeReply& reply, Season& season, int team, MatchType round)
{
    constexpr int kColumns = 5;
    const std::optional<int> group = groupOfTeam(season, team, round);
    int rows = 0, others = 0;
    std::size_t users = 0;
    // The group does not change in the loop, so this condition only keeps it from starting without
    // one; the end comes when tableRow has no line left.
    for (int rank = 0; group; ++rank)
    {
        const std::optional<TM::Standing> line = season.tableRow(*group, rank);
        if (!line)
            break;
        const bool isUser = GUI::FE_isUserTeam(line->teamId);
        // Goes on instead of stopping, because a team of people may stand further down. In a
        // league with computer teams on ranks 1 to 6 and people on 7, rows 0 to 4 hold ranks 1 to
        // 5, rank 6 is skipped, and row 5 holds rank 7. In other rounds nothing is added after the
        // fifth computer team.
        if (others == kShownRows && !(isUser && round == MatchType::league && users < kMostUserTeams))
            continue;
        users += isUser;
        others += !isUser;
        // The rank is sent separately because rows and ranks drift apart once a team has been
        // skipped. It has to use the same row as addStanding, which is why the row is only raised
        // in the next statement.
        FEREPLY_addIndexedInt(reply, "place", rows, rank + 1);
        addStanding(reply, rows++, *line, team);
    }
    FEREPLY_addTableSize(reply, rows, kColumns);
}

// ---- The ties

void addTie(FeReply& reply, int row, const TM::Fixture& fixture)
{
    // The columns are not written in order: names in 0 and 3, the sign between them in 2, and the
    // goals in 1 and 4.
    FEREPLY_addIndexedBool(reply, "hUserTeam", row, GUI::FE_isUserTeam(fixture.homeTeamId));
    FEREPLY_addIndexedBool(reply, "aUserTeam", row, GUI::FE_isUserTeam(fixture.awayTeamId));
    FEREPLY_addCell(reply, row, 0, GUI::FE_seasonTeamName(fixture.homeTeamId, TeamNameForm::short15));
    FEREPLY_addCell(reply, row, 2, kVersus);
    FEREPLY_addCell(reply, row, 3, GUI::FE_seasonTeamName(fixture.awayTeamId, TeamNameForm::short15));
    // A tie still to be played gets neither goals nor a score nor a shoot-out text; those keys are
    // simply missing for its row.
    if (!fixture.played)
        return;
    const auto [home, away] = GUI::FE_shownScore(fixture);
    FEREPLY_addCell(reply, row, 1, home);
    FEREPLY_addCell(reply, row, 4, away);
    // Made from the goals of the fixture itself, while the two cells above take the score that
    // FE_shownScore gives.
    FEREPLY_addIndexedString(reply, "score", row,
                             std::to_string(fixture.homeGoals) + ":" + std::to_string(fixture.awayGoals));
    FEREPLY_addIndexedString(reply, "shootout", row, GUI::FE_shootoutText(fixture));
}

// The first five of the round, and the team's own if it comes later.
void addTies(FeReply& reply, const Season& season, int team, MatchType round)
{
    constexpr int kColumns = 6;
    // Several competitions share one schedule, so the ties are limited to the one in which people
    // play next.
    const int competition = nextUserFixture().competitionIndex;
    int rows = 0, ofTeam = -1;
    // Runs until five rows are filled and the team's own tie is found. If that is the seventh, the
    // sixth is skipped, the seventh goes into row 5, and "userIndex" becomes 5. If the team has no
    // tie in the round, the whole schedule is read and the index stays -1.
    for (int position = 0; position < int(season.fixtureCount()) && (rows < kShownRows || ofTeam < 0);
         ++position)
    {
        const TM::Fixture& fixture = season.at(position);
        if (fixture.competitionIndex != competition || TM::TMFE_matchKind(fixture) != round)
            continue;
        // Only the team's first tie counts as its own. A second one is treated like any other and
        // shown only if there is still room among the five.
        const bool isOwn = ofTeam < 0 && (fixture.homeTeamId == team || fixture.awayTeamId == team);
        if (rows >= kShownRows && !isOwn)
            continue;
        // Must be noted before addTie is called, since the row number is raised there.
        if (isOwn)
            ofTeam = rows;
        addTie(reply, rows++, fixture);
    }
    FEREPLY_addInt(reply, "userIndex", ofTeam);
    FEREPLY_addTableSize(reply, rows, kColumns);
}

FeReply answerStage(const FeArgs& arguments)
{
    FeReply reply;
    Season* const season = CompetitionControl::get().season();
    // For StageView::none, or without a season, the reply stays empty, without even a table size.
    const StageView view = viewOfStage(arguments);
    const MatchType round = TM::TMFE_currentRoundType();
    if (season && view == StageView::table)
        addGroupTable(reply, *season, nextUserTeam(), round);
    else if (season && view == StageView::ties)
        addTies(reply, *season, nextUserTeam(), round);
    return reply;
}

// ---- What comes

FeReply answerComingMatches(const FeArgs&)
{
    constexpr int kColumns = 3;
    const FixtureInfo next = nextUserFixture();
    // The search below follows a single team; if both sides belong to people, that is the home
    // side.
    const int team = next.homeIsUser ? next.homeTeamId : next.awayTeamId;
    FeReply reply;
    int rows = 0;
    if (Season* const season = CompetitionControl::get().season())
    {
        // The search may have been left anywhere by another handler, since they all use the same
        // season.
        season->resetSearch();
        // The row limit is tested first, so the search stops at the fifth match. Played matches,
        // days before the next match, and matches whose sides are not both known are passed over.
        for (FixtureInfo fixture; rows < kShownRows && season->findNextFixtureOfTeam(team, fixture);)
            if (!fixture.played && fixture.matchDay() >= next.matchDay() && fixture.hasBothTeams())
            {
                FEREPLY_addCell(reply, rows, 0,
                                GUI::FE_seasonTeamName(fixture.homeTeamId, TeamNameForm::short15));
                FEREPLY_addCell(reply, rows, 1, kVersus);
                // The row is raised with the last cell only, so that the three cells share one
                // row.
                FEREPLY_addCell(reply, rows++, 2,
                                GUI::FE_seasonTeamName(fixture.awayTeamId, TeamNameForm::short15));
            }
    }
    FEREPLY_addTableSize(reply, rows, kColumns);
    return reply;
}

// ---- The ticker

bool hasFirstUserMatchBeenPlayed(Season& season)
{
    // The first match of people in the schedule settles the question, and later ones are not
    // looked at. If there is none, the answer is false and the ticker shows only fixtures.
    season.resetSearch();
    FixtureInfo fixture;
    while (season.findNextFixtureOfTeam(0, fixture))
        if (fixture.isUserFixture())
            return fixture.played;
    return false;
}

// First the people's last result, then everything else in turn, from another place each time.
FeReply answerTicker(const FeArgs&)
{
    using GUI::TickerTopic;
    constexpr std::size_t kTopics = 4;
    FeReply reply;
    int lines = 0;
    Season* const season = CompetitionControl::get().season();
    // Before the people's first match there are no results to tell, so the fixtures are the only
    // topic. Without a season the reply just says 0 lines.
    if (season && !hasFirstUserMatchBeenPlayed(*season))
        GUI::TMFE_addTickerLines(TickerTopic::fixtures, reply, lines);
    else if (season)
    {
        const MatchType round = TM::TMFE_currentRoundType();
        // A league is not among these rounds, so it gets no lines about groups.
        const bool hasGroups = round == MatchType::qualifier || round == MatchType::finalGroup;
        lines = 1; // of the last result
        GUI::TMFE_addTickerLines(TickerTopic::results, reply, lines);
        // Lives on between calls, and each call starts one topic later: the first takes them in
        // the order 1, 2, 3, 0, the next in the order 2, 3, 0, 1.
        static std::size_t s_turn = 0; // no random number: the match and the season need theirs
        ++s_turn;
        for (std::size_t i = 0; i < kTopics; ++i)
            if (const auto topic = TickerTopic((s_turn + i) % kTopics);
                topic != TickerTopic::results && (topic != TickerTopic::groups || hasGroups))
                GUI::TMFE_addTickerLines(topic, reply, lines);
    }
    FEREPLY_addInt(reply, "numTextStrings", lines);
    return reply;
}

// The first two requests both go by the kind of the people's next match, while the two for the
// stage go by the current round.
const DataHandler kRound("quor_get_round", answerRound);
const DataHandler kInFinalsNow("inQuorFinal", answerInFinals);
const DataHandler kIsKnockout("quor_336_is_knockout", answerIsKnockout);
const DataHandler kStage("quor_336_info", answerStage);
const DataHandler kComingMatches("quor_336_fixture", answerComingMatches);
const DataHandler kTicker("quor_mode_get_ticker_text", answerTicker);

} // namespace
