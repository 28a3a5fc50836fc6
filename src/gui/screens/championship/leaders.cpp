// The handler of the leaders' boards: the ten players with the most goals, assists or cards, of all sides or
// of one.

#include "db/names.h"
#include "db/select.h"
#include "gui/screens/championship/season_replies.h"
#include "tm/season/participants.h"

namespace
{

// In the order of the argument "option".
struct Category
{
    // Name of the database table that findLeaders reads whole, one row at a time.
    std::string_view table;
    // An empty second name means that the category counts a single field; findLeaders then never
    // looks the second one up.
    std::string_view first, second; // the fields that are added up
};
constexpr Category kCategories[] = {{"playerstats", "goals", ""},
                                    {"playerstats", "assists", ""},
                                    {"playerstasis", "currentredcardcount", "currentyellowcardcount"}};

// One line of the board. A team of 0 means that no team of the wanted ones has been found yet, and
// findLeaders drops whoever still has it at the end.
struct Leader
{
    int value = 0, team = 0, player = 0, position = 0;
    System::VornString name;
};

// Whoever is level stands in the order of the names.
bool isBefore(const Leader& a, const Leader& b)
{
    // The higher value comes first, so 5 goals stand before 3.
    if (a.value != b.value)
        return a.value > b.value;
    // The names are compared in both directions: only if neither is less than the other does the
    // player's id decide. That keeps the order strict, as the sort requires, and the same from one
    // call to the next.
    if (FE_lettersLess(a.name, b.name))
        return true;
    return !FE_lettersLess(b.name, a.name) && a.player < b.player;
}

// All who have scored, or whatever the category counts.
std::vector<Leader> findLeaders(const Category& category, std::span<const int> teams)
{
    std::vector<Leader> leaders;
    // Reads the whole table, whatever teams are asked for; the choice by team follows for each
    // player.
    const DB::RowSet rows = DB::Select(DB::Selection::AllRows(category.table));
    const DB::Field player = rows.FieldIndex("playerid"), first = rows.FieldIndex(category.first);
    const std::optional<DB::Field> second =
        category.second.empty() ? std::nullopt : std::optional(rows.FieldIndex(category.second));
    for (std::size_t row = 0; row < rows.Count(); ++row)
    {
        // For the cards both fields are added up: one red and two yellow cards give 3.
        Leader leader{.value = rows.GetInt(row, first) + (second ? rows.GetInt(row, *second) : 0),
                      .player = rows.GetInt(row, player)};
        // Leaving here saves the two lookups below for players who have nothing to show.
        if (leader.value <= 0)
            continue;
        // A player can be linked to several teams. The first link that leads to one of the wanted
        // teams counts, and the loop ends there.
        const DB::RowSet links = DB::Select("teamplayerlinks", {"playerid", leader.player});
        for (std::size_t link = 0; link < links.Count() && !leader.team; ++link)
            if (const int team = links.GetIntByName(link, "teamid"); std::ranges::count(teams, team) > 0)
                leader.team = team;
        // Needs both a record of the player and a wanted team; without either the player is left
        // out.
        if (const auto person = DB::FindRecord("players", "playerid", leader.player); person && leader.team)
        {
            leader.position = person->Int("preferredposition1");
            leader.name = System::VornString(person->Text("surname"));
            leaders.push_back(std::move(leader));
        }
    }
    return leaders;
}

// Answers with at most ten rows of six cells, and with a table size of 0 rows if nobody qualifies.
FeReply answerLeaders(const FeArgs& arguments)
{
    constexpr std::size_t kLines = 10;
    constexpr int kColumns = 6, kFirstPositionText = 600;
    // A negative option turns into a huge unsigned number, so the single comparison with the size
    // of kCategories refuses it as well.
    const auto option = std::size_t(FEARGS_getInt(arguments, "option"));
    const int team = FEARGS_getInt(arguments, "teamId");
    FeReply reply;
    std::vector<Leader> leaders;
    if (option < std::size(kCategories))
        leaders = findLeaders(kCategories[option],
                              team < 1 ? TM::TMFE_participatingTeams() : std::vector<int>{team});
    // Only the rows shown are put in order. With four leaders the sort must end at the fourth,
    // hence the smaller of the two numbers.
    const std::size_t shown = std::min(leaders.size(), kLines);
    std::ranges::partial_sort(leaders, leaders.begin() + std::ptrdiff_t(shown), isBefore);
    for (int row = 0; row < int(shown); ++row)
    {
        const Leader& leader = leaders[row];
        FEREPLY_addCell(reply, row, 0, row + 1);
        // The texts of the positions follow one another from 600, so position 3 takes text 603.
        FEREPLY_addCell(reply, row, 1, FEFMT_lang(TextId{kFirstPositionText + leader.position}, 0));
        FEREPLY_addCell(reply, row, 2, leader.name);
        FEREPLY_addCell(reply, row, 3, leader.value);
        FEREPLY_addCell(reply, row, 4, GUI::FE_seasonTeamName(leader.team, TeamNameForm::full));
        FEREPLY_addCell(reply, row, 5, leader.team);
        // The player's id travels beside the table, under the same row number, and is not one of
        // the six columns.
        FEREPLY_addIndexedInt(reply, "playerId", row, leader.player);
    }
    FEREPLY_addTableSize(reply, int(shown), kColumns);
    return reply;
}

const DataHandler kLeaders("data_leaders_board_info", answerLeaders);

} // namespace
