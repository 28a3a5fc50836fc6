// The handlers of the tables and the bracket, and those that name the round and the champion.

#include "gui/screens/championship/season_replies.h"
#include "tm/control/control.h"
#include "tm/season/match_type.h"

namespace
{

using TM::CompetitionControl;
using TM::Fixture;
using TM::Season;
using TM::SeasonGroup;

// ---- Groups

enum class ShownGroups
{
    qualifying,
    finals,
    all,
    none
};

// Chooses which groups the table screen shows in a round; isShown then applies the choice to each
// group.
ShownGroups groupsOfRound(MatchType round)
{
    if (TM::TMFE_isCustomMode()) // in a tournament, its groups remain interesting after the cup has begun
        return ShownGroups::all;
    // Indexed by the number of the MatchType, so the entries must keep that enum's order. Round 3
    // gives the qualifying groups, rounds 5 to 8 those of the finals, 9 and 10 both.
    constexpr ShownGroups kShown[] = {ShownGroups::qualifying, ShownGroups::none,   ShownGroups::none,
                                      ShownGroups::qualifying, ShownGroups::none,   ShownGroups::finals,
                                      ShownGroups::finals,     ShownGroups::finals, ShownGroups::finals,
                                      ShownGroups::all,        ShownGroups::all};
    // A negative round would become a huge index here and end as none, like any number beyond the
    // table.
    const auto index = std::size_t(round);
    return index < std::size(kShown) ? kShown[index] : ShownGroups::none;
}

bool isShown(const SeasonGroup& group, ShownGroups shown)
{
    // Only league groups of competition 0 can be shown, even when all are asked for.
    if (group.competitionIndex != 0 || !TM::isLeague(group.stageType) || shown == ShownGroups::none)
        return false;
    return shown == ShownGroups::all ||
           (group.round == TM::Round::qualifying && shown == ShownGroups::qualifying) ||
           (group.round == TM::Round::finalGroups && shown == ShownGroups::finals);
}

// "group2points3" is what the fourth of the third group has.
void addRow(FeReply& reply, int group, int rank, const TM::Standing& line)
{
    // The group's number goes into the name and the rank is appended as the index, both counted
    // from 0.
    const std::string prefix = "group" + std::to_string(group);
    FEREPLY_addIndexedString(reply, prefix + "teamName", rank,
                             GUI::FE_seasonTeamName(line.teamId, TeamNameForm::letters3));
    const std::pair<std::string_view, int> values[] = {{"teamId", line.teamId},
                                                       {"gamesPlayed", line.played},
                                                       {"wins", line.wins},
                                                       {"draws", line.draws},
                                                       {"losses", line.losses},
                                                       {"goalsFor", line.goalsFor},
                                                       {"goalsAgainst", line.goalsAgainst},
                                                       {"goalDifferential", line.goalDifference()},
                                                       {"points", line.points}};
    for (const auto& [name, value] : values)
        FEREPLY_addIndexedInt(reply, prefix + std::string(name), rank, value);
}

FeReply answerGroupTables(const FeArgs&)
{
    constexpr std::size_t kUsualLength = 10'000;
    FeReply reply;
    reply.reserve(kUsualLength);
    Season* const season = CompetitionControl::get().season();
    // Taken once, so that all groups are judged by the same round.
    const ShownGroups shown = groupsOfRound(TM::TMFE_currentRoundType());
    // Numbers the shown groups without gaps, while index runs over all groups of the season. If
    // groups 0 to 2 are hidden, the group at index 3 is sent as "group0".
    int count = 0;
    std::optional<int> ofUser;
    // Without a season the loop does not run, and the reply says that there are 0 groups.
    for (std::size_t index = 0; season && index < season->groups().size(); ++index)
    {
        const SeasonGroup& group = season->groups()[index];
        if (!isShown(group, shown))
            continue;
        // Keeps the first shown group with a user's team, in the numbering of the reply and not of
        // the season.
        if (!ofUser && std::ranges::any_of(group.teamIds, GUI::FE_isUserTeam))
            ofUser = count;
        FEREPLY_addIndexedInt(reply, "numTeams", count, int(group.teamCount()));
        // tableRow takes the season's index, whereas addRow takes the reply's number. A rank
        // without a row is left out, although "numTeams" still counts it.
        for (int rank = 0; rank < int(group.teamCount()); ++rank)
            if (const auto line = season->tableRow(int(index), rank))
                addRow(reply, count, rank, *line);
        ++count;
    }
    FEREPLY_addInt(reply, "numGroups", count);
    // The name is absent when no user's team is in a shown group; a 0 would mean the first group.
    if (ofUser)
        FEREPLY_addInt(reply, "firstUserGroup", *ofUser);
    return reply;
}

// ---- The bracket, a page for each round or leg

class BracketReply
{
public:
    // Pages announced here get a game count even if no fixture is added to them, namely 0.
    explicit BracketReply(std::size_t pages) : m_games(pages) {}

    // Fixtures must be added in schedule order, because the first unplayed one decides the current
    // page.
    void add(std::size_t page, const Fixture& fixture)
    {
        // Grows the list for a new page and never shrinks it. Pages that are skipped over count 0
        // games.
        m_games.resize(std::max(m_games.size(), page + 1));
        const std::string prefix = "page" + std::to_string(page);
        // The count before this game is its number on the page, so numbering starts at 0 on each
        // page.
        const int game = m_games[page]++;
        if (!fixture.played && !m_current)
            m_current = int(page);
        addTeam(prefix + "homeTeam", game, fixture.homeTeamId);
        addTeam(prefix + "awayTeam", game, fixture.awayTeamId);
        // An unplayed match has its teams in the reply but no score, so that it does not look like
        // a 0:0.
        if (!fixture.played)
            return;
        FEREPLY_addIndexedInt(reply, prefix + "homeScore", game, fixture.homeGoals);
        FEREPLY_addIndexedInt(reply, prefix + "awayScore", game, fixture.awayGoals);
        // Penalties are sent when at least one was scored, so most matches come without these
        // names.
        if (fixture.homeShootout + fixture.awayShootout > 0)
        {
            FEREPLY_addIndexedInt(reply, prefix + "homePenalties", game, fixture.homeShootout);
            FEREPLY_addIndexedInt(reply, prefix + "awayPenalties", game, fixture.awayShootout);
        }
    }
    // To be called after the last add, since the counts are written as they stand.
    void addGameCounts()
    {
        for (std::size_t page = 0; page < m_games.size(); ++page)
            FEREPLY_addIndexedInt(reply, "NumGames", int(page), m_games[page]);
    }
    int pages() const { return int(m_games.size()); }
    // The fallback also applies when no fixture was added at all.
    int currentOr(int ifAllPlayed) const { return m_current.value_or(ifAllPlayed); }

    // Open to the functions below, which add values of their own and finally move it out.
    FeReply reply;

private:
    // Called with "page0homeTeam", it sends the short name under that name and the team's number
    // under "page0homeTeamId", both with the game's number appended.
    void addTeam(const std::string& name, int game, int team)
    {
        FEREPLY_addIndexedString(reply, name, game, GUI::FE_seasonTeamName(team, TeamNameForm::letters3));
        FEREPLY_addIndexedInt(reply, name + "Id", game, team);
    }

    std::vector<int> m_games; // of each page
    std::optional<int> m_current;
};

// The play-offs in two halves, or the finals round by round.
FeReply answerChampionshipBracket(const Season& season, int mode)
{
    // The values that the request's "mode" can have. Any other yields three legs without games.
    enum BracketMode
    {
        playOffs = 0,
        finals = 1
    };
    // The play-offs also get the third page, with 0 games, though their "numLegs" is 2.
    constexpr std::size_t kPages = 3;
    const int fixtures = int(season.fixtureCount());
    int playOffMatches = 0;
    // The number of play-off matches must be known before the second pass can divide them; each
    // comparison adds 0 or 1.
    for (int position = 0; position < fixtures; ++position)
        playOffMatches += TM::TMFE_matchKind(season.at(position)) == MatchType::playOff;
    BracketReply bracket(kPages);
    FEREPLY_addInt(bracket.reply, "numLegs", mode == playOffs ? 2 : 3);
    // met counts the play-off matches passed so far. Of 12, the first six go to page 0 and the
    // rest to page 1; of 5, two go to page 0 and three to page 1. In the finals, the page is the
    // distance of the kind from the quarter-final.
    for (int position = 0, met = 0; position < fixtures; ++position)
    {
        const Fixture& fixture = season.at(position);
        const MatchType kind = TM::TMFE_matchKind(fixture);
        if (mode == playOffs && kind == MatchType::playOff)
            bracket.add(met++ < playOffMatches / 2 ? 0 : 1, fixture);
        else if (mode == finals && kind >= MatchType::quarterFinal && kind <= MatchType::final)
            bracket.add(std::size_t(kind) - std::size_t(MatchType::quarterFinal), fixture);
    }
    bracket.addGameCounts();
    // Once all shown matches are played, the bracket opens at its first page, unlike that of a
    // tournament.
    FEREPLY_addInt(bracket.reply, "curLeg", bracket.currentOr(0));
    // A member is not moved by a plain return, so without std::move the whole text would be
    // copied.
    return std::move(bracket.reply);
}

// Each change of the kind of match begins a page.
FeReply answerTournamentBracket(const Season& season)
{
    // Beginning with one page keeps pages() - 1 from becoming -1 when there are only qualifiers or
    // no fixtures.
    BracketReply bracket(1);
    std::size_t page = 0;
    std::optional<MatchType> before;
    for (int position = 0; position < int(season.fixtureCount()); ++position)
    {
        const MatchType kind = TM::TMFE_matchKind(season.at(position));
        // Skipped before the kind is remembered, so a qualifier between two matches of one kind
        // does not begin a page.
        if (kind == MatchType::qualifier)
            continue;
        // Adds 1 when the kind changes; the first match has nothing before it and stays on page 0.
        // Two quarter-finals, a semi-final and a final go to pages 0, 0, 1 and 2. A kind that
        // returns later gets another page.
        page += before && *before != kind;
        before = kind;
        bracket.add(page, season.at(position));
    }
    FEREPLY_addInt(bracket.reply, "numLegs", bracket.pages());
    // When everything has been played, the last page is the current one.
    FEREPLY_addInt(bracket.reply, "curLeg", bracket.currentOr(bracket.pages() - 1));
    bracket.addGameCounts();
    return std::move(bracket.reply);
}

FeReply answerBracket(const FeArgs& arguments)
{
    const Season* const season = CompetitionControl::get().season();
    // Without a season the reply is empty, with no legs or counts.
    if (!season)
        return {};
    return TM::TMFE_isQuorMode() ? answerChampionshipBracket(*season, FEARGS_getInt(arguments, "mode"))
                                 : answerTournamentBracket(*season);
}

// ---- Rounds

FeReply answerRoundType(const FeArgs&)
{
    const Season* const season = CompetitionControl::get().season();
    FeReply reply;
    FEREPLY_addInt(reply, "roundType", int(TM::TMFE_currentRoundType()));
    // Judged by the first fixture alone. The count is tested first, because an empty schedule has
    // no fixture 0.
    FEREPLY_addBool(reply, "leagueOnly",
                    season && season->fixtureCount() > 0 &&
                        TM::TMFE_matchKind(season->at(0)) == MatchType::league);
    return reply;
}

// The round of the next match, whoever plays it. A friendly that was dropped stays behind unplayed.
FeReply answerRoundName(const FeArgs&)
{
    const Season* const season = CompetitionControl::get().season();
    // What is named when there is no season or its schedule is empty.
    MatchType kind = MatchType::league;
    bool afterPlayOffs = false;
    // Starts at the beginning, not at the season's position, because it must notice whether
    // play-offs came before.
    for (int position = 0; season && position < int(season->fixtureCount()); ++position)
    {
        kind = TM::TMFE_matchKind(season->at(position));
        afterPlayOffs |= kind == MatchType::playOff;
        // Tested after the kind is read, so the kind is that of the fixture at the position. If
        // the position lies past the end, the last fixture's kind remains.
        if (position >= season->position())
            break;
    }
    // A final group has one text after play-offs and another without them. Kinds that are not
    // listed give a null name and thus an empty reply.
    const char* const name = kind == MatchType::qualifier      ? "$10279"
                             : kind == MatchType::friendly     ? "$6101"
                             : kind == MatchType::playOff      ? "$2016"
                             : kind == MatchType::finalGroup   ? (afterPlayOffs ? "$2020" : "$12423")
                             : kind == MatchType::quarterFinal ? "$12108"
                             : kind == MatchType::semiFinal    ? "$12115"
                             : kind == MatchType::final        ? "$2062"
                             : kind == MatchType::league       ? "$5222"
                                                               : nullptr;
    FeReply reply;
    if (name)
        FEREPLY_addString(reply, "roundType", name);
    return reply;
}

FeReply answerChampion(const FeArgs&)
{
    Season* const season = CompetitionControl::get().season();
    const int champion = season ? GUI::FE_championOf(*season) : 0;
    // No season, or a champion number of 0 or less, is answered with kNoChampionYet, so the screen
    // has a single value to test.
    return FEREPLY_withInt("teamId", champion > 0 ? champion : Season::kNoChampionYet);
}

// Gives the requests for "quor_league_table" and "quor_knockout_table" a handler, though the reply
// carries no values.
FeReply answerNothing(const FeArgs&)
{
    return {};
}

const DataHandler kGroupTables("get_league_data", answerGroupTables);
const DataHandler kBracket("get_knockout_data", answerBracket);
const DataHandler kRoundType("get_round_type", answerRoundType);
const DataHandler kRoundName("tourny_get_round", answerRoundName);
const DataHandler kChampion("quor_get_quor_mode_winner", answerChampion);
const DataHandler kLeagueTable("quor_league_table", answerNothing);
const DataHandler kKnockoutTable("quor_knockout_table", answerNothing);
const DataHandler kPortion("quor_tournament_landk_portion",
                           [](const FeArgs&) { return FEREPLY_withInt("landk_portion", 0); });

} // namespace
