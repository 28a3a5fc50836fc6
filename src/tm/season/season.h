// The running competition: its fixtures in the order of their dates, its groups with their tables, and the
// bookkeeping that moves qualified teams from stage to stage. It is built from the scripts and from the
// competition's definition, and driven fixture by fixture: matches between computer teams are simulated, and
// the next match of a team that people play stops it. Before such a match the season is given up; afterwards
// it is built again, and the results stored in the definition are entered once more.
#pragma once

#include "tm/season/group.h"

#include <bitset>

namespace TM
{

// How far long work has come, for the menu that shows it.
struct ProgressIndicator
{
    float percent = 0;
    int total = 100, steps = 0;

    static ProgressIndicator& get();
    void start(int newTotal) { *this = {0, newTotal, 0}; }
    void step();
};

// The user teams that failed to qualify, in that order, for the menus to say so.
struct QuorUserStatus
{
    std::vector<int> teams;

    static QuorUserStatus& get();
    void add(int team); // once
};

enum class Advance
{
    userMatch,  // people play next
    seasonOver, // or nobody of them is left in it
    homeTooFew, // the home side of the next user match has fewer than 11 players who may play
    awayTooFew
};

class Season
{
public:
    static constexpr std::size_t kMostFixtures = 1000, kMostGroups = 100, kMostCompetitions = 8,
                                 kMostStages = 16;
    static constexpr int kNoChampionYet = 691;
    static constexpr int kForfeitGoals = 2; // for the other side of a match that was given up

    // Builds the season. When the definition is active, its stored results are entered again. Nothing, with a
    // message, when a script is missing or damaged.
    static std::unique_ptr<Season> create(TmControlImpl& definition);

    // Playing on.
    // Plays on by one fixture. At the next match of a user team, which isn't played, it fills the info and
    // answers.
    std::optional<Advance> advance(FixtureInfo& info);
    bool playNext(int lastPosition, FixtureInfo& info); // simulates the next fixture, whoever plays in it
    void playToEnd();                                   // simulates up to the last match of a user team
    bool simulateCurrent(FixtureInfo& info);            // the user match that is next
    void recordUserResult(const FixtureInfo& info);     // the result of the user match that is next
    void forfeitNext(int side);                         // that side loses it 0-2
    void placeTeam(int teamId, int position);           // into the first empty side of that fixture

    // Questions. Positions are places in the schedule.
    bool isOver() const { return m_over; }
    int position() const { return m_position; } // of the next fixture
    std::size_t fixtureCount() const { return m_fixtures.size(); }
    const Fixture& at(int position) const { return m_fixtures[m_schedule[std::size_t(position)]]; }
    std::span<const SeasonGroup> groups() const { return m_groups; }
    std::span<const int> userTeams() const { return m_userTeams; }
    std::span<const int> teamIds() const { return m_teamIds; }
    const SeasonDate& today() const { return m_today; }
    int pitchWear(int teamId) const; // 0..3, of its home ground

    void resetSearch() { m_queryCursor = m_searchCursor = 0; }
    bool findNextFixtureOfDay(DateKey matchDay, FixtureInfo& info);
    bool findNextFixtureOfTeam(int teamId, FixtureInfo& info); // 0 for any team
    std::optional<DateKey> nextDay(FixtureInfo& info);
    std::optional<DateKey> nextMarkedDay(FixtureInfo* info = nullptr) const; // of the next user match
    std::optional<DateKey> markedDayAfterPosition(FixtureInfo* info = nullptr) const;
    bool previousFixture(FixtureInfo& info) const;
    bool currentFixture(FixtureInfo& info) const;
    const Fixture* findFixtureOfRound(int competition, Round round); // call again for the next one
    const Fixture* findFixtureOfGroup(int competition, int groupNumber);
    const SeasonGroup* findGroup(int competition, int groupNumber) const;
    int userGroupWinner(); // the leader of the last group of the first user team that is over; 0 for none
    int winnerOfTie(int competition) const; // the champion's id, kNoChampionYet, or -1 when all users are out

    struct ListedStage
    {
        bool knockout = false;
        int firstGroup = 0; // index of the group added last
        std::vector<int> groupNumbers;
    };
    std::vector<ListedStage> stageList(int competition) const;
    std::optional<Standing> tableRow(int groupIndex, int rank); // ranks the group first

    // How many others of the group the team can still be level with or ahead of, and they with it.
    std::array<int, 6> standingOutlook(int groupIndex, int teamId);

    const TeamSeasonRecord& leagueRecord(int teamId) const;
    const TeamSeasonRecord& cupRecord(int teamId) const;

    void scheduleImage(TmControlImpl& definition) const; // stores the results up to here
    void fillTableFields(FixtureInfo& info);             // ranks and points of both teams

private:
    struct StageProgress
    {
        int groups = 0, groupsDone = 0;
        std::vector<int> teams;
    };

    // build.cpp
    bool build(TmControlImpl& definition);
    bool addCompetition(const struct CompetitionScript& script, int competition);
    bool qualifiersHavePlaces();
    void assignTeams(Fixture& fixture, const SeasonGroup& group);
    void markUserFixture(Fixture& fixture);
    void addTeamIds(std::span<const int> ids);
    void addRecords();
    void buildSchedule();
    void markOpeningFixtures();
    void replay(const TmControlImpl& definition);

    // play.cpp
    std::optional<Advance> step();
    void recordResult(Fixture& fixture, const FixtureInfo* fromMatch);
    void enterResult(Fixture& fixture);
    void moveOn();
    void passDays();
    void runDatedUpdates();
    void lookUpFirstLeg(Fixture& fixture) const;
    void announceMatchDay();
    Fixture* current();

    // progress.cpp
    void progressStages();
    void finishGroup(SeasonGroup& group);
    void moveQualifiers(SeasonGroup& group);
    std::vector<int> pickQualifiers(SeasonGroup& group);
    void openGroup(SeasonGroup& group);
    void openSeededGroups(int competition, int stage);
    void announceWinner(SeasonGroup& group);
    SeasonGroup* groupOf(int competition, int groupNumber);
    std::vector<int> seedingDraw(const SeasonGroup& group);
    std::vector<int> drawPlayOffs(const SeasonGroup& group);
    std::vector<int> drawFinals(const SeasonGroup& group);
    void resetLeagueRecords();
    bool isUserTeam(int teamId) const;
    std::size_t indexOfTeam(int teamId) const;

    std::vector<Fixture> m_fixtures;     // as the scripts give them
    std::vector<std::size_t> m_schedule; // indices of fixtures by date
    std::vector<SeasonGroup> m_groups;
    std::array<std::array<StageProgress, kMostStages>, kMostCompetitions> m_stages;
    int m_competitionCount = 0;

    std::vector<int> m_teamIds; // of all groups, in the order of their first appearance
    std::vector<std::uint8_t> m_homeMatches;
    std::vector<TeamSeasonRecord> m_leagueRecords, m_cupRecords; // as m_teamIds
    std::vector<int> m_userTeams;
    int m_eliminatedUsers = 0;
    std::optional<std::size_t> m_userGroup; // the last one that is over and had the first user team in it

    int m_position = 0;
    SeasonDate m_today;
    int m_lastDayOffset = 0;
    std::optional<DateKey> m_announcedDay;
    bool m_over = false;
    bool m_replaying = false; // stored results are entered again, which changes nothing outside the season

    std::size_t m_queryCursor = 0, m_searchCursor = 0;
};

} // namespace TM
