#include "ai/team/manager/tactical_changes.h"

#include "ai/team/manager/manager.h"
#include "ai/team/tactics/state.h"
#include "match/core/match.h"
#include "match/line_up/line_up.h"
#include "match/line_up/substitutions.h"
#include "system/random.h"
#include "system/settings.h"

namespace
{

bool& isChangeMade(TacticalChange change)
{
    return match().tactics.manager.changesMade[std::size_t(change)];
}

bool mayMakeChange(const MatchTeam& team, TacticalChange change)
{
    return !isChangeMade(change) && SUBST_getRemaining(team.index) > 0 && VAR_getint("DO_CPU_SUB");
}

enum class Scorers
{
    stayOn,
    mayLeave
};

// Returns the starter of that group who has the lowest count.
PlayerRef findLeastInvolved(const MatchTeam& team, PositionGroup group, int PlayCounts::*count,
                            Scorers scorers)
{
    PlayerRef least;
    for (const PlayerRef player : team.onPitch())
    {
        const bool starter = player->sheetIndex < MatchTeam::kPlayers;
        if (LINEUP_groupOf(player->positionCode) != group || !starter || player->replaced ||
            (scorers == Scorers::stayOn && STATS_of(*player).goals > 0))
            continue;
        if (!least || STATS_of(*player).*count < STATS_of(*least).*count)
            least = player;
    }
    return least;
}

PlayerRef findFirstOfGroup(const MatchTeam& team, PositionGroup group)
{
    for (const PlayerRef player : team.onPitch())
        if (LINEUP_groupOf(player->positionCode) == group)
            return player;
    return nullptr;
}

// Replaces `leaving` by the substitute who plays most like `model`. If there is none, the change stays open.
void makeChange(TacticalChange change, SubstitutionReason reason, PlayerRef leaving, PlayerRef model)
{
    if (!leaving || !model)
        return;
    const int team = leaving->team->index;
    const auto substitute = LINEUP_findSheetPlayerNearPosition(team, model->positionCode);
    if (!substitute || !SUBST_swapPlayers(team, leaving->id, *substitute))
        return;
    leaving->replaced = isChangeMade(change) = true;
    match().tactics.manager.lastReason = reason;
}

void freshenMidfield(const MatchTeam& team)
{
    constexpr int likeForLikePercent = 60, clearLead = 2;
    const PlayerRef leaving =
        findLeastInvolved(team, PositionGroup::midfield, &PlayCounts::passesCompleted, Scorers::stayOn);
    const bool likeForLike =
        TEAMMGR_goalDifference(team.index) < clearLead && RAND_percent() < likeForLikePercent;
    makeChange(TacticalChange::midfield, SubstitutionReason::attacking, leaving,
               likeForLike ? leaving : findFirstOfGroup(team, PositionGroup::attack));
}

void changeLikeForLike(const MatchTeam& team)
{
    constexpr int allLeft = 3;
    const int percent = SUBST_getRemaining(team.index) < allLeft ? 4 : 8;
    if (RAND_percent() > percent)
        return;
    const PlayerRef leaving =
        findLeastInvolved(team, PositionGroup::midfield, &PlayCounts::passesCompleted, Scorers::mayLeave);
    makeChange(TacticalChange::likeForLike, SubstitutionReason::likeForLike, leaving, leaving);
}

} // namespace

void TEAMMGR_considerRoutineChange(const MatchTeam& team)
{
    constexpr int interval = 1200;
    constexpr float freshenFrom = 0.6f, likeForLikeFrom = 0.7f, likeForLikeUntil = 0.8f; // of the match
    if (match().state.clock.frame % interval != 0)
        return;
    const Mentality mentality = match().tactics.plans[team.index].mentality;
    const float played = TEAMMGR_matchFraction();
    if (mentality == Mentality::attack && played > freshenFrom &&
        mayMakeChange(team, TacticalChange::midfield))
        freshenMidfield(team);
    else if (mentality == Mentality::normal && played > likeForLikeFrom && played < likeForLikeUntil &&
             mayMakeChange(team, TacticalChange::likeForLike))
        changeLikeForLike(team);
}

void TEAMMGR_substituteForMentality(const MatchTeam& team)
{
    const Mentality mentality = match().tactics.plans[team.index].mentality;
    if (mentality == Mentality::desperate && mayMakeChange(team, TacticalChange::attacking))
        makeChange(TacticalChange::attacking, SubstitutionReason::attacking,
                   findLeastInvolved(team, PositionGroup::defence, &PlayCounts::tackles, Scorers::mayLeave),
                   findFirstOfGroup(team, PositionGroup::attack));
    else if (mentality == Mentality::safe && mayMakeChange(team, TacticalChange::defensive))
        makeChange(TacticalChange::defensive, SubstitutionReason::defensive,
                   findLeastInvolved(team, PositionGroup::attack, &PlayCounts::shots, Scorers::stayOn),
                   findFirstOfGroup(team, PositionGroup::defence));
}
