#include "match/officials/foul_call.h"

#include "match/control/stick_run.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/core/player_frame.h"
#include "match/flow/screens.h"
#include "match/flow/tracker.h"
#include "match/line_up/line_up.h"
#include "match/officials/referee.h"
#include "match/officials/referee_movement.h"
#include "match/officials/signals.h"
#include "match/rules/clock.h"
#include "match/rules/offside_call.h"
#include "match/rules/state.h"

// He faces the touch line on the ball's side and points at the offender's goal.
static void pointTheWay(const MatchPlayer& offender)
{
    const bool facesPlusX = match().ball.position.x > REFEREE_getPosition().x;
    const bool leftArm = facesPlusX == (offender.team->defendedEnd == 0);
    OFFICIAL_playSignal(ACTOR_ofReferee(), "REF_FOULCALL", facesPlusX ? 0.25f : -0.25f, leftArm);
}

static void recordCard(const MatchPlayer& offender, Card card, bool secondYellow)
{
    STATS_recordBooking(offender, card == Card::red, secondYellow);
    STATS_setCard(offender, card);
}

// A second yellow card counts as a red one as well.
static CardShown showCard(const MatchPlayer& offender, Card card)
{
    const bool secondYellow = card == Card::yellow && STATS_hasCard(offender);
    match().state.teamFoulHeat[offender.team->index] = 0;
    recordCard(offender, card, false);
    if (secondYellow)
        recordCard(offender, Card::red, true);
    return secondYellow ? CardShown::secondYellow : card == Card::red ? CardShown::red : CardShown::yellow;
}

static CardShown punish(FoulRecord& foul)
{
    // An offender whose second yellow card was owed until this stoppage has just been shown it.
    const CardShown shown = !foul.card                        ? CardShown::none
                            : STATS_isSentOff(*foul.offender) ? CardShown::secondYellow
                                                              : showCard(*foul.offender, *foul.card);
    foul.secondYellow = shown == CardShown::secondYellow;
    if (foul.secondYellow)
        foul.card = Card::red;
    return shown;
}

void REFEREE_showOwedCard()
{
    const auto [offender, id] = std::exchange(match().referee.owedCard, {});
    if (!offender || offender->id != id || offender->slot >= offender->team->playerCount ||
        STATS_isSentOff(*offender))
        return;
    showCard(*offender, Card::yellow);
    FLOW_showPopup(Popup::card, {offender->team->index, id});
}

static void whistleFoul()
{
    MatchState& state = match().state;
    FoulRecord& foul = match().foul;
    RULES_setPlayState(state.restartTeam, PlayState::foulCalled);
    pointTheWay(*foul.offender);
    const CardShown card = punish(foul);
    state.restartTarget = foul.victim;
    EVENT_post(GameEvent::foulWhistle);
    EVENT_post(GameEvent::foulCalled, CardEvent{card, foul.offender->team->index});
    state.flags &= ~kMatchRefereeBusy;
}

void REFEREE_callFoul()
{
    constexpr int lastStep = 2; // listeners get two frames between the whistle and the outcome
    RefereeState& referee = match().referee;
    const FoulRecord& foul = match().foul;
    if (referee.step < lastStep)
    {
        if (referee.step == 0)
            whistleFoul();
        return REFEREE_nextStep();
    }
    REFEREE_endBehaviour();
    EVENT_post(foul.injuredVictim() && !foul.card ? GameEvent::foulCallDoneWithInjury
                                                  : GameEvent::foulCallDone);
    if (MATCHTRACK_getFoulCardClass() != FoulClass::plain)
        EVENT_post(GameEvent::refereeDone);
}

void REFEREE_callOffside()
{
    if (match().referee.frames == 0)
        return;
    const MatchPlayer& offender = *match().foul.offender;
    REFEREE_endBehaviour();
    RULES_setPlayState(match().state.restartTeam, PlayState::offsideCalled);
    const bool inArea =
        FIELD_isInPenaltyArea(PLAYER_getPosition(offender), offender.team->opponent->defendedEnd);
    RULES_postOffsideCue(inArea ? OffsideCue::calledInArea : OffsideCue::called, offender);
    match().state.restartTarget = offender;
    REFEREE_setRestartTarget(PlayState::stoppage);
    EVENT_post(
        GameEvent::playStopped,
        PlayEvent{.player = offender, .team = offender.team->index, .position = REFEREE_getPosition()});
}

PlayerRef REFEREE_findSentOff()
{
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
            if (STATS_isSentOff(*player))
                return player;
    return nullptr;
}

void REFEREE_sendOff()
{
    MatchPlayer& offender = *REFEREE_findSentOff();
    REFEREE_endBehaviour();
    if (offender.controller)
        CONTROL_pickNextPlayer(offender);
    if (LINEUP_removePlayer(*offender.team, offender))
        return PLAYER_parkOffPitch(offender);
    STATS_awardForfeit(offender.team->index);
    EVENT_post(GameEvent::periodOver);
}
