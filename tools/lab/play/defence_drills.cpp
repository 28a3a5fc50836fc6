// The drills of `lab play` against a computer player who runs at the seat's goal.

#include "ai/player/keeper/keeper_state.h"
#include "input/input_system.h"
#include "lab/play/trial.h"
#include "match/ball/kick.h"
#include "match/control/handover.h"
#include "match/core/movement.h"
#include "match/core/search.h"

namespace Lab
{
namespace
{

constexpr int kDefender = 3, kAttacker = 9;

// The attacker's team-mates wait at their own goal line, so that he has nobody to pass to.
MatchPlayer& startAttack(Trial& trial, Vector3 attackerAt, Vector3 defenderAt)
{
    trial.clearPitch();
    for (int slot = 1; slot < MatchTeam::kPlayers; slot++)
    {
        trial.hold(trial.place(Trial::opponent(slot), {1200 + 40 * float(slot), 0, 3100}));
        trial.hold(trial.place(Trial::mate(slot), {-1200 - 40 * float(slot), 0, 3100}));
    }
    MatchPlayer& attacker = trial.place(Trial::opponent(kAttacker), attackerAt, 0.5f);
    trial.giveBall(attacker);
    trial.steer(trial.place(Trial::mate(kDefender), defenderAt, MATCHMATH_heading(defenderAt, attackerAt)));
    return attacker;
}

// Runs at the ball and presses the button whenever it seems to be within that range, until `done`. The person
// allows for the frames that his input takes over a link.
bool challenge(Trial& trial, int button, float range, const std::function<bool()>& done, int pauseFrames = 25,
               int travelFrames = 0)
{
    constexpr int glance = 6;
    const float ahead = float(Seat::kReactionFrames + travelFrames) / glance;
    int sincePress = pauseFrames;
    const auto hands = [&]
    {
        const Sight &now = trial.sight(), &before = trial.seat.sight(glance);
        const Vector3 me = now.me() + (now.me() - before.me()) * ahead, move = now.ball - before.ball;
        if (++sincePress > pauseFrames && MATCHMATH_planarDistance(me, now.ball + move * ahead) < range)
            sincePress = 0;
        return Hands{now.stickFor(MATCHMATH_heading(me, now.ball + move * (2 * ahead))),
                     Button::R1 | (sincePress < Trial::kTapFrames ? button : 0)};
    };
    return trial.playUntil(240, done, hands);
}

// That many team-mates stand beside the attacker's way.
bool tackles(Trial& trial, int button, float range, Task tackle, int matesBeside = 0)
{
    const MatchPlayer& attacker = startAttack(trial, {0, 0, 800}, {trial.draw(-300, 300), 0, 0});
    for (int i = 0; i < matesBeside; i++)
        trial.place(Trial::mate(kDefender + 1 + i), {250 + 50 * float(i), 0, 100});
    const MatchPlayer& defender = Trial::mate(kDefender);
    const BallState& ball = match().ball;
    const auto isTackled = [&]
    {
        return defender.task == tackle && ball.possessor != attacker &&
               (ball.possessor == defender || ball.lastKicker == defender);
    };
    const auto isWon = [&]
    { return isTackled() || (ball.possessor == defender && defender.previousTask == tackle); };
    return challenge(trial, button, range, isWon);
}

// Returns a further run of the same drill, with another seed.
Trial repeat(const Trial& trial, int attempt)
{
    constexpr int otherSeeds = 1000;
    return Trial(trial.seat, trial.number + attempt * otherSeeds);
}

bool winsBall(Trial& trial, int button, float range, Task tackle)
{
    return tackles(trial, button, range, tackle) &&
           !trial.playUntil(30, [] { return match().state.playState != PlayState::open; });
}

bool winsStanding(Trial& trial)
{
    return winsBall(trial, Button::circle, 130, Task::tacklerFall);
}

bool winsSliding(Trial& trial)
{
    return winsBall(trial, Button::square, 220, Task::tackleContact);
}

// Wins the ball in standing tackles. While it is nobody's, one of the team-mates near may be sent after it,
// but the person must then steer the man who has won it.
bool steersBallWinner(Trial& trial)
{
    constexpr int attempts = 20, matesBeside = 4;
    bool hasWon = false;
    for (int attempt = 1; attempt <= attempts; attempt++)
    {
        Trial run = repeat(trial, attempt);
        if (!tackles(run, Button::circle, 130, Task::tacklerFall, matesBeside))
            continue;
        if (!Trial::mate(kDefender).controller)
            return false;
        hasWon = true;
    }
    return hasWon;
}

// Wins the ball in a standing tackle and taps pass while the tackle's move still runs. The pass must be
// played when it has ended, although stick and button have been let go by then.
bool passesAfterTackle(Trial& trial)
{
    constexpr int attempts = 20, tackleFrames = 15, longestAnswer = 120;
    for (int attempt = 1; attempt <= attempts; attempt++)
    {
        Trial run = repeat(trial, attempt);
        if (!tackles(run, Button::circle, 130, Task::tacklerFall))
            continue;
        run.hold(run.place(Trial::opponent(kAttacker), {1500, 0, 0}));
        const Vector3 ball = Trial::turned(match().ball.position);
        const MatchPlayer& mate = run.place(Trial::mate(7), ball + Vector3{run.draw(-500, 500), 0, 600});
        run.seat.forgetSights();
        run.play(int(run.draw(0, tackleFrames)), {});
        run.play(Trial::kTapFrames, {run.stickAt(mate), Button::cross});
        return run.playUntil(longestAnswer, [] { return !match().ball.possessor; }) &&
               run.nextToTouch() == mate;
    }
    return false;
}

// Taps the tackle button, five times a second, until he sees that he has won the ball. The last tap comes too
// late for the tackle, and mustn't kick the ball away.
bool keepsBallAfterTaps(Trial& trial, int travelFrames)
{
    constexpr int attempts = 20, tapInterval = 11, afterwards = 90; // frames
    constexpr float threeYards = 144;
    const MatchPlayer& defender = Trial::mate(kDefender);
    const auto seesItWon = [&] { return trial.sight().holder == PlayerRef(defender).number(); };
    for (int attempt = 1; attempt <= attempts; attempt++)
    {
        Trial run = repeat(trial, attempt);
        startAttack(run, {0, 0, -900}, {run.draw(-100, 100), 0, -1700});
        if (!challenge(run, Button::circle, 130, seesItWon, tapInterval, travelFrames))
            continue;
        run.hold(run.place(Trial::opponent(kAttacker), {1500, 0, 0}));
        run.play(afterwards, {});
        return PLAYER_distanceTo(defender, match().ball.position) < threeYards;
    }
    return false;
}

bool keepsWonBall(Trial& trial)
{
    return keepsBallAfterTaps(trial, 0);
}

// The same over a link, where a press is played later than it is made.
bool keepsWonBallOverLink(Trial& trial)
{
    constexpr std::uint16_t travelFrames = 5;
    std::deque<MachineBlock> underWay;
    INPUTSYS_setexchange(
        [&](MachineBlock (*readOwn)()) -> std::optional<InputFrame>
        {
            underWay.resize(travelFrames + 1, readOwn());
            MachineBlock arrived = underWay.front();
            underWay.pop_front();
            arrived.age = travelFrames;
            return InputFrame{{arrived}};
        });
    const bool keeps = keepsBallAfterTaps(trial, travelFrames);
    INPUTSYS_setexchange(nullptr);
    return keeps;
}

bool isWhistledFromBehind(Trial& trial)
{
    startAttack(trial, {0, 0, 800}, {trial.draw(-10, 10), 0, 860});
    return challenge(trial, Button::square, 110,
                     [] { return match().state.playState == PlayState::foulCalled; });
}

// The steered player has been left behind; three defenders stand between ball and goal.
bool switchesGoalSide(Trial& trial, int button)
{
    startAttack(trial, {trial.draw(-800, 800), 0, -500}, {trial.draw(-800, 800), 0, 500});
    for (const int slot : {1, 2, 4})
        trial.place(Trial::mate(slot), {float(slot - 2) * 500 - 200, 0, trial.draw(-1500, -1100)});
    trial.play(Trial::kTapFrames, {{}, button});
    const auto hasSwitched = [] { return !Trial::mate(kDefender).controller; };
    return trial.playUntil(button ? 0 : 90, hasSwitched) &&
           Trial::turned(PLAYER_getPosition(*CONTROL_findControlledPlayer(0))).z <
               Trial::turned(match().ball.position).z;
}

bool callsSecondDefender(Trial& trial)
{
    startAttack(trial, {0, 0, 1500}, {0, 0, -500});
    const MatchPlayer& second = trial.place(Trial::mate(2), {trial.draw(-600, 600), 0, 500});
    return trial.playUntil(
        180, [&] { return !second.controller && PLAYER_distanceTo(second, match().ball.position) < 150; },
        [] {
            return Hands{{}, Button::L2};
        });
}

bool callsKeeperOut(Trial& trial)
{
    constexpr float wellOut = 600;
    startAttack(trial, {trial.draw(-500, 500), 0, -600}, {0, 0, 1000});
    const MatchPlayer& keeper = Trial::mate(0);
    return trial.playUntil(
        150, [&] { return Trial::turned(PLAYER_getPosition(keeper)).z > wellOut - match().pitch.halfLength; },
        [] {
            return Hands{{}, Button::triangle};
        });
}

// Calls the keeper out towards an attacker who is through. He must try to save the shot.
bool savesWhenCalledOut(Trial& trial)
{
    constexpr int longestAttack = 400; // frames
    constexpr float twentyTwoYards = 1056;
    const float line = -match().pitch.halfLength, x = trial.draw(-400, 400);
    const MatchPlayer& attacker = startAttack(trial, {x, 0, line + 1900}, {x, 0, line + 2300});
    return trial.playUntil(
               longestAttack, [] { return match().statistics.teams[1].shots > 0; },
               [&]
               {
                   const bool isNear = Trial::turned(PLAYER_getPosition(attacker)).z < line + twentyTwoYards;
                   return Hands{{}, isNear ? Button::triangle : 0};
               }) &&
           match().keepers[0].plan.plannedKick == match().ball.kickCount;
}

// Calls the keeper out towards a winger, whose cross then comes to a defender before the goal. The keeper
// must turn back.
bool returnsFromCross(Trial& trial)
{
    constexpr int callFrames = 30, flight = 90;
    constexpr float besideGoal = 400;
    const float line = -match().pitch.halfLength, side = trial.number % 3 ? 1 : -1;
    const MatchPlayer& winger = startAttack(trial, {1500 * side, 0, line + 500}, {0, 0, line + 140});
    const Hands call{{}, Button::triangle};
    trial.play(callFrames, call);
    BALL_kickWithCurl(Trial::turned({0, 100, line + 140}), flight, winger, kKickPass, {.corrects = true});
    match().ball.controlPlayer = nullptr;
    trial.play(flight, call);
    return std::fabs(PLAYER_getPosition(Trial::mate(0)).x) < besideGoal;
}

constexpr PlayDrill kDefenceDrills[] = {
    {"standing-tackle", winsStanding, 20},
    {"tackle-steering", steersBallWinner, 95},
    {"tackle-pass", passesAfterTackle, 70},
    {"tackle-taps", keepsWonBall, 85},
    {"linked-tackle-taps", keepsWonBallOverLink, 85},
    {"slide", winsSliding, 20},
    {"slide-from-behind", isWhistledFromBehind, 50},
    {"switch", [](Trial& trial) { return switchesGoalSide(trial, Button::cross); }, 67},
    {"automatic-switch", [](Trial& trial) { return switchesGoalSide(trial, 0); }, 67},
    {"second-defender", callsSecondDefender, 85},
    {"keeper-out", callsKeeperOut, 85},
    {"keeper-out-save", savesWhenCalledOut, 80},
    {"keeper-at-cross", returnsFromCross, 90}};

} // namespace

std::span<const PlayDrill> defenceDrills()
{
    return kDefenceDrills;
}

} // namespace Lab
