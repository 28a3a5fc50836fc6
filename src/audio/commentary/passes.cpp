/*
 * Picks the spoken line when a player gains the ball from somebody else, and again while he keeps
 * it. COMMENTARY_sayBallWon works out who played the ball, packs the facts into a PassView and
 * hands it to the branch for a completed pass or for an interception. COMMENTARY_sayPossessionPlay
 * does the same with a DribbleView for a player on the run. Each branch is a chain of tests in
 * which the first match ends the search, so their order decides which line wins. The tests also
 * award points, set match phases and leave marks in commentary() that space out later lines, so
 * moving one changes more than the wording.
 */
#include "audio/commentary/passes.h"

#include "ai/player/receive/touch.h"
#include "audio/commentary/draws.h"
#include "audio/commentary/phrase_slots.h"
#include "audio/commentary/queries.h"
#include "audio/commentary/run_of_play.h"
#include "audio/commentary/state.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "match/flow/player_points.h"
#include "match/flow/tracker.h"

// --- opponents near the ball

PlayerRef COMMENTARY_findNearestOpponent(int team, std::array<PlayerRef, 2> excluded, BallZone zone)
{
    // The index names the side that is searched. A player qualifies if he is within zone.feet of
    // the ball in any direction, or, at any distance, if the ball lies within zone.degrees of the
    // same heading from him as from his own goal, which puts him roughly between the two. With
    // degrees = 0 practically only the radius counts. Empty entries in excluded rule nobody out.
    // The result is empty if nobody qualifies.
    const MatchTeam& side = match().teams[team];
    const Vector3 ball = match().ball.position;
    const float fromGoal = MATCHMATH_heading(match().pitch.goalCentres[side.defendedEnd], ball);
    PlayerRef nearest;
    float shortest = std::numeric_limits<float>::max();
    for (const PlayerRef player : side.onPitch())
    {
        const float distance = PLAYER_distanceTo(*player, ball);
        const float aside = MATCHMATH_absWrapTurn(PLAYER_angleToBall(*player) - fromGoal);
        if (std::ranges::find(excluded, player) != excluded.end() || distance >= shortest ||
            (distance > MATCHMATH_feetToUnits(float(zone.feet)) &&
             aside > MATCHMATH_degreesToTurns(float(zone.degrees))))
            continue;
        nearest = player;
        shortest = distance;
    }
    return nearest;
}

// Returns the point's distance from the halfway line in the direction in which the team attacks.
static float heightUpPitch(const MatchTeam& team, Vector3 point)
{
    return point.z * TEAM_forwardSign(team);
}

// Works over several calls: one call picks a defender close to the ball, later ones wait until the
// player has got past him. The choice is kept in dribble.defender, and a move is reported just
// once, in the call that finds him beaten.
static SkillMove watchDefender(const MatchPlayer& player)
{
    constexpr float kPassed = 80;
    PlayerRef& defender = commentary().dribble.defender;
    const int others = player.team->opponent->index;
    const float position = heightUpPitch(*player.team, PLAYER_getPosition(player));
    if (!defender)
    {
        defender = COMMENTARY_findNearestOpponent(others, {}, {.feet = 2, .degrees = 90});
        // A defender who is already behind the player can't be beaten any more, so he isn't taken
        // on.
        if (defender && heightUpPitch(*player.team, PLAYER_getPosition(*defender)) < position)
            defender = nullptr;
    }
    if (!defender)
        return SkillMove::none;
    // The watch ends as soon as the defender is no longer the nearest opponent within 10 feet.
    // Otherwise a player who merely ran on elsewhere would count as having beaten him.
    if (COMMENTARY_findNearestOpponent(others, {}, {.feet = 10, .degrees = 0}) != defender)
    {
        defender = nullptr;
        return SkillMove::none;
    }
    // The player has to be more than 80 units past his man. At height 500 with the defender at 430
    // the lead is 70 and the watch goes on; with the defender at 415 it is 85 and he is beaten.
    if (position - heightUpPitch(*player.team, PLAYER_getPosition(*defender)) <= kPassed)
        return SkillMove::none;
    // Clearing the reference lets the next call choose a new defender. The beaten man is left out
    // of the search below, since he is still close enough to be found as the next one.
    const PlayerRef beaten = std::exchange(defender, nullptr);
    const PlayerRef next = COMMENTARY_findNearestOpponent(others, {beaten}, {.feet = 5, .degrees = 60});
    if (beaten->isKeeper())
        return next ? SkillMove::keeperBeaten : SkillMove::keeperBeatenGoalFree;
    return !next              ? SkillMove::nobodyAhead
           : next->isKeeper() ? SkillMove::keeperAhead
                              : SkillMove::oneMoreAhead;
}

// The result is kept for this step: several lines ask for it, and all must get the same answer.
SkillMove COMMENTARY_skillMoveKind(const MatchPlayer& player)
{
    Dribble& dribble = commentary().dribble;
    // A defender chosen for another player means nothing for this one, so the watch starts afresh.
    // The kept result is returned only to the player it was worked out for.
    if (dribble.player != player)
        dribble.defender = nullptr;
    else if (dribble.watched.isWithin(1))
        return dribble.move;
    dribble.player = player;
    dribble.watched.set();
    dribble.move = watchDefender(player);
    return dribble.move;
}

// Goes back from the end of the touch list and skips the player's own touches, so several touches
// in a row by him don't hide the man before. Empty if nobody else has touched the ball.
PlayerRef COMMENTARY_lastToucherBefore(const MatchPlayer& player)
{
    const auto& touches = match().statistics.touches;
    for (int i = touches.count; i-- > 0;)
        if (const PlayerRef toucher = touches.entries[i].player; toucher != player)
            return toucher;
    return {};
}

// --- passes

namespace
{

// The facts about a ball that one player has played to another.
struct PassView
{
    // Both are references, so a view is meant to be used within the call that built it and not
    // stored.
    const MatchPlayer &passer, &winner;
    Vector3 from, to;
    PlaneDifference way;
    std::uint32_t kind; // KickKind and TouchFlag
    PlayPhase before;   // the phase of play before the pass
    Third third;        // where the player is who has the ball now
    bool inBox;         // whether he is in a penalty area, his own or the opponents'

    // A ball that goes exactly as far across as along doesn't count as along the pitch.
    // isForward() builds on this: one that gains 500 units but goes 600 sideways isn't a forward
    // pass.
    bool isAlongPitch() const { return std::fabs(way.dz) > std::fabs(way.dx); }
    bool isForward() const { return isAlongPitch() && way.dz * TEAM_forwardSign(*passer.team) > 0; }
    bool isThrowIn() const { return before == PlayPhase::throwIn; }
};

// The receiver's present position serves as the end of the pass. The kind is that of the last
// recorded kick, even on a throw-in, so tests of the kind often go together with isThrowIn().
PassView viewPass(const MatchPlayer& passer, const MatchPlayer& winner)
{
    const KickMemory& kicks = commentary().kicks;
    // A throw-in isn't recorded as a kick, so the thrower's position is used.
    const Vector3 from = kicks.lastKicker == passer ? kicks.position : PLAYER_getPosition(passer);
    const Vector3 to = PLAYER_getPosition(winner);
    return {.passer = passer,
            .winner = winner,
            .from = from,
            .to = to,
            .way = PLANE_approxdistance(to, from),
            .kind = kicks.kind,
            .before = match().tracker.previousPhase,
            .third = PLAYER_getThird(winner),
            .inBox = FIELD_isInAnyPenaltyArea(to)};
}

constexpr float kLongPass = 1120;

// Besides very short balls this rejects one that was loose for more than 100 frames before it was
// gained: by then it is no longer anybody's pass.
bool isTooSmall(const PassView& pass)
{
    constexpr float kShortest = 80;
    constexpr int kLyingAbout = 100; // frames
    return pass.way.length <= kShortest || commentary().possession.looseBefore > kLyingAbout;
}

// Lines about challenges count as well as those about passes, so that a pass line doesn't follow
// closely on either.
bool wasLineWithin(int frames)
{
    return commentary().challenges.lastLine.isWithin(frames) || commentary().kicks.passLine.isWithin(frames);
}

// Selects the phrase to speak at once.
bool tell(PhraseName phrase)
{
    // The constant true lets callers write a condition and its line as one expression, such as
    // "condition && tell(...)".
    COMMENTARY_say(phrase);
    return true;
}

// Unlike tell(), this also sets the mark that wasLineWithin() reads, and so holds back the next
// pass lines for a while.
bool tellPass(PhraseName phrase)
{
    commentary().kicks.passLine.set();
    return tell(phrase);
}

// Points may be negative: offerBallWon() takes one from a passer who has lost the ball.
void credit(const MatchPlayer& player, int points)
{
    MATCHTRACK_addPoints(player, {.attack = points});
}

// Returns whether the pass is played under pressure: two opponents near the passer or the receiver are
// enough, and so is one who stands beside the receiver.
bool isUnderPressure(const PassView& pass)
{
    // Starts with room for two and takes away for each opponent. One who is near both players
    // counts at both ends: 200 units from the passer and 300 from the receiver takes 2 and is
    // enough by himself.
    constexpr float kNearPasser = 288, kNearReceiver = 384, kAtReceiver = 48;
    int room = 2;
    for (const PlayerRef opponent : pass.passer.team->opponent->onPitch())
    {
        const Vector3 position = PLAYER_getPosition(*opponent);
        const float toReceiver = MATCHMATH_octagonalDistance(position, pass.to);
        room -= MATCHMATH_octagonalDistance(position, PLAYER_getPosition(pass.passer)) < kNearPasser;
        room -= toReceiver < kAtReceiver ? 2 : toReceiver < kNearReceiver;
    }
    return room <= 0;
}

// Marks how the ball came into the attacking third, for later lines, and counts the passes in a
// row that sayGroundPass() turns into praise for a good move.
void noteReception(const PassView& pass)
{
    constexpr int kStreakAge = 250;
    PossessionMemory& possession = commentary().possession;
    AttackSequence& sequence = possession.sequence;
    if (pass.third == Third::attacking)
    {
        if (pass.before == PlayPhase::corner)
            sequence.cornerReceived.set();
        if (pass.before == PlayPhase::freeKick)
            sequence.freeKickReceived.set();
        if (pass.isThrowIn())
            sequence.throwInReceived.set();
    }
    // A streak breaks if more than 250 frames have passed since its last pass, and the late pass
    // itself isn't counted. With a streak of 2, a pass after 300 frames gives 0 and the following
    // one gives 1. At 0 there is no age to check, so the mark is set only above that.
    const bool goesOn = possession.streak == 0 || possession.streakMark.isWithin(kStreakAge);
    possession.streak = pass.third == Third::defensive || !goesOn ? 0 : possession.streak + 1;
    if (possession.streak > 0)
        possession.streakMark.set();
}

bool sayKeepersPass(const PassView& pass)
{
    constexpr float kFar = 1600, kMedium = 560;
    // Only lofted balls get a line. One of 1600 units or more that goes mainly across the pitch
    // isn't "far away" and falls through to the plainer phrase.
    if (!(pass.kind & int(KickKind::lofted)))
        return false;
    if (pass.way.length >= kFar && pass.isAlongPitch())
        return tell("goalkeeping.findsManFarAway");
    return pass.way.length >= kMedium && tell("goalkeeping.findsMan");
}

bool sayPassIntoBox(const PassView& pass)
{
    // The points are due whether or not a phrase follows. An open-play pass of 1500 units into the
    // box earns 3 here and, as the result is false, 1 more in sayPassUpfield().
    credit(pass.passer, 3);
    if (pass.before == PlayPhase::corner)
        return tell("restart.cornerFindsMan");
    if (pass.isThrowIn())
        return tell("restart.throwInIntoBox");
    // Only the phase is set for a cross. The false result lets the caller go on looking for a
    // line.
    if (MATCHTRACK_isCrossIntoBox(pass.passer, pass.from, pass.winner))
        MATCHTRACK_setPhase(PlayPhase::crossReceived);
    return false;
}

bool sayPassUpfield(const PassView& pass)
{
    constexpr float kAlone = 400, kNearGoal = 1584;
    credit(pass.passer, 1);
    if (pass.isThrowIn())
        return tell("restart.longThrowIn");
    // If the passer was already in the attacking third, the ball hasn't been brought upfield. At
    // most the receiver's name is called, and false leaves the later tests their chance.
    if (PLAYER_getThird(pass.passer) == Third::attacking)
    {
        if (COMMENTARY_distanceToGoal(pass.winner) < kNearGoal)
            COMMENTARY_sayPlayerName(pass.winner, true);
        return false;
    }
    // The opponent is chosen by his distance from the ball but measured against the receiver. If
    // there is none, the plain phrase is used.
    const PlayerRef opponent =
        TEAM_findNearestPlayer(pass.passer.team->opponent->index, match().ball.position);
    const bool alone =
        opponent && MATCHMATH_octagonalDistance(PLAYER_getPosition(*opponent), pass.to) > kAlone;
    return tell(alone ? PhraseName("pass.intoSpaceUpfield") : PhraseName("pass.upfield"));
}

// Kicks that aren't pure ground passes end up here, so the lofted bit still has to be tested. A
// ball that doesn't qualify as a long forward one may yet get the line for chest control.
bool sayLoftedPass(const PassView& pass)
{
    constexpr int kBetween = 250;
    if (wasLineWithin(kBetween) || !(pass.kind & int(KickKind::lofted)))
        return false;
    if (!PLAYER_isInOwnHalf(pass.winner) && !pass.inBox && pass.isForward() && pass.way.length >= kLongPass)
        return tellPass("pass.loftedForward");
    return commentary().possession.chestControl && tellPass("kick.chestControl");
}

// The length decides: up to 960 units nothing is said, below 1120 the plain phrase is used, and
// from there the pressure on the players is checked. From 1600 the passer gets 2 points and the
// pass its own phrase. A ball of 1200 units also sets the longPass mark, but only if no line was
// spoken in the last 250 frames.
bool sayForwardPass(const PassView& pass)
{
    constexpr int kBetween = 250;
    constexpr float kMedium = 960, kFar = 1600;
    if (wasLineWithin(kBetween) || pass.way.length <= kMedium)
        return false;
    if (pass.way.length >= kLongPass)
        commentary().possession.longPass.set();
    if (pass.way.length >= kFar)
    {
        credit(pass.passer, 2);
        return tellPass("pass.longForward");
    }
    return tellPass(pass.way.length >= kLongPass && isUnderPressure(pass)
                        ? PhraseName("pass.forwardUnderPressure")
                        : PhraseName("pass.forward"));
}

// Returns whether the pass went from one wing to the other.
bool isSwitchOfPlay(const PassView& pass)
{
    // x is 0 on the line from goal to goal, so a negative product means opposite sides. From -600
    // to 500 is 1100 across and qualifies; from -200 to 500 is only 700 and doesn't, though both
    // ends are on the wings.
    constexpr float kWing = 160, kDeepest = 160, kFarthest = 960;
    return !pass.isAlongPitch() && std::fabs(pass.way.dz) <= kDeepest &&
           std::fabs(pass.way.dx) >= kFarthest && std::fabs(pass.from.x) > kWing &&
           std::fabs(pass.to.x) > kWing && pass.from.x * pass.to.x < 0;
}

bool sayGroundPass(const PassView& pass)
{
    constexpr int kStreak = 3, kMorePasses = 3, kSinceLine = 300;
    constexpr float kShort = 240;
    PossessionMemory& possession = commentary().possession;
    possession.passes++;
    // The random part moves the required streak between 3 and 5, so the praise doesn't come after
    // the same number of passes each time.
    if (possession.streak >= kStreak + COMMENTARY_randomBelow(kMorePasses) && pass.way.length >= kShort &&
        !pass.inBox && !commentary().kicks.passLine.isWithin(kSinceLine))
    {
        credit(pass.passer, 1);
        return tellPass("pass.goodMove");
    }
    // Throw-ins are let in this far so that they count as passes and can complete a good move, but
    // they get none of the phrases for direction and length.
    if (pass.third == Third::defensive || pass.isThrowIn())
        return false;
    if (pass.isForward())
        return sayForwardPass(pass);
    return isSwitchOfPlay(pass) && tellPass("pass.switchOfPlay");
}

// Goes from special cases to general ones. Balls to or from a keeper return before
// noteReception(), so they neither lengthen nor break the streak.
bool sayPassReceived(const PassView& pass)
{
    constexpr float kUpfield = 1440;
    const MatchPlayer& passer = pass.passer;
    const bool isLong = pass.way.length > kLongPass && !pass.isThrowIn();
    if (isTooSmall(pass))
        return false;
    // A keeper's reception is a back pass only if he is in a penalty area and the passer is
    // outside one. Otherwise nothing is said.
    if (pass.winner.isKeeper())
        return pass.inBox && !FIELD_isInAnyPenaltyArea(PLAYER_getPosition(passer)) &&
               tell("pass.backToKeeper");
    if (passer.isKeeper())
        return sayKeepersPass(pass);
    noteReception(pass);
    if (pass.third == Third::attacking &&
        ((pass.inBox && sayPassIntoBox(pass)) || (pass.way.length > kUpfield && sayPassUpfield(pass))))
        return true;
    if (isLong && PLAYER_getThird(passer) == Third::defensive && !PLAYER_isInOwnHalf(pass.winner))
        return tell("pass.longFromOwnThird");
    if (pass.kind & kTouchBackHeel)
    {
        credit(passer, 1);
        return tellPass("kick.backHeel");
    }
    // The star line isn't spoken through tellPass(), so the mark that spaces out pass lines is set
    // by hand.
    if (isLong && pass.third != Third::attacking && pass.isForward() &&
        COMMENTARY_sayStarAttribute(StarAttribute::passing, passer))
    {
        commentary().kicks.passLine.set();
        return true;
    }
    // The comparison is for the whole value, not one bit: a ground pass that carries a further
    // flag goes to sayLoftedPass(), which tests the lofted bit itself. Throw-ins are sent to the
    // ground branch whatever the kind says.
    return pass.kind == std::uint32_t(KickKind::groundPass) || pass.isThrowIn() ? sayGroundPass(pass)
                                                                                : sayLoftedPass(pass);
}

// --- interceptions

// Returns whether the pass was aimed at a team-mate farther up the pitch.
bool isAimedAtTeamMate(const PassView& pass)
{
    // The line from the kick to the interceptor gives the direction of the pass. A team-mate in
    // the opponents' half fits if he is within an eighth of a turn, 45 degrees, to either side:
    // with the pass at 0.20 turns, one at 0.30 fits and one at 0.35 doesn't.
    constexpr float kAhead = 96, kNearest = 96, kFarthest = 2400, kWidest = 0.125f; // kWidest: in turns
    const MatchTeam& team = *pass.passer.team;
    const float heading = MATCHMATH_heading(pass.from, pass.to);
    return std::ranges::any_of(
        team.onPitch(),
        [&](PlayerRef mate)
        {
            const Vector3 position = PLAYER_getPosition(*mate);
            const float distance = MATCHMATH_planarDistance(pass.from, position);
            return mate != pass.passer && !mate->isKeeper() && !PLAYER_isInOwnHalf(*mate) &&
                   heightUpPitch(team, position) >= heightUpPitch(team, pass.from) + kAhead &&
                   distance > kNearest && distance < kFarthest &&
                   MATCHMATH_absWrapTurn(MATCHMATH_heading(pass.from, position) - heading) < kWidest;
        });
}

// The passer himself counts too, if he is the nearest of his side to the ball.
bool isPasserSideNear(const PassView& pass)
{
    constexpr float kNear = 720;
    const Vector3 ball = match().ball.position;
    const PlayerRef nearest = TEAM_findNearestPlayer(pass.passer.team->index, ball);
    return nearest && PLAYER_distanceTo(*nearest, ball) <= kNear;
}

// An empty result isn't a refusal to speak: the caller then goes on to the more general lines.
std::optional<PhraseName> ballWonInOwnBox(const PassView& pass)
{
    constexpr float kShort = 320;
    if (pass.kind & int(KickKind::groundPass) && pass.way.length >= kShort && isPasserSideNear(pass) &&
        isAimedAtTeamMate(pass))
        return PhraseName("defending.passCutOutInBox");
    if (pass.before == PlayPhase::corner)
        return PhraseName("defending.wonInOwnBox");
    return {};
}

// Offers the line for a ball that was won in open play; in midfield there are two to choose from.
void offerBallWon(const PassView& pass)
{
    // The points are given before a line is looked for, so they don't depend on one being found.
    // The thirds are the winner's: attacking means that he has won the ball near the passer's
    // goal. The first matching case is the only one to offer anything, and the caller speaks the
    // choice with COMMENTARY_flush().
    constexpr float kCutOut = 640, kLongCutOut = 1280, kMidfield = 480;
    constexpr int kSinceLine = 300, kFirstSeconds = 300;
    const bool ground = pass.kind & int(KickKind::groundPass);
    MATCHTRACK_addPoints(pass.winner, {.defence = 2});
    credit(pass.passer, -1);
    if (ground && pass.way.length > kCutOut && isAimedAtTeamMate(pass))
        COMMENTARY_addCandidate(1, pass.third == Third::defensive ? PhraseName("defending.passCutOutDeep")
                                                                  : PhraseName("defending.passCutOut"));
    else if (ground && PLAYER_isInOwnHalf(pass.passer) && pass.way.length >= kLongCutOut &&
             pass.isAlongPitch() && !pass.inBox)
        COMMENTARY_addCandidate(1, "pass.longPassCutOut");
    else if (pass.third == Third::attacking)
        COMMENTARY_addCandidate(1, "defending.wonUpfield");
    else if (pass.third == Third::defensive && isPasserSideNear(pass))
        COMMENTARY_addCandidate(1, "defending.wonUnderPressure");
    else if (pass.third == Third::middle && pass.way.length > kMidfield && !wasLineWithin(kSinceLine) &&
             COMMENTARY_matchSeconds() > kFirstSeconds)
    {
        COMMENTARY_addCandidate(1, "defending.wonInMidfield");
        COMMENTARY_addCandidate(1, "defending.lostInMidfield");
    }
}

bool sayInterception(const PassView& pass)
{
    constexpr int kSinceLine = 200;
    PossessionMemory& possession = commentary().possession;
    // The attack is over even if nothing is said about it, so its counters, marks and players are
    // reset before the first return.
    possession.streak = possession.passes = 0;
    possession.sequence = {};
    possession.runner = possession.passReceiver = nullptr;
    if (isTooSmall(pass) || pass.winner.isKeeper())
        return false;
    if (pass.third == Third::defensive && pass.inBox)
    {
        // Crosses are described by run_of_play.h.
        if (pass.before != PlayPhase::corner &&
            MATCHTRACK_isCrossIntoBox(pass.passer, pass.from, pass.winner))
        {
            COMMENTARY_markPhraseUsed("defending.crossCutOut");
            return true;
        }
        if (const auto line = ballWonInOwnBox(pass))
            return tell(*line);
    }
    if (pass.passer.isKeeper())
    {
        // Only a kick from the keeper's own third that is won in the winner's attacking third, so
        // close to the keeper's goal, is worth a line.
        if (PLAYER_getThird(pass.passer) != Third::defensive || pass.third != Third::attacking)
            return false;
        possession.sequence.keepersKickWon.set();
        // Inside the box true is returned without a phrase. The mark set above still records how
        // the chance arose.
        return pass.inBox || tell(pass.kind & int(KickKind::lofted) ? PhraseName("goalkeeping.longKickCutOut")
                                                                    : PhraseName("goalkeeping.passCutOut"));
    }
    if (pass.isThrowIn() && !pass.inBox)
        return tell("restart.throwInCutOut");
    // Empties the slots so that only the candidates offered below compete. After a free kick, or a
    // throw-in won in a box, that can only be the line for chest control.
    COMMENTARY_clearSlots();
    if (pass.before == PlayPhase::corner)
    {
        credit(pass.passer, -1);
        if (!pass.inBox)
            COMMENTARY_addCandidate(1, "restart.cornerCleared");
    }
    else if (pass.before != PlayPhase::freeKick && !pass.isThrowIn())
        offerBallWon(pass);
    if (!wasLineWithin(kSinceLine) && possession.chestControl && !PLAYER_isInOwnHalf(pass.winner) &&
        !pass.inBox)
        COMMENTARY_addCandidate(1, "kick.chestControl");
    // The mark is set only if something was spoken. Otherwise a silent interception would hold
    // back the next pass line.
    if (!COMMENTARY_flush())
        return false;
    commentary().kicks.passLine.set();
    return true;
}

} // namespace

// Finds the passer and leaves the rest to the branch for his team or for the opponents. Nothing is
// said after a foul, outside open play, after headers and clearances, or when a player collects
// his own kick.
bool COMMENTARY_sayBallWon(const MatchPlayer& player)
{
    using enum PlayPhase;
    const PlayPhase before = match().tracker.previousPhase;
    const PlayerRef lastKicker = commentary().kicks.lastKicker,
                    lastToucher = COMMENTARY_lastToucherBefore(player);
    if (commentary().challenges.foulCalled || before == header || before == cleared ||
        before == shortRestart || match().state.playState != PlayState::open || lastKicker == player)
        return false;
    // At a set piece the last other toucher is taken as the passer, because a throw-in leaves no
    // recorded kick. In open play the last kicker must also be the last other toucher: if A kicks,
    // B deflects and C gains the ball, no pass is described.
    const bool setPiece = before == corner || before == freeKick || before == throwIn;
    const PlayerRef passer = setPiece ? lastToucher : lastKicker;
    if (!passer || passer != lastToucher)
        return false;
    const PassView pass = viewPass(*passer, player);
    return passer->team == player.team ? sayPassReceived(pass) : sayInterception(pass);
}

// --- running with the ball

namespace
{

// The facts about a player with the ball, for as long as he keeps it.
struct DribbleView
{
    const MatchPlayer& player;
    Vector3 position, motion;
    int frames; // number of frames for which he has had the ball
    Third third;
    // Central is the middle half of the pitch's width: with a half width of 600, x from -300 to
    // 300, ends excluded.
    bool inBox, central;
};

// Remembers whose run it is, for later lines. Near the goal, also calls his name.
void followRun(const DribbleView& run, bool callName)
{
    // Naming him as the runner also keeps noteLongRun() from counting the same run again.
    commentary().possession.runner = run.player;
    if (callName)
        COMMENTARY_sayPlayerName(run.player, true);
}

// If true, the caller holds back and skips the rest of its work. The player must have had the ball
// for 51 to 249 frames with no opponent within 112 units, and in the middle third he must still be
// in his own half.
bool isLeftInPeace(const DribbleView& run)
{
    constexpr int kFrom = 50, kTo = 250, kInThird = 400; // frames
    constexpr float kNear = 112;
    if (run.frames <= kFrom || run.frames >= kTo || commentary().possession.thirdFrames < kInThird ||
        run.player.isKeeper() || (run.third == Third::middle && !PLAYER_isInOwnHalf(run.player)))
        return false;
    const PlayerRef nearest = TEAM_findNearestPlayer(run.player.team->opponent->index, match().ball.position);
    return !nearest || MATCHMATH_octagonalDistance(PLAYER_getPosition(*nearest), run.position) >= kNear;
}

// Leaves the mark that fits the move. A beaten keeper with nobody else ahead sets two: alone and
// roundedKeeper.
void noteSkillMove(SkillMove move)
{
    AttackSequence& sequence = commentary().possession.sequence;
    switch (move)
    {
    case SkillMove::oneMoreAhead:
        return sequence.beatMan.set();
    case SkillMove::keeperAhead:
        return sequence.clearRun.set();
    case SkillMove::nobodyAhead:
        return sequence.alone.set();
    case SkillMove::keeperBeatenGoalFree:
        sequence.alone.set();
        [[fallthrough]];
    case SkillMove::keeperBeaten:
        return sequence.roundedKeeper.set();
    case SkillMove::none:
        return;
    }
}

// Checks which opponents are around the player. Returns true if he has beaten one, or has at most one ahead
// of him.
bool watchOpponents(const DribbleView& run, SkillMove move)
{
    // Four tests, each tried only if the one before has failed: a man just beaten, nobody ahead,
    // only the keeper ahead, and a single defender ahead. The last two leave the keeper out of the
    // search.
    constexpr int kCarried = 100, kCarriedShort = 50; // frames
    AttackSequence& sequence = commentary().possession.sequence;
    const int others = run.player.team->opponent->index;
    const PlayerRef keeper = TEAM_getGoalkeeper(others);
    if (move != SkillMove::none && run.frames >= kCarried && run.third == Third::attacking)
    {
        credit(run.player, 3);
        noteSkillMove(move);
        followRun(run, true);
        return true;
    }
    if (!COMMENTARY_findNearestOpponent(others, {}, {.feet = 2, .degrees = 60}))
    {
        // The mark must be read before it is set: the name is called only when the situation is
        // new. COMMENTARY_sayPossessionPlay() clears the mark when the player turns back.
        followRun(run, run.central && !sequence.alone.isSet());
        sequence.alone.set();
        return true;
    }
    if (run.frames >= kCarried &&
        !COMMENTARY_findNearestOpponent(others, {keeper}, {.feet = 8, .degrees = 70}))
    {
        followRun(run, run.central && !sequence.clearRun.isSet());
        sequence.clearRun.set();
        return true;
    }
    PlayerRef& loneRunner = commentary().dribble.loneRunner;
    if (loneRunner == run.player || run.frames < kCarriedShort)
        return false;
    // One defender has to be ahead and no second one in a wider zone. The runner is remembered
    // only in the centre, so a player on the wing can pass this test again in later steps.
    const PlayerRef defender = COMMENTARY_findNearestOpponent(others, {keeper}, {.feet = 1, .degrees = 50});
    if (!defender || COMMENTARY_findNearestOpponent(others, {defender, keeper}, {.feet = 8, .degrees = 80}))
        return false;
    if (run.central)
        loneRunner = run.player;
    followRun(run, run.central);
    return true;
}

// Returns true if the player is a keeper who has left his area with the ball.
bool watchKeeper(const DribbleView& run)
{
    // Covers two stages: the keeper just outside his area, and the keeper in the opponents' half.
    // The result is also true while a line is merely being waited for, which stops the caller from
    // treating him as an ordinary runner.
    constexpr int kCarried = 100, kCarriedLong = 200; // frames
    constexpr float kBeyondBox = 320;
    PossessionMemory& possession = commentary().possession;
    Dribble& dribble = commentary().dribble;
    const float boxLine = match().pitch.halfLength - PitchModel::kPenaltyAreaDepth;
    if (!dribble.saidKeeperLeavesBox && !(match().ball.ballFlags & kBallControlled) && !run.inBox &&
        run.frames > kCarried && std::fabs(possession.ownerZ) > boxLine)
    {
        // He must be more than 320 units beyond the edge of the box. With the edge at 1900, a
        // keeper at 1700 is still waited for and one at 1500 gets the line.
        if (std::fabs(run.position.z) >= boxLine - kBeyondBox)
            return true;
        dribble.saidKeeperLeavesBox = true;
        possession.runner = nullptr;
        // At 0 the starting point no longer lies inside the box, so the test above can't succeed
        // again for this run, and further ground gained is measured from the halfway line.
        possession.ownerZ = 0;
        return tell("goalkeeping.leavesBox");
    }
    if (PLAYER_isInOwnHalf(run.player) || run.frames <= kCarriedLong)
        return false;
    MATCHTRACK_setPhase(PlayPhase::longRun);
    // Stores the runner and tests the former one in a single step: the line is spoken when he is
    // new, and later steps return true silently.
    if (std::exchange(possession.runner, run.player) == run.player)
        return true;
    possession.ownerZ = 0;
    return tell("goalkeeping.upfield");
}

void noteLongRun(const DribbleView& run)
{
    constexpr int kAside = 20;
    constexpr float kFromDeep = 560; // how far beyond the halfway line he may have got the ball
    Dribble& dribble = commentary().dribble;
    PossessionMemory& possession = commentary().possession;
    // Phase and points are given once for a run, as long as the runner stays the same.
    if (possession.runner == run.player)
        return;
    MATCHTRACK_setPhase(PlayPhase::longRun);
    credit(run.player, 2);
    possession.runner = run.player;
    // The sign turns the starting point into a distance up the pitch: with sign -1, a start at z =
    // -600 is 600 and too far forward, one at -500 is allowed. The draw comes last, so it is made
    // only when the remark would fit.
    if (run.inBox || dribble.saidRunAside ||
        possession.ownerZ * TEAM_forwardSign(*run.player.team) >= kFromDeep || !COMMENTARY_happens(kAside))
        return;
    dribble.saidRunAside = true;
    COMMENTARY_say("aside.longRun");
}

void watchForwardRun(const DribbleView& run)
{
    constexpr float kLong = 800, kFarFromGoal = 1680, kFast = 7;
    constexpr int kCarried = 150, kCarriedLong = 200; // frames
    const float forward = TEAM_forwardSign(*run.player.team);
    PossessionMemory& possession = commentary().possession;
    // At least 800 units must have been gained since he got the ball, and he must still be moving
    // forward. With sign -1, from z = 300 to -600 is a gain of 900.
    if ((run.position.z - possession.ownerZ) * forward < kLong || run.motion.z * forward <= 0)
        return;
    if (run.player.isKeeper() || PLAYER_isInOwnHalf(run.player))
    {
        // Forgetting the runner here lets the run count as a new one once an outfield player has
        // crossed the halfway line.
        possession.runner = nullptr;
        return;
    }
    if (run.frames <= kCarried)
        return;
    if (run.third != Third::attacking)
    {
        if (PLAYER_getSpeed(run.player) >= kFast)
            COMMENTARY_sayStarAttribute(StarAttribute::pace, run.player);
        return;
    }
    // Close to the goal this function stays silent; there the name is called by followRun().
    if (COMMENTARY_distanceToGoal(run.player) < kFarFromGoal)
        return;
    if (run.frames > kCarriedLong)
        noteLongRun(run);
    COMMENTARY_sayPlayerName(run.player, true);
}

} // namespace

// Called repeatedly while a player has the ball: it relies on marks and positions left by earlier
// calls to notice what has changed.
void COMMENTARY_sayPossessionPlay(const MatchPlayer& player)
{
    constexpr float kRunning = 4;
    constexpr int kUnfitCarried = 75;
    Dribble& dribble = commentary().dribble;
    PossessionMemory& possession = commentary().possession;
    if (commentary().challenges.foulCalled)
        return;
    // An outfield player with the ball ends the keeper's excursion, so the line about leaving the
    // box may be spoken again.
    if (!player.isKeeper())
        dribble.saidKeeperLeavesBox = false;
    const Vector3 position = PLAYER_getPosition(player);
    const float speed = PLAYER_getSpeed(player);
    const DribbleView run{.player = player,
                          .position = position,
                          .motion = MATCHMATH_fromHeading(PLAYER_getFacing(player), speed),
                          .frames = match().tracker.holdFrames,
                          .third = PLAYER_getThird(player),
                          .inBox = FIELD_isInAnyPenaltyArea(position),
                          .central = std::fabs(position.x) < match().pitch.halfWidth / 2};
    if (isLeftInPeace(run))
        return COMMENTARY_holdBack();
    // Has to come before the test of speed and direction. A player who slows down or cuts inside
    // may be just about to beat his man, and the watch on the defender must not miss those steps.
    const SkillMove move = COMMENTARY_skillMoveKind(player);
    if (std::fabs(run.motion.x) > std::fabs(run.motion.z) || speed < kRunning)
        return;
    // Stores the new position and compares it with the last one. Going from 1500 to 1450 means he
    // has turned back towards the halfway line, so a clear run has to be earned, and may be
    // announced, again.
    if (std::fabs(std::exchange(dribble.lastZ, position.z)) > std::fabs(position.z))
    {
        possession.sequence.clearRun.clear();
        possession.sequence.alone.clear();
    }
    if (watchOpponents(run, move) || (player.isKeeper() && watchKeeper(run)))
        return;
    if (!run.inBox && player.flags & kPlayerUnavailable && !player.isKeeper() &&
        run.third != Third::defensive && run.frames > kUnfitCarried)
    {
        // Such a player gets no line for his run. On the first step the starting point is moved to
        // the halfway line, so that the ground gained before doesn't count later.
        if (std::exchange(possession.runner, player) != player)
            possession.ownerZ = 0;
        return;
    }
    watchForwardRun(run);
}
