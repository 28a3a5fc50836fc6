// The drills of `lab play` for restarts and for the keeper with the ball. Every fifth trial presses nothing,
// and the ball must then be played all the same.

#include "ai/player/keeper/keeper.h"
#include "ai/player/keeper/keeper_state.h"
#include "ai/player/set_piece/library.h"
#include "ai/player/set_piece/run.h"
#include "ai/player/set_piece/set_pieces.h"
#include "ai/player/tasks/tasks.h"
#include "lab/camera/projection.h"
#include "lab/play/trial.h"
#include "match/ball/ball.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/control/handover.h"
#include "match/core/events.h"
#include "match/core/movement.h"
#include "match/restarts/kick_displays.h"
#include "match/restarts/penalty_state.h"
#include "pres/camera/camera.h"

namespace Lab
{
namespace
{

constexpr int kLongestWait = 3000;

bool staysIdle(const Trial& trial)
{
    return trial.number % 5 == 4;
}

bool isInPlay()
{
    return match().state.playState == PlayState::open;
}

bool waitForRestart(Trial& trial, PlayState restart)
{
    trial.releaseAll();
    return trial.playUntil(
        kLongestWait,
        [&] { return match().state.playState == restart && !(match().state.flags & kMatchRefereeBusy); });
}

// The restart must wait for the person, and follow his presses sooner than it would be taken without them. He
// lets go of stick and button together.
bool obeys(Trial& trial, PlayState restart, const Hands& hands, int holdFrames = Trial::kTapFrames)
{
    constexpr int hesitation = 130, longestAnswer = 330, pressInterval = 60;
    if (!waitForRestart(trial, restart) || trial.playUntil(hesitation, isInPlay))
        return false;
    if (staysIdle(trial))
        return trial.playUntil(kLongestWait, isInPlay);
    int frame = 0;
    return trial.playUntil(longestAnswer, isInPlay,
                           [&] { return frame++ % pressInterval < holdFrames ? hands : Hands{}; });
}

// Presses stick and button for a moment each, the stick that many frames later, or earlier if negative.
void tapWithStick(Trial& trial, float stick, int button, int stickDelay)
{
    const int stickStart = std::max(stickDelay, 0), buttonStart = std::max(-stickDelay, 0);
    const auto isDown = [](int frame, int start)
    { return frame >= start && frame < start + Trial::kTapFrames; };
    for (int frame = 0; frame < std::max(stickStart, buttonStart) + Trial::kTapFrames; frame++)
        trial.step({isDown(frame, stickStart) ? std::optional(stick) : std::nullopt,
                    isDown(frame, buttonStart) ? button : 0});
}

void sendOut(Trial& trial, MatchPlayer& kicker, Vector3 from, Vector3 to)
{
    trial.giveBall(trial.place(kicker, from));
    AITASK_start(kicker, Task::openPlay);
    BALL_kickToTarget(Trial::turned(to), 15, kicker, kKickPass);
}

void putOutByOpponent(Trial& trial, Vector3 from, Vector3 to)
{
    trial.clearPitch();
    sendOut(trial, Trial::opponent(2), from, to);
}

// A push in the back, with the ball loose beside the two.
void commitFoul(Trial& trial, MatchPlayer& offender, MatchPlayer& victim, Vector3 place)
{
    trial.place(offender, place + Vector3{30, 0, 0});
    trial.giveBall(trial.place(victim, place));
    AITASK_start(victim, Task::injuredDown, {.arguments = {120}});
    const float facing = PLAYER_getFacing(victim);
    EVENT_post(GameEvent::foulContact,
               ContactEvent{
                   .offender = offender, .victim = victim, .victimFacing = facing, .offenderFacing = facing});
}

void winFreeKick(Trial& trial, Vector3 place)
{
    trial.clearPitch();
    commitFoul(trial, Trial::opponent(2), Trial::mate(9), place);
}

// The drill plays the half in which the seat's team kicks off.
bool takesKickOff(Trial& trial)
{
    SeatSetUp setUp = trial.seat.setUp();
    setUp.period = match().state.periods[kFirstHalf].kickOffTeam;
    trial.seat.start(setUp);
    return obeys(trial, PlayState::kickOff, {{}, Button::cross});
}

// Presses pass or lob once more before the ball has arrived, in some trials with the stick pushed ahead. The
// team must keep the ball.
bool keepsBallAfterSecondPress(Trial& trial)
{
    constexpr int afterwards = 120; // frames
    const std::optional<float> stick = trial.number % 7 < 4 ? std::optional(trial.stickFor(0)) : std::nullopt;
    trial.play(int(trial.draw(1, 30)), {stick});
    trial.play(Trial::kTapFrames, {stick, trial.number % 3 ? Button::cross : Button::square});
    const auto isLost = []
    {
        const PlayerRef holder = match().ball.possessor;
        return !isInPlay() || (holder && holder->team->index == 1);
    };
    return !trial.playUntil(afterwards, isLost);
}

bool repeatsKickOff(Trial& trial)
{
    return takesKickOff(trial) && keepsBallAfterSecondPress(trial);
}

// An opponent comes for the ball of somebody who takes the kick-off and then presses nothing.
bool losesBallStandingStill(Trial& trial)
{
    constexpr int kPatience = 900; // frames
    return takesKickOff(trial) && trial.playUntil(kPatience,
                                                  []
                                                  {
                                                      const PlayerRef holder = match().ball.possessor;
                                                      return holder && holder->team->index == 1;
                                                  });
}

bool throwsAtMarker(Trial& trial)
{
    constexpr float kChest = 68;
    const float side = trial.number % 3 ? 1 : -1, along = trial.number % 7 < 4 ? 0 : 0.5f;
    putOutByOpponent(trial, {side * 1950, 0, 0}, {side * 2400, 0, 0});
    if (!waitForRestart(trial, PlayState::throwIn))
        return false;
    for (int frame = 0; frame < 50; frame++)
        trial.step({trial.stickFor(along)});
    // Whoever aims must still see his thrower.
    const PlayerRef thrower = match().state.marker.taker;
    if (thrower && !isInPicture(*CAMERA_state(), PLAYER_getPosition(*thrower) + Vector3{0, kChest, 0}))
        return false;
    return obeys(trial, PlayState::throwIn, {{}, Button::cross}) &&
           (staysIdle(trial) || MATCHMATH_absWrapTurn(match().ball.heading - Trial::turned(along)) < 0.2f);
}

// Lets the ball go out in a running match, that far up the pitch.
void winThrowIn(Trial& trial, float along)
{
    constexpr int openPlay = 300; // frames, in which the teams spread out
    const float side = trial.number % 3 ? 1 : -1;
    takesKickOff(trial);
    trial.play(openPlay, {});
    sendOut(trial, Trial::opponent(2), {side * 1950, 0, along}, {side * 2400, 0, along});
}

// Pushes the stick for a while and throws. The ball must get to a team-mate.
bool throwsToMate(Trial& trial, int aimFrames, float stick)
{
    winThrowIn(trial, trial.draw(-2000, 2000));
    if (aimFrames > 0 && waitForRestart(trial, PlayState::throwIn))
        trial.play(aimFrames, {trial.stickFor(stick)});
    if (!obeys(trial, PlayState::throwIn, {{}, Button::cross}))
        return false;
    const PlayerRef receiver = trial.nextToTouch();
    return receiver && receiver->team->index == 0;
}

bool throwsWithoutAiming(Trial& trial)
{
    return throwsToMate(trial, 0, 0);
}

// From places where a single press hardly ever loses the ball.
bool repeatsThrowIn(Trial& trial)
{
    winThrowIn(trial, trial.draw(-500, 1400));
    return obeys(trial, PlayState::throwIn, {{}, Button::cross}) && keepsBallAfterSecondPress(trial);
}

// Pushes the stick only roughly or briefly, so that the marker stays where nobody stands.
bool throwsRoughly(Trial& trial)
{
    const int aimFrames = int(trial.draw(5, 60));
    return throwsToMate(trial, aimFrames, trial.draw(-0.2f, 0.2f));
}

// Aims to a side for a second, with one arrow key or with two. Cross then plays the ball along the ground,
// square through the air.
bool takesShortKick(Trial& trial, PlayState restart)
{
    constexpr int aimFrames = 60;
    const bool high = trial.number % 3 != 0;
    const float side = (trial.number % 7 < 4 ? 1 : -1) * (trial.number / 2 % 2 ? 0.25f : 0.125f);
    if (!waitForRestart(trial, restart))
        return false;
    for (int frame = 0; frame < aimFrames && !staysIdle(trial); frame++)
        trial.step({trial.stickFor(side)});
    const float ahead = MATCHMATH_heading(match().ball.position, TEAM_attackedGoal(match().teams[0]));
    if (!obeys(trial, restart, {{}, high ? Button::square : Button::cross}, 10))
        return false;
    const float way = PLANE_distanceheading(match().ball.velocity).heading;
    return staysIdle(trial) || (MATCHMATH_wrapTurn(way - ahead) * side > 0 &&
                                high == trial.playUntil(30, [] { return match().ball.position.y > 60; }));
}

bool takesGoalKick(Trial& trial)
{
    putOutByOpponent(trial, {900, 0, -3000}, {900, 0, -3500});
    return takesShortKick(trial, PlayState::goalKick);
}

// The keeper's long goal kick comes down on a team-mate who has an opponent beside him. With shoot pressed in
// time he must often win the header and send it forward, far from the goal as it is; with nothing pressed he
// never does.
bool winsHeader(Trial& trial)
{
    constexpr int openPlay = 300, longestKick = 400; // frames
    constexpr float ballNear = 900;
    if (!takesKickOff(trial))
        return false;
    trial.play(openPlay, {});
    sendOut(trial, Trial::opponent(2), {900, 0, -3000}, {900, 0, -3500});
    if (!obeys(trial, PlayState::goalKick, {{}, Button::square}, 25))
        return false;
    const int kicks = match().ball.kickCount;
    const auto isKicked = [&] { return match().ball.kickCount != kicks; };
    const auto isNear = [&]
    {
        return trial.sight().steered > 0 && // not the keeper, who has kicked it
               MATCHMATH_planarDistance(trial.sight().me(), trial.sight().ball) < ballNear;
    };
    trial.playUntil(longestKick, [&] { return isKicked() || isNear(); });
    const float stick = trial.stickFor(trial.number % 3 ? 0 : 0.25f);
    trial.play(Trial::kTapFrames, {stick, Button::circle});
    return trial.playUntil(longestKick, isKicked, [&] { return Hands{stick}; }) &&
           match().ball.lastKicker->team->index == 0 && Trial::turned(match().ball.velocity).z > 0;
}

bool takesShortFreeKick(Trial& trial)
{
    winFreeKick(trial, {trial.draw(-1000, 1000), 0, -1000});
    return takesShortKick(trial, PlayState::freeKick);
}

// Taps pass as soon as he has seen the taker, while the referee is still busy.
bool takesFreeKickAtOnce(Trial& trial)
{
    constexpr float quickest = 40, slowest = 50; // frames after the cut, which a wipe hides at first
    constexpr int longestAnswer = 200;           // frames
    winFreeKick(trial, {trial.draw(-1000, 1000), 0, -1000});
    trial.releaseAll();
    if (!trial.playUntil(kLongestWait, [] { return match().state.playState == PlayState::freeKick; }))
        return false;
    trial.play(int(trial.draw(quickest, slowest)), {});
    trial.play(Trial::kTapFrames, {{}, Button::cross});
    return trial.playUntil(longestAnswer, isInPlay);
}

bool takesDirectFreeKick(Trial& trial)
{
    constexpr int aimFrames = 20;
    const float side = trial.number % 3 ? 1 : -1;
    winFreeKick(trial, {trial.draw(-400, 400), 0, 2100});
    if (!waitForRestart(trial, PlayState::freeKick))
        return false;
    trial.play(aimFrames, {side > 0 ? 0.0f : 0.5f});
    // To the right is -x for somebody who looks along +z.
    return Trial::turned(match().freeKickAim.aimPoint).x * side < 0 &&
           obeys(trial, PlayState::freeKick, {{}, Button::circle}, 15);
}

bool takesCorner(Trial& trial)
{
    const float side = trial.number % 3 ? 1 : -1;
    putOutByOpponent(trial, {side * 1200, 0, 3000}, {side * 1200, 0, 3500});
    return obeys(trial, PlayState::cornerKick, {{}, Button::circle});
}

// Chooses the receiver at the near post, and then only presses a button just before the ball arrives. The
// finish must go between the posts.
bool finishesCorner(Trial& trial)
{
    constexpr int longestCross = 700, lastMoment = 3; // frames
    putOutByOpponent(trial, {1200, 0, 3000}, {1200, 0, 3500});
    if (!obeys(trial, PlayState::cornerKick, {{}, Button::circle}))
        return false;
    const auto isArriving = []
    {
        MatchPlayer& player = *CONTROL_findControlledPlayer(0);
        return player.task == Task::setPlayRun &&
               SETPIECE_runOf(player).arrivalFrame - SETPIECE_now() <= lastMoment;
    };
    trial.playUntil(longestCross, isArriving);
    trial.play(Trial::kTapFrames, {{}, Button::circle});
    return trial.playUntil(longestCross, [] { return match().statistics.teams[0].shotsOnTarget > 0; });
}

// Plays the duel of the steered runner or marker with the stick, and shoves in a jostle. Returns whether he
// is the first to touch the cross.
bool fightsForCross(Trial& trial, float heading)
{
    constexpr int longestCross = 700;
    bool won = false, steered = false;
    const auto isDecided = [&]
    {
        const PlayerRef player = CONTROL_findControlledPlayer(0);
        steered = steered || player->task == Task::setPlayRun;
        won = match().ball.lastKicker == player;
        return steered && isInPlay() && SETPIECE_isBrokenUp();
    };
    const auto hands = [&]
    {
        MatchPlayer& player = *CONTROL_findControlledPlayer(0);
        if (player.task != Task::setPlayRun)
            return Hands{};
        const SetPlayRun& run = SETPIECE_runOf(player);
        const bool jostles = !run.moves && run.duelState <= DuelState::push;
        const float stick = jostles ? trial.stickAt(*run.partner) : trial.stickFor(heading);
        if (jostles && trial.seat.setUp().device == Device::keys)
            return Hands{stick, SETPIECE_now() % 12 < Trial::kTapFrames ? Button::circle : 0};
        return Hands{stick, 0, jostles ? std::optional(stick) : std::nullopt};
    };
    return trial.playUntil(longestCross, isDecided, hands) && won;
}

bool attacksCorner(Trial& trial)
{
    putOutByOpponent(trial, {1200, 0, 3000}, {1200, 0, 3500});
    if (!waitForRestart(trial, PlayState::cornerKick))
        return false;
    const SetPlayCode play = {SetPlayKind::corner, trial.number % 7};
    SETPIECE_startPlay(*SETPLAY_findPlay(SETPLAY_library(), play, 0), match().teams[0]);
    trial.play(30, {});
    trial.play(Trial::kTapFrames, {{}, Button::circle});
    return fightsForCross(trial, 0);
}

bool concedeCorner(Trial& trial)
{
    trial.clearPitch();
    sendOut(trial, Trial::mate(2), {1200, 0, -3000}, {1200, 0, -3500});
    return waitForRestart(trial, PlayState::cornerKick);
}

bool marksAtCorner(Trial& trial)
{
    return concedeCorner(trial) && fightsForCross(trial, 0);
}

// Taps shoot without a direction until the steered marker has headed the corner. The ball must go up the
// pitch.
bool clearsCorner(Trial& trial)
{
    constexpr int longestCross = 700, tapInterval = 12; // frames
    if (!concedeCorner(trial))
        return false;
    const auto isHeaded = []
    {
        const PlayerRef player = CONTROL_findControlledPlayer(0);
        return player->task == Task::setPlayRun && match().ball.lastKicker == player;
    };
    int frame = 0;
    return trial.playUntil(
               longestCross, isHeaded,
               [&] {
                   return Hands{{}, frame++ % tapInterval < Trial::kTapFrames ? Button::circle : 0};
               }) &&
           Trial::turned(match().ball.velocity).z > 0;
}

// Shuffles to the side, and then jumps.
bool movesWall(Trial& trial)
{
    constexpr int longestStep = 60; // frames
    constexpr float leastHeight = 8;
    trial.clearPitch();
    commitFoul(trial, Trial::mate(2), Trial::opponent(9), {trial.draw(-400, 400), 0, -2100});
    if (!waitForRestart(trial, PlayState::freeKick))
        return false;
    const MatchPlayer& man = *CONTROL_findControlledPlayer(0);
    const float start = Trial::turned(PLAYER_getPosition(man)).x;
    trial.play(120, {trial.stickFor(trial.number % 3 ? 0.25f : 0.125f)});
    if (man.task != Task::setPiecePhase || Trial::turned(PLAYER_getPosition(man)).x <= start + 16)
        return false;
    trial.play(Trial::kTapFrames, {{}, Button::circle});
    const float height = ACTOR_of(man).getBoneWorldPosition(0).position.y;
    return trial.playUntil(
        longestStep, [&] { return ACTOR_of(man).getBoneWorldPosition(0).position.y > height + leastHeight; });
}

// By PenaltyDirection.
constexpr float kPenaltySticks[] = {0.375f, -0.375f, 0.25f, 0.125f, -0.125f};

bool aimsPenalty(Trial& trial)
{
    const int direction = trial.number / 5 % kPenaltyDirections;
    winFreeKick(trial, {600, 0, 2700});
    return obeys(trial, PlayState::penaltyKick, {kPenaltySticks[direction], Button::circle}, 20) &&
           (staysIdle(trial) || match().penalty.shotDirection == PenaltyDirection(direction));
}

// Pushes the stick for a moment, just before the run-up or during it.
bool divesAtPenalty(Trial& trial)
{
    constexpr int shortPush = 12, longestPause = 30; // frames
    const int direction = trial.number % kPenaltyDirections;
    trial.clearPitch();
    commitFoul(trial, Trial::mate(2), Trial::opponent(9), {600, 0, -2700});
    const bool early = trial.number % 3 == 0;
    const auto isWaiting = [&]
    { return early ? match().state.restartWaiting : match().penalty.saveStartFrame > 0; };
    if (!waitForRestart(trial, PlayState::penaltyKick) || !trial.playUntil(kLongestWait, isWaiting))
        return false;
    trial.play(int(trial.draw(1, longestPause)), {});
    trial.play(shortPush, {kPenaltySticks[direction]});
    return trial.playUntil(kLongestWait, isInPlay) &&
           match().penalty.diveDirection == PenaltyDirection(direction);
}

// Three men are free. The stick points at one of those at the sides, at about the time of the press.
bool distributes(Trial& trial, int button)
{
    constexpr int kLeft = 1, kAhead = 7, kRight = 4, kLongestDelay = 3;
    const MatchPlayer& receiver = Trial::mate(trial.number % 3 ? kRight : kLeft);
    trial.clearPitch();
    trial.place(Trial::mate(kLeft), {-900, 0, -1900});
    trial.place(Trial::mate(kAhead), {0, 0, -1700});
    trial.place(Trial::mate(kRight), {900, 0, -1900});
    for (int slot = 1; slot < MatchTeam::kPlayers; slot++)
        trial.hold(trial.place(Trial::opponent(slot), {100 * float(slot), 0, 2000}));
    MatchPlayer& keeper = trial.place(Trial::mate(0), {0, 0, -2900});
    trial.giveBall(keeper);
    AITASK_reset(keeper);
    GOALIE_takeBallInHands(keeper);
    AITASK_set(keeper, Task::keeperWithBall);
    const auto isReleased = [&] { return match().ball.possessor != keeper; };
    if (trial.playUntil(100, isReleased))
        return false;
    if (staysIdle(trial))
        return trial.playUntil(kLongestWait, isReleased);
    tapWithStick(trial, trial.stickAt(receiver), button, trial.number % 7 - kLongestDelay);
    const KeeperState& state = match().keepers[0];
    const bool kicks = state.distributionChoice == DistributionKind::punt ||
                       state.distributionChoice == DistributionKind::dropKick;
    return trial.playUntil(120, isReleased) && kicks == (button == Button::circle) &&
           state.distributionRequest.receiver == receiver;
}

constexpr PlayDrill kRestartDrills[] = {
    {"kick-off", takesKickOff, 100},
    {"kick-off-twice", repeatsKickOff, 95},
    {"standing-still", losesBallStandingStill, 90},
    {"throw-in", throwsAtMarker, 95},
    {"throw-unaimed", throwsWithoutAiming, 90},
    {"throw-rough", throwsRoughly, 60},
    {"throw-twice", repeatsThrowIn, 80},
    {"goal-kick", takesGoalKick, 95},
    {"header", winsHeader, 30},
    {"corner", takesCorner, 95},
    {"corner-finish", finishesCorner, 15},
    {"corner-duel", attacksCorner, 15},
    {"corner-marking", marksAtCorner, 30},
    {"corner-clearance", clearsCorner, 30},
    {"wall", movesWall, 95},
    {"short-free-kick", takesShortFreeKick, 95},
    {"quick-free-kick", takesFreeKickAtOnce, 95},
    {"direct-free-kick", takesDirectFreeKick, 95},
    {"penalty", aimsPenalty, 95},
    {"penalty-save", divesAtPenalty, 95},
    {"keeper-throw", [](Trial& trial) { return distributes(trial, Button::cross); }, 95},
    {"keeper-punt", [](Trial& trial) { return distributes(trial, Button::circle); }, 95}};

} // namespace

std::span<const PlayDrill> restartDrills()
{
    return kRestartDrills;
}

} // namespace Lab
