#include "ai/player/tackle/tackle_events.h"

#include "ai/player/keeper/keeper_moves.h"
#include "match/core/events.h"
#include "match/core/movement.h"

static void postKnockDown(const MatchPlayer& tackler, PlayerRef victim, KnockDown knockDown)
{
    if (knockDown != KnockDown::none && victim)
        EVENT_post(GameEvent::tackleMade, PlayEvent{.player = victim,
                                                    .other = tackler,
                                                    .team = victim->team->index,
                                                    .position = PLAYER_getPosition(*victim)});
}

static void postTackleEnd(ContactEvent contact, KnockDown knockDown, TackleOutcome outcome)
{
    contact.outcome = int(knockDown);
    EVENT_post(GameEvent::tackleFoul, contact);
    contact.outcome = int(outcome);
    EVENT_post(GameEvent::tackleFoulOutcome, contact);
}

void AI_postTackleAttempt(const MatchPlayer& tackler, PlayerRef other, TackleStyle style)
{
    const ContactEvent attempt{.offender = tackler, .victim = other, .outcome = int(style)};
    EVENT_post(GameEvent::tackleWon, attempt);
    EVENT_post(GameEvent::tackleOutcome, attempt);
    if (style == TackleStyle::sliding)
        EVENT_post(GameEvent::tackleMissed, attempt);
    STATS_countPlayerTackle(tackler);
}

void AI_postTackleOutcome(const MatchPlayer& tackler, PlayerRef other, TackleOutcome outcome,
                          KnockDown knockDown)
{
    postKnockDown(tackler, other, knockDown);
    postTackleEnd({.offender = tackler, .victim = other}, knockDown, outcome);
    EVENT_post(GameEvent::advantageOver);
    STATS_recordTackle(tackler, outcome == TackleOutcome::ballWon || match().ball.lastKicker == tackler);
}

void AI_postTackleEscape(const MatchPlayer& tackler, PlayerRef other)
{
    postTackleEnd({.offender = tackler, .victim = other}, KnockDown::none, TackleOutcome::missed);
    EVENT_post(GameEvent::advantageOver);
}

void AI_postFoulEvents(const MatchPlayer& offender, MatchPlayer& victim, bool blatant,
                       std::optional<Injury> injury, KnockDown knockDown)
{
    if (offender.team == victim.team)
        return;
    postKnockDown(offender, victim, knockDown);
    if (injury)
        BODY_injurePlayer(victim, *injury);
    const ContactEvent contact{.offender = offender,
                               .victim = victim,
                               .victimFacing = PLAYER_getFacing(victim),
                               .offenderFacing = PLAYER_angleToBall(offender),
                               .contactValue = STATS_of(victim).foulsSuffered,
                               .tackleKind = int(offender.tackle.attempt),
                               .flagB = blatant};
    postTackleEnd(contact, knockDown, TackleOutcome::missed);
    EVENT_post(GameEvent::foulContact, contact);
}

void AI_postKeeperCatch(const MatchPlayer& player)
{
    const BallState& ball = match().ball;
    EVENT_post(GameEvent::keeperContest, PlayEvent{.player = player,
                                                   .subKind = int(StopKind::atTheFeet),
                                                   .value = int(SaveQuality::good),
                                                   .team = player.team->index,
                                                   .position = ball.position,
                                                   .speed = ball.horizontalSpeed});
}
