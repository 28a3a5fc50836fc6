#include "tm/modes/custom.h"

#include "system/print.h"
#include "system/settings.h"
#include "tm/control/control.h"
#include "tm/control/team_select.h"

namespace TM
{

namespace
{

// The kinds of stages for which there are scripts.
enum class StageKind
{
    league,
    groups,
    draw, // decides the order of the teams before a cup
    cup   // one round of a cup, up to the final
};

struct Stage
{
    StageKind kind;
    int teams, legs, script;
};
constexpr Stage kStages[] = {
    {StageKind::league, 4, 1, 4},   {StageKind::league, 10, 1, 5},  {StageKind::league, 20, 1, 6},
    {StageKind::league, 4, 2, 7},   {StageKind::league, 10, 2, 8},  {StageKind::league, 20, 2, 9},
    {StageKind::groups, 32, 1, 10}, {StageKind::groups, 16, 1, 11}, {StageKind::groups, 8, 1, 12},
    {StageKind::groups, 4, 1, 13},  {StageKind::groups, 32, 2, 14}, {StageKind::groups, 16, 2, 15},
    {StageKind::groups, 8, 2, 16},  {StageKind::groups, 4, 2, 17},  {StageKind::draw, 32, 1, 0},
    {StageKind::draw, 16, 1, 1},    {StageKind::draw, 8, 1, 2},     {StageKind::draw, 4, 1, 3},
    {StageKind::cup, 32, 1, 18},    {StageKind::cup, 16, 1, 19},    {StageKind::cup, 8, 1, 20},
    {StageKind::cup, 4, 1, 21},     {StageKind::cup, 32, 2, 22},    {StageKind::cup, 16, 2, 23},
    {StageKind::cup, 8, 2, 24},     {StageKind::cup, 4, 2, 25},     {StageKind::cup, 2, 1, 26},
    {StageKind::cup, 2, 2, 27}};
constexpr int kFixedFormatScript = 28, kFixedFormatTeams = 16;
constexpr std::size_t kMostTeams = 32;

std::optional<int> scriptOf(StageKind kind, int teams, int legs)
{
    for (const Stage& stage : kStages)
        if (stage.kind == kind && stage.teams == teams && (stage.legs == legs || kind == StageKind::draw))
            return stage.script;
    return {};
}

} // namespace

Custom& Custom::get()
{
    static Custom tournament;
    return tournament;
}

void Custom::destroy()
{
    get() = {};
}

void Custom::setFormat(CustomFormat format, int groupLegs, int knockoutLegs, int finalLegs)
{
    m_format = format;
    m_groupLegs = groupLegs;
    m_knockoutLegs = knockoutLegs;
    m_finalLegs = finalLegs;
}

void Custom::setTeams(std::span<const int> ids)
{
    const auto taken = ids.first(std::min(ids.size(), kMostTeams));
    m_teams.assign(taken.begin(), taken.end());
}

void Custom::setUserTeams(std::span<const int> ids)
{
    const auto taken = ids.first(std::min(ids.size(), TmControlImpl::kMostUserTeams));
    m_userTeams.assign(taken.begin(), taken.end());
}

void Custom::setEtFormat(int format)
{
    VAR_setint("CUSTOM/ETFORMAT", format);
}

void Custom::setAwayGoalRule(bool counts)
{
    VAR_setint("OPTIONS/AWAY_GOAL_RULE", counts);
}

void Custom::forgetRules()
{
    VAR_setint("CUSTOM/ETFORMAT", 0);
    VAR_setint("OPTIONS/AWAY_GOAL_RULE", 0);
}

std::vector<int> Custom::buildStageList() const
{
    constexpr int finalists = 2, smallestGroups = 4;
    const int teams = int(m_teams.size());
    std::vector<int> scripts;
    const auto add = [&](StageKind kind, int size, int legs)
    {
        const auto script = scriptOf(kind, size, legs);
        if (script)
            scripts.push_back(*script);
        return script.has_value();
    };
    switch (m_format)
    {
    case CustomFormat::league:
        add(StageKind::league, teams, m_groupLegs);
        return scripts;
    case CustomFormat::fixed:
        return teams == kFixedFormatTeams ? std::vector{kFixedFormatScript} : std::vector<int>();
    case CustomFormat::knockout:
        if (!add(StageKind::draw, teams, 1))
            return {};
        break;
    case CustomFormat::groups:
        if (!add(StageKind::groups, teams, m_groupLegs))
            return {};
        break;
    case CustomFormat::none:
        return {};
    }
    int left = m_format == CustomFormat::groups ? (teams == smallestGroups ? finalists : teams / 2) : teams;
    for (; left >= finalists; left /= 2)
        if (!add(StageKind::cup, left, left == finalists ? m_finalLegs : m_knockoutLegs))
            return {};
    return scripts;
}

void Custom::fillTeamSelect() const
{
    constexpr std::size_t groupSize = 4;
    TeamSelect& selection = TeamSelect::get();
    if (m_format != CustomFormat::groups && m_format != CustomFormat::fixed)
        return selection.setGroup(0, 0, m_teams);
    for (std::size_t group = 0; (group + 1) * groupSize <= m_teams.size(); group++)
        selection.setGroup(group, 0, std::span(m_teams).subspan(group * groupSize, groupSize));
}

bool Custom::start()
{
    CompetitionControl& control = CompetitionControl::get();
    const std::vector<int> scripts = buildStageList();
    if (scripts.empty())
    {
        PRINT_message("Custom::start - no tournament of that kind takes %zu teams\n", m_teams.size());
        return false;
    }
    const int extraTime = VAR_getint("CUSTOM/ETFORMAT"), awayGoals = VAR_getint("OPTIONS/AWAY_GOAL_RULE");
    if (!control.makeWay("custom"))
        return false;
    setEtFormat(extraTime); // set here because the end of the last tournament has reset it
    setAwayGoalRule(awayGoals != 0);
    TmControlImpl& definition = control.definition();
    definition.customOptions = {extraTime,   awayGoals,     m_groupLegs,        m_knockoutLegs,
                                m_finalLegs, int(m_format), int(m_teams.size())};
    fillTeamSelect();
    return control.start(kCustomKey, m_userTeams);
}

} // namespace TM
