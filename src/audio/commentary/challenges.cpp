#include "audio/commentary/challenges.h"

#include "audio/commentary/director.h"
#include "audio/commentary/fouls.h"
#include "audio/commentary/phrase_slots.h"
#include "audio/commentary/queries.h"
#include "audio/commentary/run_of_play.h"
#include "audio/commentary/state.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "match/flow/tracker.h"
#include "match/rules/offside_call.h"
#include "system/settings.h"

// --- the record

static void beginChallenge(const ContactEvent& attempt)
{
    ChallengeMemory& memory = commentary().challenges;
    const PlayerRef challenged = attempt.victim;
    memory.lastChallenge.set();
    memory.last = {.challenger = attempt.offender,
                   .challenged = challenged,
                   .hadBall = challenged && match().ball.possessor == challenged,
                   .unavailable = challenged && challenged->flags & kPlayerUnavailable};
    commentary().possession.robbedKeeper = commentary().possession.wonTackle = nullptr;
}

static void noteSeverity(const ContactEvent& contact)
{
    ChallengeMemory& memory = commentary().challenges;
    if (!contact.victim || contact.victim != memory.last.challenged)
        return;
    const auto severity = KnockDown(contact.outcome);
    const bool injuriesHappen = VAR_getint("OPTIONS/INJURIES") != 0;
    memory.last.severity = severity == KnockDown::injury && !injuriesHappen ? KnockDown::fall : severity;
    memory.heavy += severity >= KnockDown::fall;
    memory.injuries += memory.last.severity == KnockDown::injury && !memory.last.unavailable;
}

static bool hasEnded(const Challenge& challenge)
{
    return challenge.result == TackleOutcome::moveEnded || challenge.result == TackleOutcome::ballWon;
}

static void noteCall(CardShown card)
{
    ChallengeMemory& memory = commentary().challenges;
    commentary().possession.streak = commentary().possession.passes = 0;
    if (std::exchange(memory.foulCalled, true))
        return;
    memory.last.card = card;
    memory.last.decided |= bool(memory.last.challenged);
}

static void judgeChallenge()
{
    constexpr int kDelay = 25;
    Challenge& challenge = commentary().challenges.last;
    challenge.card = {};
    COMMENTARY_addTimer(COMMENTARY_sayAdvantage, kDelay);
    if (hasEnded(challenge))
        COMMENTARY_clearAttack();
}

void COMMENTARY_onChallengeEvent(GameEvent event, const EventPayload& payload)
{
    Challenge& challenge = commentary().challenges.last;
    const ContactEvent contact = EVENT_read<ContactEvent>(payload);
    switch (event)
    {
    case GameEvent::tackleWon:
        return beginChallenge(contact);
    case GameEvent::tackleOutcome:
        challenge.style = TackleStyle(contact.outcome);
        return;
    case GameEvent::tackleFoul:
        return noteSeverity(contact);
    case GameEvent::tackleFoulOutcome:
        challenge.result = TackleOutcome(contact.outcome);
        if (hasEnded(challenge))
            commentary().kicks.lastKicker = nullptr;
        return;
    case GameEvent::foulFromBehind:
        challenge.fromBehind = true;
        return;
    case GameEvent::advantageWatched:
        challenge.decided |= challenge.challenger && challenge.challenged;
        return;
    case GameEvent::advantageOver:
        return judgeChallenge();
    case GameEvent::foulCalled:
        return noteCall(EVENT_read<CardEvent>(payload).card);
    case GameEvent::foulCallDone:
    case GameEvent::foulCallDoneWithInjury:
        COMMENTARY_sayFoulCall();
        return COMMENTARY_clearAttack();
    case GameEvent::fellHard:
        if (!FIELD_isInAnyPenaltyArea(match().ball.position) && !match().tracker.involvement.active)
            COMMENTARY_say("kick.playersCollide");
        return;
    default:
        return;
    }
}

void COMMENTARY_resetChallenge()
{
    ChallengeMemory& memory = commentary().challenges;
    memory = {.heavy = memory.heavy, .injuries = memory.injuries};
}

// --- the cues

static bool isShortOfAttack(PlayerRef player)
{
    return player && PLAYER_getThird(*player) != Third::attacking;
}

// Speaks about a change of tactics that the computer's manager has made. The cue names that side's
// goalkeeper.
static void sayTactics(const CueEvent& cue)
{
    // The manager decides while the ball is going out, when usually nobody has it any more.
    const BallState& ball = match().ball;
    const PlayerRef player = ball.possessor ? ball.possessor : ball.lastKicker;
    if (!isShortOfAttack(player) || !cue.player || player->team != cue.player->team)
        return;
    if (cue.code == int(CommentaryCue::teamHoldsLead)) // which happens in the last minutes only
        COMMENTARY_say("tactics.holdsLead");
    else if (!COMMENTARY_isLateInMatch())
        COMMENTARY_say(cue.code == int(CommentaryCue::teamAttacks) ? PhraseName("tactics.attacks")
                                                                   : PhraseName("tactics.defends"));
}

static void sayNearMissReplay()
{
    constexpr float kOverBar = 48, kBeyondPost = 64;
    const Vector3 ball = match().ball.position;
    const float across = std::fabs(ball.x);
    if (match().tracker.phase == PlayPhase::penalty || COMMENTARY_isShootout() ||
        ball.y > PitchModel::kCrossbarHeight + kOverBar ||
        across > PitchModel::kGoalMouthHalfWidth + kBeyondPost ||
        (ball.y > PitchModel::kCrossbarHeight && across > PitchModel::kGoalMouthHalfWidth))
        return;
    COMMENTARY_say("replay.nearMiss");
}

static void announceHighlights()
{
    constexpr int kSilentModes[] = {36, 37}; // OPTIONS/GAMEMODE
    ChallengeMemory& memory = commentary().challenges;
    if (match().state.clock.period == kFirstHalf)
    {
        if (match().state.flags & kMatchRefereeBusy && !std::exchange(memory.toldFirstHalfHighlights, true))
            COMMENTARY_say("halfTimeSummary.highlightsFollow");
        return;
    }
    if (!commentary().story.saidMatchEnd || std::exchange(memory.toldMatchHighlights, true))
        return;
    COMMENTARY_say("verdict.highlightsFollow");
    if (std::ranges::find(kSilentModes, VAR_getint("OPTIONS/GAMEMODE")) == std::end(kSilentModes))
        COMMENTARY_say("highlights.follow");
}

static void clearPasses()
{
    commentary().possession.streak = commentary().possession.passes = 0;
}

static void sayOffside(PlayerRef offender)
{
    constexpr float kFar = 352, kNarrow = 240;
    clearPasses();
    if (match().ball.ballFlags & kBallOutFromNet)
        return COMMENTARY_say("foul.offsideBallInNet");
    const PlayerRef nearest =
        offender ? TEAM_findNearestPlayer(offender->team->opponent->index, match().ball.position)
                 : PlayerRef();
    if (nearest && PLAYER_getThird(*offender) == Third::attacking)
    {
        const float distance =
            MATCHMATH_octagonalDistance(PLAYER_getPosition(*offender), PLAYER_getPosition(*nearest));
        if (distance > kFar)
            return COMMENTARY_say("foul.offsideFar");
        if (distance < kNarrow)
            return COMMENTARY_say("foul.offsideNarrow");
    }
    COMMENTARY_say("foul.offside");
}

void COMMENTARY_onRefereeSignal(const CueEvent& cue)
{
    constexpr int kBuildUp = 16;
    const PlayerRef holder = match().ball.possessor;
    switch (cue.code)
    {
    case kBuildUp:
        if (isShortOfAttack(holder))
            COMMENTARY_say("buildUp.patient");
        return;
    case int(CommentaryCue::teamAttacks):
    case int(CommentaryCue::teamDefends):
    case int(CommentaryCue::teamHoldsLead):
        return sayTactics(cue);
    case int(CommentaryCue::foulReplay):
        return COMMENTARY_say("replay.foul");
    case int(CommentaryCue::offsideReplay):
        return COMMENTARY_say("replay.offside");
    case int(CommentaryCue::saveReplay):
        return COMMENTARY_say("replay.save");
    case int(CommentaryCue::nearMissReplay):
        return sayNearMissReplay();
    case int(CommentaryCue::highlightsPlay):
        return announceHighlights();
    case int(OffsideCue::calledInArea):
        clearPasses();
        return COMMENTARY_say(match().ball.ballFlags & kBallOutFromNet ? PhraseName("foul.offsideBallInNet")
                                                                       : PhraseName("foul.offsideInBox"));
    case int(OffsideCue::called):
        return sayOffside(cue.player);
    case int(OffsideCue::notCalled):
        if (!holder || !holder->isKeeper())
            COMMENTARY_say("foul.onside");
        return;
    default:
        return;
    }
}
