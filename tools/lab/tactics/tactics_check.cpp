/*
 * Plays whole matches, gathers figures on pressing, marking, spacing, support and runs, and holds
 * them against fixed limits. checkTactics drives the match and passes on just those steps of open
 * play in which the tactics were updated. TacticsWatch samples the players at each of these and
 * the defenders' roles once a cycle, and at intervals has the same scene defended twice, once
 * turned about the centre spot. Its sums run on over all matches, while the support and run flags
 * belong to one match. Hence beginMatch must come before a match's steps, endMatch after them and
 * report at the very end.
 */
#include "lab/tactics/tactics_check.h"

#include "ai/team/space/assignment.h"
#include "ai/team/tactics/proximity.h"
#include "ai/team/tactics/roles.h"
#include "ai/team/tactics/state.h"
#include "ai/team/tactics/tactics.h"
#include "ai/team/tactics/view.h"
#include "lab/expect.h"
#include "system/random.h"

namespace Lab
{

namespace
{

// Counts cases, and adds up a value over them.
struct Mean
{
    double sum = 0;
    int cases = 0;

    void add(double value)
    {
        sum += value;
        cases++;
    }
    // With no cases the result is 0 instead of a division by zero, so a figure that was never
    // sampled misses a limit of 90 to 100 but meets one of 0 to 2. For percent the added values
    // are true or false: three true out of four give 75.
    float get() const { return cases ? float(sum / cases) : 0; }
    float percent() const { return 100 * get(); }
};

// A half turn about the vertical axis: (100, 20, -300) becomes (-100, 20, 300). Distances and
// heights stay the same, so the defence should answer in the same way.
Vector3 halfTurned(Vector3 point)
{
    return {-point.x, point.y, -point.z};
}

// Turns all that the defenders' tactics read about the centre spot. Doing it twice restores every bit.
void turnScene()
{
    Match& scene = match();
    // The ends are 0 and 1 and change places here. They must turn along with the positions, or
    // each side would defend the wrong goal.
    for (MatchTeam& team : scene.teams)
        team.defendedEnd = 1 - team.defendedEnd;
    for (const MatchPlayer& player : scene.players)
    {
        Animation::VORNActor& actor = ACTOR_of(player);
        actor.setPosition(halfTurned(actor.getPosition()));
        actor.setMoveTarget(halfTurned(actor.getMoveTarget()), actor.isArriving());
        TacticalOrders& orders = TACTICS_ordersOf(player);
        orders.target = halfTurned(orders.target);
        orders.formationTarget = halfTurned(orders.formationTarget);
    }
    for (Vector3* point : {&scene.ball.position, &scene.ball.velocity, &scene.state.expected.point})
        *point = halfTurned(*point);
}

// Returns the orders of a whole cycle of the defence, and leaves the match's own as they were.
std::array<TacticalOrders, 22> defendOnce(std::uint32_t seed)
{
    // Both are full copies, taken before the tackle frames and the tactics are overwritten below.
    const TacticsState tactics = match().tactics;
    const auto players = match().players;
    // Only a new pairing draws a number that affects a target; tackles draw theirs by the players' facing.
    for (MatchPlayer& player : match().players)
        player.tackle.nextAttemptFrame = std::numeric_limits<int>::max();
    // Both calls for a scene get the same seed, so a difference between their orders cannot come
    // from different random numbers.
    RAND_seed16(seed);
    TACTICS_measureLines();
    TACTICS_buildRoles(TACTICS_defenders());
    // Runs the stages of the cycle one after another within a single call. If the solver returns
    // false, no roles are applied.
    if (TACTICS_solveRoles())
        TACTICS_applyRoles(TACTICS_defenders());
    match().players = players;
    // The exchange puts the saved tactics back and hands out the ones just worked out, of which
    // only the orders are kept.
    return std::exchange(match().tactics, tactics).orders;
}

bool isSceneDefendedAlikeAtBothEnds()
{
    constexpr float sameTarget = 4, samePace = 0.1f;
    const auto seed = std::uint32_t(RAND_next16());
    const auto straight = defendOnce(seed);
    turnScene();
    const auto turned = defendOnce(seed);
    // The second turn brings the scene back before the match goes on. It must stay paired with the
    // first, even if the comparison changes.
    turnScene();
    return std::ranges::all_of(
        TACTICS_outfield(TACTICS_defenders()),
        [&](PlayerRef player)
        {
            const TacticalOrders &one = straight[player.number()], &other = turned[player.number()];
            // The turned target is turned back before it is compared: (120, 0, 500) and (-120, 0,
            // -500) are the same answer. Targets may differ by 4 units and paces by 0.1.
            return MATCHMATH_planarDistance(one.target, halfTurned(other.target)) <= sameTarget &&
                   std::fabs(one.pace - other.pace) <= samePace;
        });
}

class TacticsWatch
{
public:
    void beginMatch() { m_supports = m_runs = {}; }
    // All four flags are needed. As report asks for 100 percent, one match out of ten without a
    // run by one side gives 90 and fails.
    void endMatch() { m_livelyMatches.add(m_supports[0] && m_supports[1] && m_runs[0] && m_runs[1]); }

    // Call it after each step of open play.
    void watchStep()
    {
        constexpr int stepsBetweenScenes = 150;
        watchPlayers();
        if (match().tactics.defencePhase == DefencePhase::build)
            watchCycle();
        else if (match().tactics.defencePhase == DefencePhase::apply)
            m_solverGaveUp.add(reachesSolverLimit());
        else if (std::exchange(m_solveFrame, match().state.clock.frame) == match().state.clock.frame - 1)
            m_solverGaveUp.add(true); // the phase is being repeated
        // watchPlayers has already counted this step, so the first scene is turned at step 150,
        // then at 300 and so on. The count is not reset between matches.
        if (m_nearBall.cases % stepsBetweenScenes == 0)
            m_alike.add(isSceneDefendedAlikeAtBothEnds());
    }

    bool report() const
    {
        // watchCycle adds one case a cycle, so a mean of 0.05 changes stands for one a second, and
        // the limit of 2 allows a change in every tenth cycle.
        constexpr float cyclesPerSecond = 20;
        std::printf("%d steps of open play, %d scenes turned\n", m_nearBall.cases, m_alike.cases);
        // The array is filled before all_of looks at it, so all eight expectations are worked out
        // even when the first one fails.
        return std::ranges::all_of(
            std::array{
                expectWithin("% of cycles with a presser, owner in the defenders' half", m_pressed.percent(),
                             90, 100),
                expectWithin("changes of the presser a second", m_presserChanges.get() * cyclesPerSecond, 0,
                             2),
                expectWithin("outfield players within 400 units of the ball", m_nearBall.get(), 1.5f, 6),
                expectWithin("% of markers' targets goal-side of their man", m_goalSide.percent(), 70, 100),
                expectWithin("% of steps with two players nearer than 16 units", m_overlaps.percent(), 0, 3),
                expectWithin("% of matches with support and runs by both sides", m_livelyMatches.percent(),
                             100, 100),
                expectWithin("% of cycles in which the assignment reaches its limit",
                             m_solverGaveUp.percent(), 0, 1),
                expectWithin("% of scenes defended alike at both ends", m_alike.percent(), 100, 100)},
            std::identity());
    }

private:
    static bool reachesSolverLimit()
    {
        // Solves the match's current costs once more under the step limit. The pairing is thrown
        // away, as only the solver's success matters here.
        std::array<int, RoleAssignment::kSize> columns;
        return !ASSIGN_solveFlat(match().tactics.assignment.costs, columns, kRoleSolverSteps);
    }

    void watchPlayers()
    {
        constexpr float nearBall = 400, overlapping = 16;
        int near = 0;
        bool overlap = false;
        for (const MatchTeam& team : match().teams)
            for (const PlayerRef player : TACTICS_outfield(team))
            {
                near += TACTICS_ballDistance(*player) < nearBall;
                overlap |= AI_playersWithinRadius(*player, overlapping, false).count > 0;
                // The flags are only ever set during a match, so a single step with a support
                // point or a run is enough for a side.
                m_supports[team.index] |= TACTICS_getTargetMode(*player) == TargetMode::supportPoint;
                m_runs[team.index] |= player->task == Task::runToPoint;
            }
        m_nearBall.add(near);
        m_overlaps.add(overlap);
    }

    void watchCycle()
    {
        const GoalEnd goal = GoalEnd::defendedBy(TACTICS_defenders());
        PlayerRef presser;
        for (const PlayerRef player : TACTICS_outfield(TACTICS_defenders()))
        {
            // A marking role must have an attacker, since he is read without a test. The marker's
            // target, not his position, has to be nearer his own goal than the man is.
            const TacticalRole& role = TACTICS_roleOf(*player);
            if (role.kind == RoleKind::press)
                presser = player;
            else if (role.kind == RoleKind::mark)
                m_goalSide.add(goal.distanceTo(TACTICS_getTarget(*player)) <
                               goal.distanceTo(PLAYER_getPosition(*role.attacker)));
        }
        // Marking was counted above for every cycle; pressing counts only while the ball's owner
        // is in the defenders' half.
        const PlayerRef owner = TACTICS_ballOwner();
        if (!owner || !goal.isInHalf(PLAYER_getPosition(*owner)))
            return;
        m_pressed.add(bool(presser));
        // Without a presser the last one is kept and no change is counted: A, nobody, A makes
        // none, and A, B makes one. The very first presser counts as a change.
        m_presserChanges.add(presser && std::exchange(m_presser, presser) != presser);
    }

    // m_nearBall gets one case for each watched step, so its count also serves as the step counter
    // in watchStep and report.
    Mean m_pressed, m_presserChanges, m_nearBall, m_goalSide, m_overlaps, m_livelyMatches, m_solverGaveUp,
        m_alike;
    PlayerRef m_presser;
    int m_solveFrame = 0;
    std::array<bool, 2> m_supports{}, m_runs{}; // by team, in this match
};

} // namespace

bool checkTactics(HeadlessMatch& headless, std::uint32_t firstSeed, int matches)
{
    // 216000 steps, an hour at 60 a second, bound the loop in case a match does not come to its
    // end.
    constexpr int oneHour = 60 * 60 * 60;
    TacticsWatch watch;
    for (int i = 0; i < matches; i++)
    {
        headless.start(firstSeed + std::uint32_t(i));
        watch.beginMatch();
        for (int step = 0; step < oneHour && !headless.isOver(); step++)
        {
            // Read before the step: if the frame was 500, an updateFrame of 501 shows that the
            // step updated the tactics, while 480 is left from earlier and the step is skipped.
            const int frame = match().state.clock.frame;
            headless.step();
            if (match().state.playState == PlayState::open && match().tactics.updateFrame > frame)
                watch.watchStep();
        }
        watch.endMatch();
    }
    return watch.report();
}

} // namespace Lab
