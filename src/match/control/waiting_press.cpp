#include "match/control/waiting_press.h"

#include "ai/player/receive/kick_moves.h"
#include "ai/player/receive/kick_starters.h"
#include "ai/player/receive/receive_plan.h"
#include "ai/player/tackle/shield.h"
#include "input/sides.h"
#include "match/ball/possession.h"
#include "match/control/aim.h"
#include "match/core/movement.h"

namespace
{

constexpr int kLongestPass = 240;   // frames, after which nobody still waits for the ball
constexpr int kReactionFrames = 15; // before which nobody has seen what has happened

bool isAboutToPass(const MatchPlayer& player)
{
    const ReceivePlan* plan = AI_receivePlan(player);
    return (plan && plan->kick.planned && plan->kick.kind != KickKind::shot) ||
           AI_isPassingFromShield(player);
}

bool hasJustKicked(const MatchPlayer& player)
{
    const BallState& ball = match().ball;
    return !ball.possessor && ball.lastKicker == player && ball.pathBase < kLongestPass;
}

// Returns whose kick brings the ball that the player may get next: a team-mate's pass, before and after it is
// played, or a ball that an opponent has kicked away. Returns nobody if it goes to another team-mate.
PlayerRef findSenderTo(const MatchPlayer& player)
{
    const BallState& ball = match().ball;
    if (CONTROL_awaitsPass(player))
        return ball.controlPlayer;
    const PlayerRef kicker = ball.lastKicker, next = ball.controlPlayer;
    const bool isForMate = next && next != player && next->team == player.team;
    return kicker && kicker != player && hasJustKicked(*kicker) && !isForMate ? kicker : nullptr;
}

bool isBallLost(const MatchTeam& team)
{
    const PlayerRef holder = match().ball.possessor;
    return match().state.playState != PlayState::open || (holder && holder->team != team);
}

// Tells whether the ball is the player's, but he can't kick it before his move has ended: a feint, or the
// tackle that has won it.
bool isFinishingMove(const MatchPlayer& player)
{
    return match().state.playState == PlayState::open && BALL_isPossessorOrControl(player) &&
           !AI_mayPlanKick(player);
}

// Tells whether the ball still needs so long that a kick which is planned now would be forgotten, or played
// too early, before it is there.
bool isBallFarAway(const MatchPlayer& player)
{
    constexpr int longestPlan = 40; // frames
    const ReceivePlan* plan = AI_receivePlan(player);
    const int now = match().state.clock.frame;
    if (!plan || plan->touchCount > 0)
        return false;
    if (plan->headerKind == CrossKind::divingHeader)
        return plan->touchFrame - now >= kTooEarlyForHeader;
    // The challenger in a header duel isn't announced as the ball's receiver.
    const int arrivalFrame = plan->arrivalFrame > 0 ? plan->arrivalFrame : plan->meetFrame;
    return arrivalFrame <= 0 || arrivalFrame - now > longestPlan;
}

// Tells whether the ball that the press is meant for still has to be kicked, or to come nearer.
bool isBallStillComing(const ButtonState& button)
{
    const MatchPlayer& player = *button.player;
    if (button.sender == player) // after the kick, control moves to whoever goes for the ball
        return isAboutToPass(player) || hasJustKicked(player);
    return CONTROL_awaitsPass(player) ||
           (findSenderTo(player) && (isBallFarAway(player) || !CONTROL_acceptsKick(player)));
}

// Tells whether the button asks for a kick that isn't possible yet.
bool isWaitingKick(const ButtonState& button)
{
    return button.binding.handler && button.waits && !CONTROL_isShoulderButton(button.key);
}

// Tells whether another kick comes first: they are played in the order of the presses.
bool isKickBefore(const ButtonState& button)
{
    return std::ranges::any_of(button.player->controller->buttons.entries, [&](const ButtonState& other)
                               { return isWaitingKick(other) && other.pressFrame < button.pressFrame; });
}

// Tells whether the press is the same as the one that asked for the last kick. Another direction means
// another player; one arrow key of two may be up already.
bool isSameRequest(const MatchController& controller, ButtonKey key)
{
    constexpr float otherDirection = 0.14f; // one arrow key of two makes 0.125
    const KickRequest& last = controller.lastKick;
    const std::optional<float> heading = CONTROL_getAimHeading(controller);
    return key == last.key &&
           (!heading || !last.heading || MATCHMATH_absWrapTurn(*heading - *last.heading) < otherDirection);
}

// Tells whether the thumb has only touched the button as it pressed another one, which has kicked already.
bool isTouchedByChance(const ButtonState& button)
{
    constexpr int sameTime = 4, shortTouch = 8; // frames
    const KickRequest& last = button.player->controller->lastKick;
    return !button.waits && button.key != last.key && button.heldFrames <= shortTouch &&
           button.pressFrame - last.frame <= sameTime;
}

int frameOfLastKick()
{
    return match().state.clock.frame - match().ball.pathBase;
}

// People press again until they see that they have got what they wanted. Tells whether the button came down
// before the person can have seen that the ball was kicked, or won, for the last time.
bool isPressedUnseeing(const ButtonState& button)
{
    const BallState& ball = match().ball;
    const int lastChange = ball.possessor ? ball.possessor->lastGainFrame : frameOfLastKick();
    return button.pressFrame - lastChange < kReactionFrames;
}

// While a ball that nobody has passed to the player is under way, tells whether a press that comes now may
// still be meant for a tackle or for another player: the person can't have seen the kick yet, or taps on.
// `last` is the button as its last press has left it. One that still waits for the ball was meant for it.
bool isMeantForOpponent(const MatchController& controller, const ButtonState& last)
{
    constexpr int longestPause = 30; // frames between two taps
    const int seenFrame = CONTROL_getSeenFrame(controller);
    const bool tapsOn = !last.binding.handler && seenFrame - last.pressFrame < longestPause;
    return tapsOn || seenFrame - frameOfLastKick() < kReactionFrames;
}

// A second press at a kick-off or a throw-in isn't meant for the man who gets the ball, and neither is a
// later one without a direction. The shot button is for him only if he can volley the ball at the goal.
bool repeatsRestart(const ButtonState& button)
{
    const MatchPlayer& player = *button.player;
    if (!CONTROL_isRestartOnItsWay(*player.team))
        return false;
    if (button.key == ButtonKey::circle)
        return PLAYER_distanceTo(player, TEAM_attackedGoal(*player.team)) >= kFarthestVolley;
    return isPressedUnseeing(button) || !button.heading;
}

// Tells whether the press was meant for the tackle that has won the ball.
bool repeatsTackle(const ButtonState& button)
{
    constexpr int longestTackle = 60; // frames
    return !button.sender && button.tackleFrame && button.pressFrame - *button.tackleFrame < longestTackle &&
           isPressedUnseeing(button);
}

// Returns the ButtonKey bits of the buttons whose running actions outlast a change of context. So a shot
// that is charged while a pass is on its way is still played when the pass arrives.
std::uint8_t keepMaskOf(ControlContext from, ControlContext to)
{
    // The rows are the old contexts up to the penalty, the columns the four new contexts of open play.
    constexpr std::uint8_t masks[7][4] = {{0xFF, 0x10, 0x10, 0x10}, {0x17, 0xFF, 0x10, 0xFF},
                                          {0x10, 0x10, 0xFF, 0x12}, {0x17, 0xFF, 0x1F, 0xFF},
                                          {0x10, 0x10, 0x10, 0x10}, {0x10, 0x10, 0x10, 0x10},
                                          {0x10, 0x10, 0x10, 0x10}};
    const auto row = std::size_t(from), column = std::size_t(to);
    return row < std::size(masks) && column < std::size(masks[0]) ? masks[row][column] : 0;
}

} // namespace

int CONTROL_getSeenFrame(const MatchController& controller)
{
    return match().state.clock.frame - INPUTSYS_getage(ControllerRef(controller).number());
}

bool CONTROL_repeatsKick(const MatchController& controller, ButtonKey key)
{
    const MatchPlayer& player = *controller.player;
    const KickRequest& last = controller.lastKick;
    const PlayerRef sender = findSenderTo(player);
    // Somebody else may have had the same team-mate pass since then.
    const bool isRecent = match().state.clock.frame - last.frame < kLongestPass;
    return sender && sender == last.kicker && isRecent && isSameRequest(controller, key) &&
           (CONTROL_awaitsPass(player) || CONTROL_isBallJustPlayed(player));
}

PlayerRef CONTROL_findSender(const MatchController& controller, const ButtonState& button)
{
    const MatchPlayer& player = *controller.player;
    const PlayerRef holder = match().ball.controlPlayer;
    if (!holder || holder->team != player.team || !isAboutToPass(*holder))
    {
        const PlayerRef sender = findSenderTo(player);
        const bool isPass = sender && sender->team == player.team && holder && holder->team == player.team;
        return isPass || !isMeantForOpponent(controller, button) ? sender : nullptr;
    }
    if (holder != player)
        return holder;
    // A press replaces the kick if it is of the same kind, or if the player has planned it by himself in
    // danger.
    const bool isFollowed = controller.lastKick.kicker == player && !isSameRequest(controller, button.key);
    return isFollowed ? holder : nullptr;
}

void CONTROL_dropReplacedShot(MatchController& controller, ButtonKey key)
{
    for (ButtonState& other : controller.buttons.entries)
        if (isWaitingKick(other) && other.key == ButtonKey::circle && !CONTROL_isShoulderButton(key))
            other.binding.handler = nullptr;
}

PressVerdict CONTROL_judgeKick(const ButtonState& button)
{
    const MatchPlayer& player = *button.player;
    if (repeatsRestart(button) || repeatsTackle(button))
        return PressVerdict::drop;
    if (isFinishingMove(player))
        return PressVerdict::wait;
    if (!button.sender)
        return PressVerdict::act;
    if (isBallLost(*player.team) || isTouchedByChance(button))
        return PressVerdict::drop;
    if (isBallStillComing(button) || isKickBefore(button))
        return PressVerdict::wait;
    const PlayerRef holder = match().ball.possessor;
    const bool hasKeptBall = button.sender == player, hasMateGotBall = holder && holder != player;
    return hasKeptBall || hasMateGotBall ? PressVerdict::drop : PressVerdict::act;
}

PressVerdict CONTROL_judgeCall(const ButtonState& button)
{
    const MatchTeam& team = *button.player->team;
    if (isBallLost(team))
        return PressVerdict::drop;
    const PlayerRef holder = match().ball.controlPlayer;
    return holder && holder->team == team && isAboutToPass(*holder) ? PressVerdict::wait : PressVerdict::act;
}

void CONTROL_noteKick(MatchController& controller, const ButtonState& button, bool ignoresArrow)
{
    controller.lastKick = {button.player, button.key, button.pressFrame, button.heading, ignoresArrow};
    for (ButtonState& other : controller.buttons.entries)
        if (other.sender && other.pressFrame > button.pressFrame)
            other.sender = button.player;
}

bool CONTROL_outlastsHandOver(const ButtonState& button, const MatchPlayer& to)
{
    return button.sender && (to.task == Task::receiveBall || to.task == Task::jostleTest);
}

bool CONTROL_outlastsContext(const ButtonState& button, ControlContext from, ControlContext to)
{
    return keepMaskOf(from, to) & std::uint8_t(button.key) ||
           (button.sender && !isBallLost(*button.player->team));
}

bool CONTROL_awaitsPass(const MatchPlayer& player)
{
    const ReceivePlan* plan = AI_receivePlan(player);
    const PlayerRef passer = match().ball.controlPlayer;
    return plan && plan->awaitsKick && passer && passer != player && passer->team == player.team;
}

bool CONTROL_isRestartOnItsWay(const MatchTeam& team)
{
    const MatchState& state = match().state;
    return (state.previousPlayState == PlayState::kickOff || state.previousPlayState == PlayState::throwIn) &&
           state.playState == PlayState::open && state.restartPlayer && state.restartPlayer->team == team &&
           !match().ball.possessor;
}

bool ASSIST_isTooFarFromBall(const MatchPlayer& player)
{
    constexpr float farthest = 1200;
    return PLAYER_distanceTo(player, match().ball.position) > farthest;
}

bool CONTROL_isBallJustPlayed(const MatchPlayer& player)
{
    constexpr int opponentsKick = 25, passFromMate = 10, deflectedByPlayer = 128;
    const BallState& ball = match().ball;
    const PlayerRef kicker = ball.lastKicker;
    if (ball.possessor || !kicker || kicker == match().state.marker.taker)
        return false;
    const int now = player.controller ? CONTROL_getSeenFrame(*player.controller) : match().state.clock.frame;
    const int seenFor = now - frameOfLastKick();
    if (kicker->team != player.team)
        return !kicker->isKeeper() && seenFor < opponentsKick;
    return seenFor < (ball.deflectionKind == deflectedByPlayer ? opponentsKick : passFromMate);
}

bool CONTROL_acceptsKick(const MatchPlayer& player)
{
    return !CONTROL_isBallJustPlayed(player) && !ASSIST_isTooFarFromBall(player) &&
           match().state.clock.frame >= player.passReadyFrame;
}
