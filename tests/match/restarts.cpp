// The takers' tasks, one restart at a time. `lab match --check` covers them in whole matches between
// computers.

#include "ai/player/keeper/keeper_state.h"
#include "ai/player/move_groups.h"
#include "ai/player/situation.h"
#include "ai/player/tasks/tasks.h"
#include "match/ball/possession.h"
#include "match/control/handover.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "match/officials/referee.h"
#include "match/restarts/penalty_state.h"
#include "match/restarts/short_free_kick.h"
#include "match/rules/dispatch.h"
#include "match/rules/state.h"
#include "two_teams.h"

namespace
{

class Restarts : public TwoTeams
{
protected:
    Restarts()
    {
        // Only the rules listen: the flow would set up restarts of its own.
        EVENT_clearAll();
        RULES_registerEvents();
        begin();
    }
    ~Restarts() override { VAR_unset("PK_RESULT"); }

    // Has the referee set up a restart for the home team.
    void setUp(PlayState kind, Vector3 where = {})
    {
        state.playState = PlayState::stoppage;
        state.restartKind = kind;
        state.restartTeam = 0;
        match().ball.outPoint = match().foul.position = where;
        REFEREE_setBehaviour(RefereeBehaviour::setUpRestart);
    }
    // Returns the frames that it took; fails after 3000.
    int runUntil(auto done)
    {
        constexpr int most = 3000;
        int frames = 0;
        for (; frames < most && !done(); frames++)
            BE_stepsim();
        EXPECT_LT(frames, most);
        return frames;
    }
    // The player whom the ball is meant for, or an opponent who contests it, is the next to touch it.
    void expectReception()
    {
        const PlayerRef receiver = match().ball.controlPlayer, taker = match().ball.lastKicker;
        ASSERT_TRUE(receiver);
        runUntil([&] { return match().ball.lastKicker != taker; });
        EXPECT_TRUE(match().ball.lastKicker == receiver || match().ball.lastKicker->team != taker->team);
    }
    void run(int frames)
    {
        runUntil([&] { return frames-- == 0; });
    }
    int runUntilTaken()
    {
        return runUntil([&] { return state.playState == PlayState::open; });
    }
    static float distanceToBall(const MatchPlayer& player, std::initializer_list<int> bones)
    {
        const Vector3 centre = match().ball.position + Vector3{0, BallState::kRadius, 0};
        float nearest = 1e9f;
        for (const int bone : bones)
            nearest = std::min(nearest,
                               VEC3_distance(ACTOR_of(player).getBoneWorldPosition(bone).position, centre));
        return nearest;
    }
    float forward() const { return TEAM_forwardSign(match().teams[0]); }
};

constexpr int kLeftToes = 21, kRightToes = 25;

} // namespace

TEST_F(Restarts, ThePartnersFootMeetsTheKickOff)
{
    setUp(PlayState::kickOff);
    const PlayerRef partner = TEAM_findPlayerInTask(match().teams[0], Task::kickOffPartner);
    runUntilTaken();
    EXPECT_EQ(match().ball.controlPlayer, partner);
    run(30);
    EXPECT_LT(distanceToBall(*partner, {kLeftToes, kRightToes}), 16);
    EXPECT_GT(match().ball.position.z * forward(), 0);
}

TEST_F(Restarts, KickOffAndPenaltyTakeTheBallFromWhoeverTouchedItLast)
{
    for (const PlayState kind : {PlayState::kickOff, PlayState::penaltyKick})
    {
        BALL_setPossessor(player(0, 2), Touch::plain);
        setUp(kind);
        runUntilTaken();
        EXPECT_FALSE(match().ball.possessor) << int(kind);
    }
}

TEST_F(Restarts, AHumanWhoPressesNothingIsNotWaitedForForEver)
{
    CONTROL_assignController(0, 0);
    const struct
    {
        PlayState kind;
        Vector3 where;
        int patience;
    } cases[] = {{PlayState::kickOff, {}, 1500},
                 {PlayState::throwIn, {-2160, 0, 300}, 500},
                 {PlayState::freeKick, {300, 0, 0}, 750},
                 {PlayState::goalKick, {300, 0, -3210 * forward()}, 750},
                 {PlayState::penaltyKick, {}, 1500}};
    for (const auto& c : cases)
    {
        setUp(c.kind, c.where);
        run(200);
        EXPECT_EQ(match().controllers[0].player, state.marker.taker) << int(c.kind);
        EXPECT_NEAR(runUntilTaken() + 200, c.patience + 110, 110) << int(c.kind);
    }
}

TEST_F(Restarts, AThrowInReachesItsReceiverAndAnInterruptedOneFreesTheBall)
{
    for (const float side : {-1.0f, 1.0f})
    {
        setUp(PlayState::throwIn, {side * 2160, 0, 700});
        runUntilTaken();
        expectReception();
        EXPECT_EQ(state.playState, PlayState::open);
    }
    setUp(PlayState::throwIn, {2160, 0, 0});
    run(30);
    const PlayerRef thrower = match().ball.holder;
    state.flags |= kMatchThrowInEnds;
    run(2);
    EXPECT_FALSE(match().ball.holder || match().ball.possessor);
    EXPECT_FALSE(AI_isMoveLocked(*thrower));
}

TEST_F(Restarts, AHumansMarkerTellsWhereTheThrowInGoes)
{
    enum Mate
    {
        near,
        ahead,
        behind,
        inwards,
        nobody
    };
    constexpr std::array<Vector3, nobody> places = {
        {{1900, 0, 300}, {1900, 0, 1000}, {1900, 0, -400}, {1100, 0, 300}}};
    constexpr Vector3 farAway = {-1500, 0, 2000};
    constexpr struct
    {
        float inwards, along; // by which the marker has been moved
        Mate receiver;
    } cases[] = {{0, 0, near},      {0, 100, ahead}, {0, -100, behind},  {100, 0, inwards},
                 {700, 0, inwards}, {0, 300, ahead}, {900, -800, nobody}};
    CONTROL_assignController(0, 0);
    for (const auto& c : cases)
    {
        SCOPED_TRACE(testing::Message() << c.inwards << ", " << c.along);
        setUp(PlayState::throwIn, {2160, 0, 300});
        runUntil([&] { return state.restartWaiting; });
        std::vector<PlayerRef> mates;
        for (int slot = 1; slot < 11; slot++)
            if (player(0, slot) != state.marker.taker)
            {
                ACTOR_of(player(0, slot))
                    .setPosition(mates.size() < places.size() ? places[mates.size()] : farAway);
                mates.push_back(player(0, slot));
            }
        for (int slot = 1; slot < 11; slot++)
            ACTOR_of(player(1, slot)).setPosition(farAway);
        state.marker.receiver = nullptr;
        state.marker.point = state.marker.point + Vector3{-c.inwards, 0, c.along};
        const Vector3 marker = state.marker.point;
        state.restartWaiting = false;
        run(1);
        EXPECT_EQ(state.restartTarget, c.receiver == nobody ? PlayerRef() : mates[c.receiver]);
        runUntilTaken();
        if (c.receiver == nobody)
        {
            run(10);
            EXPECT_LT(MATCHMATH_planarDistance(match().ball.landingPoint, marker), 150);
        }
    }
}

TEST_F(Restarts, AFreeKickIsStruckWithThePreferredFootAndReachesItsReceiver)
{
    for (const bool leftFooted : {false, true})
        for (const auto decide : {SETPIECE_aimPoint, SETPIECE_lobAimPoint})
        {
            for (TeamSheetPlayer& record : TEAMSHEET_get(0).players)
                record.leftFooted = leftFooted;
            setUp(PlayState::freeKick, {400, 0, -1200 * forward()});
            run(10);
            MatchPlayer& taker = *state.marker.taker;
            decide(taker, 0.4f);
            runUntilTaken();
            EXPECT_LT(distanceToBall(taker, {leftFooted ? kLeftToes : kRightToes}), 16);
            expectReception();
            runUntil([&] { return taker.task == Task::openPlay; });
        }
}

TEST_F(Restarts, AHumanKeeperMayChangeHisDiveDuringTheRunUp)
{
    // By PenaltyDirection.
    constexpr std::array<StickAim, kPenaltyDirections> aims = {
        {{-127, 127}, {-127, -127}, {0, 127}, {127, 127}, {127, -127}}};
    CONTROL_assignController(0, 1);
    VAR_setint("PK_RESULT", int(PenaltyOutcome::hard));
    MatchPlayer& keeper = *TEAM_getGoalkeeper(1);
    for (int kick = 0; kick < 10; kick++)
    {
        setUp(PlayState::penaltyKick);
        runUntil([&] { return keeper.task == Task::restartWait && keeper.subStateFrames == 40; });
        ASSERT_TRUE(keeper.controller);
        keeper.controller->aim = aims[std::size_t(match().penalty.shotDirection)];
        PLAYER_runCallbacks(keeper);
        run(match().penalty.targetFrame - state.clock.frame);
        EXPECT_EQ(match().ball.lastKicker, keeper);
        EXPECT_LT(distanceToBall(keeper, {Animation::kLeftHandBone, Animation::kRightHandBone}), 20);
    }
}

// Whatever the table promises for a pairing must happen to the real ball: a save at the keeper's body, or a
// goal.
TEST_F(Restarts, EveryPenaltyEndsAsTheKeepersMoveSays)
{
    std::set<std::array<int, 3>> seen;
    for (int kick = 0; kick < 500; kick++)
    {
        if (kick % 50 == 0)
            begin(kick);
        VAR_setint("PK_RESULT", kick % 4);
        setUp(PlayState::penaltyKick);
        const MatchPlayer& keeper = *TEAM_getGoalkeeper(1);
        const int goals = match().statistics.teams[0].goals;
        runUntilTaken();
        const PenaltyState penalty = match().penalty;
        const std::array pairing = {int(penalty.shotDirection), int(penalty.diveDirection),
                                    int(penalty.outcome)};
        SCOPED_TRACE(testing::PrintToString(pairing));
        seen.insert(pairing);
        run(penalty.targetFrame - state.clock.frame);
        if (penalty.saveType == PenaltySaveType::saved)
        {
            EXPECT_LT(distanceToBall(keeper, {Animation::kLeftHandBone, Animation::kRightHandBone}), 20);
            EXPECT_EQ(match().ball.lastKicker, keeper);
        }
        run(40);
        const bool scored = match().statistics.teams[0].goals > goals;
        EXPECT_EQ(scored, penalty.saveType == PenaltySaveType::pastKeeper);
        EXPECT_TRUE(!scored || match().statistics.goals.newest()->penalty);
    }
    EXPECT_GT(seen.size(), 90u);
}
