/*
 * Builds the table of scripted scenes: each has a name, settings, a script that drives a Stage
 * and, in most groups, a verdict to compare with what follows. Small helpers stage a shot, a foul
 * or a ball put out, and the scripts chain them, waiting for events in between. Scripts check
 * details on the way with stage.require and must stop before the restart that the verdict
 * describes, because the caller then plays on to the next one. Whole matches have no verdict and
 * check their final result themselves. Places are given as the attackers see them, and
 * stage.turned converts between this view and the coordinates of the match.
 */
#include "lab/rules/scenes.h"

#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/body/injuries.h"
#include "match/core/actors.h"
#include "match/core/search.h"
#include "match/flow/flow_state.h"
#include "match/line_up/line_up.h"
#include "match/line_up/substitutions.h"
#include "match/rules/shootout.h"
#include "match/rules/state.h"

namespace Lab
{
namespace
{

using enum Side;
using enum PlayState;

// Of the pitch at its standard size.
constexpr float kTouchLine = 2150, kGoalLine = 3200;
// Positive x is the attackers' left, y is the height and positive z leads to the goal they attack.
// So kInGoal lies 60 left of the middle of that goal and 40 up, and kMidfield is just inside the
// attackers' own half.
constexpr Vector3 kCentre{}, kInGoal{60, 40, kGoalLine}, kEdgeOfArea{0, 0, 2200}, kMidfield{700, 0, -300};
// These are places where the ball is put down, not where it went out: the corners lie 16 inside
// the touch line (2150 - 2134) and 28 inside the goal line (3200 - 3172).
constexpr Vector3 kPenaltySpot{0, 0, 2624}, kLeftCorner{2134, 0, 3172}, kRightCorner{-2134, 0, 3172};
constexpr Vector3 kLeftGoalKick{464, 0, 2944};

// Places in a team's list.
constexpr int kKeeper = 0, kBack = 3, kOtherBack = 4, kMidfielder = 6, kStriker = 10;

// Angle 0 comes from behind and 0.5 from the front. The first two differ just in the tackle, and
// that is what turns a plain free kick into a yellow card in the foul scenes.
constexpr Challenge kPush{.angle = 0}, kFromBehind{.angle = 0, .tackle = true}, kFaceToFace{0.5f, true};

void shoot(Stage& stage)
{
    stage.kick(stage.attacker(kStriker), kEdgeOfArea, kInGoal, 35);
}

// Returns after the kick-off that follows the goal, so play is running again. Where no kick-off
// can follow, as with a golden goal, use shoot instead.
void score(Stage& stage)
{
    shoot(stage);
    stage.playUntilRestart();
}

// The defenders put the ball out on the attackers' left, at this depth.
void concedeThrowIn(Stage& stage, float z)
{
    stage.kick(stage.defender(kBack), {kTouchLine - 300, 0, z}, {kTouchLine + 100, 0, z}, 25);
}

// Stages the contact and returns at once, without waiting for a whistle. What the script does
// next, such as giving the ball to one side, can therefore still decide between advantage and free
// kick.
void foul(Stage& stage, Vector3 place, Challenge challenge, int offender = kBack)
{
    stage.contact(stage.defender(offender), stage.attacker(kStriker), place, challenge);
}

void holdDefenceAt(Stage& stage, float z)
{
    // The keeper stays 50 in front of his goal line, so the others form the line that counts for
    // offside.
    stage.hold(stage.defender(kKeeper), {0, 0, kGoalLine - 50});
    // Places 1 to 10 stand 300 apart, from x = -1600 to x = 1100, which leaves the left wing free
    // for the striker at 1700 or 1800. The bound is the current number of players, so a team with
    // a man sent off works too.
    for (int place = 1; place < stage.team(defenders).playerCount; place++)
        stage.hold(stage.defender(place), {float(place) * 300 - 1900, 0, z});
}

void addBallOutScenes(std::vector<RulesScene>& scenes)
{
    const auto kickOut = [&](const char* name, Side by, Vector3 from, Vector3 to, Verdict verdict)
    {
        // Captures by value, because the script runs long after this function has returned. The
        // kicker is taken from the side that is to touch the ball last, which decides who gets the
        // restart.
        const auto play = [=](Stage& stage)
        { stage.kick(*stage.team(by).players[kMidfielder], from, to, 30); };
        scenes.push_back({name, {}, play, verdict});
    };
    // The ball crosses the touch line at 2150, but the throw is taken from 45 outside it, at 2195.
    kickOut("throw-in, left", defenders, {1700, 0, 900}, {2300, 0, 900},
            {throwIn, attackers, {{2195, 0, 900}}});
    kickOut("throw-in, right", attackers, {-1700, 0, -900}, {-2300, 0, -900},
            {throwIn, defenders, {{-2195, 0, -900}}});
    // The ball must cross the touch line before the goal line: x reaches 2150 after 400 of its
    // 500, so z is then 2750 + 0.8 * 450 = 3110. That is short of 3200 and near enough to the 3120
    // expected.
    kickOut("throw-in by the flag", defenders, {1750, 0, 2750}, {2250, 0, 3200},
            {throwIn, attackers, {{2195, 0, 3120}}});
    kickOut("corner, left", defenders, {900, 0, 2700}, {900, 0, 3300}, {cornerKick, attackers, kLeftCorner});
    kickOut("corner, right", defenders, {-900, 0, 2700}, {-900, 0, 3300},
            {cornerKick, attackers, kRightCorner});
    kickOut("goal kick", attackers, {900, 0, 2700}, {900, 0, 3300}, {goalKick, defenders, kLeftGoalKick});
    // The aim is inside the posts, at x = 50, so only the height of 175 keeps this from being a
    // goal.
    kickOut("shot over the bar", attackers, {50, 0, 2600}, {50, 175, kGoalLine},
            {goalKick, defenders, kLeftGoalKick});
    scenes.push_back({"shot deflected wide",
                      {},
                      [](Stage& stage)
                      {
                          shoot(stage);
                          stage.play(10);
                          // The defender's touch is the last one, which makes this a corner
                          // instead of a goal kick. It leaves at x = -700, hence the corner on the
                          // right.
                          stage.deflect(stage.defender(kBack), {-700, 0, 3300}, 30);
                      },
                      Verdict{cornerKick, attackers, kRightCorner}});
}

void requireScorer(Stage& stage, const MatchPlayer& scorer, bool ownGoal)
{
    // The entry is read after the announcement, when the goal has been recorded. The pointer is
    // tested along with the scorer, so a missing entry counts as a failure instead of being
    // followed.
    stage.playUntil("a goal", [&] { return stage.count(GameEvent::goalAnnounced) > 0; });
    const GoalEntry* goal = match().statistics.goals.newest();
    stage.require(goal && goal->scorerId == scorer.id && goal->ownGoal == ownGoal, "the right scorer");
}

// The taker's ball goes straight on to that point, with no other touch.
void redirectRestart(Stage& stage, Vector3 to)
{
    stage.playUntilRestart();
    // Three frames after the restart the last kicker is still the taker. Deflecting the ball in
    // his name keeps it a direct shot from the restart, with no second player involved.
    stage.play(3);
    stage.require(bool(match().ball.lastKicker), "a taker");
    // Needed in spite of the check above: a failed require is recorded, but the script goes on.
    if (match().ball.lastKicker)
        stage.deflect(*match().ball.lastKicker, to, 80);
}

void addGoalScenes(std::vector<RulesScene>& scenes)
{
    // Shared by the goals for the attackers, own goals included: the side that conceded kicks off
    // from the centre at 1-0.
    constexpr Verdict goal{kickOff, defenders, kCentre, CardShown::none, {1, 0}};
    scenes.push_back({"goal",
                      {},
                      [](Stage& stage)
                      {
                          shoot(stage);
                          requireScorer(stage, stage.attacker(kStriker), false);
                      },
                      goal});
    scenes.push_back({"own goal",
                      {},
                      [](Stage& stage)
                      {
                          stage.kick(stage.defender(kBack), kEdgeOfArea, kInGoal, 35);
                          requireScorer(stage, stage.defender(kBack), true);
                      },
                      goal});
    scenes.push_back({"deflected goal",
                      {},
                      [](Stage& stage)
                      {
                          shoot(stage);
                          stage.play(10);
                          // The defender touches the ball last here, yet the goal must stay the
                          // striker's, since his shot was already on its way into the goal.
                          stage.deflect(stage.defender(kBack), {-100, 30, kGoalLine}, 25);
                          requireScorer(stage, stage.attacker(kStriker), false);
                      },
                      goal});
    scenes.push_back({"goal off the keeper's hands",
                      {},
                      [](Stage& stage)
                      {
                          MatchPlayer& keeper = stage.defender(kKeeper);
                          shoot(stage);
                          stage.play(25);
                          // The keeper takes the ball, parries it into his own goal and lets go of
                          // it, in this order. The kick goes directly to the match's ball code,
                          // not through the stage, so the target has to be turned by hand.
                          BALL_setPossessor(keeper, Touch::plain);
                          BALL_kickWithCurl(stage.turned({-100, 30, kGoalLine}), 15, keeper, kKickPass,
                                            {.context = kKickContextParry});
                          BALL_clearPossessor(keeper);
                          requireScorer(stage, stage.attacker(kStriker), false);
                      },
                      goal});
    scenes.push_back({"throw-in into the goal",
                      {},
                      [](Stage& stage)
                      {
                          // Thrown straight into the opponents' goal, the ball must not count, and
                          // the defenders get a goal kick.
                          concedeThrowIn(stage, 2000);
                          redirectRestart(stage, kInGoal);
                          stage.playUntil("no goal",
                                          [&] { return stage.count(GameEvent::throwInIntoGoal) > 0; });
                      },
                      Verdict{goalKick, defenders}});
    scenes.push_back({"free kick into own goal",
                      {},
                      [](Stage& stage)
                      {
                          // The foul is in the attackers' own half, and the free kick then goes
                          // into their own goal at -3200. That gives no own goal but a corner to
                          // the other side.
                          foul(stage, {200, 0, -1500}, kPush);
                          redirectRestart(stage, {60, 40, -kGoalLine});
                      },
                      Verdict{cornerKick, defenders}});
}

// The striker stands that far beyond the defence at the pass, and that far when he gets the ball.
void passToStriker(Stage& stage, float atPass, float atReception)
{
    constexpr float line = 700;
    MatchPlayer& striker = stage.attacker(kStriker);
    holdDefenceAt(stage, line);
    // The other outfield players wait behind the halfway line, 300 apart. Place 6, the midfielder
    // who passes, gets x = 6 * 300 - 1500 = 300, the very point from which the ball is kicked
    // below.
    for (int place = 1; place < kStriker; place++)
        stage.hold(stage.attacker(place), {float(place) * 300 - 1500, 0, -200});
    stage.hold(striker, {1800, 0, line + atPass});
    stage.play(3);
    stage.kick(stage.attacker(kMidfielder), {300, 0, -200}, {1700, 0, line}, 70);
    stage.play(70);
    // The ball is given to the striker outright, so the scene doesn't depend on whether he would
    // have reached the pass.
    stage.give(striker, {1700, 0, line + atReception});
}

void addOffsideScenes(std::vector<RulesScene>& scenes)
{
    const auto pass = [&](const char* name, float atPass, float atReception, Verdict verdict,
                          const char* setting = "OPTIONS/OFFSIDE=1")
    {
        scenes.push_back(
            {name, {setting}, [=](Stage& stage) { passToStriker(stage, atPass, atReception); }, verdict});
    };
    // The free kick is where he stood at the pass, z = 700 + 150 = 850, not where he got the ball,
    // at 1000.
    pass("offside", 150, 300, {freeKick, defenders, {{1800, 0, 850}}});
    pass("onside at the pass", -50, 300, {open});
    pass("offside by inches", 15, 300, {open});
    pass("back from offside", 150, -150, {open});
    pass("offside switched off", 150, 300, {open}, "OPTIONS/OFFSIDE=0");
    scenes.push_back({"onside behind the ball",
                      {"OPTIONS/OFFSIDE=1"},
                      [](Stage& stage)
                      {
                          // The striker is beyond the defence, but the pass goes back to him.
                          const Vector3 place{600, 0, 1500};
                          MatchPlayer& striker = stage.attacker(kStriker);
                          holdDefenceAt(stage, 700);
                          stage.hold(striker, place);
                          stage.play(3);
                          // The pass starts at z = 2200 and the striker stands at 1500, so he is
                          // 800 beyond the defence but still behind the ball.
                          stage.kick(stage.attacker(kMidfielder), {1500, 0, 2200}, place, 70);
                          stage.play(70);
                          stage.give(striker, place);
                      },
                      Verdict{open}});
    scenes.push_back({"no offside from a throw-in",
                      {},
                      [](Stage& stage)
                      {
                          concedeThrowIn(stage, 600);
                          stage.playUntil("the throw-in", [] { return match().state.playState == throwIn; });
                          // The match picks the thrower. If that is the striker he can't also
                          // receive, so the player one place before him takes over that part.
                          const bool strikerThrows = stage.attacker(kStriker).task == Task::throwIn;
                          MatchPlayer& receiver = stage.attacker(strikerThrows ? kStriker - 1 : kStriker);
                          // Defence and receiver are set while the throw-in is still being
                          // prepared, so he is already 400 beyond the line when the ball is
                          // thrown.
                          holdDefenceAt(stage, 800);
                          stage.hold(receiver, {1700, 0, 1200});
                          stage.playUntilRestart();
                          stage.play(20);
                          stage.give(receiver, {1700, 0, 1200});
                      },
                      Verdict{open}});
    scenes.push_back({"no offside from a goal kick",
                      {},
                      [](Stage& stage)
                      {
                          // The defenders send the ball over the attackers' goal line, at negative
                          // z, so the goal kick belongs to the attackers.
                          stage.kick(stage.defender(kMidfielder), {900, 0, -2700}, {900, 0, -3300}, 30);
                          stage.playUntil("the goal kick",
                                          [] { return match().state.playState == goalKick; });
                          MatchPlayer& striker = stage.attacker(kStriker);
                          holdDefenceAt(stage, 800);
                          stage.hold(striker, {1700, 0, 1200});
                          stage.playUntilRestart();
                          stage.play(20);
                          stage.give(striker, {1700, 0, 1200});
                      },
                      Verdict{open}});
}

void sendOff(Stage& stage, int offender)
{
    // With the defence at 800 and the striker on the ball at 1100, just the keeper is between him
    // and the goal. That makes the tackle from behind a red card, where the same tackle in
    // midfield brings a yellow one.
    holdDefenceAt(stage, 800);
    stage.give(stage.attacker(kStriker), {0, 0, 1100});
    stage.contact(stage.defender(offender), stage.attacker(kStriker), {0, 0, 1100}, kFromBehind);
}

void requirePlayersAtRestart(Stage& stage, int players)
{
    // Stops while the free kick is being set up, not when it is taken. Playing on past the kick
    // would leave the verdict waiting for another restart.
    stage.playUntil("the restart", [] { return match().state.playState == freeKick; });
    stage.require(stage.team(defenders).playerCount == players, "one player fewer");
}

void addFoulScenes(std::vector<RulesScene>& scenes)
{
    const auto challenge = [&](const char* name, Vector3 place, Challenge how, Verdict verdict,
                               std::vector<std::string> settings = {}) {
        scenes.push_back({name, settings, [=](Stage& stage) { foul(stage, place, how); }, verdict});
    };
    challenge("fair challenge", kMidfield, kFaceToFace, {open});
    // The same angle as the fair challenge before it, but without asking for a tackle, and with a
    // stricter referee.
    challenge("strict referee", kMidfield, {0.5f}, {freeKick, attackers, kMidfield},
              {"REFEREE_STRICTNESS=2"});
    challenge("free kick", kMidfield, kPush, {freeKick, attackers, kMidfield});
    challenge("free kick in a zone", {100, 0, 2200}, kPush, {freeKick, attackers});
    challenge("free kick in the own half", {100, 0, -2200}, kPush, {freeKick, attackers, {{100, 0, -2200}}});
    // The foul is 100 in front of the attackers' own goal line, and the ball is moved out to 288
    // in front of it (3200 - 2912).
    challenge("free kick in own goal area", {100, 0, -3100}, kPush, {freeKick, attackers, {{100, 0, -2912}}});
    challenge("yellow card", kMidfield, kFromBehind, {freeKick, attackers, kMidfield, CardShown::yellow});
    challenge("no bookings", kMidfield, kFromBehind, {freeKick, attackers, kMidfield},
              {"OPTIONS/BOOKINGS=0"});
    challenge("penalty", {600, 0, 2600}, kPush, {penaltyKick, attackers, kPenaltySpot});
    // The same foul as in the penalty scene. The verdict names no spot, so any place for the free
    // kick will do.
    challenge("penalties prevented", {600, 0, 2600}, kPush, {freeKick, attackers}, {"PREVENT_PENALTIES=1"});
    scenes.push_back({"penalty scored",
                      {"PK_RESULT=2"},
                      [](Stage& stage)
                      {
                          // The best kick is saved only when it goes down the middle and the keeper stays.
                          for (int kicks = 0; kicks < 3 && stage.goals(attackers) == 0; kicks++)
                          {
                              foul(stage, {600, 0, 2600}, kPush);
                              stage.playUntilRestart();
                              // Gives the kick time to reach the goal and be counted before the
                              // loop looks at the score. After a miss, another foul in the area
                              // earns the next penalty.
                              stage.play(45);
                          }
                          const GoalEntry* goal = match().statistics.goals.newest();
                          stage.require(goal && goal->penalty, "a goal from the penalty");
                      },
                      Verdict{kickOff, defenders, kCentre, CardShown::none, {1, 0}}});
    scenes.push_back({"second yellow",
                      {},
                      [](Stage& stage)
                      {
                          foul(stage, kMidfield, kFromBehind);
                          // The first free kick has to be taken before the second foul, so that
                          // the fouls are two separate offences with a card each.
                          stage.playUntilRestart();
                          foul(stage, kMidfield, kFromBehind);
                          requirePlayersAtRestart(stage, 10);
                      },
                      Verdict{freeKick, attackers, kMidfield, CardShown::secondYellow}});
    scenes.push_back({"red card for the last man",
                      {},
                      [](Stage& stage)
                      {
                          sendOff(stage, kBack);
                          requirePlayersAtRestart(stage, 10);
                      },
                      Verdict{freeKick, attackers, {}, CardShown::red}});
    scenes.push_back(
        {"injury and substitution",
         {},
         [](Stage& stage)
         {
             // The id is kept because a place in the team's list passes to the substitute, so
             // kStriker would later find another man.
             const int injured = stage.attacker(kStriker).id;
             foul(stage, kMidfield, kPush);
             BODY_injurePlayer(stage.attacker(kStriker), {.severity = InjurySeverity::serious});
             // Each pass takes the restart that is due and puts the ball out again: first the free
             // kick, then a throw-in. This gives the match further stoppages at which to make the
             // change.
             for (int stoppages = 0; stoppages < 2; stoppages++)
             {
                 stage.playUntilRestart();
                 concedeThrowIn(stage, 0);
             }
             stage.playUntil("a substitute",
                             [&] { return !TEAM_findPlayerById(stage.team(attackers).index, injured); });
             stage.require(stage.count(GameEvent::foulCallDoneWithInjury) == 1, "a stoppage for the injury");
         },
         Verdict{throwIn, attackers}});
}

void addSubstitutionScenes(std::vector<RulesScene>& scenes)
{
    const auto substitute = [&](const char* name, void (*stopPlay)(Stage&), Verdict verdict)
    {
        const auto play = [=](Stage& stage)
        {
            const int team = stage.team(attackers).index, leaving = stage.attacker(kOtherBack).id;
            const auto entering = LINEUP_findSheetPlayerNearPosition(team, 4);
            // The order of the two tests matters: the swap reads the player found, so it must not
            // be tried if there is none.
            stage.require(entering && SUBST_swapPlayers(team, leaving, *entering), "a substitution");
            if (SwapRecord* const record = SUBST_findSwap(team, leaving))
                record->delayed = true; // he won't protest
            // The change is asked for during play, and the player has to stay on until the game
            // stops, so the script must bring that stoppage about itself.
            stopPlay(stage);
            stage.playUntil("the substitution", [=] { return !TEAM_findPlayerById(team, leaving); });
        };
        scenes.push_back({name, {}, play, verdict});
    };
    substitute("substitution at a free kick", [](Stage& stage) { foul(stage, kMidfield, kPush); },
               {freeKick, attackers, kMidfield});
    // shoot already has the signature needed here, so it serves as the stoppage itself: the goal
    // stops play.
    substitute("substitution after a goal", shoot, {kickOff, defenders, kCentre, CardShown::none, {1, 0}});
}

void addAdvantageScenes(std::vector<RulesScene>& scenes)
{
    scenes.push_back({"advantage",
                      {},
                      [](Stage& stage)
                      {
                          foul(stage, kMidfield, kPush);
                          // The attackers keep the ball after the foul, so the referee lets play
                          // go on. The same foul with the ball given to a defender, further down,
                          // is whistled.
                          stage.give(stage.attacker(kMidfielder), {400, 0, -100});
                          stage.play(30);
                          stage.require(stage.count(GameEvent::playedOn) == 1, "the advantage signal");
                      },
                      Verdict{open}});
    scenes.push_back({"cards after two advantages",
                      {},
                      [](Stage& stage)
                      {
                          const auto isBooked = [&](int place)
                          { return STATS_hasCard(stage.defender(place)); };
                          // Two different defenders offend, so that two bookings have to be
                          // remembered at once. Each is checked to be still without a card while
                          // play runs on.
                          for (const int offender : {kBack, kOtherBack})
                          {
                              foul(stage, kMidfield, kFromBehind, offender);
                              stage.give(stage.attacker(kMidfielder), {400, 0, -100});
                              stage.play(30);
                              stage.require(!isBooked(offender), "no card before play stops");
                          }
                          stage.require(stage.count(GameEvent::playedOn) == 2, "the advantage signals");
                          concedeThrowIn(stage, 0);
                          stage.playUntil("both cards at the next stoppage",
                                          [&] { return isBooked(kBack) && isBooked(kOtherBack); });
                      },
                      Verdict{throwIn, attackers}});
    scenes.push_back({"no advantage",
                      {},
                      [](Stage& stage)
                      {
                          foul(stage, kMidfield, kPush);
                          // Losing the ball ends the advantage, and play goes back to where the
                          // foul was, not to where the ball was lost.
                          stage.give(stage.defender(kOtherBack), {400, 0, -100});
                      },
                      Verdict{freeKick, attackers, kMidfield}});
    scenes.push_back({"goal from the advantage",
                      {},
                      [](Stage& stage)
                      {
                          foul(stage, kEdgeOfArea, kPush);
                          shoot(stage);
                      },
                      Verdict{kickOff, defenders, kCentre, CardShown::none, {1, 0}}});
    scenes.push_back({"goal after a foul by the scorers",
                      {},
                      [](Stage& stage)
                      {
                          // The roles are swapped: the striker fouls a defender and then shoots.
                          // The scorers must not profit from their own foul, so the verdict is a
                          // free kick and no goal.
                          stage.contact(stage.attacker(kStriker), stage.defender(kBack), kEdgeOfArea, kPush);
                          shoot(stage);
                      },
                      Verdict{freeKick, defenders}});
    scenes.push_back({"second foul, in the area",
                      {},
                      [](Stage& stage)
                      {
                          foul(stage, kEdgeOfArea, kPush);
                          stage.play(10);
                          // The first foul is outside the area, 1000 from the goal line, the
                          // second 750 from it and inside. The penalty must replace the free kick
                          // that was still pending.
                          foul(stage, {0, 0, 2450}, kPush, kOtherBack);
                      },
                      Verdict{penaltyKick, attackers, kPenaltySpot}});
}

// Periods count from 0, so 1 is the second half, and 2 and 3 are the halves of extra time. No
// winner stands for a draw. Goals are given with the attackers' first.
void requireResult(Stage& stage, int lastPeriod, std::optional<Side> winner, std::array<int, 2> goals)
{
    stage.playUntilFinalScreen();
    stage.require(match().state.clock.period == lastPeriod,
                  "the end in period " + std::to_string(lastPeriod));
    stage.require(match().state.resultTeam == (winner ? stage.team(*winner).index : kNeitherTeam),
                  "the right winner");
    stage.require(goals == std::array{stage.goals(attackers), stage.goals(defenders)}, "the right score");
}

void playUntilKickOffOf(Stage& stage, int period)
{
    // Waits for open play as well as for the period, so the kick-off has been taken and a script
    // can shoot at once. The long limit is needed because whole halves may pass.
    stage.playUntil(
        "the next period",
        [=] { return match().state.clock.period == period && match().state.playState == open; },
        Stage::kLongWait);
}

// Every kick is steered: all go in until the defenders miss their first in sudden death.
void playShootout(Stage& stage)
{
    // A reference, not a copy: the loop below relies on seeing round, kicking team and decision
    // change while the stage plays.
    const ShootoutState& shootout = match().shootout;
    const int winner = stage.team(attackers).index;
    stage.playUntil(
        "the shoot-out", [] { return match().referee.shootout; }, Stage::kLongWait);
    stage.require(!RULES_setShootoutKickers(winner, std::array{4, 99}), "a bad order of kickers refused");
    // Also ends at the first failure, since a kick that never finishes would otherwise keep the
    // shoot-out undecided and the loop running.
    while (!shootout.decided && stage.failures().empty())
    {
        const int kicks = match().statistics.shootoutKicks.count;
        const bool suddenDeath = shootout.round >= ShootoutState::kKicks;
        // Both sides score in the regular rounds, which makes it 5-5. In the next round just the
        // attackers do, hence the 6-5 checked at the end.
        const bool scores = !suddenDeath || shootout.kickingTeam == winner;
        stage.playUntilRestart();
        // The kicks may be taken at either end, so the goal is the one on the same side of the
        // pitch as the ball. An aim of 150 from the middle goes in, 400 goes wide.
        const float goalLine = stage.turned(match().ball.restartSpot).z > 0 ? kGoalLine : -kGoalLine;
        stage.deflect(*match().state.shootoutKicker, {scores ? 150.0f : 400.0f, 30, goalLine}, 16);
        stage.playUntil("the kick's end", [=] { return match().statistics.shootoutKicks.count > kicks; });
    }
    stage.require(shootout.goals[winner] == 6 && shootout.goals[1 - winner] == 5, "6-5 after sudden death");
    // The kicks are kept apart from the goals of the match: 6-5 in the shoot-out shows as 1-0 in
    // the final result.
    requireResult(stage, 2, attackers, {1, 0});
}

// The menu hands in the order while its screen is open, by when the first kick has already been set up.
void chooseKickers(Stage& stage)
{
    stage.playUntil(
        "the screen for the order", [] { return match().flow.screen == MatchScreen::shootoutOrder; },
        Stage::kLongWait);
    stage.play(30);
    // Both teams get the same order, because either may kick first. The list names a single
    // kicker, and he must come first even though another may already have been set up.
    for (const int team : {0, 1})
        stage.require(RULES_setShootoutKickers(team, std::array{kBack}), "the order accepted");
    stage.playUntilRestart();
    stage.require(match().state.penaltyTaker && match().state.penaltyTaker->sheetIndex == kBack,
                  "the chosen kicker first");
}

void addWholeMatchScenes(std::vector<RulesScene>& scenes)
{
    const auto whole =
        [&](const char* name, std::vector<std::string> settings, std::function<void(Stage&)> play)
    {
        // Short halves keep a whole match quick. The scene is marked as not for both ends, so it
        // is played once for each team, and its empty verdict leaves the checks to the script.
        settings.push_back("HALF_SECONDS=8");
        scenes.push_back({name, settings, play, {}, false});
    };
    whole("draw, with added time", {},
          [](Stage& stage)
          {
              // This stoppage is there for its lost time, without which the check for added time
              // would have nothing to find.
              concedeThrowIn(stage, 0);
              requireResult(stage, 1, {}, {0, 0});
              stage.require(stage.count(GameEvent::addedTimeBegins) == 1, "time added for the stoppage");
          });
    whole("won in extra time", {"OPTIONS/TIEMODE=1"},
          [](Stage& stage)
          {
              // The goal falls in the first half of extra time, yet the match must go on to period
              // 3. With the golden goal below, the same goal ends it in period 2.
              playUntilKickOffOf(stage, 2);
              score(stage);
              requireResult(stage, 3, attackers, {1, 0});
          });
    whole("golden goal", {"OPTIONS/TIEMODE=3"},
          [](Stage& stage)
          {
              playUntilKickOffOf(stage, 2);
              shoot(stage);
              requireResult(stage, 2, attackers, {1, 0});
          });
    whole("shoot-out", {"OPTIONS/TIEMODE=2", "OPTIONS/CLOCK=1"}, playShootout);
    // The setting alone leads to the shoot-out, so the script is empty and the verdict looks at
    // the next kick.
    scenes.push_back({"shoot-out alone", {"FRIENDLY_MODE=3"}, [](Stage&) {}, Verdict{shootoutKick}, false});
    scenes.push_back({"shoot-out with chosen kickers",
                      {"OPTIONS/TIEMODE=2", "HALF_SECONDS=8"},
                      chooseKickers,
                      Verdict{shootoutKick},
                      false});
    whole("situation",
          {"FRIENDLY_MODE=2", "SITUATION/HALF=1", "SITUATION/TIME_LEFT=30", "SITUATION/HOME_SCORE=2",
           "SITUATION/AWAY_SCORE=2", "SITUATION/HOME_RED=1", "SITUATION/AWAY_RED=1"},
          [](Stage& stage)
          {
              // One red card per team is part of the setting, so the match starts with ten. The
              // goal then turns the 2-2 it starts from into 3-2.
              stage.require(stage.team(attackers).playerCount == 10, "ten players");
              stage.kick(stage.attacker(kMidfielder), kEdgeOfArea, kInGoal, 35);
              requireResult(stage, 1, attackers, {3, 2});
          });
}

void addPracticeScenes(std::vector<RulesScene>& scenes)
{
    const auto practice = [&](int mode, std::function<void(Stage&)> play, std::optional<Verdict> verdict)
    {
        const std::string number = std::to_string(mode);
        scenes.push_back({"practice " + number,
                          {"PRACTICE_MODE=" + number},
                          play,
                          verdict,
                          PracticeMode(mode) != PracticeMode::timed});
    };
    const auto missGoal = [](Stage& stage) {
        stage.kick(stage.attacker(1), {900, 0, 2700}, {900, 0, 3300}, 30);
    };
    // In free play the miss that would give a goal kick in a match brings the attackers the ball
    // back for a throw-in on the left.
    practice(int(PracticeMode::freePlay), missGoal, Verdict{throwIn, attackers, {{2182, 0, 1600}}});
    practice(int(PracticeMode::timed),
             [](Stage& stage)
             {
                 shoot(stage);
                 // In timed practice the side that scored kicks off again, unlike in a match,
                 // where the other side does.
                 stage.require(stage.playUntilRestart().side == attackers, "the kick-off for the scorers");
                 stage.playUntilFinalScreen();
             },
             {});
    // Changes the scene added last, so it has to stay directly after the timed one. That mode
    // plays to the final screen and needs a time limit.
    scenes.back().settings.push_back("HALF_SECONDS=60");
    practice(int(PracticeMode::leftCorner), missGoal, Verdict{cornerKick, attackers, kLeftCorner});
    practice(int(PracticeMode::rightCorner), missGoal, Verdict{cornerKick, attackers, kRightCorner});
    for (int mode = int(PracticeMode::firstFreeKick); mode <= int(PracticeMode::lastSetPlay); mode++)
        practice(
            mode,
            [=](Stage& stage)
            {
                missGoal(stage);
                stage.playUntil("the next free kick", [] { return match().state.playState == freeKick; });
                const Vector3 spot = stage.turned(match().ball.restartSpot);
                // The modes come in groups of six, three for the left wing and then three for the
                // right. The fifth mode has offset 4, so it is on the right; the eighth has 7, and
                // 7 % 6 = 1 puts it on the left.
                const bool left = (mode - int(PracticeMode::firstFreeKick)) % 6 < 3;
                stage.require(spot.z > 0 && (spot.x > 0) == left, "a spot on the practised wing");
            },
            Verdict{freeKick, attackers});
}

} // namespace

std::vector<RulesScene> rulesScenes()
{
    std::vector<RulesScene> scenes;
    // The order here is the order of play. A scene's number also picks its first variant, so a
    // scene put in the middle changes which team and end the later ones get with --quick.
    for (const auto add : {addBallOutScenes, addGoalScenes, addOffsideScenes, addFoulScenes,
                           addSubstitutionScenes, addAdvantageScenes, addWholeMatchScenes, addPracticeScenes})
        add(scenes);
    return scenes;
}

} // namespace Lab
