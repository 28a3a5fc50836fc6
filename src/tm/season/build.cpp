// Builds the season from the competition scripts.

#include "system/print.h"
#include "tm/control/control.h"
#include "tm/control/team_select.h"
#include "tm/script/script_file.h"
#include "tm/season/season.h"

#include <numeric>

namespace TM
{

// Index of the continental competitions' file in the list of competitionFile().
static constexpr int kContinentalCountry = 18;
static constexpr int kUserTeamsGroup = 11; // index in TeamSelect::groups

std::unique_ptr<Season> Season::create(TmControlImpl& definition)
{
    auto season = std::unique_ptr<Season>(new Season);
    // Needed before build(), which marks the user's fixtures and counts the user's teams for the
    // rules.
    season->m_userTeams = definition.userTeams;
    if (!season->build(definition))
        return nullptr;
    // Clears the flag, so the stored results are entered once. Another call starts a fresh season
    // unless the flag is set again.
    if (std::exchange(definition.active, false))
        season->replay(definition);
    else
        season->progressStages();
    return season;
}

// Returns the competition's index in its script file. A season or tournament uses the one that the user
// chose; in other modes, each entry has its own.
static int indexInFile(const CompetitionEntry& entry)
{
    const TeamSelect& selection = TeamSelect::get();
    const bool single =
        selection.mode == CompetitionMode::season || selection.mode == CompetitionMode::tournament;
    return single ? selection.division : entry.fileIndex;
}

bool Season::build(TmControlImpl& definition)
{
    const TeamSelect& selection = TeamSelect::get();
    const bool custom = selection.mode == CompetitionMode::custom;
    std::optional<ScriptFile> file;
    int opened = -1;
    definition.headers.clear();
    for (const CompetitionEntry& entry : definition.competitions)
    {
        // After the first continental entry, all later entries are taken from the continental file
        // too.
        const int country =
            entry.continental || opened == kContinentalCountry ? kContinentalCountry : selection.country;
        // Opens a file only when the country changes. This replaces the previous ScriptFile and
        // its scripts, so addCompetition() and the list of headers keep copies.
        if (std::exchange(opened, country) != country)
            file = ScriptFile::open(competitionFile(country));
        const CompetitionScript* const script = file ? file->competition(indexInFile(entry)) : nullptr;
        if (!script || !addCompetition(*script, m_competitionCount))
            return false;
        definition.headers.push_back(script->header);
        // In custom mode the index stays 0, which joins the groups of all entries into a single
        // competition.
        m_competitionCount += !custom;
    }
    if (custom)
        m_competitionCount = 1;
    // Waits until all entries are added, because a qualifier's target group may come later than
    // its own group.
    if (!qualifiersHavePlaces())
        return false;
    // The order matters: markOpeningFixtures() walks through the schedule made here.
    buildSchedule();
    markOpeningFixtures();
    addRecords();
    return m_competitionCount > 0;
}

bool Season::qualifiersHavePlaces()
{
    for (const SeasonGroup& group : m_groups)
        for (const Qualifier& qualifier : group.qualifiers)
        {
            const SeasonGroup* const target = groupOf(group.competitionIndex, qualifier.targetGroup);
            // A group of 4 teams has the slots 0 to 3, so a target slot of 4 is refused.
            if (target && qualifier.targetSlot < int(target->teamCount()))
                continue;
            PRINT_message("season - group %d has no place %d for a qualifier of group %d\n",
                          qualifier.targetGroup, qualifier.targetSlot, group.groupNumber);
            return false;
        }
    return true;
}

bool Season::addCompetition(const CompetitionScript& script, int competition)
{
    for (const ScriptedGroup& scripted : script.groups)
    {
        // Checked before the group is added. The limit on the stage also protects the index into
        // m_stages below. Groups added earlier remain after a failure, but create() then discards
        // the season.
        if (m_groups.size() == kMostGroups || m_fixtures.size() + scripted.fixtures.size() > kMostFixtures ||
            scripted.group.stage >= int(kMostStages))
        {
            PRINT_message("season - more than %zu groups, %zu fixtures or %zu stages\n", kMostGroups,
                          kMostFixtures, kMostStages);
            return false;
        }
        SeasonGroup& group = m_groups.emplace_back(scripted.group);
        group.competitionIndex = competition;
        // The script can't know how many teams the user has, so its count is replaced in these
        // rules.
        for (TeamRule& rule : group.rules)
            if (rule.group == kUserTeamsGroup)
                rule.count = int(m_userTeams.size());
        if (group.takesTeams)
            fillGroupTeams(group);
        // Seeded teams come first, and this order decides each team's index in the records.
        addTeamIds(group.seededTeams);
        addTeamIds(group.teamIds);
        for (Fixture fixture : scripted.fixtures)
        {
            fixture.competitionIndex = competition;
            fixture.groupNumber = group.groupNumber;
            fixture.groupIndex = int(m_groups.size()) - 1;
            fixture.stage = group.stage;
            fixture.round = group.round;
            fixture.tieKind = group.tieKind;
            fixture.stageType = group.stageType;
            fixture.key = dateKey(fixture.date, fixture.kickoffSlot);
            // Otherwise both team ids stay 0 for now.
            if (group.teamsKnown)
                assignTeams(fixture, group);
            m_fixtures.push_back(fixture);
        }
        group.matchLimit = int(scripted.fixtures.size());
        // Only groups of the first stage can be played at once, and only if their teams are known.
        if (group.stage == 0 && group.teamsKnown)
        {
            group.resetStandings();
            group.state = GroupState::playable;
        }
        m_stages[competition][group.stage].groups++;
    }
    return true;
}

// Slots without a team stay empty. Friendlies use them, whose opponents are chosen later.
void Season::assignTeams(Fixture& fixture, const SeasonGroup& group)
{
    const auto teamOf = [&](int slot) { return slot < int(group.teamCount()) ? group.teamIds[slot] : 0; };
    fixture.homeTeamId = teamOf(fixture.homeSlot);
    fixture.awayTeamId = teamOf(fixture.awaySlot);
    markUserFixture(fixture);
}

bool Season::isUserTeam(int teamId) const
{
    return std::ranges::count(m_userTeams, teamId) > 0;
}

void Season::markUserFixture(Fixture& fixture)
{
    fixture.homeIsUser = isUserTeam(fixture.homeTeamId);
    fixture.awayIsUser = isUserTeam(fixture.awayTeamId);
}

// Skips empty places (0) and teams that are already listed, since a team may appear in several
// groups and competitions. Ids are only appended, so the indices of earlier teams stay valid.
void Season::addTeamIds(std::span<const int> ids)
{
    for (const int id : ids)
        if (id > 0 && !std::ranges::count(m_teamIds, id))
            m_teamIds.push_back(id);
}

// Creates the season's records for each team that doesn't have them yet.
void Season::addRecords()
{
    // Record i belongs to m_teamIds[i]. With 20 records and 22 teams, the loop adds those for the
    // teams 20 and 21, so calling it again after new teams is fine.
    for (auto* const records : {&m_leagueRecords, &m_cupRecords})
        while (records->size() < m_teamIds.size())
            records->push_back({.teamId = m_teamIds[records->size()]});
    m_homeMatches.resize(m_teamIds.size());
}

// For an unknown team this returns the number of teams, which isn't a valid index.
std::size_t Season::indexOfTeam(int teamId) const
{
    return std::size_t(std::ranges::find(m_teamIds, teamId) - m_teamIds.begin());
}

// Sorts indices instead of the fixtures themselves, which stay in script order.
void Season::buildSchedule()
{
    m_schedule.resize(m_fixtures.size());
    std::iota(m_schedule.begin(), m_schedule.end(), 0);
    // Fixtures with the same date and kick-off slot keep their script order. The sort has to give
    // the same order each time, because replay() matches results to fixtures by position alone.
    std::ranges::stable_sort(m_schedule, {}, [&](std::size_t fixture) { return m_fixtures[fixture].key; });
    if (m_schedule.empty())
        return;
    const int start = dayNumber(at(0).date);
    for (std::size_t position = 0; position < m_schedule.size(); position++)
    {
        Fixture& fixture = m_fixtures[m_schedule[position]];
        fixture.schedulePosition = int(position);
        // If the season starts on 10 August (221), a match on 1 January of the next year (365) has
        // the offset 144.
        fixture.dayOffset = dayNumber(fixture.date) - start;
    }
    m_today = at(0).date;
}

void Season::markOpeningFixtures()
{
    std::bitset<kMostCompetitions> opened;
    // Follows the schedule, so the earliest fixture of each competition is marked, not the first
    // one in its script.
    for (const std::size_t index : m_schedule)
        if (Fixture& fixture = m_fixtures[index]; !opened.test(std::size_t(fixture.competitionIndex)))
        {
            fixture.opensCompetition = true;
            opened.set(std::size_t(fixture.competitionIndex));
        }
}

// Enters the results of the matches that were played before the season was last released.
void Season::replay(const TmControlImpl& definition)
{
    m_replaying = true;
    progressStages();
    for (const PlacedTeam& placed : definition.placedTeams)
        placeTeam(placed.teamId, placed.slot);
    // A stored result doesn't name its match: each one belongs to the fixture that is current at
    // that point. Results left over after the last fixture are dropped.
    for (const StoredResult& result : definition.results)
    {
        Fixture* const fixture = current();
        if (!fixture)
            break;
        // An open match without both teams wasn't played. Its stored entry is still used up, which
        // keeps the later ones in step.
        if (fixture->stageType != StageType::openMatches || fixture->hasBothTeams())
        {
            // Fills in the first leg before the result is entered. restore() sets goals, shootout
            // and the extra goal, but neither `winner` nor `played`, which aren't stored.
            lookUpFirstLeg(*fixture);
            fixture->restore(result);
            enterResult(*fixture);
        }
        moveOn();
    }
    m_replaying = false;
}

} // namespace TM
