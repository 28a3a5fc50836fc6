#include "match/line_up/substitutions.h"

#include "ai/team/manager/manager.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/line_up/line_up.h"
#include "match/line_up/sheet.h"
#include "match/rules/state.h"
#include "system/random.h"
#include "system/settings.h"

void SUBST_reset()
{
    match().substitutions = {};
}

// Tells whether a shoot-out runs, or is the next thing that follows.
static bool isShootoutDue()
{
    const MatchState& state = match().state;
    return match().referee.shootout || (state.clock.flags & kClockPeriodOver && state.nextPeriod < kPeriods &&
                                        state.periods[state.nextPeriod].kind == PeriodKind::shootout);
}

int SUBST_getRemaining(int team)
{
    return isShootoutDue() ? 0 : match().substitutions.remaining[team];
}

bool SUBST_hasPending()
{
    return std::ranges::any_of(match().substitutions.records, &SwapRecord::inUse);
}

SwapRecord* SUBST_findFreeRecord()
{
    auto& records = match().substitutions.records;
    const auto record = std::ranges::find(records, false, &SwapRecord::inUse);
    return record == records.end() ? nullptr : &*record;
}

SwapRecord* SUBST_findSwap(int team, int id)
{
    for (SwapRecord& record : match().substitutions.records)
        if (record.inUse && record.team == team && (record.outId == id || record.inId == id))
            return &record;
    return nullptr;
}

std::optional<int> SUBST_getSwapPartner(int team, int id)
{
    const SwapRecord* record = SUBST_findSwap(team, id);
    if (!record)
        return {};
    return record->outId == id ? record->inId : record->outId;
}

bool SUBST_isSwapPair(int team, int firstId, int secondId)
{
    return SUBST_getSwapPartner(team, firstId) == secondId;
}

bool SUBST_isUnavailableUnswapped(int id, int team)
{
    return TEAMSHEET_findById(team, id).unavailable && !SUBST_findSwap(team, id);
}

static void exchangePositions(MatchPlayer& first, MatchPlayer& second)
{
    std::swap(first.positionCode, second.positionCode);
    std::swap(first.formationSlot, second.formationSlot);
    if (first.slot == 0 || second.slot == 0) // formations always give the goal to the first in the list
    {
        auto& players = first.team->players;
        std::swap(players[first.slot], players[second.slot]);
        std::swap(first.slot, second.slot);
        if (first.team->sheetGoalkeeper)
            first.team->sheetGoalkeeper = players[0];
    }
    for (const MatchPlayer* player : {&first, &second})
        TEAMSHEET_setMark(player->team->index, player->id, player->positionCode);
}

bool SUBST_canComeOn(int team, int id)
{
    const TeamSheetPlayer& record = TEAMSHEET_get(team).players[TEAMSHEET_findIndexById(team, id)];
    return record.playerId == id && !record.unavailable && LINEUP_isOnBench(TEAMSHEET_getRoleCode(team, id));
}

static bool noteSubstitution(int team, int outId, int inId)
{
    SwapRecord* const record = SUBST_findFreeRecord();
    if (!record || SUBST_getRemaining(team) <= 0 || SUBST_findSwap(team, outId) ||
        !SUBST_canComeOn(team, inId))
        return false;
    *record = {.inUse = true, .team = team, .outId = outId, .inId = inId};
    match().substitutions.remaining[team]--;
    for (const int id : {outId, inId})
        TEAMSHEET_setUnavailable(team, id, true);
    return true;
}

bool SUBST_swapPlayers(int team, int firstId, int secondId)
{
    const PlayerRef first = LINEUP_findOnPitch(team, firstId), second = LINEUP_findOnPitch(team, secondId);
    if (first && second)
    {
        exchangePositions(*first, *second);
        return true;
    }
    return first ? noteSubstitution(team, firstId, secondId)
                 : second && noteSubstitution(team, secondId, firstId);
}

int SUBST_cancelSwap(int id, int team)
{
    SwapRecord* const record = SUBST_findSwap(team, id);
    if (!record)
        return 0;
    for (const int involved : {record->outId, record->inId})
        TEAMSHEET_setUnavailable(team, involved, false);
    *record = {};
    return ++match().substitutions.remaining[team];
}

void SUBST_replaceInjured(int team)
{
    for (const PlayerRef player : match().teams[team].onPitch())
        if (player->flags & kPlayerUnavailable && !player->replaced && SUBST_getRemaining(team) > 0)
            if (const auto substitute = LINEUP_findSheetPlayerNearPosition(team, player->positionCode))
                player->replaced = SUBST_swapPlayers(team, player->id, *substitute);
}

static SwapReaction rollReaction(const MatchPlayer& leaving)
{
    // Out of 100. People see the reactions of their own players more often.
    const bool human = leaving.team->humanControllers;
    const int protests = human ? 37 : 7, reacts = human ? 75 : 15;
    const int roll = RAND_next16() % 100;
    const bool injured = leaving.flags & kPlayerUnavailable;
    return roll < protests && !injured ? SwapReaction::protest
           : roll < reacts             ? SwapReaction::farewell
                                       : SwapReaction::none;
}

void SUBST_rollReactions()
{
    match().substitutions.considered = true;
    for (SwapRecord& record : match().substitutions.records)
        if (const PlayerRef leaving = record.inUse ? LINEUP_findOnPitch(record.team, record.outId) : nullptr)
            record.reaction = rollReaction(*leaving);
        else
            record = {};
}

static void performSwap(SwapRecord& record, MatchPlayer& leaving)
{
    const PlayEvent about{.player = leaving, .team = record.team};
    if (record.reaction == SwapReaction::protest && !std::exchange(record.delayed, true))
        return EVENT_post(GameEvent::substitutionReaction1, about);
    EVENT_post(GameEvent::substitutionAnnounced, about); // not earlier: whoever protests plays on for a while
    if (record.reaction != SwapReaction::none)
        EVENT_post(GameEvent::substitutionReaction2, about);
    const SwapRecord swap = std::exchange(record, {});
    LINEUP_substitute(swap.team, swap.outId, swap.inId);
    if (!match().teams[swap.team].humanControllers)
        TEAMMGR_reapplyFormation(swap.team);
}

void SUBST_performPending()
{
    if (VAR_getint("DEMO_MODE"))
        return;
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
            if (STATS_isSentOff(*player))
                SUBST_cancelSwap(player->id, team.index);
    for (SwapRecord& record : match().substitutions.records)
        if (const PlayerRef leaving = record.inUse ? LINEUP_findOnPitch(record.team, record.outId) : nullptr)
            performSwap(record, *leaving);
        else
            record = {};
}

void SUBST_performAtStoppage()
{
    if (match().referee.shootout || match().substitutions.considered || !SUBST_hasPending())
        return;
    SUBST_rollReactions();
    SUBST_performPending();
}

void SUBST_performAtPeriodStart()
{
    for (SwapRecord& record : match().substitutions.records)
        record.reaction = SwapReaction::none;
    SUBST_performPending();
}
