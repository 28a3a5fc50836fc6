/*
 * Speaks about headers, volleys, goal kicks, clearances and blocks. COMMENTARY_onKick() stores the
 * kick in KickMemory, then speaks at once or schedules COMMENTARY_followUpKick(), which some
 * frames later turns the ball's next bounce into a KickFlight and passes it to the function for
 * that sort of kick. COMMENTARY_onDeflection() judges blocks by the same memory and then forgets
 * the last kicker, which silences a follow-up that is still waiting. Because these functions share
 * the memory, the order in which it is read and overwritten matters.
 */
#include "audio/commentary/kicks.h"

#include "ai/player/receive/touch.h"
#include "audio/commentary/director.h"
#include "audio/commentary/draws.h"
#include "audio/commentary/passes.h"
#include "audio/commentary/phrase_slots.h"
#include "audio/commentary/run_of_play.h"
#include "audio/commentary/state.h"
#include "audio/commentary/tallies.h"
#include "match/ball/predict.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "match/flow/player_points.h"
#include "match/flow/tracker.h"

// --- the moment of the kick

static bool isFreeToClear(const MatchPlayer& kicker)
{
    constexpr float kUnhindered = 400;
    if (kicker.isKeeper())
        return true;
    // Measured from the ball, not from the kicker. With no opponent to be found, the kicker counts
    // as free.
    const PlayerRef nearest = TEAM_findNearestPlayer(kicker.team->opponent->index, match().ball.position);
    return !nearest ||
           MATCHMATH_planarDistance(PLAYER_getPosition(*nearest), match().ball.position) >= kUnhindered;
}

static void noteHeader(bool diving)
{
    constexpr int kFlightKnown = 16; // time until the flight can be judged, in frames
    MATCHTRACK_setPhase(PlayPhase::header);
    // An ordinary header waits until its flight shows where it goes; a diving one is worth a line
    // at once and gets no follow-up.
    if (!diving)
        return COMMENTARY_setFollowUp(COMMENTARY_followUpKick, kFlightKnown);
    if (!BALL_isFirstPathMarkValid() && !BALL_isSecondPathMarkValid())
        COMMENTARY_say("kick.divingHeader");
}

// A ball has a way only if it travels more along the pitch than across it, and more than 320 along
// it. With dz = 400 and dx = 300 it goes towards the positive end; with dz = 400 and dx = 450 it
// has none.
static KickWay wayOf(const PlaneDifference& travel)
{
    constexpr float kShortest = 160, kShortestForward = 320;
    if (std::fabs(travel.dz) <= std::fabs(travel.dx) || std::fabs(travel.dz) <= kShortestForward ||
        travel.length < kShortest)
        return KickWay::neither;
    return travel.dz > 0 ? KickWay::towardsPositive : KickWay::towardsNegative;
}

// Returns the direction in which the ball came to this player, if it came from the last kicker.
static KickWay wayToKicker(const MatchPlayer& kicker)
{
    const KickMemory& memory = commentary().kicks;
    if (!memory.lastKicker || COMMENTARY_lastToucherBefore(kicker) != memory.lastKicker)
        return KickWay::neither;
    // `memory.position` is still that of the previous kick here. The order of the arguments, end
    // before start, is the same as in flightTo(), so that the two ways can be compared.
    return wayOf(PLANE_approxdistance(PLAYER_getPosition(kicker), memory.position));
}

void COMMENTARY_onKick(const PlayEvent& kick)
{
    constexpr int kClearanceKnown = 37, kShotKnown = 5; // time until the flight can be judged, in frames
    const MatchPlayer& kicker = *kick.player;
    KickMemory& memory = commentary().kicks;
    // Must come first: wayToKicker() needs the last kicker and the position of the previous kick,
    // which the next lines replace.
    memory.previousWay = wayToKicker(kicker);
    memory.previousKicker = std::exchange(memory.lastKicker, kick.player);
    memory.kind = std::uint32_t(kick.subKind);
    memory.shot = kick.subKind == int(KickKind::shot) ? kick.flags : 0;
    memory.position = PLAYER_getPosition(kicker);
    // A new kick makes the pending follow-up pointless, since it would judge the new flight as the
    // old one.
    COMMENTARY_clearFollowUp();
    // Returns before `header` is cleared, so that sayHeader() can recognise a second header soon
    // after the first. Any other kick ends that series.
    if (AI_isHeader(memory.kind))
        return noteHeader(memory.kind & kTouchDivingHeader);
    memory.header.clear();
    const bool shot = memory.kind & int(KickKind::shot) && !PLAYER_isInOwnHalf(kicker);
    // Volleys and overhead kicks get their line now and no follow-up.
    if (shot && memory.kind & kTouchInAir)
        return COMMENTARY_say(memory.kind & kTouchOverheadKick ? PhraseName("kick.overhead")
                                                               : PhraseName("kick.volley"));
    const float fromHalfway = std::fabs(memory.position.z);
    // The third already tells which end it is, so the distance from halfway can ignore the sign. A
    // kicker under pressure gets no follow-up for a clearance.
    if (PLAYER_getThird(kicker) == Third::defensive &&
        fromHalfway >= match().pitch.halfLength - PitchModel::kPenaltyAreaDepth && isFreeToClear(kicker))
        COMMENTARY_setFollowUp(COMMENTARY_followUpKick, kClearanceKnown);
    else if (shot)
        COMMENTARY_setFollowUp(COMMENTARY_followUpKick, kShotKnown);
}

// --- the flight

namespace
{

// The flight of the last kick. Depths are distances from the halfway line, positive towards the end where the
// kick was made.
struct KickFlight
{
    const MatchPlayer& kicker;
    Vector3 from, landing;
    float distance, fromDepth, landingDepth;
    KickWay way;
    bool leavesPitch;
};

// Multiplying by `side` makes both ends alike. A kick from z = -1500 that lands at z = -300 has
// depths 1500 and 300; one that lands at z = 200 has a landing depth of -200, which is beyond
// halfway. The last kicker must be known, as it is dereferenced.
KickFlight flightTo(Vector3 landing)
{
    const KickMemory& memory = commentary().kicks;
    const PlaneDifference travel = PLANE_approxdistance(landing, memory.position);
    const float side = memory.position.z >= 0 ? 1.0f : -1.0f;
    return {.kicker = *memory.lastKicker,
            .from = memory.position,
            .landing = landing,
            .distance = travel.length,
            .fromDepth = memory.position.z * side,
            .landingDepth = landing.z * side,
            .way = wayOf(travel),
            .leavesPitch = BALL_isFirstPathMarkValid()};
}

void sayHeader(const KickFlight& flight)
{
    constexpr float kOffGround = 8, kStarDistance = 192;
    constexpr int kHeadedAgain = 150; // in frames
    KickMemory& memory = commentary().kicks;
    if (BALL_getMaxHeight() <= kOffGround || flight.way == KickWay::neither || flight.leavesPitch ||
        BALL_isSecondPathMarkValid())
        return;
    // Read before `header` is set again below, or every header would seem to follow another one.
    const bool again = memory.header.isWithin(kHeadedAgain), sameWay = flight.way == memory.previousWay;
    const Third third = PLAYER_getThird(flight.kicker);
    memory.header.set();
    // Only a long header outside the attacking third can lead to a remark about a star. If none is
    // spoken, the usual lines follow.
    if (third != Third::attacking && flight.distance >= kStarDistance &&
        COMMENTARY_sayStarAttribute(StarAttribute::heading, flight.kicker))
        return;
    // Needs to know how the ball arrived: without a previous way, neither "on" nor "back" would
    // make sense.
    if (again && memory.previousWay != KickWay::neither)
        return COMMENTARY_say(sameWay ? PhraseName("kick.headedOnAgain")
                                      : PhraseName("kick.headedStraightBack"));
    // The values of KickWay are compared with the number of the defended end, so both must keep
    // the same numbering. A header towards the player's own goal gets only the neutral line.
    if (int(flight.way) == flight.kicker.team->defendedEnd)
        return COMMENTARY_say("kick.headed");
    COMMENTARY_say(sameWay                                 ? PhraseName("kick.headedOn")
                   : third == Third::attacking             ? PhraseName("kick.headerInAttack")
                   : FIELD_isInAnyPenaltyArea(flight.from) ? PhraseName("kick.headerInBox")
                                                           : PhraseName("kick.headed"));
}

void sayGoalKick(const KickFlight& flight)
{
    // Indexed by whether the kick came from the positive end: 1440 applies to the negative one and
    // 1280 to the positive one. If `halfLength` were 2000, a kick would be short above a landing
    // depth of 560 or 720.
    constexpr std::array<float, 2> kShort = {1440, 1280}; // from the goal line of each end
    constexpr float kWing = 320;                          // beyond half the way to the touch line
    constexpr int kSaidAsLong = 40;
    const PitchModel& pitch = match().pitch;
    const float across = std::fabs(flight.landing.x);
    // While the ball is over the pitch, somebody may still reach it.
    if (flight.leavesPitch && !FIELD_isOnPitch(flight.landing))
    {
        if (flight.landingDepth < pitch.halfLength)
            COMMENTARY_say("restart.goalKickGoesOut");
        else if (across <= pitch.halfWidth)
            COMMENTARY_say("restart.goalKickIntoTouch");
        return;
    }
    // With a half width of 1000, the wing would begin beyond 1000 / 2 + 320 = 820.
    const bool wing = across > pitch.halfWidth / 2 + kWing;
    // Beyond halfway and in the middle, chance decides between two lines, one of which is also
    // used for balls that land before halfway.
    if (flight.landingDepth < 0)
        return COMMENTARY_say(wing ? PhraseName("restart.goalKickBeyondHalfwayWing")
                              : COMMENTARY_happens(kSaidAsLong)
                                  ? PhraseName("restart.goalKickToMidfield")
                                  : PhraseName("restart.goalKickBeyondHalfway"));
    if (flight.landingDepth > pitch.halfLength - kShort[flight.from.z >= 0])
        return COMMENTARY_say(wing ? PhraseName("restart.goalKickShortWing")
                                   : PhraseName("restart.goalKickShort"));
    COMMENTARY_say(wing ? PhraseName("restart.goalKickToMidfieldWing")
                        : PhraseName("restart.goalKickToMidfield"));
}

// Returns nothing if the ball lands too near to count as a clearance.
std::optional<PhraseName> clearanceLine(const KickFlight& flight)
{
    constexpr float kBesideGoalArea = 16, kOnLine = 80;
    // The largest depths at which the ball may land, by where it was kicked.
    constexpr float kFromLine = 1200, kFromBox = 960, kFromThird = 720;
    if (std::fabs(flight.from.x) <= PitchModel::kGoalAreaHalfWidth + kBesideGoalArea &&
        flight.fromDepth >= match().pitch.halfLength - kOnLine && flight.landingDepth < kFromLine)
        return PhraseName("defending.clearedOffLine");
    if (FIELD_isInAnyPenaltyArea(flight.from) && flight.landingDepth < kFromBox)
        return PhraseName("defending.clearedFromBox");
    if (flight.landingDepth < kFromThird)
        return PhraseName("defending.cleared");
    return {};
}

void sayClearance(const KickFlight& flight)
{
    constexpr float kRolling = 32, kKeeperClears = 720;
    constexpr int kAside = 20;
    KickMemory& memory = commentary().kicks;
    if (BALL_getMaxHeight() <= kRolling || flight.leavesPitch)
        return;
    // A keeper's clearance has its own limit and line, and earns no points here.
    if (flight.kicker.isKeeper())
    {
        if (flight.landingDepth >= kKeeperClears)
            return;
        COMMENTARY_say("goalkeeping.clears");
        return MATCHTRACK_setPhase(PlayPhase::cleared);
    }
    const auto line = clearanceLine(flight);
    if (!line)
        return;
    COMMENTARY_say(*line);
    // The aside follows only the plain line, and the flag keeps it from being repeated.
    if ((*line)->name == "cleared" && !memory.saidClearanceAside && COMMENTARY_happens(kAside))
    {
        memory.saidClearanceAside = true;
        COMMENTARY_say("aside.clearance");
    }
    MATCHTRACK_addPoints(flight.kicker, {.attack = 2});
    MATCHTRACK_setPhase(PlayPhase::cleared);
}

void sayFlight(const KickFlight& flight)
{
    constexpr float kBeyondBox = 288;
    const PlayPhase phase = match().tracker.phase;
    // Headers come first because they are judged by their flight, whatever the phase. The
    // clearance accepts kicks from a strip of 288 in front of the penalty area as well, but none
    // after a free kick.
    if (AI_isHeader(commentary().kicks.kind))
        sayHeader(flight);
    else if (phase == PlayPhase::shortRestart)
        sayGoalKick(flight);
    else if (phase != PlayPhase::freeKick && PLAYER_getThird(flight.kicker) == Third::defensive &&
             flight.fromDepth >= match().pitch.halfLength - PitchModel::kPenaltyAreaDepth - kBeyondBox)
        sayClearance(flight);
}

} // namespace

// Speaks only if the kick still stands: nobody has the ball, play is open, and no deflection has
// cleared the last kicker, whom flightTo() dereferences. Without a coming bounce there is no
// landing to judge, so nothing is said.
bool COMMENTARY_followUpKick()
{
    if (match().ball.possessor || !commentary().kicks.lastKicker ||
        match().state.playState != PlayState::open)
        return true;
    if (const auto landing = BALL_getNextOf(match().ball.path.bounces))
        sayFlight(flightTo(landing->position));
    return true;
}

// --- blocks

static void sayBlock(PlayerRef player, bool stoppedShot)
{
    KickMemory& memory = commentary().kicks;
    const TrackerState& tracker = match().tracker;
    const bool afterFreeKick = tracker.previousPhase == PlayPhase::freeKick;
    // A block needs a kicker from the other team; a deflection off a team-mate doesn't count
    // unless it follows a free kick.
    const bool otherSide = memory.lastKicker && (!player || player->team != memory.lastKicker->team);
    const bool blocked = (otherSide && memory.kind & int(KickKind::shot)) || afterFreeKick;
    if (!player || !PLAYER_isInOwnHalf(*player) || !(blocked || stoppedShot))
        return;
    // More than one player must be involved, this one among them, for the line about the free
    // kick. Otherwise the line about a blocked shot may still fit.
    if (afterFreeKick && MATCHTRACK_isPlayerInvolved(*player) && tracker.involvement.count > 1)
        COMMENTARY_say("defending.freeKickBlocked");
    else if (blocked && !BALL_isSecondPathMarkValid() && !(match().ball.ballFlags & kBallOutFromNet))
        COMMENTARY_say("defending.shotBlocked");
    else
        return;
    // Reached only if a line was requested, so a silent deflection doesn't count the kicker.
    if (otherSide)
        COMMENTARY_countPlayerB(*memory.lastKicker);
}

void COMMENTARY_onDeflection(DeflectionKind kind, PlayerRef player)
{
    const PlayState play = match().state.playState;
    // While a goal is on record, deflections are ignored and the kick memory stays as it is.
    if (commentary().goal.team != kNeitherTeam ||
        (play != PlayState::open && play != PlayState::shootoutKickInPlay))
        return;
    sayBlock(player, kind == DeflectionKind::stopped);
    KickMemory& memory = commentary().kicks;
    // Has to follow sayBlock(), which reads the last kicker and the involvement. Afterwards the
    // next kick finds no way by which the ball came, as the deflection has changed its path.
    memory.previousKicker = std::exchange(memory.lastKicker, nullptr);
    MATCHTRACK_clearInvolvement();
}
