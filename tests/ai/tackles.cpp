// The parts of tackling that `lab tackles --check` does not reach: tables, geometry and refusals.
#include "ai/player/move_groups.h"
#include "ai/player/receive/feints.h"
#include "ai/player/tackle/duel_moves.h"
#include "ai/player/tackle/shield_input.h"
#include "ai/player/tackle/slide.h"
#include "ai/player/tackle/table_tackle.h"
#include "ai/player/tasks/tasks.h"
#include "match/ball/possession.h"
#include "match/body/body_parts.h"
#include "match/body/falls.h"
#include "match/control/handover.h"
#include "match/control/stick.h"
#include "match/two_teams.h"

class Tackles : public TwoTeams
{
protected:
    Tackles()
    {
        begin();
        state.playState = PlayState::open;
        state.clock.frame = 1000;
        AI_placeStanding(attacker, {0, 0, 0}, 0);
        AI_placeStanding(defender, {0, 0, 120}, 0.5f);
        BALL_reset({0, 0, 30}, KeepHolder::no);
        BALL_setPossessor(attacker, Touch::plain);
    }
    MatchPlayer &attacker = player(0, 9), &defender = player(1, 3);
};

TEST(TackleTables, APlaceFallsIntoItsCell)
{
    const std::tuple<float, float, TackleCell> cases[] = {{0, 77, {0, 0}},    {23, 78, {1, 1}},
                                                          {-23, 166, {8, 2}}, {-22, 165, {9, 1}},
                                                          {158, 0, {4, 0}},   {-170, 0, {5, 0}}};
    for (const auto& [degrees, distance, cell] : cases)
        EXPECT_EQ(AI_classifyTackleOffset(degrees / 360, distance), cell) << degrees;
}

TEST_F(Tackles, TheProspectDependsOnWhereTheTacklerStands)
{
    const std::pair<Vector3, TackleProspect> cases[] = {{{0, 0, 120}, TackleProspect::clean},
                                                        {{-70, 0, 0}, TackleProspect::clean},
                                                        {{20, 0, -100}, TackleProspect::risky},
                                                        {{0, 0, 209}, TackleProspect::none}};
    for (const auto& [place, prospect] : cases)
    {
        ACTOR_of(defender).setPosition(place);
        EXPECT_EQ(AI_tryTackle(defender, attacker, TackleTable::normal, true), prospect) << place.z;
    }
    EXPECT_EQ(AI_tryTackle(defender, nullptr, TackleTable::normal, true), TackleProspect::none);
    EXPECT_FALSE(AI_startJostleTackle(defender, attacker, {}, TackleAttempt::plain));
    EXPECT_EQ(match().ball.possessor, attacker);
}

TEST_F(Tackles, APlayerPausesAfterALungeAndAComputerPlayerAfterASlide)
{
    AI_resolveTackle(defender);
    EXPECT_EQ(defender.task, Task::tacklerFall);
    state.clock.frame += 24;
    EXPECT_FALSE(AI_keeperInPossession(defender));
    state.clock.frame++;
    EXPECT_TRUE(AI_keeperInPossession(defender));

    defender.team->controlMode = ControlMode::even;
    EXPECT_FALSE(AI_startTackleAttempt(attacker, TackleAttempt::slide));
    EXPECT_FALSE(AI_startTackleAttempt(defender, TackleAttempt::slide)); // his lunge is still playing
    AI_placeStanding(defender, {0, 0, 120}, 0.5f);
    EXPECT_TRUE(AI_startTackleAttempt(defender, TackleAttempt::slide));
    EXPECT_EQ(defender.tackle.target, attacker);
    AITASK_finish(defender);
    AI_placeStanding(defender, {0, 0, 120}, 0.5f);
    state.clock.frame += 174;
    EXPECT_FALSE(AI_startTackleAttempt(defender, TackleAttempt::slide));
    state.clock.frame++;
    EXPECT_TRUE(AI_startTackleAttempt(defender, TackleAttempt::slide));
}

TEST_F(Tackles, ABallThatTouchesATacklerWhoHasMissedStaysWithHim)
{
    constexpr float fastestTouch = 4; // units a frame
    AI_placeStanding(attacker, {0, 0, -1500}, 0);
    BALL_clearPossessor(attacker);
    BALL_reset({0, 0, -300}, KeepHolder::no);
    AI_resolveTackle(defender);
    const auto turnsToBall = [&]
    { return ACTOR_of(defender).getCurrentSequence().name.starts_with("RECOVER"); };
    for (int frame = 0; frame < 60 && !turnsToBall(); frame++)
        BE_stepsim();
    ASSERT_TRUE(turnsToBall());
    BALL_reset(PLAYER_getPosition(defender), KeepHolder::no);
    for (int frame = 0; frame < 10 && match().ball.possessor != defender; frame++)
        BE_stepsim();
    EXPECT_EQ(match().ball.possessor, defender);
    EXPECT_LT(match().ball.horizontalSpeed, fastestTouch);
}

TEST_F(Tackles, WhoHasJustWonTheBallIsSpared)
{
    EXPECT_FALSE(AI_canTackle(defender, attacker));
    EXPECT_EQ(match().ball.controlPlayer, attacker);
    state.clock.frame += 60;
    EXPECT_TRUE(AI_canTackle(defender, attacker));
    EXPECT_EQ(defender.task, Task::tackle);
}

TEST_F(Tackles, APersonBreaksOutTowardsTheStick)
{
    CONTROL_assignController(0, 0);
    ASSERT_TRUE(attacker.controller);
    const auto breaksOut = [&](std::optional<float> stick, int tackling)
    {
        TEAMSHEET_store().attributes[1][defender.sheetIndex].fill(std::uint8_t(tackling));
        AITASK_reset(attacker);
        AITASK_reset(defender);
        AI_placeStanding(attacker, {0, 0, 0}, 0);
        AI_placeStanding(defender, {20, 0, 118}, 0.5f); // a little to the attacker's left
        BALL_reset({0, 0, 30}, KeepHolder::no);
        BALL_setPossessor(attacker, Touch::plain);
        if (stick)
            CONTROL_forceDirection(*attacker.controller, *stick, 1000);
        state.clock.frame += 60;
        EXPECT_TRUE(AI_canTackle(defender, attacker));
        for (int frame = 0; frame < 12; frame++)
        {
            state.clock.frame++;
            PLAYER_runCallbacks(defender);
        }
        return attacker.task == Task::tackle;
    };
    EXPECT_TRUE(breaksOut(-0.2f, 60));
    EXPECT_FALSE(breaksOut(0.2f, 60)) << "a better tackler closes his own side";
    EXPECT_TRUE(breaksOut(0.2f, 40));
    EXPECT_FALSE(breaksOut(0, 40)) << "the tackler stands there";
}

TEST_F(Tackles, AllFeintsHaveBothMoves)
{
    EXPECT_EQ(AI_feintTable().size(), std::size_t(FeintId::fakeShotRight));
}

TEST_F(Tackles, AStickPatternStartsOnlyItsOwnShieldMove)
{
    ShieldInput input;
    for (int frame = 1; frame < 50; frame++)
        input.addFrame(frame);
    input.setDirection(50, -0.3f);
    EXPECT_EQ(input.match(*Animation::ANIM_findSequence("SHIELD_WALK_90R")), 50);
    EXPECT_FALSE(input.match(*Animation::ANIM_findSequence("SHIELD_WALK_90L")));
    for (int frame = 51; frame <= 80; frame++)
        input.addFrame(frame);
    EXPECT_FALSE(input.match(*Animation::ANIM_findSequence("SHIELD_WALK_90R")));
}

TEST_F(Tackles, TwoWhoRunIntoEachOtherFall)
{
    EXPECT_FALSE(BODY_startHitReaction({attacker}, {defender}));
    ACTOR_of(defender).setPosition({0, 0, 20});
    const HitReaction reaction = BODY_startHitReaction({attacker}, {.player = defender, .mayFall = false});
    EXPECT_EQ(reaction.a, FallSeverity::light);
    EXPECT_FALSE(reaction.b);
    EXPECT_EQ(attacker.task, Task::injuryStoppage);
}

TEST_F(Tackles, EveryFallHasItsMove)
{
    const std::tuple<FallSeverity, float, FallStyle, const char*> cases[] = {
        {FallSeverity::medium, 0.1f, {}, "HT_FALL_BK_LOW2"},
        {FallSeverity::light, 0.1f, {false, true, FallContact::inner, true}, "HT_FALL_BK_LOW2N_REACT_MI_U"},
        {FallSeverity::heavy, 0.25f, {true}, "HT_FALL_FD_MED_FROM_FRONT2"},
        {FallSeverity::heavy, -0.3f, {true}, "HT_FALL_FD_MED_FROM_N90"},
        {FallSeverity::heavy, 0.375f, {true}, "HT_FALL_FD_MED_FROM_180"},
        {FallSeverity::heavy,
         -0.4f,
         {true, true, FallContact::outerLeg, true},
         "HT_FALL_FD_MED_FROM_180N_REACT_MO_L"}};
    for (const auto& [severity, bearing, style, name] : cases)
    {
        EXPECT_EQ(BODY_fallMoveName(severity, bearing, style), name);
        EXPECT_TRUE(Animation::ANIM_findSequence(name)) << name;
    }
}

TEST(BodyParts, TheDistanceOfTwoSegments)
{
    const Vector3 start{0, 0, 0}, end{10, 0, 0};
    const std::tuple<Vector3, Vector3, float> cases[] = {{{5, 3, -4}, {5, 3, 4}, 9},   // crossing
                                                         {{2, 0, 2}, {30, 0, 2}, 4},   // parallel
                                                         {{13, 4, 0}, {20, 9, 0}, 25}, // end to end
                                                         {{4, 0, 6}, {4, 0, 6}, 36}};  // a point
    for (const auto& [from, to, squared] : cases)
        EXPECT_NEAR(BODY_segmentDistanceSq(start, end, from, to), squared, 1e-3);
}

TEST_F(Tackles, TheBallMeetsThePartThatIsFirstInItsWay)
{
    const Animation::WorldBones& pose = ACTOR_of(attacker).getPoseMatrices();
    const auto partMet = [&](Vector3 from, Vector3 to)
    { return BODY_ballPartTest(pose, from, to, BallState::kRadius); };
    EXPECT_EQ(partMet({0, 200, 2}, {0, 0, 2})->part, BodyPart::head);
    EXPECT_EQ(partMet({60, 72, 0}, {-60, 72, 0})->part, BodyPart::leftUpperArm);
    EXPECT_GT(partMet({0, 70, 60}, {0, 70, -60})->normal.z, 0.9f);
    EXPECT_FALSE(partMet({40, 60, 60}, {40, 60, -60}));
}
