#include "match/rules/fouls.h"

#include "ai/player/keeper/keeper_state.h"
#include "ai/player/receive/chances.h"
#include "ai/player/tackle/tackle_move.h"
#include "ai/team/decide/snapshot.h"
#include "geom2d/measure.h"
#include "match/ball/predict.h"
#include "match/core/actors.h"
#include "match/core/match.h"
#include "match/flow/screens.h"
#include "match/officials/referee.h"
#include "match/pitch/zones.h"
#include "match/rules/offside_call.h"
#include "match/rules/state.h"
#include "system/random.h"
#include "system/settings.h"

namespace
{

// REFEREE_STRICTNESS.
enum class Strictness
{
    normal = 0,
    lenient = 1, // shows no cards
    strict = 2   // every contact is a foul
};

// The angle between two players' facings is 0 for a tackle from behind and 0.5 turns face to face.
struct FoulAngles
{
    float card, playOn; // a card is considered up to the one; beyond the other it is no foul
};

Strictness refereeStrictness()
{
    return Strictness(VAR_getint("REFEREE_STRICTNESS"));
}

FoulAngles foulAngles()
{
    return refereeStrictness() == Strictness::strict ? FoulAngles{0.5f, 0.5f}
                                                     : FoulAngles{0.19791667f, 0.20833333f};
}

} // namespace

void RULES_clearFoul()
{
    FoulRecord& foul = match().foul;
    foul.offender = foul.victim = foul.injured = nullptr;
}

void RULES_resetFouls()
{
    RULES_clearOffsideSnapshot();
    RULES_clearFoul();
}

bool RULES_isInAttackingZone(const MatchPlayer& player, Vector3 point)
{
    return FIELD_getThird(player.team->defendedEnd, point.z) == Third::attacking;
}

// A victim who has turned since the contact is judged by how the two face now.
static float RULES_contactAngle(const ContactEvent& contact)
{
    constexpr float turned = 1.0f / 12;
    const float victimFacing = PLAYER_getFacing(*contact.victim);
    if (MATCHMATH_absWrapTurn(victimFacing - contact.victimFacing) > turned)
        return MATCHMATH_absWrapTurn(victimFacing - PLAYER_getFacing(*contact.offender));
    return MATCHMATH_absWrapTurn(contact.victimFacing - contact.offenderFacing);
}

static Offence RULES_offenceClass(const MatchPlayer& offender)
{
    const TackleMove move = TACKLE_getMove(offender);
    switch (move.kind)
    {
    case TackleMoveKind::standing:
        return move.hard ? Offence::hardStanding : Offence::standing;
    case TackleMoveKind::sliding:
        return move.hard ? Offence::hardSliding : Offence::sliding;
    default:
        return move.hard ? Offence::hardLunging : Offence::lunging;
    }
}

// The fewer players a team has left, the more often the referee spares it another sending-off.
static bool RULES_lenientRoll(int players)
{
    switch (players)
    {
    case 7:
        return true;
    case 8:
        return RAND_next16() % 8 == 0;
    case 9:
        return RAND_next16() % 4 == 0;
    case 10:
        return RAND_next16() % 2 == 0;
    default:
        return false;
    }
}

static bool drawChance(float chance)
{
    return float(RAND_next16() % 100) * 0.01f < chance;
}

static FoulRecord describeFoul(const ContactEvent& contact)
{
    constexpr float outsideArea = 1008; // from the goal line
    const Vector3 victim = PLAYER_getPosition(*contact.victim);
    FoulRecord foul{.offence = RULES_offenceClass(*contact.offender),
                    .contactValue = contact.contactValue,
                    .tackleKind = contact.tackleKind,
                    .frame = match().state.clock.frame,
                    .position = FIELD_clampToPitch({victim.x, 0, victim.z}),
                    .offender = contact.offender,
                    .victim = contact.victim,
                    .injured = match().foul.injured,
                    .offenderController = contact.offender->controller,
                    .victimController = contact.victim->controller};
    foul.penalty = FIELD_isInAnyPenaltyArea(foul.position) &&
                   FIELD_isInHalf(contact.offender->team->defendedEnd, foul.position.z);
    if (foul.penalty && VAR_getint("PREVENT_PENALTIES"))
    {
        foul.penalty = false;
        foul.position.z = std::copysign(match().pitch.halfLength - outsideArea, foul.position.z);
    }
    return foul;
}

// Foul heat makes cards more likely while fouls follow each other closely.
static void raiseFoulHeat(int team, float angle)
{
    struct Heat
    {
        float ofMatch, ofTeam;
    };
    constexpr float fromBehind = 1.0f / 12, fromBehindSide = 0.125f; // angles, in turns
    constexpr Heat behindHeat{0.4f, 0.55f}, behindSideHeat{0.3f, 0.3f}, otherHeat{0.1f, 0.25f};
    Heat heat = angle <= fromBehindSide ? behindSideHeat : otherHeat;
    if (angle <= fromBehind)
    {
        EVENT_post(GameEvent::foulFromBehind);
        heat = behindHeat;
    }
    match().state.foulHeat += heat.ofMatch;
    match().state.teamFoulHeat[team] += heat.ofTeam;
}

static bool canBeShownCard(const MatchPlayer& offender)
{
    return refereeStrictness() != Strictness::lenient && VAR_getint("OPTIONS/BOOKINGS") &&
           !offender.isKeeper() && !match().state.isPractice();
}

// Returns the chance, 0 to 1, that a bookable tackle is booked. It falls with the move's speed difference.
static float yellowChance(float speedDifference)
{
    constexpr float large = 0.25f, medium = 1.0f / 6, largeChance = 0.1f, mediumChance = 0.7f;
    if (speedDifference > large)
        return largeChance;
    return speedDifference > medium ? mediumChance : 1;
}

static bool deservesYellow(const FoulRecord& foul, float angle)
{
    const MatchState& state = match().state;
    const MatchPlayer& offender = *foul.offender;
    const bool heated = state.foulHeat + state.teamFoulHeat[offender.team->index] > 1;
    if (foul.tackleKind == 0 || (angle > foulAngles().card && !heated) || !canBeShownCard(offender))
        return false;
    if (STATS_hasCard(offender) &&
        (VAR_getint("NO_SECOND_YELLOW") || RULES_lenientRoll(offender.team->playerCount)))
        return false;
    return drawChance(yellowChance(TACKLE_getMove(offender).approach));
}

static bool allowsSetPlay(const FoulRecord& foul)
{
    if (foul.card || !RULES_isInAttackingZone(*foul.victim, foul.position))
        return false;
    const auto zone = AI_pitchZoneAt(foul.position);
    return drawChance(zone ? zone->setPlayChance : 0);
}

static bool isKeeperWithBall(const MatchPlayer& player)
{
    return player.isKeeper() && match().keepers[player.team->index].ballInHands;
}

static bool deniedClearChance(const FoulRecord& foul)
{
    constexpr float central = PitchModel::kPenaltyAreaHalfWidth + 48;
    const MatchPlayer& victim = *foul.victim;
    if (foul.tackleKind == 0)
        return false;
    return AI_isInScoringRange(victim) ||
           (foul.card == Card::yellow && RULES_isInAttackingZone(victim, foul.position) &&
            std::fabs(foul.position.x) <= central &&
            AI_shotLineBlockers(victim, foul.position).blockers == 0);
}

static bool deservesRed(const FoulRecord& foul)
{
    if (!canBeShownCard(*foul.offender) || VAR_getint("NO_IMMEDIATE_RED_CARDS") ||
        RULES_lenientRoll(foul.offender->team->playerCount))
        return false;
    return isKeeperWithBall(*foul.victim) || deniedClearChance(foul);
}

static bool isFairChallenge(const ContactEvent& contact, float angle)
{
    if (refereeStrictness() == Strictness::lenient)
    {
        if (isKeeperWithBall(*contact.victim))
            return false;
        if (contact.tackleKind == 0)
            return true;
    }
    const FoulAngles limits = foulAngles();
    return (angle > limits.playOn && !contact.flagB) || (angle > limits.card && contact.flagA);
}

void RULES_countFoul(const FoulRecord& foul)
{
    if (foul.offender && foul.victim)
        STATS_recordFoul(*foul.offender, *foul.victim, int(foul.offence), foul.position);
}

void RULES_announceInjury(const FoulRecord& foul)
{
    if (foul.injuredVictim() && foul.victim->flags & kPlayerUnavailable)
        FLOW_showPopup(Popup::injury,
                       {foul.victim->team->index, foul.victim->id, STATS_of(*foul.victim).injuryKind});
}

// Both fouls are counted. The second is punished in place of the first if it gives the same team a better
// kick, and if that lets no card go unshown.
static void awardBetterOf(const FoulRecord& second)
{
    FoulRecord& first = match().foul;
    const int attackedEnd = first.offender->team->defendedEnd;
    const bool nearerGoal =
        FIELD_getDepth(attackedEnd, second.position.z) < FIELD_getDepth(attackedEnd, first.position.z);
    const bool better = second.victim->team == first.victim->team &&
                        (second.penalty != first.penalty ? second.penalty : nearerGoal);
    if (better && first.card <= second.card)
        RULES_countFoul(std::exchange(first, second));
    else
    {
        RULES_countFoul(second);
        if (better)
        {
            first.position = second.position;
            first.penalty = second.penalty;
        }
    }
    EVENT_post(GameEvent::foulAwarded);
}

void RULES_judgeFoul(const ContactEvent& contact)
{
    const RefereeBehaviour behaviour = match().referee.behaviour;
    if (match().state.playState != PlayState::open || behaviour == RefereeBehaviour::callOffside)
        return;
    const float angle = RULES_contactAngle(contact);
    FoulRecord foul = describeFoul(contact);
    raiseFoulHeat(contact.offender->team->index, angle);
    if (deservesYellow(foul, angle))
        foul.card = Card::yellow;
    foul.setPlay = allowsSetPlay(foul);
    if (deservesRed(foul))
        foul.card = Card::red;
    else if (isFairChallenge(contact, angle))
    {
        RULES_announceInjury(foul);
        if (foul.injuredVictim())
            match().foul.injured = nullptr; // or else the next foul on the player would count as the cause
        EVENT_post(GameEvent::playedOn, contact);
        return EVENT_post(GameEvent::advantageOver);
    }

    if (behaviour == RefereeBehaviour::watchAdvantage)
        return awardBetterOf(foul);
    match().foul = foul;
    // A red card stops play at once, unless the ball is on its way into the goal.
    if (foul.card == Card::red && !BALL_isSecondPathMarkValid())
        return EVENT_post(GameEvent::foulAwarded, contact);
    EVENT_post(GameEvent::advantageWatched);
    REFEREE_setBehaviour(RefereeBehaviour::watchAdvantage);
}

void RULES_awardFoul()
{
    MatchState& state = match().state;
    RefereeState& referee = match().referee;
    const FoulRecord& foul = match().foul;
    if (!foul.offender)
        return;
    referee.awarding = true;
    RULES_countFoul(foul);
    state.clock.flags |= kClockStoppage;
    state.restartTeam = foul.offender->team->opponent->index;
    state.restartKind = foul.penalty ? PlayState::penaltyKick : PlayState::freeKick;
    referee.setPlay = foul.setPlay && !foul.penalty;
    REFEREE_setBehaviour(RefereeBehaviour::callFoul);
    referee.awarding = false;
}
