/*
 * Checks each team for itself and then all of them against each other. For every row of teams the
 * squad is read once and handed to the checks of its size and numbers, its formation and its
 * takers, while the kits are looked up by their own id. On the way each team leaves its rank,
 * skill and average rating in a list, and only when that is complete can the ranks be compared.
 * Faults are reported and do not stop the other checks.
 */
#include "lab/db/db_check.h"

#include "db/select.h"
#include "match/line_up/sheet.h"

#include <numeric>
#include <set>

namespace
{

// The place is where he is put in this team, the best is the position he prefers; 0 is the goal in
// both.
struct Man
{
    int player, place, best, number, rating;
};

// Links to players that do not exist are lost in the inner join, so such a man is missing from the
// counts here; checkLinks is what reports him.
std::vector<Man> squadOf(int team)
{
    const DB::RowSet rows = DB::Query2::Run(DB::Query1Arg(
        DB::Join::inner, DB::Selection::Make(DB::Condition("teamid", team), "teamplayerlinks"), "players"));
    std::vector<Man> squad;
    for (std::size_t row = 0; row < rows.Count(); ++row)
        squad.push_back({rows.GetIntByName(row, "playerid"), rows.GetIntByName(row, "position"),
                         rows.GetIntByName(row, "preferredposition1"), rows.GetIntByName(row, "jerseynumber"),
                         rows.GetIntByName(row, "_overall")});
    return squad;
}

// Both ends are included.
int countPlaces(const std::vector<Man>& squad, int first, int last)
{
    return int(std::ranges::count_if(squad, [&](const Man& man)
                                     { return man.place >= first && man.place <= last; }));
}

// A formation is named by how many men play in defence, midfield and attack: 4_4_1_1D has two in attack.
void checkFormation(WorldFaults& faults, const std::string& side, const std::vector<Man>& squad,
                    const std::string& formation)
{
    std::vector<int> lines;
    // Only digits count, so 4_4_1_1D gives 4, 4, 1 and 1.
    for (const char letter : formation)
        if (letter >= '0' && letter <= '9')
            lines.push_back(letter - '0');
    // Has to return here, since the code below reads two lines and sums the rest.
    if (lines.size() < 3)
        return faults.report("%s plays %s, which does not say who stands where", side.c_str(),
                             formation.c_str());
    // The keeper is not in the name and is added as 1. All numbers after the second are attack:
    // 4_4_1_1D wants {1, 4, 4, 2}, and 4_3_3 wants {1, 4, 3, 3}.
    const std::array wanted = {1, lines[0], lines[1], std::accumulate(lines.begin() + 2, lines.end(), 0)};
    // The places fall into goal 0, defence 1 to 8, midfield 9 to 25 and attack 26 to 31. Men on
    // other places are not counted.
    const std::array found = {countPlaces(squad, 0, 0), countPlaces(squad, 1, 8), countPlaces(squad, 9, 25),
                              countPlaces(squad, 26, 31)};
    if (found != wanted)
        faults.report("%s does not stand as %s: %d in goal, %d in defence, %d in midfield, %d in attack",
                      side.c_str(), formation.c_str(), found[0], found[1], found[2], found[3]);
}

void checkSquad(WorldFaults& faults, const std::string& side, const std::vector<Man>& squad)
{
    if (squad.size() < 23 || squad.size() > 45)
        faults.report("%s has %zu players: 23 to 45 are allowed", side.c_str(), squad.size());
    // Men on the same bench share one place number, so what is checked is how many have it, and
    // that must match exactly.
    constexpr std::array<std::pair<int, int>, 3> kBenches = {
        {{kBenchPosition, 5}, {kExtendedBenchPosition, 2}, {kFinalsBenchPosition, 4}}};
    for (const auto& [place, wanted] : kBenches)
        if (const int found = countPlaces(squad, place, place); found != wanted)
            faults.report("%s has %d players on place %d, not %d", side.c_str(), found, place, wanted);
    if (std::ranges::count(squad, 0, &Man::best) < 3)
        faults.report("%s has less than three keepers", side.c_str());
    std::set<int> numbers;
    for (const Man& man : squad)
    {
        // The range is tested first, so a number outside it never enters the set. Of two men with
        // the same number only the second is reported, because his insert fails.
        if (man.number < 1 || man.number > 99 || !numbers.insert(man.number).second)
            faults.report("%s: player %d cannot wear number %d", side.c_str(), man.player, man.number);
        // Looks only at men on the pitch: one who prefers the goal must stand there, and nobody
        // else may.
        if (man.place < kPositionsOnPitch && (man.place == 0) != (man.best == 0))
            faults.report("%s: player %d is %s", side.c_str(), man.player,
                          man.best == 0 ? "a keeper and plays in the field" : "no keeper and stands in goal");
    }
}

void checkTakers(WorldFaults& faults, const std::string& side, const std::vector<Man>& squad,
                 const DB::RowSet& takers)
{
    // It is not enough to be in the squad: a taker who sits on a bench is reported too.
    for (const char* duty :
         {"captain", "leftcornerkicktakerid", "rightcornerkicktakerid", "kicktakerid", "penaltytakerid"})
        if (const int player = takers.GetFirstIntByName(duty); std::ranges::none_of(
                squad, [&](const Man& man) { return man.player == player && man.place < kPositionsOnPitch; }))
            faults.report("%s: %s %d does not play", side.c_str(), duty, player);
}

// Of light, from 0 to 1, as the eye sees it.
double brightnessOf(int colour)
{
    const DB::RowSet rows = DB::Select("coloridtorgb", DB::Condition("colorid", colour));
    // The power turns the stored value into an amount of light. The three weights add up to 1, so
    // white gives 1, and a grey of 128 gives about 0.22.
    const auto part = [&](const char* name) { return std::pow(rows.GetFirstIntByName(name) / 255.0, 2.2); };
    return 0.2126 * part("red") + 0.7152 * part("green") + 0.0722 * part("blue");
}

// The owner is the team's generickitid, which need not be its teamid.
void checkKits(WorldFaults& faults, const std::string& side, int owner)
{
    constexpr double kDark = 0.16, kLight = 0.3; // between them a shirt can be taken for either
    const auto kitOf = [&](int kind)
    { return DB::Select("teamkits", DB::Condition("teamid", owner).And("kittype", kind)); };
    std::array<int, 3> shirts, dark;
    for (int kind = 0; kind < 3; ++kind)
    {
        const DB::RowSet kit = kitOf(kind);
        // Leaves at the first kind that is missing or double, so the comparisons after the loop
        // always find all three entries filled.
        if (kit.Count() != 1)
            return faults.report("%s has %zu kits of kind %d", side.c_str(), kit.Count(), kind);
        shirts[kind] = kit.GetFirstIntByName("jerseycolor1");
        dark[kind] = kit.GetFirstIntByName("darkkit");
        const double brightness = brightnessOf(shirts[kind]);
        // The kit's own flag chooses the limit. The grey of 0.22 fails either way: too bright for
        // a dark shirt, too dim for a light one.
        if (dark[kind] ? brightness > kDark : brightness < kLight)
            faults.report("%s: the shirt of kind %d is not %s enough (%.2f)", side.c_str(), kind,
                          dark[kind] ? "dark" : "light", brightness);
    }
    if (dark[0] == dark[1])
        faults.report("%s: both kits are %s", side.c_str(), dark[0] ? "dark" : "light");
    // Compares colour ids, so two ids with nearly the same colour pass.
    if (shirts[2] == shirts[0] || shirts[2] == shirts[1])
        faults.report("%s: the keeper looks like the others", side.c_str());
}

struct Standing
{
    std::string side;
    int rank, skill;
    double rating; // of the eleven, on average
};

// Takes a copy of the list, as it is sorted twice in different orders.
void checkRanks(WorldFaults& faults, std::vector<Standing> sides)
{
    constexpr int kFar = 8, kWrong = 3; // places, and steps of the ten from the worst to the best
    std::ranges::sort(sides, {}, &Standing::rank);
    // Ranks must run 1, 2, 3 without gap or double. With 1, 2, 2, 4 only the third is reported;
    // with 1, 2, 4, 5 everyone after the gap is.
    for (int i = 0; i < int(sides.size()); ++i)
        if (sides[i].rank != i + 1)
            faults.report("%s has rank %d, where %d comes next", sides[i].side.c_str(), sides[i].rank, i + 1);
    std::ranges::sort(sides, std::greater(), &Standing::rating);
    for (int i = 0; i < int(sides.size()); ++i)
    {
        const Standing& side = sides[i];
        if (std::abs(side.rank - (i + 1)) > kFar)
            faults.report("%s has rank %d, but by its players it should be %d", side.side.c_str(), side.rank,
                          i + 1);
        // Whole-number division spreads the list over ten steps: of 20 sides the first two should
        // have 10 and the last 10 - 190 / 20 = 1. A difference of two is still accepted.
        if (const int skill = 10 - 10 * i / int(sides.size()); std::abs(side.skill - skill) >= kWrong)
            faults.report("%s has overallskill %d, but by its players it should be about %d",
                          side.side.c_str(), side.skill, skill);
    }
}

} // namespace

void checkSides(WorldFaults& faults)
{
    const DB::RowSet teams = DB::Select(DB::Selection::AllRows("teams"));
    std::vector<Standing> standings;
    for (std::size_t row = 0; row < teams.Count(); ++row)
    {
        const int team = teams.GetIntByName(row, "teamid");
        const std::string side = teams.GetStringByName(row, "_teamname15");
        const std::vector<Man> squad = squadOf(team);
        const DB::RowSet formation = DB::Select(
            "teamformationnames", DB::Condition("formationid", teams.GetIntByName(row, "formationid")));
        checkSquad(faults, side, squad);
        checkFormation(faults, side, squad, formation.GetFirstStringByName("formationname"));
        checkTakers(faults, side, squad, DB::Select("specialteamplayers", DB::Condition("teamid", team)));
        checkKits(faults, side, teams.GetIntByName(row, "generickitid"));
        double sum = 0;
        for (const Man& man : squad)
            sum += man.place < kPositionsOnPitch ? man.rating : 0;
        // The sum holds only men on the pitch but is always divided by 11, so a side with fewer of
        // them comes out weaker.
        standings.push_back(
            {side, teams.GetIntByName(row, "rank"), teams.GetIntByName(row, "overallskill"), sum / 11});
    }
    checkRanks(faults, std::move(standings));
}
