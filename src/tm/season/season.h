// The running competition: its fixtures by date, its groups with their tables, and the qualification from
// stage to stage. It is built from the competition scripts and the competition's definition, and plays
// fixture by fixture: matches between computer teams are simulated, and the next match of a team that people
// play stops it. Before such a match the season is destroyed. Afterwards it is built again, and the results
// stored in the definition are entered once more.
#pragma once

#include "tm/season/group.h"

#include <bitset>

namespace TM
{

// The progress of a long operation, shown by the menus.
struct ProgressIndicator
{
    float percent = 0;
    int total = 100, steps = 0;

    static ProgressIndicator& get();
    void start(int newTotal) { *this = {0, newTotal, 0}; }
    void step();
};

// The users' teams that have failed to qualify, so that the menus can tell it. The first to fail is the first
// in the list.
struct QuorUserStatus
{
    std::vector<int> teams;

    static QuorUserStatus& get();
    void add(int team); // does nothing if the list has it
};

enum class Advance
{
    userMatch,  // the next match is one that people play
    seasonOver, // all matches are played, or no user's team is left in the competition
    homeTooFew, // in the next match that people play, the home side has fewer than 11 available players
    awayTooFew
};

class Season
{
public:
    static constexpr std::size_t kMostFixtures = 1000, kMostGroups = 100, kMostCompetitions = 8,
                                 kMostStages = 16;
    static constexpr int kNoChampionYet = 691;
    static constexpr int kForfeitGoals = 2; // goals of the winner if the other side gives a match up

    // Builds the season. If the definition is active, its stored results are entered. Returns nothing, with a
    // message, if a script is missing or damaged.
    static std::unique_ptr<Season> create(TmControlImpl& definition);

    // Playing the season.
    // advance() processes one fixture. If it is a match that people play, it isn't simulated: the call fills
    // `info` and returns userMatch.
    std::optional<Advance> advance(FixtureInfo& info);
    // Simulates the next fixture, even if people play in it. Returns false, and plays nothing, if its
    // position is greater than `lastPosition` or the season is over.
    bool playNext(int lastPosition, FixtureInfo& info);
    void playToEnd();                        // simulates up to the last match of a user's team
    bool simulateCurrent(FixtureInfo& info); // simulates the next match, which is one that people play
    // Enters the result of the next match, which people have played.
    void recordUserResult(const FixtureInfo& info);
    void forfeitNext(int side);               // this side loses the next match 0-2
    void placeTeam(int teamId, int position); // makes the team the opponent in the friendly at this position

    // Queries. A position is an index in the schedule.
    int position() const { return m_position; } // of the next fixture
    std::size_t fixtureCount() const { return m_fixtures.size(); }
    const Fixture& at(int position) const { return m_fixtures[m_schedule[position]]; }
    std::span<const SeasonGroup> groups() const { return m_groups; }
    std::span<const int> teamIds() const { return m_teamIds; }
    const SeasonDate& today() const { return m_today; }
    int pitchWear(int teamId) const; // 0 to 3, for its home ground

    void resetSearch() { m_queryCursor = m_searchCursor = 0; }
    bool findNextFixtureOfDay(DateKey matchDay, FixtureInfo& info);
    bool findNextFixtureOfTeam(int teamId, FixtureInfo& info); // team 0 stands for any team
    std::optional<DateKey> nextDay(FixtureInfo& info);
    // The day of the next match that people play.
    std::optional<DateKey> nextMarkedDay(FixtureInfo* info = nullptr) const;
    std::optional<DateKey> markedDayAfterPosition(FixtureInfo* info = nullptr) const;
    bool previousFixture(FixtureInfo& info) const;
    bool currentFixture(FixtureInfo& info) const;
    const Fixture* findFixtureOfRound(int competition, Round round); // each call returns the next one
    const Fixture* findFixtureOfGroup(int competition, int groupNumber);
    const SeasonGroup* findGroup(int competition, int groupNumber) const;
    // The winner of the last finished group of the first user's team; 0 if there is none.
    int userGroupWinner();
    // The champion's id; kNoChampionYet; or -1 if all users' teams are out.
    int winnerOfTie(int competition) const;

    struct ListedStage
    {
        bool knockout = false;
        int firstGroup = 0; // index of the group that was added last
        std::vector<int> groupNumbers;
    };
    std::vector<ListedStage> stageList(int competition) const;
    std::optional<Standing> tableRow(int groupIndex, int rank); // sorts the table before reading it

    // Returns the best and the worst places that a side of this match can still reach in its group, as
    // groupOutlook() does (outlook.h). The match must not have been played. Before the team's first match,
    // and outside leagues and groups, all places count as possible.
    std::array<int, 6> standingOutlook(const Fixture& match, int side) const;

    const TeamSeasonRecord& leagueRecord(int teamId) const;
    const TeamSeasonRecord& cupRecord(int teamId) const;

    void scheduleImage(TmControlImpl& definition) const; // stores the results so far
    void fillTableFields(FixtureInfo& info);             // sets the ranks and points of both teams

private:
    struct StageProgress
    {
        int groups = 0, groupsDone = 0;
        std::vector<int> teams;
    };

    // Implemented in build.cpp:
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

    // Implemented in play.cpp:
    std::optional<Advance> step();
    void recordResult(Fixture& fixture, const FixtureInfo* fromMatch);
    void enterResult(Fixture& fixture);
    void moveOn();
    void passDays();
    void runDatedUpdates();
    void lookUpFirstLeg(Fixture& fixture) const;
    void announceMatchDay();
    Fixture* current();

    // Implemented in progress.cpp:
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

    std::vector<Fixture> m_fixtures;     // in the order of the scripts
    std::vector<std::size_t> m_schedule; // indices into m_fixtures, sorted by date
    std::vector<SeasonGroup> m_groups;
    std::array<std::array<StageProgress, kMostStages>, kMostCompetitions> m_stages;
    int m_competitionCount = 0;

    std::vector<int> m_teamIds; // the teams of all groups, in the order of their first appearance
    std::vector<std::uint8_t> m_homeMatches;
    std::vector<TeamSeasonRecord> m_leagueRecords, m_cupRecords; // one for each element of m_teamIds
    std::vector<int> m_userTeams;
    int m_eliminatedUsers = 0;
    std::optional<std::size_t> m_userGroup; // the last finished group in which the first user's team played

    int m_position = 0;
    SeasonDate m_today;
    int m_lastDayOffset = 0;
    std::optional<DateKey> m_announcedDay;
    bool m_over = false;
    // Whether stored results are being entered, which must not change anything outside the season.
    bool m_replaying = false;

    std::size_t m_queryCursor = 0, m_searchCursor = 0;
};

} // namespace TM
