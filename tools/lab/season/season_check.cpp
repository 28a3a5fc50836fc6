/*
 * Plays many competitions from consecutive seeds and tests whether their results are consistent
 * and plausible. Each run starts from a fresh CompetitionRun, and since the season is global, one
 * must be destroyed before the next is made. Faults counts broken rules, while Totals gathers
 * figures that make sense only over many championships. PeopleWatch and OutlookWatch hang on the
 * run's hooks and compare the state before a fixture with that after it; other checks read the
 * finished season. checkSeasons() runs all of them and measures the sums against ranges.
 */
#include "lab/season/season_check.h"

#include "db/database.h"
#include "db/derived.h"
#include "db/select.h"
#include "lab/expect.h"
#include "lab/season/championship.h"
#include "match/core/teams.h"
#include "match/line_up/sheet.h"
#include "match/line_up/squad.h"
#include "platform/clock.h"
#include "system/settings.h"
#include "tm/bridge/team_sheets.h"
#include "tm/control/control.h"
#include "tm/control/season_image.h"
#include "tm/modes/custom.h"
#include "tm/modes/home_and_away.h"
#include "tm/modes/quor.h"
#include "tm/people/condition.h"
#include "tm/people/ratings.h"

#include <set>

namespace Lab
{
namespace
{

// Collects broken rules without stopping, so one run shows how many there are.
struct Faults
{
    int count = 0;

    void expect(bool good, const char* what, std::uint32_t seed)
    {
        if (good)
            return;
        // All faults are counted but only the first ten are printed, as one broken rule can fail
        // in each match of each championship.
        if (++count <= 10)
            std::printf("seed %u: %s\n", seed, what);
    }
};

// A player without a row in the table counts as 0, the same as one who has not played yet.
int statistic(std::string_view table, std::string_view key, int id, std::string_view column)
{
    const auto row = DB::FindRecord(table, key, id);
    return row ? row->Int(column) : 0;
}

std::vector<int> playersOf(int team)
{
    std::vector<int> players;
    const DB::RowSet links = DB::Select("teamplayerlinks", {"teamid", team});
    for (std::size_t row = 0; row < links.Count(); row++)
        players.push_back(links.GetIntByName(row, "playerid"));
    return players;
}

// Watches the people of each match.
class PeopleWatch
{
public:
    // Keeps a reference to the faults, which must therefore live longer than the watch.
    PeopleWatch(Faults& faults, std::uint32_t seed) : m_faults(faults), m_seed(seed) {}

    void before(const TM::Fixture& fixture)
    {
        // Cleared before the early return, or after() would compare players left from an earlier
        // fixture.
        m_absent.clear();
        if (!fixture.hasBothTeams())
            return;
        // Whoever can't play is noted with the minutes so far. Availability has to be asked now,
        // since the match itself may change it.
        for (const int team : {fixture.homeTeamId, fixture.awayTeamId})
            for (const int player : playersOf(team))
                if (!LINEUP_isPlayerAvailable(player))
                    m_absent.push_back({player, minutes(player)});
        // The totals so far; after() takes the difference to get the goals of this match alone.
        m_goals = goalsOf(fixture);
        // The bench is demanded only in fixtures of teams that people lead; for others the
        // condition is true at once.
        for (const int team : {fixture.homeTeamId, fixture.awayTeamId})
            m_faults.expect(!fixture.isUserFixture() || isBenchFull(team),
                            "the bench was short although reserves were fit", m_seed);
    }
    void after(const TM::Fixture& fixture)
    {
        // Not more than before, rather than equal, because the statistics may be reset in between,
        // which lowers the minutes to 0.
        for (const auto& [player, before] : m_absent)
            m_faults.expect(minutes(player) <= before, "somebody played who could not", m_seed);
        const auto goals = goalsOf(fixture);
        const bool counted =
            goals[0] >= m_goals[0] && goals[1] >= m_goals[1]; // else the statistics were reset meanwhile
        // If the home squad had 12 goals in all and has 14 now, the fixture must show 2 for the
        // home side.
        if (fixture.played && counted)
            m_faults.expect(goals[0] - m_goals[0] == fixture.homeGoals &&
                                goals[1] - m_goals[1] == fixture.awayGoals,
                            "the scorers don't add up to the score", m_seed);
    }

private:
    static int minutes(int player) { return statistic("playerstats", "playerid", player, "minutesonpitch"); }
    // Also true if nobody is left who could sit there.
    static bool isBenchFull(int team)
    {
        // The places on the bench are what remains of the matchday squad after those who start.
        const int places = TM::matchdaySquadSize() - MatchTeam::kPlayers;
        int substitutes = 0, fitReserves = 0;
        const DB::RowSet links = DB::Select("teamplayerlinks", {"teamid", team});
        for (std::size_t row = 0; row < links.Count(); row++)
        {
            const int position = links.GetIntByName(row, "position");
            const bool sitsThere = TM::TMFE_positionClass(position) == DB::PositionClass::substitute;
            substitutes += sitsThere;
            // Counts players who are off the pitch, not on the bench and available. Injured or
            // suspended ones don't make a short bench a fault.
            fitReserves += position >= kPositionsOnPitch && !sitsThere &&
                           LINEUP_isPlayerAvailable(links.GetIntByName(row, "playerid"));
        }
        return substitutes == places || fitReserves == 0;
    }
    // Adds up the goals of everybody linked to each team, so the two calls around a match are
    // comparable only while the squads stay the same.
    static std::array<int, 2> goalsOf(const TM::Fixture& fixture)
    {
        std::array<int, 2> goals{};
        for (const int player : playersOf(fixture.homeTeamId))
            goals[0] += statistic("playerstats", "playerid", player, "goals");
        for (const int player : playersOf(fixture.awayTeamId))
            goals[1] += statistic("playerstats", "playerid", player, "goals");
        return goals;
    }

    Faults& m_faults;
    std::uint32_t m_seed;
    std::vector<std::pair<int, int>> m_absent;
    std::array<int, 2> m_goals{};
};

// Before each match of a group, the season tells which places its teams can still reach. In the end they must
// be there.
class OutlookWatch
{
public:
    void before(const TM::Fixture& fixture)
    {
        // Emptied first, so a knockout match or one without both teams leaves nothing for after()
        // to use.
        m_outlooks = {};
        if (!fixture.hasBothTeams() || !TM::isLeague(fixture.stageType))
            return;
        // Each side gets six numbers: the best places after a win, draw and loss at index 0 to 2,
        // and the worst places in the same order at 3 to 5.
        m_outlooks = {season().standingOutlook(fixture, 0), season().standingOutlook(fixture, 1)};
    }
    // The result picks the one forecast that applies. It is only stored here, because the places
    // can't be judged until the group is finished.
    void after(const TM::Fixture& fixture)
    {
        if (!fixture.played || !m_outlooks)
            return;
        for (const int side : {0, 1})
        {
            // The lead as this side sees it. At 1-3 the home side has -2 and takes index 2, a
            // loss; the away side has 2 and takes index 0, a win.
            const int lead = (fixture.homeGoals - fixture.awayGoals) * (side ? -1 : 1);
            const std::size_t result = lead > 0 ? 0 : lead == 0 ? 1 : 2;
            m_expected.push_back({fixture.groupIndex, side ? fixture.awayTeamId : fixture.homeTeamId,
                                  (*m_outlooks)[side][result], (*m_outlooks)[side][result + 3]});
        }
    }
    // To be called once the season is over, as it holds the stored forecasts against the final
    // tables.
    void check(Faults& faults, std::uint32_t seed) const
    {
        for (const Expected& team : m_expected)
        {
            const TM::SeasonGroup& group = season().groups()[team.group];
            // The slot is dereferenced unchecked: a team that played in the group is expected to
            // be in its table.
            const int points = group.standings[*group.slotOf(team.id)].points;
            // Counts just the teams with strictly more points, so teams level on points share a
            // place and tie-breaks don't matter. With 7, 4, 4 and 1 points, both teams on 4 have
            // one better team and stand at place 1, counted from 0.
            const auto better = std::ranges::count_if(group.standings, [&](const TM::Standing& other)
                                                      { return other.points > points; });
            faults.expect(better >= team.best && better <= team.worst,
                          "a team ends in a place out of its reach", seed);
        }
    }

private:
    struct Expected
    {
        int group, id, best, worst; // places from 0
    };
    std::optional<std::array<std::array<int, 6>, 2>> m_outlooks;
    std::vector<Expected> m_expected;
};

// What the championships have in common.
struct Totals
{
    int qualifiers = 0, qualifierGoals = 0;
    int groups = 0, wonByStrong = 0;
    std::set<int> champions;
    double slowest = 0; // milliseconds
};

// Needs a finished season, because a line passes only if its team has met each other team as often
// as there are legs. In a group of 4 with two legs that is 2 * 3 = 6 matches.
void checkTables(Faults& faults, std::uint32_t seed)
{
    for (const TM::SeasonGroup& group : season().groups())
    {
        if (!TM::isLeague(group.stageType))
            continue;
        int goalsFor = 0, goalsAgainst = 0, wins = 0, losses = 0;
        for (const TM::Standing& line : group.standings)
        {
            goalsFor += line.goalsFor;
            goalsAgainst += line.goalsAgainst;
            wins += line.wins;
            losses += line.losses;
            faults.expect(line.points == 3 * line.wins + line.draws &&
                              line.played == line.wins + line.draws + line.losses &&
                              line.played == group.legs * (int(group.teamCount()) - 1),
                          "a table's line does not add up", seed);
        }
        // One team's goal for is another's goal against, and each win is somebody's loss, so both
        // sums must balance over the group.
        faults.expect(goalsFor == goalsAgainst && wins == losses, "a table does not add up", seed);
    }
}

void checkDates(Faults& faults, std::uint32_t seed)
{
    constexpr int fewestDays = 3;
    // The day of each team's latest match, by team id.
    std::map<int, int> last;
    for (int position = 0; position < int(season().fixtureCount()); position++)
    {
        const TM::Fixture& fixture = season().at(position);
        if (!fixture.played)
            continue;
        for (const int team : {fixture.homeTeamId, fixture.awayTeamId})
        {
            const auto before = last.find(team);
            // A gap of 3 days is a fault and one of 4 is not. A negative gap fails too, so this
            // also requires the schedule to be in the order of its dates.
            faults.expect(before == last.end() || fixture.dayOffset - before->second > fewestDays,
                          "a team played twice within three days", seed);
            last[team] = fixture.dayOffset;
        }
    }
}

// Changes the database by letting all players rest, so it has to come after the checks that read
// the season's state.
void checkHealing(Faults& faults, std::uint32_t seed)
{
    constexpr int longestInjury = 200;
    TM::restPlayers(longestInjury);
    const DB::RowSet hurt =
        DB::Select(DB::Selection::AllRows("playerstasis"), DB::FieldIntNe("injurydaysout", 0));
    const DB::RowSet ill =
        DB::Select(DB::Selection::AllRows("playerstasis"), DB::FieldIntNe("injurytype", 0));
    // A player with both fields set is counted twice, which does no harm as only a sum of 0
    // passes.
    faults.expect(hurt.Count() + ill.Count() == 0, "an injury never heals", seed);
}

// Checks the shape of one finished championship and adds its figures to the totals.
void countChampionship(Totals& totals, Faults& faults, std::uint32_t seed)
{
    constexpr int strongRank = 21;
    std::map<TM::Round, int> matches;
    std::set<int> finalists;
    for (int position = 0; position < int(season().fixtureCount()); position++)
    {
        const TM::Fixture& fixture = season().at(position);
        // The season may hold fixtures of other competitions, and those would spoil the counts
        // below.
        if (fixture.competitionIndex != 0)
            continue;
        faults.expect(fixture.played, "a match was not played", seed);
        matches[fixture.round]++;
        // A set, because each finalist appears in several group matches.
        if (fixture.round == TM::Round::finalGroups)
            finalists.insert({fixture.homeTeamId, fixture.awayTeamId});
        if (fixture.round == TM::Round::qualifying)
        {
            totals.qualifiers++;
            totals.qualifierGoals += fixture.homeGoals + fixture.awayGoals;
        }
    }
    using enum TM::Round;
    // Indexing the map gives 0 for a round that never occurred, so a missing round fails here like
    // a wrong number.
    faults.expect(matches[qualifying] == 200 && matches[playOffs] == 10, "wrong number of qualifiers", seed);
    // Quarter-finals, semi-finals and the final take 4 + 2 + 1 = 7 matches, which leaves 24 for
    // the groups.
    faults.expect(matches[finalGroups] + matches[quarterFinals] + matches[semiFinals] + matches[final] == 31,
                  "wrong number of matches in the finals", seed);
    faults.expect(finalists.size() == 16 && finalists.contains(TM::Quor::kHost), "wrong finalists", seed);
    const int champion = season().winnerOfTie(0);
    // Also catches a final without a result, since what is returned then is not among the
    // finalists.
    faults.expect(finalists.contains(champion), "no champion", seed);
    totals.champions.insert(champion);
    for (int group = 0; group < int(TM::Quor::kGroups); group++)
        if (const auto winner = season().tableRow(group, 0))
        {
            totals.groups++;
            // A lower rank is stronger. A team without a record would give 0 and count as strong.
            totals.wonByStrong += statistic("teams", "teamid", winner->teamId, "rank") <= strongRank;
        }
}

// How many teams people lead, and which, changes with the seed. Returns the first.
int startChampionship(std::uint32_t seed)
{
    constexpr std::size_t mostUsers = 4, everyTeam = 51;
    const std::vector<int> teams = strongestTeams(everyTeam);
    std::vector<int> users;
    // Seed 7 gives 7 % 4 = 3, so i runs from 0 to 3 and four people lead the teams at places 7,
    // 20, 33 and 46. The largest step is 39, less than 51, so with all 51 teams in the list nobody
    // gets the same team twice.
    for (std::size_t i = 0; i <= seed % mostUsers; i++)
        users.push_back(teams[(seed + 13 * i) % teams.size()]);
    TM::Quor::get().setUserTeams(users);
    TM::Quor::get().start();
    return users[0];
}

// The run must be made first, as it loads the database that startChampionship() reads. It also has
// to last until the checks are done, because its destructor ends the season.
void playChampionship(std::uint32_t seed, Totals& totals, Faults& faults)
{
    constexpr double milliseconds = 1e-6;
    constexpr std::uint32_t watchedInterval = 10; // watching people takes longer than the championship
    CompetitionRun run(seed, {});
    PeopleWatch watch(faults, seed);
    OutlookWatch outlook;
    // Applies to seeds that are multiples of ten; the checks after the championship run for each
    // seed.
    const bool watched = seed % watchedInterval == 0;
    if (watched)
    {
        run.before = [&](const TM::Fixture& fixture)
        {
            watch.before(fixture);
            outlook.before(fixture);
        };
        run.after = [&](const TM::Fixture& fixture)
        {
            watch.after(fixture);
            outlook.after(fixture);
        };
    }
    const auto begin = PLATFORM_nanoseconds();
    const int team = startChampionship(seed);
    run.play(team, UserMatches::simulated);
    const double time = double(PLATFORM_nanoseconds() - begin) * milliseconds;
    // Watched championships are left out, or the time would measure the watching.
    if (!watched)
        totals.slowest = std::max(totals.slowest, time);
    countChampionship(totals, faults, seed);
    checkTables(faults, seed);
    outlook.check(faults, seed);
    checkDates(faults, seed);
    // Last, because it alters the players.
    checkHealing(faults, seed);
}

// Returns the side of the second leg that is through by the rules: by goals, then by away goals, and only
// then by extra time and penalties. Reports a fault if extra time was played without need, or not when it was
// due.
int winnerByRules(const TM::Fixture& second, const PitchResult& onPitch, Faults& faults, std::uint32_t seed)
{
    // Gives 0 if the home side is ahead, 1 for the away side and kNeitherTeam when level. It
    // serves for goals and for penalties alike.
    const auto leader = [](int home, int away) { return home > away ? 0 : home < away ? 1 : kNeitherTeam; };
    // In the first leg the sides were the other way round.
    const int firstHome = second.firstLegAwayGoals, firstAway = second.firstLegHomeGoals;
    // The score before extra time, which the fixture itself can't tell, as its goals may include
    // later ones.
    const auto [home, away] = onPitch.afterNinetyMinutes;
    int winner = leader(firstHome + home, firstAway + away);
    // Level in total, the goals scored away decide. After a first leg of 2-1, today's home side
    // has 1 goal and the other 2. It now wins 1-0, so the totals are 2-2, but it scored 1 away
    // against 0 and is through.
    if (winner == kNeitherTeam)
        winner = leader(firstHome, away);
    // Extra time is right exactly when goals and away goals have left the tie open, so this must
    // be tested before the winner is filled in below.
    faults.expect(onPitch.extraTime == (winner == kNeitherTeam), "a tie had the wrong length", seed);
    // From here the final score counts, with the goals of extra time. If that is level too, the
    // shoot-out decides.
    if (winner == kNeitherTeam)
        winner = leader(firstHome + second.homeGoals, firstAway + second.awayGoals);
    return winner == kNeitherTeam ? leader(second.homeShootout, second.awayShootout) : winner;
}

// The second legs of people's play-offs are played on the pitch. Returns how many there were.
int playPlayOffs(std::uint32_t seed, Faults& faults)
{
    // Starts from the same seed and teams as a championship that is simulated throughout, but goes
    // onto the pitch for the followed team's second legs. One seed may yield no such match, so the
    // caller adds up the numbers returned.
    CompetitionRun run(seed, {"HALF_SECONDS=60"});
    const int team = startChampionship(seed);
    run.play(team, UserMatches::secondLegsPlayed);
    int ties = 0;
    for (const FollowedMatch& match : run.matches())
    {
        if (!match.onPitch)
            continue;
        ties++;
        const TM::Fixture& second = match.fixture;
        const int winner = winnerByRules(second, *match.onPitch, faults, seed);
        // Side 0 is at home in the second leg and was therefore away in the first, which turns the
        // sides round. If there is no winner, this value means nothing and the first half of the
        // condition below fails.
        const auto expected = winner == 0 ? TM::Winner::away : TM::Winner::home; // the sides of the first leg
        faults.expect(winner != kNeitherTeam && second.winner == expected, "a tie ended against its rules",
                      seed);
    }
    return ties;
}

// Saved at some fixture and loaded, the past must be the same, with the lots that were drawn, and the rest
// playable.
std::vector<int> describePast()
{
    // Flattens the past into one list of numbers, so two states can be compared with a single ==.
    // Fixtures come first, then each table in its order, which also shows whether drawn lots were
    // kept.
    std::vector<int> past;
    for (int position = 0; position < season().position(); position++)
    {
        const TM::Fixture& fixture = season().at(position);
        past.insert(past.end(), {fixture.homeTeamId, fixture.awayTeamId, fixture.homeGoals, fixture.awayGoals,
                                 int(fixture.winner)});
    }
    // tableRow() returns nothing beyond the last rank, and that ends the inner loop for each
    // group.
    for (std::size_t group = 0; group < season().groups().size(); group++)
        for (int rank = 0; const auto line = season().tableRow(int(group), rank); rank++)
            past.insert(past.end(), {line->teamId, line->points, line->goalsFor});
    return past;
}

// Plays on to a fixture that the seed chooses, saves, ends the competition and loads it again.
void saveOnTheWay(std::uint32_t seed, Faults& faults)
{
    // Spreads the stops over the season. Seed 7 gives 7 * 37 = 259, which in a season of 100
    // fixtures means position 59. The remainder is always below the number of fixtures, so at
    // least one is left to play.
    const int stop = int(seed * 37 % std::uint32_t(season().fixtureCount()));
    TM::FixtureInfo info;
    // One call may stop short of the goal, so it is repeated until the position is reached.
    while (season().position() < stop)
        season().playNext(stop, info);
    const std::vector<int> before = describePast();
    const auto image = TM::saveSeason();
    faults.expect(image.has_value(), "the season could not be saved", seed);
    if (!image)
        return;
    // The running season and the team list have to go first. Otherwise the comparison could
    // succeed with what was still in memory instead of what was loaded.
    TM::CompetitionControl::get().end();
    TM::Quor::get().resetTeamList();
    faults.expect(TM::loadSeason(*image, "the check's image"), "the season could not be loaded", seed);
    // If loading failed there may be no season, and describePast() would dereference nothing.
    // Callers ask the same question before they play on.
    if (TM::CompetitionControl::get().season())
        faults.expect(describePast() == before, "the season has another past after loading", seed);
}

// Loading must restore more than the past: the rest of the championship is played as well and has
// to end with a champion.
void checkSaving(std::uint32_t seed, Faults& faults)
{
    CompetitionRun run(seed, {});
    startChampionship(seed);
    saveOnTheWay(seed, faults);
    if (!TM::CompetitionControl::get().season())
        return;
    // Follows no team, as the matches are not looked at here.
    run.play(0, UserMatches::simulated);
    faults.expect(season().winnerOfTie(0) > 0 && season().winnerOfTie(0) != TM::Season::kNoChampionYet,
                  "a loaded season has no champion", seed);
}

// Each is saved and loaded on the way. Returns how many have found no winner.
int playCustomTournaments(std::uint32_t seed, Faults& faults)
{
    struct Format
    {
        TM::CustomFormat format;
        std::vector<int> sizes;
    };
    // Twelve sizes in all, each with one leg and with two, which makes 24 tournaments.
    const Format formats[] = {{TM::CustomFormat::league, {4, 10, 20}},
                              {TM::CustomFormat::knockout, {4, 8, 16, 32}},
                              {TM::CustomFormat::groups, {4, 8, 16, 32}},
                              {TM::CustomFormat::fixed, {16}}};
    int failed = 0;
    for (const Format& format : formats)
        for (const int size : format.sizes)
            for (const int legs : {1, 2})
            {
                // Made inside the loop so that each tournament starts from a clean state and its
                // own seed, and is ended before the next begins.
                CompetitionRun run(seed++, {});
                const std::vector<int> teams = strongestTeams(std::size_t(size));
                TM::Custom& custom = TM::Custom::get();
                custom.setFormat(format.format, legs, legs, legs);
                custom.setTeams(teams);
                custom.setUserTeams(std::span(teams).first(1));
                const bool started = custom.start();
                if (started)
                    saveOnTheWay(seed, faults);
                // Asked again after saving, because a tournament may not have started or not have
                // been loaded.
                if (TM::CompetitionControl::get().season())
                    run.play(teams[0], UserMatches::simulated);
                // The winner must be one of the teams that entered. customWinner() needs a season,
                // so the order of the two conditions matters.
                const bool decided =
                    TM::CompetitionControl::get().season() && std::ranges::count(teams, customWinner()) == 1;
                if (!decided)
                    std::printf("no winner: format %d, %d teams, %d legs\n", int(format.format), size, legs);
                failed += !decided;
            }
    return failed;
}

// How many of these ties were decided by goals, away goals and penalties.
std::array<int, 3> countDecisions(std::uint32_t seed, int ties)
{
    // Indexed by how the tie was decided: 0 for goals, 1 for away goals, 2 for penalties.
    std::array<int, 3> decisions{};
    for (int i = 0; i < ties; i++)
    {
        CompetitionRun run(seed + std::uint32_t(i), {});
        TM::HomeAndAway& tie = TM::HomeAndAway::get();
        tie.setTeams(1354, 1335);
        tie.startTie();
        run.play(1354, UserMatches::simulated);
        // A tie has two fixtures, and position 1 is the second leg, which also carries the goals
        // of the first.
        const TM::Fixture& second = season().at(1);
        // Compares the totals with the sides swapped between the legs. After 2-1 and then 1-0, it
        // is 2 + 0 against 1 + 1, so the tie is level.
        const bool level =
            second.firstLegHomeGoals + second.awayGoals == second.firstLegAwayGoals + second.homeGoals;
        // A level tie without a shoot-out has equal shoot-out goals and counts as decided by away
        // goals; with unequal ones it was decided by penalties.
        decisions[!level ? 0 : second.homeShootout == second.awayShootout ? 1 : 2]++;
    }
    return decisions;
}

} // namespace

// Sorted by rank, where the first is the strongest. Returns fewer teams if the database has fewer
// than asked for.
std::vector<int> strongestTeams(std::size_t count)
{
    const DB::RowSet rows = DB::SelectSorted("teams", "rank");
    std::vector<int> teams;
    for (std::size_t row = 0; row < std::min(count, rows.Count()); row++)
        teams.push_back(rows.GetIntByName(row, "teamid"));
    return teams;
}

// Judges by the last group: if that is a league, the top of its table has won, otherwise the
// winner of the last tie. Returns 0 when the table is empty, which matches no team that entered.
int customWinner()
{
    const TM::SeasonGroup& last = season().groups().back();
    if (!TM::isLeague(last.stageType))
        return season().winnerOfTie(0);
    const auto leader = season().tableRow(int(season().groups().size()) - 1, 0);
    return leader ? leader->teamId : 0;
}

// Returns true only if all the measurements lie in their ranges. The same first seed repeats the
// same competitions.
bool checkSeasons(int championships, std::uint32_t firstSeed)
{
    constexpr int ties = 200;
    Totals totals;
    Faults faults;
    for (int i = 0; i < championships; i++)
        playChampionship(firstSeed + std::uint32_t(i), totals, faults);
    // Saving is tried on a tenth of the seeds, but at least three: 200 championships give 20, and
    // 5 give 3.
    for (int i = 0; i < std::max(championships / 10, 3); i++)
        checkSaving(firstSeed + std::uint32_t(i), faults);
    const int undecided = playCustomTournaments(firstSeed, faults);
    const std::array<int, 3> decisions = countDecisions(firstSeed, ties);
    const int wantedPlayOffs = std::max(championships / 5, 2);
    int playOffs = 0;
    // Seeds are used up until enough ties have been on the pitch, as the number per championship
    // varies. 200 championships ask for 40.
    for (std::uint32_t seed = firstSeed; playOffs < wantedPlayOffs; seed++)
        playOffs += playPlayOffs(seed, faults);
    // The operator &= doesn't short-circuit, so later measurements are still made after one has
    // failed.
    bool good = expectWithin("faults", float(faults.count), 0, 0);
    good &= expectWithin("tournaments without a winner", float(undecided), 0, 0);
    good &= expectWithin("goals a qualifier", float(totals.qualifierGoals) / float(totals.qualifiers), 2.3f,
                         2.9f);
    good &= expectWithin("per cent of groups won by the best 21",
                         100 * float(totals.wonByStrong) / float(totals.groups), 80, 95);
    // A handful of championships may well have a single champion, so variety is demanded from 100
    // on.
    const float fewestChampions = championships >= 100 ? 8 : 1;
    good &= expectWithin("different champions", float(totals.champions.size()), fewestChampions, 51);
    constexpr const char* names[] = {"ties decided by goals", "ties decided by away goals",
                                     "ties decided by penalties"};
    // Each way of deciding must occur at least once among the ties, which shows that none of the
    // three is out of reach.
    for (std::size_t i = 0; i < decisions.size(); i++)
        good &= expectWithin(names[i], float(decisions[i]), 1, ties);
    std::printf("the slowest championship took %.0f ms\n", totals.slowest);
    return good;
}

} // namespace Lab
