/*
 * Runs a competition from start to end and carries it across matches. start() builds the
 * definition, creates the season from it and plays on to the first match of a user's team;
 * nextFixture() then moves from one such match to the next. Around a match, releaseSeason() writes
 * the results into the definition and createSeason() builds the season again, so m_season can be
 * null while hasSeason() stays true. resume() reaches the same state from a saved game. end() puts
 * back settings, squads and database tables, and makeWay() calls it before it sets another mode.
 */
#include "tm/control/control.h"

#include "db/database.h"
#include "db/derived.h"
#include "gui/host/integration.h"
#include "gui/screens/flow.h"
#include "gui/screens/teams/team_texts.h"
#include "input/sides.h"
#include "match/core/setup.h"
#include "save/options.h"
#include "save/squads.h"
#include "system/print.h"
#include "system/settings.h"
#include "tm/control/build_definition.h"
#include "tm/control/random.h"
#include "tm/control/season_file.h"
#include "tm/control/season_image.h"
#include "tm/control/team_select.h"
#include "tm/modes/custom.h"
#include "tm/modes/friendly_mode.h"
#include "tm/people/lookups.h"
#include "tm/people/morale.h"
#include "tm/people/news.h"
#include "tm/script/career_tables.h"
#include "tm/season/match_type.h"

namespace TM
{

// Practice begins with its menu, as a match of ten players against the goalkeeper alone. These settings hold
// until another mode is chosen.
static constexpr std::pair<std::string_view, int> kPracticeSettings[] = {
    {VAR_name("PRACTICE_MODE"), 1},
    {VAR_name("PRACTICE_PLAYERS"), 10},
    {VAR_name("PRACTICE_PLAYERS_CPU"), 0},
    {VAR_name("PRACTICEMODEFIRSTTIME"), 1}};

static void setUpPractice()
{
    for (const auto& [name, value] : kPracticeSettings)
        VAR_pushint(name, value);
    // The reset comes first, since it would undo an assignment made before it.
    INPUTSYS_resetsides();
    INPUTSYS_assignside(0, InputSide::home, 0);
}

CompetitionControl& CompetitionControl::get()
{
    static CompetitionControl control;
    return control;
}

CompetitionControl::CompetitionControl()
{
    TeamSelect::get().readLeagueTeamLinks();
    xTable::get(); // reads the file of career tables
}

void CompetitionControl::changeMode(CompetitionMode mode)
{
    // What setUpPractice() pushed is popped before anything is pushed again, so choosing practice
    // twice in a row leaves one set of values on the stack, not two.
    if (std::exchange(m_mode, mode) == CompetitionMode::practice)
        for (const auto& [setting, value] : kPracticeSettings)
            VAR_popint(setting);
    if (mode == CompetitionMode::practice)
        setUpPractice();
}

void CompetitionControl::setMode(std::string_view name)
{
    constexpr std::pair<std::string_view, CompetitionMode> kModes[] = {
        {"season", CompetitionMode::season},
        {"career", CompetitionMode::career},
        {"tournament", CompetitionMode::tournament},
        {"practice", CompetitionMode::practice},
        {"joint", CompetitionMode::joint},
        {"custom", CompetitionMode::custom},
        {"quor", CompetitionMode::quor}};
    for (const auto& [known, mode] : kModes)
        if (known == name)
            changeMode(mode);
    // Runs for an unknown name too: the mode then stays as it was, but the selection is gone.
    TeamSelect::get().clearSelection();
}

bool CompetitionControl::makeWay(std::string_view modeName)
{
    // A single match does not count as a season, so it passes this test and is removed by end().
    if (hasSeason())
    {
        PRINT_message("CompetitionControl::makeWay - %s runs already\n",
                      competitionName(TeamSelect::get().competitionKey).c_str());
        return false;
    }
    // end() sets the mode to none, so the new mode has to be set after it.
    end();
    setMode(modeName);
    return true;
}

// A friendly without an opponent is dropped when it is due. One that opens the season (the championship's
// host plays no qualifiers) would be due before anybody could choose, so its opponent is drawn from the teams
// that are free.
static void drawOpeningOpponent(CompetitionControl& control)
{
    const Season& season = *control.season();
    // Looks no further than the first fixture of a user's team: the loop returns there, whether or
    // not an opponent is drawn.
    for (int position = 0; position < int(season.fixtureCount()); position++)
    {
        const Fixture& opening = season.at(position);
        if (!opening.isUserFixture())
            continue;
        if (opening.hasBothTeams() || opening.stageType != StageType::openMatches)
            return;
        // Starts with all teams of the season and strikes out both sides of each fixture on the
        // same match day. The opening fixture is one of these, so the user's own team goes as
        // well.
        std::vector<int> free(season.teamIds().begin(), season.teamIds().end());
        for (int other = 0; other < int(season.fixtureCount()); other++)
            if (const Fixture& fixture = season.at(other); fixture.matchDay() == opening.matchDay())
                std::erase_if(free, [&](int team)
                              { return team == fixture.homeTeamId || team == fixture.awayTeamId; });
        // An empty list would make the remainder divide by zero. With 5 free teams, a draw of 12
        // takes index 2. placeTeam() also stores the choice in the definition, so it outlasts this
        // season object.
        if (!free.empty())
            control.placeTeam(free[Random::get().next(RandomStream::world) % free.size()], position);
        return;
    }
}

// What the list of saved competitions shows: "Germany", or "Tournament: GER, FRA +2" for four sides of
// people.
static std::string titleOf(CompetitionMode mode, std::span<const int> teams)
{
    constexpr TextId kTournament{8869};
    constexpr std::size_t kNamed = 2;
    std::string title = mode == CompetitionMode::custom ? DB::GetLocalizedText(kTournament) + ": " : "";
    if (teams.size() == 1)
        return title + std::string(teamShortName(teams[0]));
    // Names two sides at most and counts the rest: three teams end in "+1", two have no count.
    for (std::size_t i = 0; i < std::min(teams.size(), kNamed); i++)
        title += (i ? ", " : "") + DB::GetLocalizedText(teamNameText(teams[i], TeamNameForm::letters3));
    return teams.size() > kNamed ? title + " +" + std::to_string(teams.size() - kNamed) : title;
}

bool CompetitionControl::start(int key, std::span<const int> teams)
{
    // In the online flow a single match is prepared anew each time; without this, the next check
    // would return and leave the earlier teams in the definition.
    if (key == kSingleMatchKey && VAR_getint("IS_ONLINE_FLOW"))
        m_started = false;
    if (m_started)
        return true;
    const bool single = key == kSingleMatchKey;
    const int number = single ? kMatchWithoutSeason : TeamSelect::get().selectKind(m_mode, key);
    // A key that the mode lacks is refused before squads and definition are touched, so this exit
    // needs no end(), unlike the one for a refused script.
    if (number == kNoCompetition)
    {
        PRINT_message("CompetitionControl::start - there is no competition %d in mode %d\n", key,
                      int(m_mode));
        return false;
    }
    if (!single)
        ::Quor::KeepSquads();
    buildDefinition(m_definition, number, teams);
    // Events and user status are prepared before Season::create(), because building a season
    // changes both and clearing them later would lose what it entered.
    Event::get().startCompetition();
    QuorUserStatus::get().teams.clear();
    if (!single)
    {
        MATCH_setup.yellowCardLimit = TeamSelect::get().yellowCardLimit;
        m_season = Season::create(m_definition);
        if (!m_season)
        {
            PRINT_message("CompetitionControl::start - competition %d cannot be played\n", key);
            end();
            return false;
        }
    }
    m_started = true;
    storeMatchOptions(m_definition);
    if (single)
        return true;
    // A tie over two legs has no saved game and no match options of its own.
    keepFriendlySides();
    if (friendlyMode() != MatchMode::twoLegs)
    {
        openSeasonFile(m_mode, teams.empty() ? competitionName(key) : titleOf(m_mode, teams));
        keepPlayersChoice();
    }
    // One step more than there are fixtures: the extra one is for the preparation and is taken at
    // once. 30 fixtures give 31 steps.
    ProgressIndicator::get().start(int(m_season->fixtureCount()) + 1);
    ProgressIndicator::get().step();
    // Must precede nextFixture(), which would reach the friendly without an opponent and drop it.
    drawOpeningOpponent(*this);
    // The fixture found is not used here; the call is made to simulate the matches before it.
    FixtureInfo first;
    nextFixture(first);
    return true;
}

void CompetitionControl::end()
{
    Custom::forgetRules();
    changeMode(CompetitionMode::none);
    // The definition still tells what is ending, as it is emptied further down. The tables are
    // reset before the squads are brought back, since a later reset would overwrite them.
    if (m_definition.definition != kNoCompetition && m_definition.definition != kMatchWithoutSeason)
    {
        DB::ResetAllTables();
        closeSeasonFile();
        Morale::get().reset();
        Event::get().clear();
    }
    ::Quor::BringBackSquads();
    Options::Get().RestoreMatchOptions();
    // Emptying the member lets the next competition store new sides, and keeps a second end() from
    // writing the old ones again.
    if (const auto sides = std::exchange(m_friendlySides, std::nullopt))
    {
        VAR_setint("HOME_TEAM", (*sides)[0]);
        VAR_setint("AWAY_TEAM", (*sides)[1]);
    }
    m_season.reset();
    m_definition = {};
    m_started = false;
    TeamSelect::get().clearSelection();
    MATCH_setup.yellowCardLimit = TeamSelect::get().yellowCardLimit = TeamSelect::kYellowCardLimit;
    MATCH_setup.suspensionsWaived = false;
    setUpMatchType();
}

void CompetitionControl::keepPlayersChoice()
{
    Options::Get().SaveMatchOptions();
    keepFriendlySides();
}

void CompetitionControl::keepFriendlySides()
{
    // The first call wins. start() can come here twice, and by a later call the variables may hold
    // the sides of a competition's match.
    if (!m_friendlySides)
        m_friendlySides = std::array{VAR_getint("HOME_TEAM"), VAR_getint("AWAY_TEAM")};
}

void CompetitionControl::releaseSeason()
{
    if (!m_season)
        return;
    // The results must be in the definition before the season is destroyed. m_started stays set,
    // which is how createSeason() knows that there is something to rebuild.
    m_season->scheduleImage(m_definition);
    m_season.reset();
}

void CompetitionControl::createSeason()
{
    if (!hasSeason() || m_season)
        return;
    // Without restarting the random numbers, the rebuilt season would continue the old streams and
    // draw other numbers than the first time.
    prepareSeason(m_definition);
    Event::get().winners.clear(); // so that they are announced again
    m_season = Season::create(m_definition);
    if (!m_season)
        PRINT_message("CompetitionControl::createSeason - the competition cannot go on\n");
}

bool CompetitionControl::resume(TmControlImpl definition, int seasons)
{
    // Building a season also changes these. They are restored if its script is refused.
    const Random random = Random::get();
    const Event news = std::exchange(Event::get(), {});
    const QuorUserStatus eliminated = std::exchange(QuorUserStatus::get(), {});
    prepareSeason(definition);
    // Season::create() reads m_definition, so the new definition moves in first and the parameter
    // holds the old one. If the script is refused, a second swap returns it; m_season has not been
    // touched by then.
    std::swap(m_definition, definition);
    auto season = Season::create(m_definition);
    if (!season)
    {
        std::swap(m_definition, definition);
        Random::get() = random;
        Event::get() = news;
        QuorUserStatus::get() = eliminated;
        return false;
    }
    m_season = std::move(season);
    // The mode is no parameter: TeamSelect must hold that of the saved game by now.
    changeMode(TeamSelect::get().mode);
    m_started = true;
    MATCH_setup.yellowCardLimit = TeamSelect::get().yellowCardLimit;
    seasonCount = seasons;
    setUpMatchType(); // in the finals the bench is longer
    return true;
}

Advance CompetitionControl::nextFixture(FixtureInfo& info)
{
    info = {};
    std::optional<Advance> reached;
    // `m_season` is checked again because a menu that is shown meanwhile may end the competition.
    while (m_season && !reached)
    {
        reached = m_season->advance(info);
        LOADBAR_refresh();
    }
    // With the season gone, `info` gets no kind, and the caller sees the same result as at a
    // regular end.
    if (!m_season)
        return Advance::seasonOver;
    setFixtureKind(info);
    setUpMatchType();
    return *reached;
}

// Sets the kind of the fixture's competition. In a career each competition has its own kind; otherwise all
// have that of the first.
void CompetitionControl::setFixtureKind(FixtureInfo& info) const
{
    // An index outside the list gives kind 0; the cast makes a negative one so large that the same
    // comparison catches it.
    const auto index = std::size_t(info.competitionIndex);
    if (TeamSelect::get().mode != CompetitionMode::career)
        info.competitionKind = m_definition.headers.empty() ? 0 : m_definition.headers[0].kind;
    else
        info.competitionKind =
            index < m_definition.competitions.size() ? m_definition.competitions[index].kind : 0;
}

void CompetitionControl::placeTeam(int teamId, int position)
{
    if (!m_season)
        return;
    m_season->placeTeam(teamId, position);
    // Kept in the definition because the season object does not survive a match. Mind the order:
    // the entry takes the position first, the parameters the team first.
    if (m_definition.placedTeams.size() < TmControlImpl::kMostPlaced)
        m_definition.placedTeams.push_back({position, teamId});
    noteSeasonChange();
}

std::string CompetitionControl::competitionName(int key) const
{
    // The names of cups, as references to texts, which the menus resolve.
    constexpr std::pair<int, std::string_view> cups[] = {
        {201, "$9597"}, {202, "$9598"},  {203, "$9599"}, {204, "$9595"}, {205, "$9596"},
        {206, "$9590"}, {208, "$9594"},  {210, "$9592"}, {212, "$9604"}, {213, "$9605"},
        {215, "$9607"}, {216, "$10678"}, {217, "$9601"}, {218, "$9608"}, {219, "$9602"},
        {220, "$9603"}, {221, "$9606"},  {223, "$3230"}, {224, "$3231"}, {226, "$9588"}};
    // Keys in this range never reach the database: 207 is missing from the list and gives an empty
    // name.
    constexpr int firstCup = 201, lastCup = 230;
    constexpr TextId kChampionship{90001356}, kCustomTournament{90001357}, kHomeAndAway{12069};
    if (key == kChampionshipKey)
        return DB::GetLocalizedText(kChampionship);
    if (key == kCustomKey)
        return DB::GetLocalizedText(kCustomTournament);
    if (key == kTournamentKey) // a tie of two teams, not the league that contains them
        return DB::GetLocalizedText(kHomeAndAway);
    if (key >= firstCup && key <= lastCup)
    {
        const auto cup = std::ranges::find(cups, key, &std::pair<int, std::string_view>::first);
        return cup == std::end(cups) ? std::string() : std::string(cup->second);
    }
    const auto league = DB::FindRecord("leagues", "leagueid", key);
    const DB::DerivedField* const name = DB::FindDerivedField("_leaguename");
    return league && name ? std::string(DB::GetDerivedStringField(*name, *league)) : std::string();
}

void nextCompetitionScreen()
{
    CompetitionControl& control = CompetitionControl::get();
    constexpr std::string_view competition = "cst/15_sea", afterTheEnd = "cst/52_nm_nw";
    if (control.mode() == CompetitionMode::season)
        FE_nextScreen = competition;
    else if (control.mode() == CompetitionMode::tournament)
    {
        // This does more than look ahead: it simulates matches up to the user's next one. In modes
        // other than season and tournament, FE_nextScreen keeps its value.
        FixtureInfo next;
        FE_nextScreen = control.nextFixture(next) == Advance::seasonOver ? afterTheEnd : competition;
    }
}

} // namespace TM
