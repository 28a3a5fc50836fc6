// A group of a competition: a league table, a knock-out round or a draw. It takes its teams from the start or
// from the groups before it, and hands its qualifiers on when all its matches are played.
#pragma once

#include "tm/season/fixture.h"
#include "tm/season/team_record.h"

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

namespace TM
{

enum class GroupState
{
    filling = 0,  // waits for teams
    playable = 1, // all its teams are known
    finished = 4  // its qualifiers have moved on
};

// What ranks teams that are level on points, by the numbers of the scripts. The larger value ranks higher.
enum class TieBreak : std::uint8_t
{
    goals = 0,
    awayGoals = 2,
    goalDifference = 5,
    // Over the matches between the two.
    headToHeadPoints = 9,
    headToHeadDifference = 10,
    headToHeadGoals = 11,
    headToHeadAwayGoals = 13,
    lots = 16
};

struct Qualifier
{
    int rank; // from 0; of a knock-out round: which of its pairs
    int targetGroup, targetSlot;
};

// Teams that a group takes from TeamSelect.
struct TeamRule
{
    int group;
    int selection; // 0 and 1 the first ones, 2 the last ones, from 3 on those from place selection - 3
    int count;
};

// A team's line in the table.
struct Standing
{
    int teamId = 0;
    int played = 0, points = 0;
    int wins = 0, draws = 0, losses = 0;
    int goalsFor = 0, awayGoalsFor = 0, goalsAgainst = 0;

    int goalDifference() const { return goalsFor - goalsAgainst; }
};

struct HeadToHead
{
    int points = 0, goals = 0, awayGoals = 0;
};

struct SeasonGroup
{
    static constexpr std::size_t kMostTeams = 64;

    GroupState state = GroupState::filling;
    StageType stageType = StageType::league;
    int groupNumber = 0; // within its competition
    int competitionIndex = 0;
    int stage = 0; // groups of stage 0 can be played from the start
    Round round = Round::qualifying;
    TieKind tieKind = TieKind::drawStands;
    int legs = 0; // how often two teams meet
    std::vector<TieBreak> tieBreaks;
    std::vector<Qualifier> qualifiers;

    // Where its teams come from, beside qualifiers.
    bool takesTeams = false;
    bool takesSeeds = false; // the teams of the rules wait until the qualifiers are there
    int seedsForAll = 0;     // when this is the number of teams, the seeds fill the group alone
    bool drawsOrder = false; // the teams change places at random
    std::vector<TeamRule> rules;
    std::vector<int> seededTeams;
    bool seededPending = false;

    std::vector<int> teamIds; // by slot; 0 is an empty one
    bool teamsKnown = false;
    std::vector<Standing> standings;    // by slot
    std::vector<HeadToHead> headToHead; // by slot, and within it by the opponent's
    std::vector<int> rankOrder;         // slots, the leader first
    std::vector<bool> qualified;        // by slot: has won its tie

    int matchLimit = 0, matchesRecorded = 0;

    std::size_t teamCount() const { return teamIds.size(); }
    void setTeamCount(std::size_t count)
    {
        teamIds.resize(std::min(count, kMostTeams));
        qualified.assign(teamCount(), false);
        resetStandings();
    }
    void resetStandings() // an empty table of its teams
    {
        standings.assign(teamCount(), {});
        headToHead.assign(teamCount() * teamCount(), {});
        for (std::size_t slot = 0; slot < teamCount(); slot++)
            standings[slot].teamId = teamIds[slot];
    }
    std::optional<std::size_t> slotOf(int teamId) const;
    HeadToHead& against(std::size_t slot, std::size_t opponent)
    {
        return headToHead[slot * teamCount() + opponent];
    }
    const HeadToHead& against(std::size_t slot, std::size_t opponent) const
    {
        return headToHead[slot * teamCount() + opponent];
    }
};

// Below 0 when the team in slot a ranks higher, above 0 when the one in slot b does.
int compareStandings(const SeasonGroup& group, std::size_t a, std::size_t b);
void rankGroup(SeasonGroup& group); // fills rankOrder

// Enters a result into the table and the two teams' records of the season.
void recordGroupResult(SeasonGroup& group, const Fixture& result, TeamSeasonRecord& home,
                       TeamSeasonRecord& away);
// Counts the match, and marks who has won a tie of one match.
void recordKnockoutResult(SeasonGroup& group, const Fixture& result);
void decideTie(SeasonGroup& group, const Fixture& fixture); // marks the winner after a second leg
// Tells whether every slot has a team, or will have one once the seeds are filled in.
bool groupReady(const SeasonGroup& group);
void fillDrawSlots(SeasonGroup& group); // the empty slots take the seeds

void fillGroupTeams(SeasonGroup& group); // by its rules
void drawGroupOrder(SeasonGroup& group);

} // namespace TM
