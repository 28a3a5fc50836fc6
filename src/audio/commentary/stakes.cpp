#include "audio/commentary/stakes.h"

#include "audio/commentary/competition.h"
#include "audio/commentary/phrase_slots.h"
#include "audio/commentary/queries.h"
#include "match/line_up/sheet.h"
#include "system/settings.h"

namespace
{

// The best and the worst final place (from 1) that are possible after a result.
struct Places
{
    int best, worst;
};

// The places after the better and the worse of two results: the present one, and the one that the missed goal
// would have brought. A team that is two or more goals behind would have needed more than that goal.
struct Prospects
{
    Places better, worse;
    bool isOneGoalEnough = true;
};

struct Stakes
{
    int slot, team, lead;
    MissedGoal goal;
    const StakesPhrases& phrases;

    void offer(PhraseName phrase) const { COMMENTARY_addCandidate(slot, phrase); }
};

} // namespace

// Returns nothing if such a goal can't change the result, for example because the team leads already.
static std::optional<Prospects> prospectsOf(const Stakes& stakes)
{
    const GroupOutlook places = COMMENTARY_outlookOf(stakes.team);
    const Places win{places.bestIfWin + 1, places.worstIfWin + 1},
        draw{places.bestIfDraw + 1, places.worstIfDraw + 1},
        loss{places.bestIfLoss + 1, places.worstIfLoss + 1};
    if (stakes.lead == 0)
        return stakes.goal == MissedGoal::forTeam ? Prospects{win, draw} : Prospects{draw, loss};
    if (stakes.goal == MissedGoal::forTeam && stakes.lead < 0)
        return Prospects{draw, loss, stakes.lead == -1};
    if (stakes.goal == MissedGoal::againstTeam && stakes.lead == 1)
        return Prospects{win, draw};
    return std::nullopt;
}

static void offerGroupStakes(const Stakes& stakes)
{
    constexpr int kNoPlaces = 99;
    const int places = VAR_getint("OPTIONS/TEAMSTOGOTHROUGH");
    if (places == kNoPlaces)
        return;
    if (COMMENTARY_getWorstPlaceIfBeaten(stakes.team) <= places)
        return stakes.offer(stakes.phrases.groupSurelyThrough);
    if (COMMENTARY_getBestPlaceIfWinning(stakes.team) > places)
        return stakes.offer(stakes.phrases.groupSurelyOut);
    const std::optional<Prospects> prospects = prospectsOf(stakes);
    if (!prospects)
        return;
    const auto& [better, worse, isOneGoalEnough] = *prospects;
    if (isOneGoalEnough && better.worst <= places && worse.worst > places)
        stakes.offer(stakes.phrases.groupThrough);
    else if (better.best <= places && worse.best > places)
        stakes.offer(stakes.phrases.groupOut);
}

// The lead from the first leg isn't mentioned any more once the other team has made it up.
static void offerFirstLeg(const Stakes& stakes)
{
    const int before =
        TEAMSHEET_get(stakes.team).firstLegGoals - TEAMSHEET_get(1 - stakes.team).firstLegGoals;
    const int now = before + stakes.lead;
    if (before == 0)
        stakes.offer(stakes.phrases.levelFirstLeg);
    else if (before < 0 && now < 0)
        stakes.offer(stakes.phrases.behindFirstLeg);
    else if (before > 0 && now > 0)
        stakes.offer(stakes.phrases.aheadFirstLeg);
}

static void offerTieStakes(const Stakes& stakes)
{
    const bool isSecondLeg = COMMENTARY_getLeg() == Leg::second;
    if (match().state.clock.period == kFirstHalf && isSecondLeg)
        return offerFirstLeg(stakes);
    const std::optional<int> needed = COMMENTARY_getGoalsToWinTie(stakes.team);
    if (!needed)
        return;
    const int goals = COMMENTARY_goalsOf(stakes.team), otherGoals = COMMENTARY_goalsOf(1 - stakes.team);
    if (goals == *needed)
        stakes.offer(stakes.phrases.tieGoingThrough);
    else if (goals == *needed - 1)
        stakes.offer(stakes.phrases.tieOneGoalShort);
    else if (goals < *needed)
        stakes.offer(stakes.phrases.tieFar);
    // With one more goal neither team would win the tie, not even by away goals.
    if (isSecondLeg && goals + 1 < *needed &&
        otherGoals < *COMMENTARY_getGoalsToWinTie(1 - stakes.team, goals + 1))
        stakes.offer(stakes.phrases.tieWouldBeLevel);
}

static void offerLeagueStakes(const Stakes& stakes)
{
    const StakesPhrases& phrases = stakes.phrases;
    const int size = TEAMSHEET_get(0).groupSize, position = TEAMSHEET_get(stakes.team).groupPosition,
              relegated = VAR_getint("OPTIONS/NUMRELEGATED");
    const int worst = COMMENTARY_getWorstPlaceIfBeaten(stakes.team),
              best = COMMENTARY_getBestPlaceIfWinning(stakes.team);
    if (worst == 1)
        return stakes.offer(phrases.leagueChampion);
    if (worst == 2 && best == 2)
        return stakes.offer(phrases.leagueSecond);
    if (best == size)
        return stakes.offer(phrases.leagueLast);
    const std::optional<Prospects> prospects = prospectsOf(stakes);
    if (!prospects || !prospects->isOneGoalEnough)
        return;
    const Places &better = prospects->better, &worse = prospects->worse;
    const int firstRelegated = size - relegated + 1;
    const bool isNearBottom = position - 1 > size / 2;
    if (relegated > 0 && isNearBottom && better.worst < firstRelegated && worse.worst >= firstRelegated)
        stakes.offer(phrases.relegation);
    const bool isNearTop = position - 1 <= size / 3;
    if (isNearTop && better.best == 1 && worse.best > 1)
        stakes.offer(phrases.topInReach);
    if (isNearTop && better.best <= 2 && worse.best > 2)
        stakes.offer(phrases.topTwoInReach);
    if (better.worst == 1 && worse.worst > 1)
        stakes.offer(phrases.securesTop);
    else if (better.worst == 2 && worse.worst > 2)
        stakes.offer(phrases.securesTopTwo);
}

void COMMENTARY_offerStakes(int slot, int team, MissedGoal goal, const StakesPhrases& phrases)
{
    const Stakes stakes{slot, team, COMMENTARY_leadOf(team), goal, phrases};
    switch (COMMENTARY_getCompetitionKind())
    {
    case CompetitionStage::friendly:
        return;
    case CompetitionStage::league:
        return offerLeagueStakes(stakes);
    case CompetitionStage::knockout:
        return COMMENTARY_isGroupRound() ? offerGroupStakes(stakes) : offerTieStakes(stakes);
    }
}
