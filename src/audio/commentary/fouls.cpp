#include "audio/commentary/fouls.h"

#include "audio/commentary/draws.h"
#include "audio/commentary/match_end.h"
#include "audio/commentary/phrase_slots.h"
#include "audio/commentary/queries.h"
#include "audio/commentary/run_of_play.h"
#include "audio/commentary/tallies.h"
#include "match/ball/predict.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "match/flow/player_points.h"
#include "match/pitch/conditions.h"
#include "match/rules/state.h"
#include "system/settings.h"

static void offer(PhraseName phrase)
{
    COMMENTARY_addCandidate(1, phrase);
}

// Returns whether the foul has injured a player who was fit before.
static bool hasInjured(const Challenge& challenge)
{
    return challenge.severity == KnockDown::injury && !challenge.unavailable;
}

static bool isOutfielder(PlayerRef player)
{
    return player && !player->isKeeper();
}

// --- what the foul was

namespace
{

// The phrases for one kind of punishment, by the kind of foul.
struct FoulPhrases
{
    PhraseName clumsy, fromBehind, injury, plain, sliding, offTheBall, broughtDown;
};

constexpr FoulPhrases kFreeKick = {
    "foul.freeKickClumsy",        "foul.freeKickFromBehind", "foul.freeKickInjury",     "foul.freeKick",
    "foul.freeKickSlidingTackle", "foul.freeKickOffTheBall", "foul.freeKickBroughtDown"};
constexpr FoulPhrases kPenalty = {
    "foul.penaltyClumsy",        "foul.penaltyFromBehind", "foul.penaltyInjury",     "foul.penalty",
    "foul.penaltySlidingTackle", "foul.penaltyOffTheBall", "foul.penaltyBroughtDown"};
constexpr FoulPhrases kYellow = {"foul.yellowClumsy",     "foul.yellowFromBehind",    "foul.yellowInjury",
                                 "foul.yellow",           "foul.yellowSlidingTackle", "foul.yellowOffTheBall",
                                 "foul.yellowBroughtDown"};
constexpr FoulPhrases kSecondYellow = {"foul.secondYellowClumsy",        "foul.secondYellowFromBehind",
                                       "foul.secondYellowInjury",        "foul.secondYellow",
                                       "foul.secondYellowSlidingTackle", "foul.secondYellowOffTheBall",
                                       "foul.secondYellowBroughtDown"};

} // namespace

static PhraseName describeFoul(const FoulPhrases& phrases)
{
    constexpr float kOffTheBall = 240;
    const Challenge& challenge = commentary().challenges.last;
    const bool isSliding = challenge.style == TackleStyle::sliding;
    if (hasInjured(challenge))
        return phrases.injury;
    if (!challenge.hadBall)
        return MATCHMATH_planarDistance(match().ball.position, match().foul.position) > kOffTheBall
                   ? phrases.offTheBall
                   : phrases.clumsy;
    if (challenge.severity >= KnockDown::fall)
        return isSliding ? phrases.sliding : phrases.broughtDown;
    return challenge.fromBehind ? phrases.fromBehind : phrases.plain;
}

// --- remarks after it

static void remarkOnPenalty(const Challenge& challenge)
{
    constexpr float kEdge = 80;
    constexpr int kManyFouls = 10;
    const int team = challenge.challenger->team->index;
    const int lead = COMMENTARY_leadOf(team);
    const Vector3 place = match().foul.position;
    if (std::fabs(place.z) < match().pitch.halfLength - PitchModel::kPenaltyAreaDepth + kEdge ||
        std::fabs(place.x) > PitchModel::kPenaltyAreaHalfWidth - kEdge)
        offer("foulRemark.penaltyAtEdge");
    if (match().statistics.teams[team].fouls >= kManyFouls)
        offer("foulRemark.penaltyEveryTime");
    else if (COMMENTARY_countCards(team).booked > 1)
        offer("foulRemark.penaltyOftenBooked");
    else if (COMMENTARY_isEarlyInMatch())
        offer("foulRemark.penaltyEarly");
    if (COMMENTARY_isCrunchTime(COMMENTARY_goalsOf(team), COMMENTARY_goalsOf(1 - team)))
        offer("foulRemark.penaltyAtACrucialTime");
    else if (match().state.clock.period > kFirstHalf)
        offer(lead > 0   ? PhraseName("foulRemark.penaltyWhileAhead")
              : lead < 0 ? PhraseName("foulRemark.penaltyWhileBehind")
                         : PhraseName("foulRemark.penaltyWhileLevel"));
}

static void remarkOnFreeKick(const Challenge& challenge)
{
    constexpr float kDangerous = 800, kShootingDepth = 192, kShootingWidth = 192;
    constexpr int kNoNeed = 33;
    if (challenge.severity == KnockDown::injury)
        return offer(challenge.unavailable ? PhraseName("foulRemark.badInjuryFree")
                                           : PhraseName("foulRemark.injuredOpponentFree"));
    const MatchTeam& team = *challenge.challenger->team;
    const Vector3 place = match().foul.position;
    const float toBox = match().pitch.halfLength - PitchModel::kPenaltyAreaDepth - std::fabs(place.z);
    const bool isNearOwnGoal = FIELD_isInHalf(team.defendedEnd, place.z);
    if (isNearOwnGoal && toBox < kDangerous)
        offer(COMMENTARY_isCrunchTime(COMMENTARY_goalsOf(team.index), COMMENTARY_goalsOf(1 - team.index))
                  ? PhraseName("foulRemark.dangerousPlaceLate")
                  : PhraseName("foulRemark.dangerousPlace"));
    if (isNearOwnGoal && toBox < kShootingDepth &&
        std::fabs(place.x) < PitchModel::kPenaltyAreaHalfWidth + kShootingWidth)
        offer("foulRemark.shootingRange");
    else if (challenge.style != TackleStyle::sliding && challenge.severity >= KnockDown::fall &&
             (challenge.fromBehind || COMMENTARY_happens(kNoNeed)))
        offer("foulRemark.noNeed");
}

// Says at which moment of the match, and in which position, the side loses the player who is sent off.
static void remarkOnSendingOff(const MatchPlayer& player)
{
    constexpr int kLastDefender = 8, kLastMidfielder = 25, kOpenScore = 2;
    const int team = player.team->index, own = COMMENTARY_goalsOf(team), other = COMMENTARY_goalsOf(1 - team);
    if (COMMENTARY_isCrunchTime(own, other))
        offer("foulRemark.atACrucialTime");
    else if (match().state.clock.period > kFirstHalf)
        offer(own > other   ? PhraseName("foulRemark.whileAhead")
              : own < other ? PhraseName("foulRemark.whileBehind")
                            : PhraseName("foulRemark.whileLevel"));
    if (COMMENTARY_isLateInMatch() || std::abs(own - other) > kOpenScore)
        return;
    const int sentOff = COMMENTARY_countCards(team).sentOff;
    if (sentOff != 1)
        return offer(sentOff == 2 ? PhraseName("playerRemark.secondOff")
                                  : PhraseName("playerRemark.thirdOff"));
    offer("playerRemark.firstOff");
    const int role = TEAMSHEET_getRoleCode(team, player.id);
    const bool isStar = TEAMSHEET_get(team).players[player.sheetIndex].starPlayer != 0;
    if (role <= 0)
        return;
    if (role <= kLastDefender)
        offer(isStar ? PhraseName("playerRemark.starDefenderOff") : PhraseName("playerRemark.defenderOff"));
    else if (role <= kLastMidfielder)
        offer(isStar ? PhraseName("playerRemark.starMidfielderOff")
                     : PhraseName("playerRemark.midfielderOff"));
    else
        offer(isStar ? PhraseName("playerRemark.starForwardOff") : PhraseName("playerRemark.forwardOff"));
}

static void remarkOnSecondYellow(const Challenge& challenge)
{
    const CardCount cards = COMMENTARY_countCards(challenge.challenger->team->index);
    if (hasInjured(challenge))
        return offer("foulRemark.injuredOpponent");
    const bool oftenBooked = cards.booked > 1 && isOutfielder(challenge.challenged);
    if (COMMENTARY_isEarlyInMatch())
        offer(oftenBooked ? PhraseName("foulRemark.earlyOftenBooked") : PhraseName("foulRemark.early"));
    else if (oftenBooked)
        offer("foulRemark.oftenBooked");
    if (cards.booked == 1 && cards.secondYellows == 1)
        offer("foulRemark.everyBookingTwice");
    remarkOnSendingOff(*challenge.challenger);
}

static void remarkOnYellow(const Challenge& challenge)
{
    const CardCount cards = COMMENTARY_countCards(challenge.challenger->team->index);
    if (hasInjured(challenge))
        return offer("foulRemark.yellowInjuredOpponent");
    if (COMMENTARY_isEarlyInMatch())
        offer(cards.booked < 2 ? PhraseName("foulRemark.yellowEarly")
                               : PhraseName("foulRemark.yellowEarlyAgain"));
    else if (cards.booked == 2 && cards.secondYellows == 0)
        offer("foulRemark.yellowSecondOfSide");
    else if (cards.booked > 2)
        offer("foulRemark.yellowOneOfMany");
}

static void remarkOnCard(const Challenge& challenge)
{
    constexpr int kSilly = 60;
    if (COMMENTARY_getSlotCount(1) > 0 || !isOutfielder(challenge.challenged))
        return;
    if (challenge.severity == KnockDown::injury)
        offer("foulRemark.badInjury");
    else if (challenge.card == CardShown::yellow && challenge.severity == KnockDown::fall &&
             COMMENTARY_happens(kSilly))
        offer("foulRemark.sillyBooking");
    else if (challenge.hadBall && !challenge.fromBehind && challenge.severity <= KnockDown::stumble)
        offer("foulRemark.harsh");
}

static void COMMENTARY_sayFoulFollowUp()
{
    const Challenge& challenge = commentary().challenges.last;
    COMMENTARY_clearSlots();
    switch (challenge.card)
    {
    case CardShown::yellow:
        remarkOnYellow(challenge);
        break;
    case CardShown::secondYellow:
        remarkOnSecondYellow(challenge);
        break;
    case CardShown::red:
        remarkOnSendingOff(*challenge.challenger);
        break;
    default:
        if (match().foul.penalty)
            remarkOnPenalty(challenge);
        else
            remarkOnFreeKick(challenge);
        COMMENTARY_flush();
        return;
    }
    remarkOnCard(challenge);
    COMMENTARY_flush();
}

// --- the call

static int pointsLost(CardShown card, bool penalty)
{
    constexpr int kPenalty = 25, kFoul = 4, kBooked = 8, kSentOff = 25, kSecondYellow = 50;
    if (penalty)
        return kPenalty;
    return card == CardShown::yellow         ? kBooked
           : card == CardShown::red          ? kSentOff
           : card == CardShown::secondYellow ? kSecondYellow
                                             : kFoul;
}

static PhraseName describeCall(const Challenge& challenge, bool penalty)
{
    const MatchPlayer &offender = *challenge.challenger, &victim = *challenge.challenged;
    const bool onKeeper = victim.isKeeper() && FIELD_isInAnyPenaltyArea(PLAYER_getPosition(victim));
    if (commentary().challenges.cardPending)
        return penalty    ? PhraseName("foul.penaltyAndCardComing")
               : onKeeper ? PhraseName("foul.cardComingForFoulOnKeeper")
                          : PhraseName("foul.cardComing");
    if (penalty)
        return offender.isKeeper() ? PhraseName("foul.penaltyByKeeper") : describeFoul(kPenalty);
    return onKeeper ? PhraseName("foul.freeKickOnKeeper") : describeFoul(kFreeKick);
}

void COMMENTARY_sayFoulCall()
{
    ChallengeMemory& memory = commentary().challenges;
    const Challenge& challenge = memory.last;
    if (!challenge.challenger || !challenge.challenged)
        return;
    const MatchPlayer& offender = *challenge.challenger;
    const bool penalty = match().foul.penalty;
    MATCHTRACK_addPoints(offender, {.defence = -pointsLost(challenge.card, penalty)});
    COMMENTARY_tallyOf(*offender.team).penaltiesCaused += penalty;
    memory.cardPending = challenge.card >= CardShown::yellow;
    COMMENTARY_clearSlots();
    offer(describeCall(challenge, penalty));
    if (memory.cardPending && !penalty && challenge.severity >= KnockDown::fall && !offender.isKeeper() &&
        isOutfielder(challenge.challenged))
        offer("foul.veryHeavy");
    COMMENTARY_flush();
    if (!memory.cardPending)
        COMMENTARY_sayFoulFollowUp();
}

// --- the card

// Returns whether the match ends because the side has too few players left.
static bool endsMatch(const MatchPlayer& sentOff)
{
    constexpr int kTooFew = 6;
    const int team = sentOff.team->index;
    return commentary().playersAtKickOff[team] - COMMENTARY_countCards(team).sentOff == kTooFew;
}

void COMMENTARY_sayCardAfterFoul()
{
    if (!commentary().challenges.cardPending)
        return;
    if (commentary().challenges.last.card == CardShown::red)
        COMMENTARY_sayRedCardLine();
    else
        COMMENTARY_sayCardLine();
}

void COMMENTARY_sayRedCardLine()
{
    ChallengeMemory& memory = commentary().challenges;
    memory.cardPending = false;
    if (!memory.last.challenger)
        return;
    if (endsMatch(*memory.last.challenger))
        return COMMENTARY_sayAbandonedVerdict();
    COMMENTARY_say("foul.red");
    COMMENTARY_sayFoulFollowUp();
}

void COMMENTARY_sayCardLine()
{
    ChallengeMemory& memory = commentary().challenges;
    const Challenge& challenge = memory.last;
    if (!memory.cardPending || !challenge.challenger || !challenge.challenged)
        return;
    if (challenge.card == CardShown::red)
        return COMMENTARY_say("foul.redShown"); // the remaining lines follow when play restarts
    memory.cardPending = false;
    const bool second = challenge.card == CardShown::secondYellow;
    if (second && endsMatch(*challenge.challenger))
        return COMMENTARY_sayAbandonedVerdict();
    const MatchPlayer& victim = *challenge.challenged;
    if (victim.isKeeper() && FIELD_isInAnyPenaltyArea(PLAYER_getPosition(victim)))
        COMMENTARY_say(second ? PhraseName("foul.secondYellowOnKeeper") : PhraseName("foul.yellowOnKeeper"));
    else
        COMMENTARY_say(describeFoul(second ? kSecondYellow : kYellow));
    COMMENTARY_sayFoulFollowUp();
}

// --- challenges after which play goes on

namespace
{

// A challenge without a foul, some moments later, when it is clear who has won the ball.
struct DuelView
{
    const Challenge& challenge;
    const MatchPlayer &challenger, &challenged;
    Third third;    // where the challenged player is
    bool won, lost; // won: the challenger's side has the ball; lost: the challenged player has kept it
    bool sliding;
    bool byMarker; // whether the challenger marks the other player, who is attacking
};

constexpr int kQuiet = 250; // frames since the last line, after which small things are mentioned again

bool isQuiet()
{
    return !commentary().challenges.lastLine.isWithin(kQuiet) &&
           !commentary().kicks.passLine.isWithin(kQuiet);
}

void offerHeavyDuel(const DuelView& duel)
{
    constexpr int kManyHeavy = 15;
    if (!duel.challenge.hadBall)
        return offer(duel.sliding ? PhraseName("tackle.heavyOffTheBallSliding")
                                  : PhraseName("tackle.heavyOffTheBall"));
    if (duel.won)
        offer(duel.sliding ? PhraseName("tackle.heavySliding") : PhraseName("tackle.heavy"));
    else if (!duel.sliding)
        offer("tackle.brushedAside");
    else
    {
        offer("challengeRemark.rough");
        if (duel.challenged.team->index == 0)
            offer("homeCrowd.angry");
    }
    if (commentary().challenges.heavy >= kManyHeavy && match().state.clock.period > kFirstHalf)
        offer("challengeRemark.oneOfMany");
}

void offerWonDuel(const DuelView& duel)
{
    constexpr int kManyMen = 7, kMention = 30;
    constexpr float kAtTouchLine = 352;
    const MatchTeam &winners = *duel.challenger.team, &losers = *duel.challenged.team;
    if (duel.byMarker)
        offer("tackle.byMarkerWon");
    if (duel.third == Third::defensive)
        return offer("tackle.wonUpfield");
    if (duel.third == Third::middle)
    {
        if (std::fabs(PLAYER_getPosition(duel.challenged).x) >= match().pitch.halfWidth - kAtTouchLine)
            offer("tackle.wonAtTouchLine");
        if (isQuiet())
        {
            offer("tackle.wonInMidfield");
            offer("tackle.lostInMidfield");
        }
        return;
    }
    const auto behindBall = std::ranges::count_if(winners.onPitch(), [](PlayerRef player)
                                                  { return PLAYER_getThird(*player) == Third::defensive; });
    if (behindBall >= kManyMen && COMMENTARY_happens(kMention))
        offer("defending.manyMenBehindBall");
    offer("tackle.wonNearOwnGoal");
    offer("defending.tackleStopsAttack");
    if (match().state.clock.period > kFirstHalf && COMMENTARY_goalsOf(losers.index) == 0)
        offer("attackRemark.sideStillWithoutGoal");
}

// Returns whether the challenger has missed both the ball and the other player, who has got past him with it.
bool isBeaten(const DuelView& duel)
{
    constexpr float kPast = 64;
    const float ahead = (PLAYER_getPosition(duel.challenged).z - PLAYER_getPosition(duel.challenger).z) *
                        TEAM_forwardSign(*duel.challenged.team);
    return duel.challenge.result == TackleOutcome::missed && duel.challenge.severity == KnockDown::none &&
           duel.challenge.hadBall && ahead > kPast;
}

// Lines for a challenged player who has kept the ball.
void offerLostDuel(const DuelView& duel)
{
    constexpr float kNear = 144, kFairlyNear = 224;
    constexpr int kSlippery = 40, kNearlyLost = 40; // chances in per cent
    const float distance = PLAYER_distanceToPlayer(duel.challenger, duel.challenged);
    // Whoever slides at everything would otherwise hear the same remark again and again.
    if (commentary().challenges.lastLine.isWithin(kQuiet))
        return;
    if (isBeaten(duel))
    {
        if (duel.byMarker && distance > kNear)
            offer("tackle.byMarkerMissed");
        return offer(duel.sliding ? PhraseName("tackle.slips") : PhraseName("tackle.missed"));
    }
    if (!isQuiet() || distance > kFairlyNear)
        return;
    if (distance > kNear)
        return offer("tackle.holderGetsAway");
    if (duel.byMarker)
        offer("tackle.byMarkerClose");
    if (COMMENTARY_happens(kNearlyLost))
        offer("kick.nearlyLosesBall");
    if (MATCH_isRaining() && COMMENTARY_happens(kSlippery))
        offer("challengeRemark.slipperyPitch");
    if (duel.third == Third::defensive)
    {
        offer("closeMarking.noWayOut");
        offer("closeMarking.mustPlayBack");
        return;
    }
    offer("tackle.holderUnderPressure");
    offer("tackle.holderKeepsBall");
    if (duel.third == Third::attacking)
    {
        offer("defending.staysClose");
        offer("attackRemark.noSpace");
    }
}

void offerDuel(const DuelView& duel)
{
    const bool inBox = FIELD_isInAnyPenaltyArea(PLAYER_getPosition(duel.challenger)) ||
                       FIELD_isInAnyPenaltyArea(PLAYER_getPosition(duel.challenged));
    if (hasInjured(duel.challenge))
        return offer("tackle.injury");
    if (inBox)
    {
        if (duel.won && duel.third == Third::defensive)
            offer("tackle.wonInOtherBox");
        else if (duel.won && duel.third == Third::attacking)
            offer("tackle.wonInOwnBox");
    }
    else if (duel.won && duel.challenged == commentary().carrier.lastRunner)
        offer(duel.challenge.result == TackleOutcome::ballWon ? PhraseName("tackle.runnerDispossessed")
                                                              : PhraseName("tackle.runnerStopped"));
    else if (duel.challenge.severity >= KnockDown::fall)
        offerHeavyDuel(duel);
    else if (duel.won)
        offerWonDuel(duel);
    else if (duel.lost)
        offerLostDuel(duel);
}

bool isAtLine(const MatchPlayer& player)
{
    constexpr float kAtLine = 160;
    const Vector3 position = PLAYER_getPosition(player);
    return std::fabs(position.z) >= match().pitch.halfLength - kAtLine ||
           std::fabs(position.x) >= match().pitch.halfWidth - kAtLine;
}

} // namespace

bool COMMENTARY_sayAdvantage()
{
    CommentaryState& state = commentary();
    const Challenge& challenge = state.challenges.last;
    if (!challenge.challenger || !challenge.challenged || state.challenges.foulCalled)
        return true;
    const MatchPlayer &challenger = *challenge.challenger, &challenged = *challenge.challenged;
    const PlayerRef holder = match().ball.possessor;
    const PlayerRef lastHolder = holder ? holder : match().ball.previousPossessor;
    const bool cleanly = challenge.result == TackleOutcome::ballWon;
    const bool ended = cleanly || challenge.result == TackleOutcome::moveEnded;
    const Third third = PLAYER_getThird(challenged);
    const DuelView duel = {.challenge = challenge,
                           .challenger = challenger,
                           .challenged = challenged,
                           .third = third,
                           .won = ended && lastHolder && lastHolder->team == challenger.team,
                           .lost = holder == challenged,
                           .sliding = challenge.style == TackleStyle::sliding,
                           .byMarker = third == Third::attacking && (challenger.marks == challenged ||
                                                                     challenger.markingTarget == challenged)};
    if (cleanly)
    {
        MATCHTRACK_addPoints(challenger, {.defence = 1});
        if (duel.third == Third::defensive)
            MATCHTRACK_addPoints(challenged, {.attack = -1});
    }
    if (duel.won && challenged.isKeeper())
        state.possession.robbedKeeper = challenger;
    else if (cleanly && duel.third == Third::defensive)
        state.possession.wonTackle = challenger;
    if (BALL_isFirstPathMarkValid() || BALL_isSecondPathMarkValid() || isAtLine(challenger) ||
        challenger.isKeeper() || challenged.isKeeper() ||
        (cleanly && PLAYER_getThird(challenger) != Third::attacking &&
         COMMENTARY_sayStarAttribute(StarAttribute::tackling, challenger)))
        return true;
    COMMENTARY_clearSlots();
    offerDuel(duel);
    if (COMMENTARY_getSlotCount(1) > 0)
        state.challenges.lastLine.set();
    COMMENTARY_flush();
    return true;
}
