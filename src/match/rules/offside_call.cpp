#include "match/rules/offside_call.h"

#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/core/movement.h"
#include "match/officials/referee.h"
#include "match/rules/offside.h"
#include "match/rules/state.h"

void RULES_clearOffsideSnapshot()
{
    match().offside.count = 0;
    for (MatchTeam& team : match().teams)
        team.offsideRegistered = false;
}

static const OffsideSnapshot::Entry* findOffsideEntry(const MatchPlayer& player)
{
    const OffsideSnapshot& snapshot = match().offside;
    if (player.team->offsideRegistered)
        for (const OffsideSnapshot::Entry& entry : std::span(snapshot.entries).first(snapshot.count))
            if (entry.player == player)
                return &entry;
    return nullptr;
}

bool RULES_wasOffsideAtPass(const MatchPlayer& player)
{
    return findOffsideEntry(player);
}

// Whoever gets the ball directly from one of these restarts is not offside.
static bool isFromRestartWithoutOffside(const MatchPlayer& passer)
{
    const MatchState& state = match().state;
    const PlayState restart = state.restartKind;
    return state.restartPlayer == passer &&
           (restart == PlayState::goalKick || restart == PlayState::cornerKick ||
            restart == PlayState::throwIn);
}

// Returns whether a team-mate can be offside when he gets this pass. After a throw-in nobody can until the
// match's countdown has ended.
static bool canPassLeadToOffside(const MatchPlayer& passer)
{
    const MatchState& state = match().state;
    const PlayState play = state.playState;
    const bool inPlay =
        play == PlayState::open || (play < PlayState::shootoutKick && play != PlayState::penaltyKick);
    if (!inPlay || state.clock.countdown > 0 || !RULES_isOffsideOn() || isFromRestartWithoutOffside(passer))
        return false;
    const PlayerRef foremost = passer.team->mostAdvancedOutfield;
    return foremost && foremost != passer && foremost != state.restartPlayer &&
           !FIELD_isInHalf(passer.team->defendedEnd, PLAYER_getPosition(*foremost).z);
}

void RULES_takeOffsideSnapshot(const MatchPlayer& passer)
{
    constexpr float benefitOfDoubt = 32;
    OffsideSnapshot& snapshot = match().offside;
    // A keeper's save does not put the attackers onside.
    if (passer.task != Task::keeperStepToTarget)
        RULES_clearOffsideSnapshot();
    if (!canPassLeadToOffside(passer))
        return;
    MatchTeam& team = *passer.team;
    for (const PlayerRef player : team.onPitch())
    {
        const float depth = PLAYER_offsideDepth(*player);
        if (depth <= 0 || player == passer || snapshot.count == int(snapshot.entries.size()))
            continue;
        snapshot.entries[snapshot.count++] = {player, depth < benefitOfDoubt, PLAYER_getPosition(*player)};
        snapshot.defenderZ = PLAYER_getPosition(*team.opponent->deepestOutfield).z;
        snapshot.frame = match().state.clock.frame;
        team.offsideRegistered = true;
    }
    if (team.offsideRegistered)
        EVENT_post(GameEvent::offsideSnapshot);
}

void RULES_postOffsideCue(OffsideCue cue, const MatchPlayer& player)
{
    EVENT_post(GameEvent::commentaryCue, CueEvent{int(cue), player});
}

static void RULES_callOffside(Vector3 position, const MatchPlayer& offender)
{
    MatchState& state = match().state;
    RefereeState& referee = match().referee;
    referee.lastOffside = match().foul = {.offence = Offence::offside,
                                          .frame = match().offside.frame,
                                          .position = FIELD_clampToPitch({position.x, 0, position.z}),
                                          .offender = offender,
                                          .offenderController = offender.controller};
    referee.setPlay = false;
    state.restartTeam = offender.team->opponent->index;
    state.restartKind = PlayState::freeKick;
    state.clock.flags |= kClockStoppage;
    STATS_countOffside(offender);
    REFEREE_setBehaviour(RefereeBehaviour::callOffside);
}

void RULES_judgeOffside(const MatchPlayer& receiver)
{
    constexpr float cameBack = -80; // who has returned so far onside is let off
    if (receiver.team->offsideRegistered)
    {
        const OffsideSnapshot::Entry* entry = findOffsideEntry(receiver);
        const float depth = PLAYER_offsideDepth(receiver);
        const bool caught = entry && depth > cameBack;
        if (caught && !entry->near)
            RULES_callOffside(entry->position, receiver);
        else if (caught || depth > 0)
            RULES_postOffsideCue(OffsideCue::notCalled, receiver);
    }
    RULES_clearOffsideSnapshot();
}
