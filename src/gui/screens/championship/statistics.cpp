// The handlers of the statistics: the players of one side and all sides of a competition, as tables that can
// be sorted by any column. What was read stays until "clear_stats_cache", which the hub sends whenever the
// season has moved.

#include "db/names.h"
#include "db/select.h"
#include "gui/host/integration.h"
#include "gui/screens/championship/season_replies.h"
#include "shell/jobs.h"
#include "tm/season/participants.h"

namespace
{

// ---- Tables

struct Column
{
    // Several columns have a legend text of their own beside the title; answerTable sends the two
    // as "t" and "columnLegend" under the column's number.
    int title, legend; // text ids
};
// The place in this array is the column's number in the request's "sortColumn", in the cells and
// in Line::values. Moving an entry therefore means moving its field in readPlayers too.
constexpr Column kPlayerColumns[] = {{8522, 8522},  {7318, 7318},  {9259, 8708}, {9235, 44},   {9234, 8243},
                                     {9233, 1127},  {9240, 9212},  {9248, 9217}, {9250, 9219}, {9263, 9231},
                                     {9255, 12156}, {9256, 12157}, {9257, 12158}};
// Column 0 is the name here, and readTeams fills columns 1 to 14 in this order.
constexpr Column kTeamColumns[] = {{5261, 5261}, {9150, 10657}, {9235, 44},   {9234, 8243}, {9233, 1127},
                                   {9240, 9212}, {9243, 9215},  {9244, 9216}, {9246, 5426}, {9247, 2148},
                                   {9248, 9217}, {9250, 9219},  {9255, 9224}, {9256, 9225}, {9257, 9226}};
// The player table has 13 columns and the team table 15, so this is 15 and one Line type serves
// both. A player's last two values stay 0 and are not sent.
constexpr std::size_t kMostColumns = std::max(std::size(kPlayerColumns), std::size(kTeamColumns));

// A player or a team. The columns of texts sort by their number here (a position) or by the name.
struct Line
{
    int id = 0;
    System::VornString name;
    // Starts as zeros, which is what a team without a record in "teamstats" shows.
    std::array<int, kMostColumns> values{};
};

// Rounds down: 7 of 9 gives 700 / 9 = 77. A whole below 1 gives 0, which also avoids dividing by
// zero.
int percentOf(int part, int whole)
{
    return whole < 1 ? 0 : part * 100 / whole;
}

// Lines that are level stand in the order of their names.
void sortLines(std::vector<Line>& lines, std::size_t column, std::size_t nameColumn, bool lowestFirst)
{
    // Level values must pass on to the names: if they were compared here, a descending sort would
    // put each of two level lines before the other, which std::sort does not allow. For 3 and 5,
    // the 3 comes first exactly when lowestFirst is set.
    const auto isBefore = [&](const Line& a, const Line& b)
    {
        if (column != nameColumn && a.values[column] != b.values[column])
            return (a.values[column] < b.values[column]) == lowestFirst;
        // Only a descending sort by name turns the names round; ties in other columns stay in
        // ascending order. Swapping the two lines instead of negating the result keeps a line from
        // standing before itself.
        const bool reversed = column == nameColumn && !lowestFirst;
        const Line &first = reversed ? b : a, &second = reversed ? a : b;
        if (FE_lettersLess(first.name, second.name))
            return true;
        // Equal names are decided by the id, so that lines with different ids have a definite
        // order.
        return !FE_lettersLess(second.name, first.name) && first.id < second.id;
    };
    std::ranges::sort(lines, isBefore);
}

// Sorts the lines as the request asks, and answers them. Nothing for a column that the table lacks.
FeReply answerTable(const FeArgs& arguments, std::vector<Line>& lines, std::span<const Column> columns,
                    std::size_t nameColumn, std::string_view idName, auto addText)
{
    constexpr std::size_t kUsualLength = 12'000;
    const int sortColumn = FEARGS_getInt(arguments, "sortColumn");
    FeReply reply;
    // Checked before the sort, because the column becomes an index into Line::values.
    // answerPlayers recognises a refused request by the empty reply.
    if (sortColumn < 0 || sortColumn >= int(columns.size()))
        return reply;
    reply.reserve(kUsualLength);
    // Sorts the caller's stored lines in place, so their order is that of the latest request. Any
    // "sortDir" other than 0 puts the lowest first.
    sortLines(lines, std::size_t(sortColumn), nameColumn, FEARGS_getInt(arguments, "sortDir") != 0);
    for (int column = 0; column < int(columns.size()); ++column)
    {
        FEREPLY_addIndexedInt(reply, "t", column, columns[column].title);
        FEREPLY_addIndexedInt(reply, "columnLegend", column, columns[column].legend);
    }
    for (int row = 0; row < int(lines.size()); ++row)
    {
        const Line& line = lines[row];
        // addText writes the leading cells, which hold texts, and returns the first column it
        // left: 2 for players, 1 for teams. The numbers follow from there.
        int column = addText(reply, row, line);
        for (; column < int(columns.size()); ++column)
            FEREPLY_addCell(reply, row, column, line.values[column]);
        FEREPLY_addIndexedInt(reply, idName, row, line.id);
    }
    FEREPLY_addTableSize(reply, int(lines.size()), int(columns.size()));
    return reply;
}

// ---- The players of a side

struct TeamPlayers
{
    int team = 0;
    std::vector<Line> lines;
};

struct PlayerStatistics
{
    std::vector<TeamPlayers> teams; // in the order in which they are read
    // isComplete is set only when all teams have been read; isQueued covers the time between
    // pushing the job and its start.
    bool isComplete = false, isQueued = false;
    int clearings = 0; // counts how often the tables were cleared, so that a job notices it and stops
};
PlayerStatistics s_players;

std::vector<Line> readPlayers(int team)
{
    const DB::RowSet rows = DB::Query4::Run(DB::MakeQuery3ArgsForm1(
        {"teamplayerlinks", {"teamid", team}}, "players", "playerstats", "playerstasis"));
    // The fields are looked up once here, not again for each row.
    const auto field = [&](std::string_view name) { return rows.FieldIndex(name); };
    // By column, from the number of matches on. The share of passes has two fields of its own.
    constexpr std::size_t kFirstValue = 2, kPasses = 6;
    // In the order of kPlayerColumns from column 2 on: the fifth entry, "passattempts", lands in
    // column 6, which is kPasses.
    const DB::Field values[] = {field("gamesplayed"),   field("goals"),          field("shots"),
                                field("shotsontarget"), field("passattempts"),   field("totalyellowcards"),
                                field("totalredcards"), field("manofthematch"),  field("goalsconceeded"),
                                field("cleansheets"),   field("savessuccessful")};
    const DB::Field player = field("playerid"), position = field("preferredposition1"),
                    name = field("surname"), successfulPasses = field("successfulpasses");
    std::vector<Line> lines(rows.Count());
    for (std::size_t row = 0; row < lines.size(); ++row)
    {
        Line& line = lines[row];
        line.id = rows.GetInt(row, player);
        line.name = rows.GetString(row, name);
        // The position's number is what this column sorts by; answerPlayers turns it into a text.
        line.values[0] = rows.GetInt(row, position);
        for (std::size_t i = 0; i < std::size(values); ++i)
            line.values[kFirstValue + i] = rows.GetInt(row, values[i]);
        // Must follow the loop, which has put the attempts into this column. With 40 attempts and
        // 30 successes the 40 is replaced by 75.
        line.values[kPasses] = percentOf(rows.GetInt(row, successfulPasses), line.values[kPasses]);
    }
    return lines;
}

void loadPlayers()
{
    // Reset at the start, so that a request arriving after a clearing in mid-read can queue a new
    // job.
    s_players.isQueued = false;
    if (s_players.isComplete) // another job was queued while the first one was reading
        return;
    s_players.teams.clear();
    // isComplete is false during the whole reading and could not show a clearing, so the count is
    // compared instead.
    const int clearings = s_players.clearings;
    for (const int team : TM::TMFE_participatingTeams())
    {
        // Stored before the refresh, so that answerPlayers can already serve this team while the
        // others are still being read.
        s_players.teams.push_back({team, readPlayers(team)});
        LOADBAR_refresh(); // this call can run the menus, which may clear what was read so far
        // Going on would mix players read before the clearing with later ones, and would mark the
        // list as complete.
        if (s_players.clearings != clearings)
            return;
    }
    s_players.isComplete = true;
}

void beginLoading(const FeArgs&)
{
    // If the push reports failure, isQueued stays false and the next command tries again.
    if (!s_players.isComplete && !s_players.isQueued)
        s_players.isQueued = FEJOBS_push(loadPlayers);
}

FeReply answerPlayers(const FeArgs& arguments)
{
    constexpr int kFirstPositionText = 600;
    constexpr std::size_t kNameColumn = 1;
    // A team that is not in the list yet is answered with "done" 0; the others can be shown before
    // the job has finished.
    const auto team =
        std::ranges::find(s_players.teams, FEARGS_getInt(arguments, "teamId"), &TeamPlayers::team);
    if (team == s_players.teams.end())
        return FEREPLY_withInt("done", 0);
    FeReply reply = answerTable(arguments, team->lines, kPlayerColumns, kNameColumn, "playerId",
                                [](FeReply& cells, int row, const Line& line)
                                {
                                    // The text's id is the position added to the base: position 5
                                    // gives text 605.
                                    const TextId position{kFirstPositionText + line.values[0]};
                                    FEREPLY_addCell(cells, row, 0, FEFMT_lang(position, 0));
                                    FEREPLY_addCell(cells, row, 1, line.name);
                                    return 2;
                                });
    // A reply left empty by a bad sort column stays empty and does not claim to be done.
    if (!reply.empty())
        FEREPLY_addInt(reply, "done", 1);
    return reply;
}

// ---- The sides

std::vector<Line> s_teams;

std::vector<Line> readTeams()
{
    constexpr std::string_view kValues[] = {
        "gamesplayed", "",      "shotsattempted", "shotsontarget", "", "foulswon",    "cornerswon",
        "offsides",    "fouls", "yellowcards",    "redcards",      "", "cleansheets", "savesmade"};
    // Goals, passes and goals conceded are each worked out from two fields, so the loop below
    // passes over columns 2, 5 and 12.
    constexpr std::size_t kFirstValue = 1, kGoals = 2, kPasses = 5, kConceded = 12;
    std::vector<Line> lines;
    for (const int team : TM::TMFE_participatingTeams())
    {
        Line& line = lines.emplace_back();
        line.id = team;
        line.name = GUI::FE_seasonTeamName(team, TeamNameForm::full);
        const std::optional<DB::Record> statistics = DB::FindRecord("teamstats", "teamid", team);
        // The team keeps its line, with its name and zeros.
        if (!statistics)
            continue;
        for (std::size_t i = 0; i < std::size(kValues); ++i)
            if (!kValues[i].empty())
                line.values[kFirstValue + i] = statistics->Int(kValues[i]);
        line.values[kGoals] = statistics->Int("homegoalsscored") + statistics->Int("awaygoalsscored");
        line.values[kConceded] = statistics->Int("homegoalsconceded") + statistics->Int("awaygoalsconceded");
        line.values[kPasses] =
            percentOf(statistics->Int("passessuccessful"), statistics->Int("passesattempted"));
    }
    return lines;
}

FeReply answerTeams(const FeArgs& arguments)
{
    // Read within the first request, not by a job as the players are. An empty list counts as not
    // read.
    if (s_teams.empty())
        s_teams = readTeams();
    return answerTable(arguments, s_teams, kTeamColumns, 0, "teamId",
                       [](FeReply& cells, int row, const Line& line)
                       {
                           FEREPLY_addCell(cells, row, 0, line.name);
                           return 1;
                       });
}

FeReply answerParticipants(const FeArgs&)
{
    std::vector<std::pair<System::VornString, int>> teams;
    for (const int team : TM::TMFE_participatingTeams())
        teams.emplace_back(GUI::FE_seasonTeamName(team, TeamNameForm::full), team);
    // Sorted by the full name, although the reply carries a reference to the name instead.
    std::ranges::sort(teams, [](const auto& a, const auto& b) { return FE_lettersLess(a.first, b.first); });
    FeReply reply;
    for (int i = 0; i < int(teams.size()); ++i)
    {
        const int team = teams[i].second;
        FEREPLY_addIndexedInt(reply, "teamId", i, team);
        FEREPLY_addIndexedString(reply, "teamName", i, teamNameReference(team, TeamNameForm::full));
    }
    FEREPLY_addInt(reply, "numTeams", int(teams.size()));
    return reply;
}

// ----

void clearStatistics(const FeArgs&)
{
    // isQueued stays as it is: a job that has not begun yet will read the new state anyway. A job
    // that is in the middle of reading stops because of the count below.
    s_players.teams.clear();
    s_players.isComplete = false;
    ++s_players.clearings;
    s_teams.clear();
}

const CommandHandler kBeginLoading("begin_loading_player_stats", beginLoading);
const DataHandler kPlayers("quor_stats_player", answerPlayers);
const DataHandler kTeams("quor_stats_team", answerTeams);
const DataHandler kParticipants("get_participating_teams", answerParticipants);
const CommandHandler kClear("clear_stats_cache", clearStatistics);

} // namespace
