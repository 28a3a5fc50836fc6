// A group of a competition: a league table, a knockout round or a draw. Its teams are known from the start or
// come from earlier groups. When all its matches are played, its qualifiers move on to other groups.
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
    filling = 0,  // some of its teams aren't known yet
    playable = 1, // all its teams are known
    finished = 4  // its qualifiers have moved on
};

// Criteria that rank teams with the same number of points; the larger value is better. The numbers are those
// in competition scripts.
enum class TieBreak : std::uint8_t
{
    goals = 0,
    awayGoals = 2,
    goalDifference = 5,
    // Only the matches between the teams in question count for these four:
    headToHeadPoints = 9,
    headToHeadDifference = 10,
    headToHeadGoals = 11,
    headToHeadAwayGoals = 13,
    lots = 16
};

struct Qualifier
{
    int rank; // counted from 0; in a knockout round, the index of the pair
    int targetGroup, targetSlot;
};

// Tells which teams a group takes from TeamSelect.
struct TeamRule
{
    int group;
    int selection; // 0 and 1: the first teams; 2: the last ones; from 3 on: those from index selection - 3 on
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
    int groupNumber = 0; // number within its competition
    int competitionIndex = 0;
    int stage = 0; // groups of stage 0 are playable from the start
    Round round = Round::qualifying;
    TieKind tieKind = TieKind::drawStands;
    int legs = 0; // how often two teams play each other
    std::vector<TieBreak> tieBreaks;
    std::vector<Qualifier> qualifiers;

    // Where its teams come from, apart from qualifiers:
    bool takesTeams = false;
    bool takesSeeds = false; // whether the teams selected by the rules are added only after the qualifiers
    // If this equals the number of teams, the group has no qualifiers, only selected teams.
    int seedsForAll = 0;
    bool drawsOrder = false; // whether the order of the teams is drawn by lot
    std::vector<TeamRule> rules;
    std::vector<int> seededTeams;
    bool seededPending = false;

    std::vector<int> teamIds; // by slot; 0 for an empty one
    bool teamsKnown = false;
    std::vector<Standing> standings;    // by slot
    std::vector<HeadToHead> headToHead; // element slot * teamCount() + slot of the opponent
    std::vector<int> rankOrder;         // slots in the order of the table
    std::vector<bool> qualified;        // by slot: whether the team has won its tie

    int matchLimit = 0, matchesRecorded = 0;

    std::size_t teamCount() const { return teamIds.size(); }
    void setTeamCount(std::size_t count)
    {
        teamIds.resize(std::min(count, kMostTeams));
        qualified.assign(teamCount(), false);
        resetStandings();
    }
    void resetStandings() // empties the table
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

// Returns a negative number if the team in slot a ranks higher, a positive one if that in slot b does.
int compareStandings(const SeasonGroup& group, std::size_t a, std::size_t b);
void rankGroup(SeasonGroup& group); // sorts the table into rankOrder

// Enters a result into the table and into both teams' records of the season.
void recordGroupResult(SeasonGroup& group, const Fixture& result, TeamSeasonRecord& home,
                       TeamSeasonRecord& away);
// Counts the match. If the tie has only one, marks the winner.
void recordKnockoutResult(SeasonGroup& group, const Fixture& result);
void decideTie(SeasonGroup& group, const Fixture& fixture); // marks the tie's winner after the second leg
// Returns whether every slot has a team, or will have one after the selected teams are added.
bool groupReady(const SeasonGroup& group);
void fillDrawSlots(SeasonGroup& group); // puts the selected teams into the empty slots

void fillGroupTeams(SeasonGroup& group); // selects the teams by the group's rules
void drawGroupOrder(SeasonGroup& group);

} // namespace TM
