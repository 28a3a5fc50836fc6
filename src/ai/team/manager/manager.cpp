#include "ai/team/manager/manager.h"

#include "ai/team/formation/formation_names.h"
#include "ai/team/formation/formation_pool.h"
#include "ai/team/levels.h"
#include "ai/team/manager/tactical_changes.h"
#include "ai/team/manager/tactics_menu.h"
#include "ai/team/tactics/state.h"
#include "match/ball/predict.h"
#include "match/core/attributes.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/line_up/line_up.h"
#include "match/line_up/substitutions.h"
#include "match/rules/result.h"
#include "system/random.h"
#include "system/settings.h"

namespace
{

// By the team sheet's `attack` and its SheetMentality.
constexpr std::array kSheetStyles{PlayStyle::own, PlayStyle::longBall, PlayStyle::wings};
constexpr std::array kSheetMentalities{Mentality::normal, Mentality::attack, Mentality::contain};

TeamPlan& planOf(int team)
{
    return match().tactics.plans[team];
}

int goalsOf(int team)
{
    return match().statistics.teams[team].goals;
}

int measureStrength(const MatchTeam& team)
{
    using enum Attribute;
    constexpr int perSkillClass = 400;
    int sum = perSkillClass * TEAMSHEET_get(team.index).overallSkill;
    for (const PlayerRef player : team.onPitch())
        if (player->slot > 0)
            for (const Attribute attribute : {tackling, passing, pace, marking, ballControl, awareness})
                sum += PLAYER_getAttribute(*player, attribute);
    return sum;
}

// Chances in percent for a team that is far stronger than its opponents, stronger, about as strong, or
// weaker.
using ChancesByStrength = std::array<int, 4>;
int chanceByStrength(int team, const ChancesByStrength& chances)
{
    const float ratio = TEAMMGR_strengthRatio(team);
    return chances[ratio > 1.5f ? 0 : ratio > 1.2f ? 1 : ratio > 0.8f ? 2 : 3];
}

// In a knock-out round every side throws everything forward, in a single match mostly the stronger one, and
// in a league's other rounds nobody.
bool TEAMMGR_rollAllOut(int team, int lead)
{
    constexpr int hopeless = -3, singleMatchRound = 1, firstKnockOutRound = 6, lastKnockOutRound = 8;
    constexpr ChancesByStrength oneDown{80, 60, 30, 10}, twoDown{60, 30, 10, 0};
    if (lead <= hopeless)
        return false;
    const ChancesByStrength& chances = lead == -1 ? oneDown : twoDown;
    const int round = VAR_getint("OPTIONS/ROUNDTYPE");
    int chance = round >= firstKnockOutRound && round <= lastKnockOutRound ? chances[0] : 0;
    if (!MATCH_hooks.isPartOfSeason() || match().state.gameMode == GameMode::attract ||
        round == singleMatchRound)
        chance = chanceByStrength(team, chances);
    return RAND_percent() < chance;
}

bool TEAMMGR_rollHoldLead(int team, int lead)
{
    constexpr ChancesByStrength oneUp{5, 20, 40, 60}, moreUp{20, 40, 60, 80};
    return RAND_percent() < chanceByStrength(team, lead == 1 ? oneUp : moreUp);
}

MatchSituation situationOf(int team)
{
    // A side that trails chases the match from the first share of it on, and may throw everything forward
    // from the second on. A side that leads defends from the first, and may do nothing else from the second
    // on.
    constexpr std::array whenBehind{0.3f, 0.75f}, whenAhead{0.85f, 0.95f};
    const float played = TEAMMGR_matchFraction();
    const int lead = TEAMMGR_goalDifference(team);
    const auto phase = std::ranges::count_if(lead < 0 ? whenBehind : whenAhead,
                                             [&](float begin) { return played >= begin; });
    return {lead, lead == 0 ? 0 : int(phase)};
}

Mentality chooseMentality(int team, MatchSituation situation)
{
    constexpr int safeLead = 3;
    const auto [lead, phase] = situation;
    if (lead == 0)
        return planOf(team).mentality == Mentality::desperate ? Mentality::attack : Mentality::normal;
    if (phase == 0)
        return Mentality::normal;
    if (lead < 0)
        return phase == 2 && TEAMMGR_rollAllOut(team, lead) ? Mentality::desperate : Mentality::attack;
    if (phase == 1)
        return lead >= safeLead ? Mentality::normal : Mentality::contain;
    return TEAMMGR_rollHoldLead(team, lead) ? Mentality::safe : Mentality::contain;
}

void announceMentality(const MatchTeam& team, Mentality before, Mentality now)
{
    const auto post = [&](CommentaryCue cue) {
        EVENT_post(GameEvent::commentaryCue, CueEvent{int(cue), team.players[0]});
    };
    if (now == Mentality::safe)
        post(CommentaryCue::teamHoldsLead);
    else if (before == Mentality::normal && now == Mentality::attack)
        post(CommentaryCue::teamAttacks);
    else if (before == Mentality::normal && now == Mentality::contain)
        post(CommentaryCue::teamDefends);
}

const FormationData* findFormation(PlayStyle style, Mentality mentality, std::string_view ownName)
{
    if (mentality == Mentality::desperate || mentality == Mentality::safe)
        return FORMATION_findByName(mentality == Mentality::safe ? "5_4_1N" : "2_3_5N");
    const int boldness = int(mentality) - int(Mentality::contain);
    if (style != PlayStyle::own)
        return FORMATION_findByName(std::string(style == PlayStyle::wings ? "Win_" : "Lon_")
                                        .append(ownName.substr(0, 1))
                                        .append(1, "DNA"[boldness]));
    const FormationData* const own =
        FORMATION_findRaw({FORMATION_parseName(ownName).baseName, FormationKind(boldness)});
    if (own || mentality == Mentality::normal)
        return own;
    return FORMATION_findByName(mentality == Mentality::attack ? "4_4_2A" : "4_4_1_1D");
}

// The chances in percent of two outcomes of a roll; the rest is left for the third.
struct RollChances
{
    int first, second;
};
using ChancesByMentality = std::array<RollChances, std::size_t(Mentality::count)>;

template<class Outcome>
Outcome rollSetting(int team, const ChancesByMentality& table, Outcome first, Outcome second, Outcome third)
{
    const RollChances& chances = table[std::size_t(planOf(team).mentality)];
    const int roll = RAND_percent();
    return roll < chances.first ? first : roll < chances.first + chances.second ? second : third;
}

void manageComputerTeam(int team)
{
    constexpr int rollInterval = 2000;
    const int remaining = SUBST_getRemaining(team);
    SUBST_replaceInjured(team);
    if (SUBST_getRemaining(team) < remaining)
        match().tactics.manager.lastReason = SubstitutionReason::injury;
    TEAMMGR_update(team);
    if (match().state.clock.frame % rollInterval == 0)
    {
        TEAMMGR_rollMentalityB(team);
        TEAMMGR_rollFormationStyle(team);
        TEAMMGR_rollMentalityA(team);
    }
    TEAMMGR_updateStrength(team);
}

} // namespace

void TEAMMGR_initTeam(int team)
{
    planOf(team) = {.mentality = TEAMMGR_sheetMentality(team),
                    .style = TEAMMGR_sheetStyle(team),
                    .defenceSetting = TEAMMGR_sheetDefence(team),
                    .strength = measureStrength(match().teams[team])};
    match().tactics.manager = {};
}

void TEAM_updateManagement()
{
    for (const MatchTeam& team : match().teams)
        if (team.humanControllers)
            TEAMMGR_updateHumanTeam(team.index);
        else
            manageComputerTeam(team.index);
}

void TEAMMGR_update(int number)
{
    const MatchTeam& team = match().teams[number];
    TEAMMGR_considerRoutineChange(team);
    // The manager decides when the ball is about to leave the pitch, and once for each situation.
    if (team.playerCount < MatchTeam::kPlayers || !BALL_isFirstPathMarkValid())
        return;
    TeamPlan& plan = planOf(number);
    const MatchSituation situation = situationOf(number);
    if (std::exchange(plan.decidedFor, situation) == situation)
        return;
    const Mentality now = chooseMentality(number, situation), before = std::exchange(plan.mentality, now);
    if (now == before)
        return;
    TEAMMGR_reapplyFormation(number);
    announceMentality(team, before, now);
    TEAMMGR_substituteForMentality(team);
}

void TEAMMGR_updateStrength(int team)
{
    constexpr float greatestRatio = 4, awayFactor = 0.8f, routFrom = 2, routMost = 4;
    const float weight =
        std::min(TEAMMGR_strengthRatio(team), greatestRatio) / greatestRatio * (team == 1 ? awayFactor : 1);
    // A side that is being routed plays better.
    const float deficit = float(goalsOf(1 - team) - goalsOf(team)) / (TEAMMGR_matchFraction() + 0.5f);
    const float boost = 1 + (std::clamp(deficit, routFrom, routMost) - routFrom) / 4;
    DIFFICULTY_setWeight(team, std::clamp(weight * boost, 0.0f, 1.0f));
}

void TEAMMGR_rollMentalityB(int team)
{
    constexpr ChancesByMentality chances{{{0, 50}, {10, 20}, {20, 5}, {40, 0}, {60, 0}}};
    planOf(team).defenceSetting =
        rollSetting(team, chances, DefenceSetting::press, DefenceSetting::standOff, DefenceSetting::normal);
}

void TEAMMGR_rollFormationStyle(int team)
{
    constexpr int wingChances[] = {75, 60, 45, 30, 15};
    TeamPlan& plan = planOf(team);
    const PlayStyle style =
        RAND_percent() < wingChances[int(plan.mentality)] ? PlayStyle::wings : TEAMMGR_sheetStyle(team);
    if (std::exchange(plan.style, style) != style)
        TEAMMGR_reapplyFormation(team);
}

void TEAMMGR_rollMentalityA(int team)
{
    constexpr ChancesByMentality chances{{{5, 10}, {10, 20}, {30, 30}, {40, 40}, {60, 30}}};
    planOf(team).attackSetting =
        rollSetting(team, chances, AttackSetting::bold, AttackSetting::normal, AttackSetting::cautious);
}

void TEAMMGR_applyFormation(PlayStyle style, Mentality mentality, int team)
{
    const std::string_view ownName = FORMATION_fullName(TEAMSHEET_get(team).settings.formationId);
    if (const FormationData* const formation = findFormation(style, mentality, ownName))
    {
        planOf(team).formationStyle = style;
        LINEUP_assignPositions(*formation, match().teams[team]);
    }
}

void TEAMMGR_reapplyFormation(int team)
{
    TEAMMGR_applyFormation(planOf(team).style, planOf(team).mentality, team);
}

void TEAMMGR_playOwnFormation(int team)
{
    planOf(team).formationStyle = PlayStyle::own;
    LINEUP_assignTeamToFormation(match().teams[team]);
}

int TEAMMGR_goalDifference(int team)
{
    const int lead = goalsOf(team) - goalsOf(1 - team);
    if (!RULES_isTieOverTwoLegs())
        return lead;
    const int aggregate = lead + TEAMSHEET_get(team).firstLegGoals - TEAMSHEET_get(1 - team).firstLegGoals;
    const std::array<int, 2> withAwayGoals = RULES_getTieScores();
    return aggregate ? aggregate : std::clamp(withAwayGoals[team] - withAwayGoals[1 - team], -1, 1);
}

float TEAMMGR_strengthRatio(int team)
{
    return float(planOf(team).strength) / float(std::max(planOf(1 - team).strength, 1));
}

float TEAMMGR_matchFraction()
{
    const MatchState& state = match().state;
    return float(state.clock.matchTime) / float(std::max(2 * state.periods[kFirstHalf].length, 1));
}

PlayStyle TEAMMGR_sheetStyle(int team)
{
    const auto number = std::size_t(TEAMSHEET_get(team).settings.attack);
    return number < kSheetStyles.size() ? kSheetStyles[number] : PlayStyle::wings;
}

Mentality TEAMMGR_sheetMentality(int team)
{
    const auto number = std::size_t(TEAMSHEET_get(team).settings.mentality);
    return number < kSheetMentalities.size() ? kSheetMentalities[number] : Mentality::normal;
}

DefenceSetting TEAMMGR_sheetDefence(int team)
{
    return DefenceSetting(
        std::clamp(TEAMSHEET_get(team).settings.withoutBall, 0, int(DefenceSetting::press)));
}

void TEAMMGR_writePlanToSheet(int team)
{
    const TeamPlan& plan = planOf(team);
    const Mentality mentality = std::clamp(plan.mentality, Mentality::contain, Mentality::attack);
    TeamSettings& settings = TEAMSHEET_get(team).settings;
    settings.attack = int(std::ranges::find(kSheetStyles, plan.style) - kSheetStyles.begin());
    settings.mentality =
        SheetMentality(std::ranges::find(kSheetMentalities, mentality) - kSheetMentalities.begin());
    settings.withoutBall = int(plan.defenceSetting);
}
