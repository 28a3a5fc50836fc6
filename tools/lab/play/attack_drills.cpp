// The drills of `lab play` for steering and for the player on the ball, who is unopposed.

#include "ai/player/receive/kick_starters.h"
#include "ai/player/receive/receive_plan.h"
#include "lab/play/trial.h"
#include "match/ball/kick.h"
#include "match/control/control_state.h"
#include "match/core/attributes.h"
#include "match/core/movement.h"

namespace Lab
{
namespace
{

// An opponent has the ball far away, and the controller may not move to anybody else.
MatchPlayer& standInMidfield(Trial& trial)
{
    trial.clearPitch();
    MatchPlayer& holder = trial.place(Trial::opponent(kRunner), {2000, 0, 3000}, 0.5f);
    trial.giveBall(holder);
    MatchPlayer& player = trial.place(Trial::mate(kCarrier), {});
    trial.steer(player);
    player.controller->lockedGroups.fill(true);
    return player;
}

bool runsAsThePictureShows(Trial& trial)
{
    constexpr float tolerance = 10.0f / 360;
    const float camera = float(trial.number / 2 % 4) / 4 + 0.05f;
    for (int direction = 0; direction < 8; direction++)
    {
        Trial run(trial.seat, trial.number);
        run.seat.cameraHeading = camera;
        const MatchPlayer& player = standInMidfield(run);
        const float stick = float(direction) / 8;
        const auto isOff = [&](Vector3 from, Vector3 to) {
            return MATCHMATH_absWrapTurn(run.sight().stickFor(MATCHMATH_heading(from, to)) - stick) >
                   tolerance;
        };
        run.step({stick});
        if (isOff(PLAYER_getPosition(player), ACTOR_of(player).getMoveTarget()))
            return false;
        run.play(60, {stick});
        const Vector3 from = PLAYER_getPosition(player);
        run.play(20, {stick});
        trial.trace.insert(trial.trace.end(), run.trace.begin(), run.trace.end());
        if (isOff(from, PLAYER_getPosition(player)))
            return false;
    }
    return true;
}

bool sprints(Trial& trial)
{
    const MatchPlayer& player = standInMidfield(trial);
    return trial.playUntil(
        150, [&] { return PLAYER_getSpeed(player) >= 0.9f * PLAYER_getSprintSpeed(player); },
        [&] {
            return Hands{trial.stickFor(0), Button::R1};
        });
}

bool answersPress(Trial& trial)
{
    constexpr int buttons[] = {Button::cross, Button::square, Button::circle};
    const int button = buttons[trial.number % 3];
    trial.clearPitch();
    dribbleFrom(trial, {0, 0, 1200});
    return trial.kick({trial.stickFor(trial.draw(-0.13f, 0.13f)), button},
                      button == Button::cross ? Trial::kTapFrames : 15);
}

// Stands three team-mates around the player, and returns one of them.
MatchPlayer& surround(Trial& trial, const MatchPlayer& player)
{
    const Vector3 centre = Trial::turned(PLAYER_getPosition(player));
    const float turn = trial.draw(-0.15f, 0.15f);
    for (const int i : {-1, 0, 1})
        trial.place(Trial::mate(kRunner + i),
                    PLANE_offset(centre, trial.draw(500, 1100), turn + float(i) / 4));
    trial.seat.forgetSights();
    return Trial::mate(kRunner + trial.number % 3 - 1);
}

bool passesToMate(Trial& trial)
{
    trial.clearPitch();
    const MatchPlayer& mate = surround(trial, dribbleFrom(trial, {0, 0, -500}));
    return trial.kick({trial.stickAt(mate), Button::cross}) && trial.nextToTouch() == mate;
}

// Turns back on the run, taps pass for the man behind him, and lets go of everything. The ball has rolled on.
bool passesAfterTurningBack(Trial& trial)
{
    trial.clearPitch();
    dribbleFrom(trial, {0, 0, 300});
    const MatchPlayer& mate = trial.place(Trial::mate(kRunner), {trial.draw(-200, 200), 0, -300});
    trial.seat.forgetSights();
    const float stick = trial.stickFor(0.5f);
    trial.play(int(trial.draw(15, 30)), {stick});
    trial.play(Trial::kTapFrames, {stick, Button::cross});
    return trial.nextToTouch() == mate;
}

// Sprints, taps pass for somebody to the side or behind, and steers aside at once. The ball must leave his
// foot within a second.
bool passesOutOfSprint(Trial& trial)
{
    constexpr int second = 60; // frames
    trial.clearPitch();
    const MatchPlayer& player = dribbleFrom(trial, {0, 0, -500});
    trial.play(int(trial.draw(60, 125)), {trial.stickFor(0), Button::R1});
    const MatchPlayer& mate =
        trial.place(Trial::mate(kRunner),
                    PLANE_offset(Trial::turned(PLAYER_getPosition(player)), 700, trial.draw(0.2f, 0.8f)));
    trial.seat.forgetSights();
    const float stick = trial.stickAt(mate);
    trial.play(Trial::kTapFrames, {stick, Button::cross});
    trial.kick({stick + std::copysign(0.25f, trial.draw(-1, 1))}, 0);
    return std::exchange(trial.responseFrames, std::nullopt) <= second;
}

bool playsFirstTime(Trial& trial)
{
    constexpr float ballNear = 650;
    constexpr int launchesOfKick = 2; // a trap before it would be a further one
    trial.clearPitch();
    const MatchPlayer& passer = dribbleFrom(trial, {0, 0, -500});
    const MatchPlayer& mate = trial.place(Trial::mate(kRunner), {trial.draw(-300, 300), 0, 900}, 0.5f);
    trial.seat.forgetSights();
    if (!trial.kick({trial.stickAt(mate), Button::cross}))
        return false;
    const int pass = match().ball.kickCount;
    trial.playUntil(120,
                    [&]
                    {
                        return trial.sight().steered == PlayerRef(mate).number() &&
                               MATCHMATH_planarDistance(trial.sight().me(), trial.sight().ball) < ballNear;
                    });
    return trial.kick({trial.stickAt(passer), Button::cross}) &&
           match().ball.kickCount <= pass + launchesOfKick;
}

// Returns the buttons that ask for a lofted through ball.
int loftedThroughBall(const Trial& trial)
{
    return Button::L2 | (trial.isClassic() ? Button::square : Button::triangle);
}

bool findsRunner(Trial& trial, int buttons, int holdFrames)
{
    constexpr Vector3 space = {0, 0, 300};
    trial.clearPitch();
    dribbleFrom(trial, {0, 0, -700});
    const MatchPlayer& runner = trial.place(Trial::mate(kRunner), {trial.draw(-500, 500), 0, 450});
    trial.seat.forgetSights();
    trial.play(Trial::kTapFrames, {trial.stickAt(runner), Button::L2});
    trial.play(10, {trial.stickAt(runner)});
    const float stick = trial.sight().stickTowards(trial.sight().players[kRunner] + Trial::turned(space));
    return trial.kick({stick, buttons}, holdFrames) && trial.nextToTouch() == runner;
}

bool playsThroughBall(Trial& trial)
{
    return findsRunner(trial, Button::cross | (trial.isClassic() ? Button::L1 : Button::L2), 8);
}

bool playsLoftedThroughBall(Trial& trial)
{
    return findsRunner(trial, loftedThroughBall(trial), 11);
}

// Plays a lofted through ball straight ahead to a runner near the goal line. It must not fly out.
bool keepsThroughBallInPlay(Trial& trial)
{
    constexpr int longestFlight = 300; // frames
    const float goalLine = match().pitch.halfLength;
    trial.clearPitch();
    dribbleFrom(trial, {0, 0, goalLine - trial.draw(1500, 2200)});
    trial.place(Trial::mate(kRunner), {trial.draw(-300, 300), 0, goalLine - trial.draw(260, 1700)});
    trial.seat.forgetSights();
    return trial.kick({trial.stickFor(0), loftedThroughBall(trial)}, int(trial.draw(5, 14))) &&
           !trial.playUntil(longestFlight, [] { return match().state.playState != PlayState::open; });
}

bool playsLob(Trial& trial)
{
    return findsRunner(trial, Button::square, 9);
}

bool isKickedTowards(const Trial& trial, float stick)
{
    constexpr float sameWay = 0.08f;
    const float way = PLANE_distanceheading(match().ball.velocity).heading;
    return MATCHMATH_absWrapTurn(trial.sight().stickFor(way) - stick) < sameWay;
}

// Lobs to one side, and lets go of everything at once. Of two arrow keys, one comes up first.
bool lobsWhileLettingGo(Trial& trial)
{
    constexpr int halfGauge = 10;
    const float side = trial.number % 3 ? 1 : -1;
    const bool twoKeys = trial.number % 7 < 4;
    trial.clearPitch();
    dribbleFrom(trial, {0, 0, -500});
    const float stick = trial.stickFor(side * (twoKeys ? 0.125f : 0.25f));
    trial.play(halfGauge, {stick, Button::square});
    if (twoKeys && trial.seat.setUp().device == Device::keys)
        trial.play(int(trial.draw(1, 6)),
                   {stick + (trial.number % 5 < 2 ? 0.125f : -0.125f), Button::square});
    trial.play(int(trial.draw(0, 4)), {{}, Button::square});
    return trial.kick({}, 0) && isKickedTowards(trial, stick);
}

// Runs diagonally, and taps lob together with another arrow. The lob must go where that one points.
bool lobsToNewArrow(Trial& trial)
{
    trial.clearPitch();
    dribbleFrom(trial, {0, 0, 0}, 0.125f);
    const float stick = trial.stickFor(trial.number % 3 ? -0.25f : 0.5f);
    trial.play(Trial::kTapFrames, {stick, Button::square});
    return trial.kick({}, 0) && isKickedTowards(trial, stick);
}

bool crosses(Trial& trial)
{
    trial.clearPitch();
    dribbleFrom(trial, {trial.number % 3 ? 1600.0f : -1600.0f, 0, 2300});
    const MatchPlayer& runner = trial.place(Trial::mate(kRunner), {trial.draw(-300, 300), 0, 2450});
    trial.seat.forgetSights();
    return trial.kick({trial.stickAt(runner), Button::square}, 8) && trial.nextToTouch() == runner;
}

// Crosses or passes on the run down the wing, with the stick still ahead. One of three team-mates before the
// goal must get it.
bool deliversOnTheRun(Trial& trial, int button, int holdFrames, float matesFromLine)
{
    const float side = trial.number % 3 ? 1 : -1, goalLine = match().pitch.halfLength;
    trial.clearPitch();
    const MatchPlayer& winger = dribbleFrom(trial, {side * 1600, 0, goalLine - trial.draw(900, 1700)});
    for (const int i : {-1, 0, 1})
        trial.place(Trial::mate(kRunner + i), {float(i) * 300 + trial.draw(-60, 60), 0,
                                               goalLine - matesFromLine + trial.draw(-150, 150)});
    trial.seat.forgetSights();
    if (!trial.kick({trial.stickFor(0), button}, holdFrames))
        return false;
    const PlayerRef receiver = trial.nextToTouch();
    return receiver && receiver->team == winger.team && !receiver->isKeeper();
}

// Sprints towards the goal line beside the goal, and passes back to a man in the middle six metres before it.
bool cutsBack(Trial& trial)
{
    constexpr float sixMetres = 312;
    const float side = trial.number % 3 ? 1 : -1, goalLine = match().pitch.halfLength;
    trial.clearPitch();
    const MatchPlayer& winger = dribbleFrom(trial, {side * trial.draw(900, 1500), 0, goalLine - 2000});
    const MatchPlayer& mate = trial.place(Trial::mate(kRunner), {trial.draw(-200, 200), 0, goalLine - 650});
    trial.seat.forgetSights();
    trial.playUntil(
        300, [&] { return Trial::turned(PLAYER_getPosition(winger)).z > goalLine - sixMetres; },
        [&] {
            return Hands{trial.stickFor(0), Button::R1};
        });
    return trial.kick({trial.stickAt(mate), Button::cross}) && trial.nextToTouch() == mate;
}

// Lobs the ball back to the keeper, who must get it before it goes out or into the goal.
bool lobsBackToKeeper(Trial& trial)
{
    constexpr int afterwards = 180; // frames
    trial.clearPitch();
    dribbleFrom(trial, {trial.draw(-600, 600), 0, trial.draw(1000, 1700) - match().pitch.halfLength}, 0.5f);
    const MatchPlayer& keeper = Trial::mate(0);
    return trial.kick({trial.stickAt(keeper), Button::square}, int(trial.draw(5, 14))) &&
           trial.nextToTouch() == keeper &&
           !trial.playUntil(afterwards, [] { return match().state.playState != PlayState::open; });
}

// Passes back to the keeper and keeps the stick pushed towards him until he has the ball.
bool passesBackToKeeper(Trial& trial)
{
    constexpr int longestPass = 300, afterwards = 240; // frames
    trial.clearPitch();
    dribbleFrom(trial, {trial.draw(-500, 500), 0, trial.draw(1000, 1700) - match().pitch.halfLength}, 0.5f);
    const MatchPlayer& keeper = Trial::mate(0);
    const float stick = trial.stickAt(keeper);
    const auto keeperHasBall = [&] { return match().ball.possessor == keeper; };
    if (!trial.kick({stick, Button::cross}) ||
        !trial.playUntil(longestPass, keeperHasBall, [&] { return Hands{stick}; }))
        return false;
    return !trial.playUntil(afterwards, [] { return match().state.playState != PlayState::open; });
}

bool callsRun(Trial& trial)
{
    trial.clearPitch();
    const MatchPlayer& mate = surround(trial, dribbleFrom(trial, {0, 0, -1500}));
    const float start = Trial::turned(PLAYER_getPosition(mate)).z;
    trial.play(Trial::kTapFrames, {trial.stickAt(mate), Button::L2});
    trial.step({trial.stickAt(mate)});
    const bool called = mate.task == Task::runToPoint;
    trial.play(90, {});
    return called && Trial::turned(PLAYER_getPosition(mate)).z > start + 240;
}

// With nobody ahead of the player on the ball, a forward runs, not a defender.
bool callsRunFromBehind(Trial& trial)
{
    trial.clearPitch();
    dribbleFrom(trial, {trial.draw(-500, 500), 0, 900});
    const MatchPlayer& forward = trial.place(Trial::mate(kRunner), {trial.draw(-900, 900), 0, 600});
    for (const int defender : {2, 3})
        trial.place(Trial::mate(defender), {defender == 2 ? -400.0f : 400.0f, 0, -900});
    for (const int defender : {2, 3})
        trial.hold(trial.place(Trial::opponent(defender), {defender == 2 ? -1200.0f : 1200.0f, 0, 2000}));
    trial.seat.forgetSights();
    const float stick = trial.stickFor(0);
    trial.play(Trial::kTapFrames, {stick, Button::L2});
    trial.step({stick});
    return forward.task == Task::runToPoint;
}

// Lobs to the side with a full gauge. The ball must come down on the pitch.
bool lobsToWing(Trial& trial, int buttons)
{
    constexpr int fullGauge = 20, longestFlight = 240; // frames
    const float side = trial.number % 3 ? 1 : -1;
    trial.clearPitch();
    dribbleFrom(trial, {trial.draw(-600, 600), 0, trial.draw(-1500, 500)});
    const float stick = trial.stickFor(side * trial.draw(0.15f, 0.25f));
    const auto comesDown = [] { return match().ball.velocity.y < 0 && match().ball.position.y < 20; };
    return trial.kick({stick, buttons}, fullGauge) && trial.playUntil(longestFlight, comesDown) &&
           FIELD_isOnPitch(match().ball.position);
}

bool goesFartherWithLongerHold(Trial& trial)
{
    const auto lengthOf = [&](int holdFrames)
    {
        Trial lob(trial.seat, trial.number);
        lob.clearPitch();
        dribbleFrom(lob, {0, 0, -1000});
        lob.kick({lob.stickFor(0), Button::square}, holdFrames);
        const Vector3 from = match().ball.position;
        lob.playUntil(300, [] { return match().ball.velocity.y < 0 && match().ball.position.y < 20; });
        return MATCHMATH_planarDistance(from, match().ball.position);
    };
    return lengthOf(13) > lengthOf(6) + 240;
}

bool shootsWhereAimed(Trial& trial)
{
    constexpr float sixteenYards = 768, runUp = 330, besidePost = 300;
    constexpr int halfGauge = 18;
    const float side = trial.number % 3 ? 1 : -1, goalLine = match().pitch.halfLength;
    trial.clearPitch();
    trial.hold(trial.place(Trial::opponent(0), {2000, 0, 0}));
    dribbleFrom(trial, {trial.draw(-100, 100), 0, goalLine - sixteenYards - runUp});
    if (!trial.kick(
            {trial.sight().stickTowards(Trial::turned({side * besidePost, 0, goalLine})), Button::circle},
            halfGauge))
        return false;
    const auto ball = [] { return Trial::turned(match().ball.position); };
    return trial.playUntil(120, [&] { return ball().z > goalLine; }) && ball().x * side > 0 &&
           ball().x * side < PitchModel::kGoalMouthHalfWidth && ball().y < PitchModel::kCrossbarHeight;
}

// Shoots from 45 yards and presses lob at the same time. As with the shot alone, the gauge must not fill so
// fast that the ball flies out beside the goal.
bool shootsWithLobPressed(Trial& trial)
{
    constexpr float fortyFiveYards = 2160, runUp = 330;
    constexpr int quarterGauge = 9, longestFlight = 400; // frames
    trial.clearPitch();
    dribbleFrom(trial, {trial.draw(-300, 300), 0, match().pitch.halfLength - fortyFiveYards - runUp});
    return trial.kick({trial.stickFor(0), Button::circle | Button::square}, quarterGauge) &&
           !trial.playUntil(longestFlight, [] { return match().state.playState == PlayState::goalKick; });
}

// Shoots on the run from 15 to 20 metres with the stick, or two arrow keys, halfway to one side.
bool shootsDiagonally(Trial& trial)
{
    constexpr float metre = 52.5f, runUp = 330;
    constexpr int halfGauge = 18;
    const float side = trial.number % 3 ? 1 : -1, goalLine = match().pitch.halfLength;
    trial.clearPitch();
    trial.hold(trial.place(Trial::opponent(0), {2000, 0, 0}));
    dribbleFrom(trial, {trial.draw(-130, 130), 0, goalLine - trial.draw(15, 20) * metre - runUp});
    if (!trial.kick({trial.stickFor(side * 0.125f), Button::circle}, halfGauge))
        return false;
    const auto ball = [] { return Trial::turned(match().ball.position); };
    return trial.playUntil(120, [&] { return ball().z > goalLine; }) && ball().x * side > 0 &&
           ball().x * side < PitchModel::kGoalMouthHalfWidth && ball().y < PitchModel::kCrossbarHeight;
}

bool passesInSniperMode(Trial& trial)
{
    const int button = trial.isClassic() ? Button::R2 : Button::L1, choice = trial.number % 3;
    trial.clearPitch();
    dribbleFrom(trial, {0, 0, -300});
    trial.play(Trial::kTapFrames, {{}, button});
    const auto candidates = match().control.sniper.candidates;
    if (!match().control.sniper.active)
        return false;
    for (int i = -1; const PlayerRef candidate : candidates)
        trial.place(*candidate, PLANE_offset({}, trial.draw(600, 1100), float(i++) / 6));
    for (int presses = 0; presses < choice; presses++)
    {
        trial.play(Trial::kTapFrames, {});
        trial.play(Trial::kTapFrames, {{}, button});
    }
    const Hands steering = {.secondStick = trial.stickFor(0)};
    trial.play(trial.number % 5 < 2 ? 40 : Trial::kTapFrames, trial.number % 5 < 2 ? steering : Hands{});
    const bool kicked =
        trial.number % 7 < 2 ? trial.kick({{}, Button::square}, 11) : trial.kick({{}, Button::cross});
    return kicked && trial.nextToTouch() == candidates[choice] && !match().control.sniper.active;
}

bool cutsAside(Trial& trial)
{
    trial.clearPitch();
    const MatchPlayer& player = dribbleFrom(trial, {0, 0, 300});
    const float side = trial.number % 3 ? 0.25f : -0.25f;
    const Hands trick = trickTo(trial, side);
    trial.play(Trial::kTapFrames, trick);
    const auto hands = [&] { return Hands{trick.stick}; };
    const auto goesAside = [&]
    { return match().ball.possessor == player && Trial::turned(match().ball.position).x * side > 10; };
    return trial.playUntil(
               45, [&] { return AI_isDribbleKicking(player); }, hands) &&
           trial.playUntil(90, goesAside, hands);
}

// Plays a trick straight ahead, a yard or three beside the touch line. The ball must stay in play.
bool playsTrickBesideLine(Trial& trial)
{
    constexpr int afterwards = 120; // frames
    const float side = trial.number % 3 ? 1 : -1;
    trial.clearPitch();
    dribbleFrom(trial, {side * (match().pitch.halfWidth - trial.draw(50, 150)), 0, 300});
    trial.play(Trial::kTapFrames, trickTo(trial, 0));
    return !trial.playUntil(
        afterwards, [] { return match().state.playState != PlayState::open; },
        [&] { return Hands{trial.stickFor(0)}; });
}

// Taps pass while a trick is running, and lets go of everything. The pass must follow the trick.
bool passesAfterTrick(Trial& trial)
{
    trial.clearPitch();
    dribbleFrom(trial, {0, 0, 300});
    const MatchPlayer& mate = trial.place(Trial::mate(kRunner), {trial.draw(-200, 200), 0, 1000});
    trial.seat.forgetSights();
    const Hands trick = trickTo(trial, trial.number % 3 ? 0.25f : -0.25f);
    trial.play(Trial::kTapFrames, trick);
    trial.play(int(trial.draw(1, 20)), {trick.stick});
    trial.play(Trial::kTapFrames, {trial.stickAt(mate), Button::cross});
    const bool kicked = trial.kick({}, 0);
    trial.responseFrames.reset(); // the trick has to end first
    return kicked;
}

// Presses the fake shot in a sprint, in any phase of the stride.
bool fakesInSprint(Trial& trial)
{
    constexpr int longestWait = 50; // frames
    trial.clearPitch();
    const MatchPlayer& player = dribbleFrom(trial, {0, 0, -500});
    trial.play(int(trial.draw(60, 125)), {trial.stickFor(0), Button::R1});
    const float stick = trial.stickFor(trial.number % 3 ? 0.125f : -0.125f);
    trial.play(Trial::kTapFrames,
               {stick, trial.isClassic() ? Button::L2 | Button::triangle : Button::R2 | Button::circle});
    return trial.playUntil(
        longestWait, [&] { return AI_isDribbleKicking(player); },
        [&] {
            return Hands{stick, Button::R1};
        });
}

bool runsWithBall(const MatchPlayer& player, float heading)
{
    constexpr float leastSpeed = 2, sameWay = 0.07f;
    const PlaneHeading run = PLANE_distanceheading(ACTOR_of(player).computeVelocity());
    return match().ball.possessor == player && run.distance > leastSpeed &&
           MATCHMATH_absWrapTurn(run.heading - Trial::turned(heading)) < sameWay;
}

// Receives a pass with the stick held back to where it came from, and must soon run there.
bool turnsWithNewBall(Trial& trial)
{
    constexpr float atHisFeet = 40;
    constexpr int longestPass = 400, longestTurn = 75; // frames
    trial.clearPitch();
    dribbleFrom(trial, {0, 0, -500});
    const MatchPlayer& mate = trial.place(Trial::mate(kRunner), {trial.draw(-300, 300), 0, 700}, 0.5f);
    trial.seat.forgetSights();
    if (!trial.kick({trial.stickAt(mate), Button::cross}))
        return false;
    const auto runBack = [&] { return Hands{trial.stickFor(0.5f)}; };
    const auto isReached = [&]
    { return match().ball.possessor == mate || PLAYER_distanceTo(mate, match().ball.position) < atHisFeet; };
    return trial.playUntil(longestPass, isReached, runBack) &&
           trial.playUntil(
               longestTurn, [&] { return runsWithBall(mate, 0.5f); }, runBack);
}

// Turns the stick aside in a sprint, lets go of the sprint button, and must soon run there with the ball.
bool turnsFromSprint(Trial& trial)
{
    constexpr int longestTurn = 55; // frames
    trial.clearPitch();
    const MatchPlayer& player = dribbleFrom(trial, {0, 0, -500});
    trial.play(int(trial.draw(60, 125)), {trial.stickFor(0), Button::R1});
    const float side = trial.number % 3 ? 0.25f : -0.25f;
    return trial.playUntil(
        longestTurn, [&] { return runsWithBall(player, side); }, [&] { return Hands{trial.stickFor(side)}; });
}

// Jogs after a ball that hops ahead of the player, and begins to sprint just before it comes down. He must
// run on and not turn his back on the ball.
bool sprintsAfterBouncingBall(Trial& trial)
{
    constexpr float ballSpeed = 7, nearGround = 26;
    constexpr int longestHop = 60, sprintFrames = 45;
    trial.clearPitch();
    MatchPlayer& player = dribbleFrom(trial, {0, 0, -500});
    const BallState& ball = match().ball;
    const Vector3 way = MATCHMATH_fromHeading(Trial::turned(0.0f), ballSpeed);
    BALL_launch({way.x, trial.draw(2.5f, 3.5f), way.z}, 0, 0);
    AI_receivePlan(player)->kickCount = ball.kickCount; // as if the player's own touch had lifted it
    trial.playUntil(
        longestHop, [&] { return ball.velocity.y < 0 && ball.position.y < nearGround; },
        [&] { return Hands{trial.stickFor(0)}; });
    const auto turnsRound = [&]
    { return MATCHMATH_absWrapTurn(PLAYER_getFacing(player) - Trial::turned(0.0f)) > 0.25f; };
    return !trial.playUntil(sprintFrames, turnsRound, [&] { return Hands{trial.stickFor(0), Button::R1}; });
}

// Runs on when he meets the post, with the ball pinned between it and his foot.
bool playGoesOnAfterPost(Trial& trial)
{
    trial.clearPitch();
    trial.hold(trial.place(Trial::opponent(0), {2000, 0, 0}));
    const float beside = PitchModel::kGoalMouthHalfWidth + trial.draw(-10, 10);
    trial.giveBall(trial.place(Trial::mate(kCarrier), {beside, 0, match().pitch.halfLength - 420}));
    const auto isOpen = [] { return match().state.playState == PlayState::open; };
    trial.playUntil(
        900, [&] { return !isOpen(); }, [&] { return Hands{trial.stickFor(0)}; });
    trial.releaseAll();
    return trial.playUntil(4000, isOpen);
}

// Runs a yard inside his own goal line from the corner past the goal. The ball must stay in play.
bool runsAlongGoalLine(Trial& trial)
{
    constexpr float fromLine = 60, pastGoal = 260;
    constexpr int longestRun = 500; // frames
    const float side = trial.number % 3 ? 1 : -1, heading = -0.25f * side;
    trial.clearPitch();
    for (int slot = 1; slot < MatchTeam::kPlayers; slot++)
        for (MatchPlayer* player : {&Trial::mate(slot), &Trial::opponent(slot)})
            trial.hold(trial.place(*player, {50 * float(slot), 0, 0}));
    trial.giveBall(
        trial.place(Trial::mate(kCarrier), {1550 * side, 0, fromLine - match().pitch.halfLength}, heading));
    return trial.playUntil(
               longestRun, [&] { return Trial::turned(match().ball.position).x * side < -pastGoal; },
               [&] { return Hands{trial.stickFor(heading)}; }) &&
           match().state.playState == PlayState::open;
}

constexpr PlayDrill kAttackDrills[] = {
    {"steering", runsAsThePictureShows, 100},
    {"new-ball", turnsWithNewBall, 95},
    {"sprint-turn", turnsFromSprint, 95},
    {"bouncing-ball", sprintsAfterBouncingBall, 100},
    {"sprint", sprints, 100},
    {"response", answersPress, 95},
    {"first-time", playsFirstTime, 85},
    {"pass", passesToMate, 85},
    {"pass-behind", passesAfterTurningBack, 90},
    {"sprint-pass", passesOutOfSprint, 90},
    {"through-ball", playsThroughBall, 50},
    {"lofted-through-ball", playsLoftedThroughBall, 50},
    {"through-ball-in-play", keepsThroughBallInPlay, 90},
    {"lob", playsLob, 50},
    {"lob-let-go", lobsWhileLettingGo, 90},
    {"lob-new-arrow", lobsToNewArrow, 90},
    {"cross", crosses, 50},
    {"wing-cross",
     [](Trial& trial) { return deliversOnTheRun(trial, Button::square, int(trial.draw(5, 14)), 550); }, 90},
    {"wing-pass",
     [](Trial& trial) { return deliversOnTheRun(trial, Button::cross, Trial::kTapFrames, 1000); }, 90},
    {"cut-back", cutsBack, 95},
    {"back-pass", passesBackToKeeper, 97},
    {"back-lob", lobsBackToKeeper, 90},
    {"called-run", callsRun, 85},
    {"called-run-from-behind", callsRunFromBehind, 95},
    {"wing-lob", [](Trial& trial) { return lobsToWing(trial, Button::square); }, 90},
    {"wing-through-lob", [](Trial& trial) { return lobsToWing(trial, loftedThroughBall(trial)); }, 90},
    {"longer-hold", goesFartherWithLongerHold, 95},
    {"shot", shootsWhereAimed, 60},
    {"diagonal-shot", shootsDiagonally, 90},
    {"shot-with-lob", shootsWithLobPressed, 85},
    {"sniper", passesInSniperMode, 85},
    {"goal-line", runsAlongGoalLine, 95},
    {"trick", cutsAside, 75},
    {"pass-after-trick", passesAfterTrick, 85},
    {"trick-beside-line", playsTrickBesideLine, 85},
    {"sprint-trick", fakesInSprint, 90},
    {"post", playGoesOnAfterPost, 100}};

} // namespace

std::span<const PlayDrill> attackDrills()
{
    return kAttackDrills;
}

} // namespace Lab
