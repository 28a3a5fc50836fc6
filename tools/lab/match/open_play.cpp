/*
 * Steers players and ball directly so that a match in open play keeps moving. On each step update
 * sends the nearest player of each side to the ball; once the nearer one is in reach and the pause
 * since the last kick is over, playBall chooses between foul, shot, clearance and pass by place
 * and chance. All chance comes from m_random, so adding, dropping or reordering a draw changes the
 * rest of a seed's run.
 */
#include "lab/match/open_play.h"

#include "geom2d/measure.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/body/injuries.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/search.h"
#include "match/line_up/line_up.h"
#include "match/rules/offside.h"

namespace Lab
{

// Lengths in units.
static constexpr float kReach = 40, kTackleReach = 160, kShootingRange = 1300;

// Gives 10000 even steps from low up to but not including high: draw(0, 100) runs from 0 to 99.99.
float OpenPlay::draw(float low, float high)
{
    return low + (high - low) * float(m_random.next() % 10000) / 10000;
}

// Zero never happens and 100 always does, since the draw stays below 100. For 20, the 2000 steps
// from 0 to 19.99 count.
bool OpenPlay::happens(int percent)
{
    return draw(0, 100) < float(percent);
}

// An offside call is tested apart from the play state because playBall asks again straight after
// the touch that may bring it about.
static bool isPlayOn()
{
    return match().state.playState == PlayState::open && !match().flow.screen &&
           match().referee.behaviour != RefereeBehaviour::callOffside;
}

static void kickTowards(MatchPlayer& player, Vector3 target)
{
    constexpr float kPassSpeed = 14;
    // Flight time grows with distance: 700 units take 50 + 15 = 65 frames. The fixed part keeps a
    // very short kick from getting almost no time.
    const int frames = int(MATCHMATH_planarDistance(match().ball.position, target) / kPassSpeed) + 15;
    BALL_kickByFlightTime(target, frames, player, 0, kKickPass);
}

void OpenPlay::foul(MatchPlayer& victim, MatchPlayer& offender)
{
    // One foul in eight or so injures the victim, and half of those injuries are serious.
    if (happens(12))
        BODY_injurePlayer(victim,
                          {.severity = happens(50) ? InjurySeverity::serious : InjurySeverity::knock});
    const float facing = PLAYER_getFacing(victim);
    // Both face nearly the same way, at most 0.3 apart. The fields are evaluated from top to
    // bottom, so the facing is drawn before the tackle kind.
    EVENT_post(GameEvent::foulContact, ContactEvent{.offender = offender,
                                                    .victim = victim,
                                                    .victimFacing = facing,
                                                    .offenderFacing = facing + draw(0, 0.3f),
                                                    .tackleKind = happens(40),
                                                    .flagB = true});
}

void OpenPlay::shoot(MatchPlayer& player, float goalZ)
{
    constexpr float kShotSpeed = 28;
    const Vector3 target{draw(-420, 420), draw(0, 210), goalZ};
    // From 1120 units the shot takes 40 + 10 = 50 frames.
    const int frames = int(MATCHMATH_planarDistance(match().ball.position, target) / kShotSpeed) + 10;
    // Whether the shot counts as on target is judged by the point aimed at, not by where the ball
    // ends up.
    STATS_recordShot(player, FIELD_isInGoalNet(goalZ > 0, target));
    BALL_kickWithCurl(target, frames, player, kKickShot, {.spin = draw(-0.02f, 0.02f)});
}

// Over the nearest line.
void OpenPlay::clear(MatchPlayer& player)
{
    const PitchModel& pitch = match().pitch;
    const Vector3 ball = match().ball.position;
    // Compares the gaps to the two lines: with 300 units to the goal line and 500 to the touchline
    // the ball goes to the goal line. There it is aimed at least 800 from the middle, well outside
    // the 420 within which shoot aims.
    if (pitch.halfLength - std::fabs(ball.z) < pitch.halfWidth - std::fabs(ball.x))
        kickTowards(player,
                    {std::copysign(draw(800, 1600), ball.x), 0, std::copysign(pitch.halfLength, ball.z)});
    else
        kickTowards(player, {std::copysign(pitch.halfWidth, ball.x), 0, ball.z + draw(-400, 400)});
}

void OpenPlay::pass(MatchPlayer& player, float goalZ)
{
    // Passes go 400 to 1800 units towards the attacked goal but no farther than this line. A ball
    // already beyond it is played back to it.
    const float farthest = match().pitch.penaltyAreaLine;
    const float z = match().ball.position.z + std::copysign(draw(400, 1800), goalZ);
    kickTowards(player, {draw(-1400, 1400), 0, std::clamp(z, -farthest, farthest)});
}

void OpenPlay::playBall(MatchPlayer& player, PlayerRef opponent)
{
    // Possession comes first, because taking the ball is what lets the rules judge offside.
    BALL_setPossessor(player, Touch::plain);
    if (!isPlayOn()) // he was offside
        return;
    const Vector3 ball = match().ball.position;
    const float goalZ = match().pitch.goalLineZ[player.team->opponent->defendedEnd];
    const bool defends = FIELD_getThird(player.team->defendedEnd, ball.z) == Third::defensive;
    // The order sets the odds. With an opponent near, in the defensive third and out of shooting
    // range, 20% are fouls, 30% of the other 80% (24%) are clearances and 56% are passes.
    if (opponent && happens(20))
        foul(player, *opponent);
    else if (MATCHMATH_planarDistance(ball, {0, 0, goalZ}) < kShootingRange)
        shoot(player, goalZ);
    else if (happens(defends ? 30 : 10))
        clear(player);
    else
        pass(player, goalZ);
    BALL_clearPossessor(player); // the rules note the offside positions at this moment
}

void OpenPlay::callSubstitute()
{
    // Side and player are drawn by chance; nobody's tiredness is looked at. If the keeper is drawn
    // or the sheet has no fitting player, nothing happens until the next turn.
    const MatchTeam& team = match().teams[happens(50)];
    const PlayerRef tired = team.onPitch()[m_random.next() % team.onPitch().size()];
    const auto fresh = LINEUP_findSheetPlayerNearPosition(team.index, tired->positionCode);
    if (fresh && !tired->isKeeper())
        SUBST_swapPlayers(team.index, tired->id, *fresh);
}

static void runTo(const MatchPlayer& player, Vector3 point)
{
    constexpr float kSprint = 9;
    Animation::VORNActor& actor = ACTOR_of(player);
    actor.setMoveTarget(point, true);
    actor.setSpeed(kSprint);
    actor.setTargetFacing(point);
}

// The formation keeps everybody onside, so in every third spell a forward strays behind the last defender.
static void strayOffside(const MatchTeam& team)
{
    constexpr int kSpellFrames = 600;
    constexpr float kBehindLine = 300;
    const auto line = TEAM_getDefensiveLine(team);
    // Frames 0 to 599 belong to side 0, 600 to 1199 to side 1, and in 1200 to 1799 neither side
    // strays; then it begins again.
    if (line && team.mostAdvancedOutfield && match().state.clock.frame / kSpellFrames % 3 == team.index)
        runTo(*team.mostAdvancedOutfield, {0, 0, *line + (team.defendedEnd ? -kBehindLine : kBehindLine)});
}

// Sends the nearest player of each side to the ball and returns them, the nearer one first.
static std::array<NearestPlayer, 2> chaseBall()
{
    const BallState& ball = match().ball;
    // A ball above reach is met where it lands, a lower one where it is now.
    const Vector3 meeting = ball.position.y > kReach ? ball.landingPoint : ball.position;
    std::array<NearestPlayer, 2> chasers;
    for (const MatchTeam& team : match().teams)
    {
        // Comes before the chase, so that a forward who is himself the nearest is sent to the ball
        // after all.
        strayOffside(team);
        chasers[team.index] = TEAM_findNearestPlayer(team.index, meeting, {.position = kKeeperPosition});
        if (const PlayerRef chaser = chasers[team.index].player)
            runTo(*chaser, meeting);
    }
    // An empty result counts as 1e9 away and goes last. After the sort the index no longer stands
    // for the side.
    std::ranges::sort(chasers, {}, [](const NearestPlayer& one) { return one ? one.distance : 1e9f; });
    return chasers;
}

void OpenPlay::update()
{
    constexpr int kFramesBetweenKicks = 45, kFramesBetweenSubstitutions = 2000;
    const int frame = match().state.clock.frame;
    if (!isPlayOn())
    {
        // Moved on in each step without play, so the first kick comes 45 frames after the last
        // such step.
        m_nextKickFrame = frame + kFramesBetweenKicks;
        return;
    }
    // A substitution that falls due during a stoppage waits for the first step of open play.
    if (frame >= m_nextSubstitutionFrame)
    {
        m_nextSubstitutionFrame = frame + kFramesBetweenSubstitutions;
        callSubstitute();
    }
    const auto [first, second] = chaseBall();
    if (frame < m_nextKickFrame || !first || first.distance > kReach || match().ball.position.y > kReach)
        return;
    m_nextKickFrame = frame + kFramesBetweenKicks;
    // An opponent 160 units or more from the ball is not passed on, which rules out a foul.
    playBall(*first.player, second && second.distance < kTackleReach ? second.player : nullptr);
}

} // namespace Lab
