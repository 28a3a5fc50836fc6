// lab season: plays competitions through, and checks them.

#include "db/select.h"
#include "lab/lab.h"
#include "lab/season/season_check.h"
#include "lab/season/tables.h"
#include "match/line_up/sheet.h"
#include "system/settings.h"
#include "tm/bridge/results.h"
#include "tm/control/control.h"
#include "tm/control/team_select.h"
#include "tm/modes/custom.h"
#include "tm/modes/dream_match.h"
#include "tm/modes/home_and_away.h"
#include "tm/modes/quor.h"

namespace Lab
{
namespace
{

// The teams that stand in when the command line names none; kHome is the default for --team.
constexpr int kHome = 1354, kAway = 1335;

// Returns the exit code: 1 if the championship can't start. The user's team must be set before
// start(), and the tables are printed after play() has returned because they read the finished
// season.
int showChampionship(CompetitionRun& run, int team, UserMatches how)
{
    constexpr std::size_t scorers = 10;
    TM::Quor::get().setUserTeams(std::array{team});
    if (!TM::Quor::get().start())
        return 1;
    run.play(team, how);
    printTables(0);
    printKnockouts(0);
    // Competition 0 is the one whose tables were printed above, and its last tie yields the
    // champion.
    const int champion = season().winnerOfTie(0);
    std::printf("\nChampion: %s\n", teamName(champion).c_str());
    printTopScorers(scorers);
    printFollowedMatches(run, team);
    printNews(team);
    return 0;
}

// The home side of the first leg is the one that is followed, so with --play its matches go to the
// pitch. The away goal rule is set before the tie starts.
int showLegs(CompetitionRun& run, int home, int away, UserMatches how)
{
    TM::HomeAndAway& tie = TM::HomeAndAway::get();
    tie.setTeams(home, away);
    tie.setAwayGoalRule(true);
    if (!tie.startTie())
        return 1;
    run.play(home, how);
    printKnockouts(0);
    std::printf("\n%s go through\n", teamName(season().winnerOfTie(0)).c_str());
    return 0;
}

// "league 10", "knockout 16", "groups 32"
int showCustom(CompetitionRun& run, const std::string& format, int teams, int legs, UserMatches how)
{
    constexpr std::pair<std::string_view, TM::CustomFormat> formats[] = {
        {"league", TM::CustomFormat::league},
        {"knockout", TM::CustomFormat::knockout},
        {"groups", TM::CustomFormat::groups},
        {"fixed", TM::CustomFormat::fixed}};
    // Compares the name with the first half of each pair and returns the whole pair, which holds
    // the format to set.
    const auto found =
        std::ranges::find(formats, format, &std::pair<std::string_view, TM::CustomFormat>::first);
    if (found == std::end(formats))
    {
        std::printf("there is no format %s\n", format.c_str());
        return kUsageError;
    }
    // atoi() gives 0 for text that is no number, and a negative size is raised to 0 before it
    // becomes unsigned, where it would turn into a huge count.
    const std::vector<int> ids = strongestTeams(std::size_t(std::max(teams, 0)));
    TM::Custom& custom = TM::Custom::get();
    custom.setFormat(found->second, legs, legs, 1);
    custom.setTeams(ids);
    // The strongest team is led by a person. The minimum keeps first() within its range when the
    // list is empty.
    custom.setUserTeams(std::span(ids).first(std::min<std::size_t>(ids.size(), 1)));
    if (!custom.start())
        return 1;
    run.play(ids[0], how);
    printTables(0);
    printKnockouts(0);
    std::printf("\nWinner: %s\n", teamName(customWinner()).c_str());
    return 0;
}

// Both sides draw in turn for each pick, home first, so neither can take all of its players before
// the other has chosen.
int showDreamMatch(UserMatches how)
{
    TM::DreamMatch& dream = TM::DreamMatch::get();
    for (int pick = 0; pick < int(TM::DreamMatch::kPicks); pick++)
        for (const int side : {0, 1})
            dream.drawPick(pick, side, TM::DreamMatch::Order::bySlot);
    // The sheets printed below are filled from the picks, so all draws must be over by now.
    dream.buildSquads();
    for (const int side : {0, 1})
    {
        std::printf("\n%s\n", side ? "Away" : "Home");
        // The attributes are stored by the player's slot in the sheet, not by the place in this
        // list. The slot is the distance from the start of the players array, so the loop must
        // take its elements by reference; a copy would have another address.
        for (const TeamSheetPlayer& player : TEAMSHEET_get(side).listed())
            std::printf("  %2d %s position %2d, rating %d\n", player.jerseyNumber,
                        padded(player.displayName, 22).c_str(), player.position,
                        TEAMSHEET_store().attributes[side][&player - TEAMSHEET_get(side).players.data()]
                                                    [std::size_t(Attribute::quorSkill)]);
    }
    if (how == UserMatches::played)
    {
        // The two squads are entered as ordinary teams with consecutive ids, which lets a single
        // match use the same way onto the pitch as a competition.
        TM::CompetitionControl::get().start(
            TM::kSingleMatchKey, std::array{TM::DreamMatch::kFirstTeam, TM::DreamMatch::kFirstTeam + 1});
        playOnPitch();
        const auto [home, away] = RULES_getGoalsInPlay();
        std::printf("\n%s %d-%d %s\n", teamName(TM::DreamMatch::kFirstTeam).c_str(), home, away,
                    teamName(TM::DreamMatch::kFirstTeam + 1).c_str());
    }
    // The teams exist for this command alone and are taken out again whether or not the match was
    // played. Their names are read above, so this has to come last.
    TM::DreamMatch::removeTeams();
    TM::DreamMatch::destroy();
    VAR_setint("FRIENDLY_MODE", 0);
    return 0;
}

// Returns the team, which the database must have.
int knownTeam(int team)
{
    // Stops a mistyped number here, before a competition is set up with it.
    if (DB::Select("teams", DB::Condition("teamid", team)).Count() == 0)
        throw UsageError("there is no team " + std::to_string(team));
    return team;
}

int show(const Arguments& arguments)
{
    const auto seed = std::uint32_t(arguments.number("--seed", 7));
    // The check makes a run of its own for each competition, so it has to branch off before one is
    // made here.
    if (arguments.has("--check"))
        return checkSeasons(arguments.number("--championships", 200), seed) ? 0 : 1;
    // Must outlive whichever function is called below, as its destructor ends the competition and
    // resets the tables that they print from.
    CompetitionRun run(seed, arguments.settings());
    const UserMatches how = arguments.has("--play") ? UserMatches::played : UserMatches::simulated;
    // The first option that fits wins: two legs, then a tournament, then a dream match. Given a
    // wrong number of values, --legs and --custom are passed over.
    if (const auto legs = arguments.values("--legs"); legs.size() == 2)
        return showLegs(run, knownTeam(std::atoi(legs[0].c_str())), knownTeam(std::atoi(legs[1].c_str())),
                        how);
    if (const auto custom = arguments.values("--custom"); custom.size() == 2)
        return showCustom(run, custom[0], std::atoi(custom[1].c_str()), arguments.has("--twice") ? 2 : 1,
                          how);
    if (arguments.has("--dream"))
        return showDreamMatch(how);
    return showChampionship(run, knownTeam(arguments.number("--team", kHome)), how);
}

const Subject
    kSeason("season", "a championship, or another competition, played through without a screen",
            {{"--team N", "the team that a person leads (1354)"},
             {"--seed N", "decides everything that is left to chance (7)"},
             {"--play", "plays matches on the pitch instead of simulating them"},
             {"--legs HOME AWAY", "a tie over two legs between these teams"},
             {"--custom FORMAT TEAMS", "a tournament: league, knockout, groups or fixed, and its size"},
             {"--twice", "that tournament with two legs"},
             {"--dream", "the squads of a dream match, picked by the computer"},
             {"--check", "fails unless many championships come out as they should"},
             {"--championships COUNT", "how many (200)"},
             kSettingsOption},
            show);

} // namespace
} // namespace Lab
