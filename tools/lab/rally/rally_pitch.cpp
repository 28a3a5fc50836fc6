#include "lab/rally/rally_pitch.h"

#include "ai/player/move_groups.h"
#include "ai/player/receive/ball_reach.h"
#include "ai/player/receive/dribbling.h"
#include "ai/player/receive/kick_starters.h"
#include "ai/player/tasks/tasks.h"
#include "lab/motion/motion_check.h"
#include "match/ball/ball.h"
#include "match/ball/possession.h"
#include "match/core/attributes.h"
#include "match/core/events.h"
#include "match/core/movement.h"

namespace Lab
{

static constexpr int kRunUpFrames = 70;

static std::array<PlayerRef, 3> cast()
{
    return {RallyPitch::passer(), RallyPitch::receiver(), RallyPitch::challenger()};
}

static float speedOf(const MatchPlayer& player, Pace pace)
{
    return pace == Pace::sprinting ? PLAYER_getSprintSpeed(player)
           : pace == Pace::jogging ? kDribbleJogSpeed
                                   : 0;
}

std::unique_ptr<RallyPitch> RallyPitch::enter(const std::vector<std::string>& settings)
{
    auto pitch = std::make_unique<RallyPitch>();
    pitch->m_drill = Drill::enter(settings);
    if (!pitch->m_drill)
        return nullptr;
    EVENT_clearAll(); // no rules
    for (MatchTeam& team : match().teams)
    {
        team.defendedEnd = team.index;
        team.humanControllers = 1; // the computer decides nothing for such a team
    }
    return pitch;
}

void RallyPitch::step(RallyResult& result)
{
    BallState& ball = match().ball;
    const int kickCount = ball.kickCount;
    std::array<int, 22> touchCounts{};
    for (const PlayerRef player : cast())
        if (const ReceivePlan* plan = AI_receivePlan(*player))
            touchCounts[player.number()] = plan->touchCount;

    for (const PlayerRef player : cast())
        ACTOR_of(*player).advance(1);
    const bool dribbled = ball.kickCount != kickCount;
    match().state.clock.frame++;
    BALL_update(1);
    BESIM_updateFreeBall();
    for (const PlayerRef player : cast())
    {
        player->injuryLockFrames = std::max(player->injuryLockFrames - 1, 0);
        if (player->task == Task::stoppageIdle)
            AITASK_set(*player, Task::openPlay);
        if (player->task != Task::openPlay)
            PLAYER_runCallbacks(*player);
        if (player->task == Task::receiveBall)
            result.steps |= 1u << player->subState;
    }
    if (const PlayerRef player = ball.lastKicker; ball.kickCount != kickCount && player)
    {
        const Vector3 point = ball.path.launchPosition;
        const float gap =
            gapToBall(bodyOf(ACTOR_of(*player)), (point + Vector3{0, BallState::kRadius, 0}) * kMetres);
        result.touches.push_back({player, !dribbled, touchCounts[player.number()] == 0, gap / kMetres,
                                  point.y,
                                  Animation::ANIM_getItem(ACTOR_of(*player).currentNode().getItemId())});
    }
}

static void want(MatchPlayer& player, float heading, float speed)
{
    if (ReceivePlan* plan = AI_receivePlan(player))
    {
        plan->wantedFacing = heading;
        plan->wantedSpeed = speed;
    }
}

// Both start so far back that the run-up brings them to their places.
void RallyPitch::setUp(const RallyPass& pass)
{
    constexpr float farAway = 30000, ballAhead = 40;
    for (MatchPlayer& player : match().players)
    {
        AITASK_reset(player);
        AI_placeStanding(player, {farAway, 0, 0}, 0);
        player.task = Task::knockedDown;
    }
    const auto place = [](MatchPlayer& player, const RallyPlayer& how)
    {
        const float speed = speedOf(player, how.pace);
        AI_placeStanding(player, PLANE_offset(how.position, -speed * kRunUpFrames * 0.8f, how.heading),
                         how.heading);
        AITASK_start(player, Task::openPlay);
        ACTOR_of(player).setMoveTarget(PLANE_offset(how.position, farAway, how.heading), false);
        ACTOR_of(player).setSpeed(speed);
    };
    place(passer(), pass.passer);
    place(receiver(), pass.receiver);
    if (pass.challenger)
        place(challenger(), {*pass.challenger, MATCHMATH_heading(*pass.challenger, pass.passer.position)});
    match().state.expected = {};
    match().ball.controlPlayer = match().ball.previousPossessor = nullptr;
    BALL_reset(PLANE_offset(PLAYER_getPosition(passer()), ballAhead, pass.passer.heading), KeepHolder::no);
    AI_startDribble(passer(), 0, 0, false);

    RallyResult ignored;
    const bool stops = pass.passer.pace == Pace::standing;
    const int frames = kRunUpFrames + int(draw(0, 30)), stopFrame = 20;
    for (int frame = 0; frame < frames && !(stops && frame > stopFrame && PLAYER_getSpeed(passer()) == 0);
         frame++)
    {
        want(passer(), pass.passer.heading,
             stops && frame < stopFrame ? kDribbleJogSpeed : speedOf(passer(), pass.passer.pace));
        step(ignored);
    }
}

static void deliver(Delivery delivery, MatchPlayer& from, MatchPlayer& to)
{
    constexpr float leadFrames = 40, shotPower = 0.7f;
    constexpr int drivenFrames = 55;
    const Vector3 ball = match().ball.position, feet = PLAYER_getPosition(to);
    const Vector3 space = FIELD_clampToPitch(ACTOR_of(to).predictPosition(leadFrames));
    const int frames = AI_passFrames(MATCHMATH_planarDistance(ball, space), ball);
    switch (delivery)
    {
    case Delivery::toFeet:
        return AI_startGroundPass(from, feet, frames, to, ReceiverMode::toFeet);
    case Delivery::intoRun:
        return AI_startGroundPass(from, feet, frames, to, ReceiverMode::decide);
    case Delivery::intoSpace:
        return AI_startGroundPass(from, space, std::max(frames, int(leadFrames)));
    case Delivery::lob:
        return AI_startLoftedKick(from, feet, AI_loftFrames(ball, feet), 0, to);
    case Delivery::lobIntoSpace:
        return AI_startLoftedKick(from, space, AI_loftFrames(ball, space));
    case Delivery::drivenIntoSpace:
        return AI_startLoftedKick(from, space, drivenFrames);
    case Delivery::cross:
    case Delivery::crossForOverheadKick:
        return AI_startLoftedKick(from, feet, AI_loftFrames(ball, feet), 0, to,
                                  delivery == Delivery::cross ? CrossKind::divingHeader
                                                              : CrossKind::overheadKick);
    case Delivery::shot:
        return AI_startPoweredKick(from, PLAYER_angleToPoint(from, TEAM_attackedGoal(*from.team)), shotPower);
    }
}

// Asks for a first-time kick a few frames before the player would begin his trap. Returns whether it did.
static bool playOnFirstTime(MatchPlayer& player, Delivery delivery)
{
    constexpr int leadFrames = 18, leadInDuel = 38;
    const ReceivePlan* plan = AI_receivePlan(player);
    if (!plan || match().ball.possessor || plan->touchFrame == 0 ||
        plan->touchFrame - match().state.clock.frame > (plan->contestPartner ? leadInDuel : leadFrames) ||
        (plan->headerKind != CrossKind::plain &&
         plan->touchFrame - match().state.clock.frame > leadFrames / 3))
        return false;
    if (&player == &RallyPitch::challenger())
        deliver(Delivery::lobIntoSpace, player, RallyPitch::passer());
    else
        deliver(delivery >= Delivery::cross ? Delivery::shot : Delivery::toFeet, player,
                RallyPitch::passer());
    return true;
}

RallyResult RallyPitch::play(const RallyPass& pass, const std::function<void()>& afterStep)
{
    constexpr int longest = 500, framesAfterTouch = 45;
    setUp(pass);
    deliver(pass.delivery, passer(), receiver());
    RallyResult result = {.kicksPlanned = 1};
    bool receiverAsked = false, challengerAsked = false;
    for (int frame = 1, last = longest; frame <= last; frame++)
    {
        want(receiver(), pass.nextHeading, kDribbleJogSpeed);
        const std::size_t touches = result.touches.size();
        step(result);
        afterStep();
        if (result.kicksMade > 0 && pass.firstTime && !result.nextToTouch)
        {
            receiverAsked = receiverAsked || playOnFirstTime(receiver(), pass.delivery);
            challengerAsked = challengerAsked || playOnFirstTime(challenger(), pass.delivery);
        }
        if (result.touches.size() == touches)
            continue;
        const RallyTouch& touch = result.touches.back();
        if (result.kicksMade > 0 && !result.nextToTouch)
        {
            result.nextToTouch = touch.player;
            last = frame + framesAfterTouch;
        }
        if (touch.isKick && result.kicksMade++ == 0)
        {
            result.framesToKick = frame;
            if (pass.delivery == Delivery::shot)
                break;
        }
    }
    result.kicksPlanned += receiverAsked || challengerAsked;
    return result;
}

} // namespace Lab
