#include "lab/play/trial.h"

#include "ai/player/move_groups.h"
#include "ai/player/receive/dribbling.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/space/partition.h"
#include "match/ball/possession.h"
#include "match/control/handover.h"
#include "match/core/movement.h"

namespace Lab
{

Trial::Trial(Seat& usedSeat, int trialNumber) : seat(usedSeat), number(trialNumber)
{
    seat.start({.seed = std::uint32_t(number + 1),
                .device = Device(number % 2),
                .layout = PadLayout(number / 4 % 2),
                .period = number / 2 % 2});
    m_random.seed(std::uint32_t(number * 7919 + 1));
}

float Trial::draw(float low, float high)
{
    return std::lerp(low, high, float(m_random.next() % 1000) / 1000);
}

Vector3 Trial::turned(Vector3 point)
{
    const float sign = TEAM_forwardSign(match().teams[0]);
    return {point.x * sign, point.y, point.z * sign};
}

float Trial::turned(float heading)
{
    return MATCHMATH_wrapTurn(heading + TEAM_attackHeading(match().teams[0]));
}

void Trial::clearPitch()
{
    constexpr int longestKickOff = 2000, settleFrames = 40;
    constexpr float spacing = 40, fromCentre = 1200, fromGoalLine = 60;
    int frame = 0;
    playUntil(
        longestKickOff, [] { return match().state.playState == PlayState::open; },
        [&] {
            return Hands{{}, frame++ / kTapFrames % 2 ? Button::cross : 0};
        });
    play(settleFrames, {});
    for (MatchPlayer& player : match().players)
        if (!player.isKeeper())
            hold(place(player, {(fromCentre + spacing * float(player.slot)) * (player.team->index ? 1 : -1),
                                0, fromGoalLine - match().pitch.halfLength}));
    trace.clear();
}

MatchPlayer& Trial::place(MatchPlayer& player, Vector3 point, float facing)
{
    std::erase_if(m_held, [&](const auto& held) { return held.first == player; });
    AITASK_start(player, Task::openPlay);
    AI_placeStanding(player, turned(point), turned(facing));
    player.runDirection = {};
    return player;
}

void Trial::hold(MatchPlayer& player)
{
    m_held.emplace_back(player, PLAYER_getPosition(player));
}

void Trial::giveBall(MatchPlayer& player)
{
    constexpr float ballAhead = 24, jog = 4;
    match().state.expected = {};
    BALL_reset(PLANE_offset(PLAYER_getPosition(player), ballAhead, PLAYER_getFacing(player)), KeepHolder::no);
    BALL_setPossessor(player, Touch::plain);
    AI_startDribble(player, jog, 0, false);
    AISPACE_rebuildAll();
    if (player.team->index == 0)
        steer(player);
    seat.forgetSights();
}

void Trial::steer(MatchPlayer& player)
{
    CONTROL_transferControl(seat.controller(), player);
    seat.forgetSights();
}

float Trial::stickAt(const MatchPlayer& player) const
{
    return sight().stickTowards(sight().players[PlayerRef(player).number()]);
}

void Trial::step(const Hands& hands)
{
    std::erase_if(m_held, [](const auto& held) { return held.first->task == Task::receiveBall; });
    for (const auto& [player, point] : m_held)
        AI_placeStanding(*player, point, PLAYER_angleToBall(*player));
    seat.step(hands);
    if (const PlayerRef steered = CONTROL_findControlledPlayer(0))
        trace.push_back({PLAYER_getPosition(*steered), match().ball.position, hands.buttons});
}

void Trial::play(int frames, const Hands& hands)
{
    for (int frame = 0; frame < frames; frame++)
        step(hands);
}

bool Trial::playUntil(int limit, const std::function<bool()>& done, const std::function<Hands()>& hands)
{
    for (int frame = 0; frame < limit && !done(); frame++)
        step(hands());
    return done();
}

bool Trial::kick(const Hands& hands, int frames)
{
    constexpr int longestWait = 120;
    const BallState& ball = match().ball;
    // As soon as the kick begins, control moves on to the receiver.
    const PlayerRef kicker = ball.possessor ? ball.possessor : CONTROL_findControlledPlayer(0);
    const int kicksBefore = ball.kickCount;
    int frame = 0;
    const bool kicked = playUntil(
        frames + longestWait,
        [&]
        { return ball.kickCount != kicksBefore && ball.lastKicker == kicker && ball.possessor != kicker; },
        [&] {
            return Hands{hands.stick, frame++ < frames ? hands.buttons : 0};
        });
    if (!responseFrames)
        responseFrames = frame - (frames > kTapFrames ? frames : 0);
    return kicked;
}

PlayerRef Trial::nextToTouch()
{
    constexpr int longestWait = 300;
    const BallState& ball = match().ball;
    const PlayerRef kicker = ball.lastKicker;
    const auto toucher = [&] { return ball.possessor ? ball.possessor : ball.lastKicker; };
    return playUntil(longestWait, [&] { return toucher() != kicker; }) ? toucher() : nullptr;
}

MatchPlayer& dribbleFrom(Trial& trial, Vector3 point, float heading)
{
    MatchPlayer& player = trial.place(Trial::mate(kCarrier), point, heading);
    trial.giveBall(player);
    for (int frames = int(trial.draw(45, 75)); frames > 0; frames--)
        trial.step({trial.stickFor(heading)});
    return player;
}

Hands trickTo(const Trial& trial, float side)
{
    if (trial.isClassic())
        return {trial.stickFor(side), Button::triangle};
    if (trial.seat.setUp().device == Device::pad)
        return {.stick = trial.stickFor(0), .secondStick = trial.stickFor(side + 0.5f)};
    return {trial.stickFor(side), Button::R2 | Button::circle};
}

} // namespace Lab
