#include "ai/team/formation/slots.h"
#include "ai/points.h"
#include "ai/team/formation/formation.h"
#include "ai/team/formation/formation_pool.h"
#include "ai/team/manager/plan.h"
#include "ai/team/tactics/state.h"
#include "geom2d/measure.h"
#include "match/ball/possession.h"
#include "match/line_up/line_up.h"
#include "match/two_teams.h"

namespace
{

// The home side plays towards +z and is the one to restart.
class Slots : public TwoTeams
{
protected:
    Slots()
    {
        begin();
        for (MatchTeam& team : match().teams)
            team.defendedEnd = team.index;
        FORMATION_orientTeams();
        state.restartTeam = state.restartEnd = 0;
    }
    void build(PlayState play, Vector3 ball)
    {
        state.playState = play;
        BALL_reset(ball, KeepHolder::no);
        match().ball.restartSpot = match().ball.outPoint = ball;
        FORMATION_buildSlots(play, true);
    }
    static MatchPlayer& playing(int team, int position)
    {
        for (const PlayerRef player : match().teams[team].onPitch())
            if (player->positionCode == position)
                return *player;
        throw std::logic_error("nobody plays there");
    }
    static Vector3 slotOf(int team, int position) { return FORMATION_slotPosition(playing(team, position)); }
    static void expectRoomForAll(int team, const std::string& when)
    {
        const auto players = match().teams[team].onPitch();
        for (const PlayerRef one : players)
        {
            EXPECT_TRUE(FIELD_isOnPitch(FORMATION_slotPosition(*one))) << when;
            for (const PlayerRef other : players.first(std::size_t(one->slot)))
                EXPECT_GE(
                    MATCHMATH_planarDistance(FORMATION_slotPosition(*one), FORMATION_slotPosition(*other)),
                    96)
                    << when << ": " << one->positionCode << " and " << other->positionCode;
        }
    }
};

} // namespace

TEST_F(Slots, theGridIsBlendedAndEndsAtTheLines)
{
    const MatchPlayer& back = playing(0, 3);
    const FormationGrid& grid = FORMATION_slotOf(back).attacking;
    const auto point = [&](std::size_t row, std::size_t column)
    { return FORMATION_toPitch(grid[row][column]); };
    const std::pair<Vector3, Vector3> kCases[] = {
        {{}, point(2, 2)},
        {{-9000, 0, 9000}, point(4, 0)},
        {{268.75f, 0, -800}, (point(1, 2) + point(2, 2)) * 0.375f + (point(1, 3) + point(2, 3)) * 0.125f}};
    for (const auto& [ball, expected] : kCases)
    {
        EXPECT_TRUE(isAt(FORMATION_slotGridPosition(ball, back, Shape::attacking), expected.x, expected.z));
        EXPECT_TRUE(isAt(FORMATION_slotGridPosition(-ball, playing(1, 3), Shape::attacking), -expected.x,
                         -expected.z));
        EXPECT_EQ(FORMATION_placePlayers(ball, Shape::defending, 1)[0], (Vector3{0, 0, 3040}));
    }
    EXPECT_LT(point(2, 2).x, 0); // his right

    const FormationDrawing drawing = FORMATION_placePlayersForDrawing({}, Shape::attacking, 0);
    EXPECT_EQ(drawing.positionCodes[back.formationSlot], 3);
    EXPECT_TRUE(isAt(drawing.positions[back.formationSlot], -point(2, 2).x, point(2, 2).z));
}

TEST_F(Slots, inNoFormationDoTwoStandOnOneSpot)
{
    for (const FormationData* formation = FORMATION_first(); formation;
         formation = FORMATION_next(*formation))
    {
        const auto check = [&](PlayState play, Vector3 ball)
        {
            build(play, ball);
            for (const int team : {0, 1})
                expectRoomForAll(team, std::string(formation->name.view()) + " in state " +
                                           std::to_string(int(play)));
        };
        for (MatchTeam& team : match().teams)
        {
            team.playerCount = formation->outfieldCount + 1;
            LINEUP_assignPositions(*formation, team);
        }
        check(PlayState::kickOff, {});
        check(PlayState::cornerKick, {2134, 0, 3172});
        for (const float x : {-2150, -1075, 0, 1075, 2150})
            for (const float z : {-3200, -1600, 0, 1600, 3200})
                check(PlayState::throwIn, {x, 0, z});
    }
}

TEST_F(Slots, thoseNearTheBallChangeShapeFirst)
{
    const MatchPlayer &near = playing(0, 29), &far = playing(0, 3);
    const auto weightOf = [](const MatchPlayer& player)
    { return match().slots.attackWeights[0][player.formationSlot]; };
    state.playState = PlayState::open;
    ACTOR_of(near).setPosition({50, 0, 0});
    ACTOR_of(far).setPosition({400, 0, 0});
    BALL_setPossessor(playing(1, 4), Touch::plain);
    FORMATION_buildSlots(PlayState::open, false);
    BALL_setPossessor(playing(0, 29), Touch::plain);
    for (int step = 0; step < 3; step++) // the ball rests, and so do they
        FORMATION_buildSlots(PlayState::open, false);
    EXPECT_EQ(weightOf(near), 1);
    EXPECT_EQ(weightOf(far), 0.25f);
    const Vector3 between = FORMATION_slotGridPosition({}, far, Shape::attacking) * 0.25f +
                            FORMATION_slotGridPosition({}, far, Shape::defending) * 0.75f;
    EXPECT_TRUE(isAt(FORMATION_slotPosition(far), between.x, between.z));

    BALL_setPossessor(playing(0, 0), Touch::controlled);
    FORMATION_buildSlots(PlayState::open, false);
    EXPECT_EQ(weightOf(far), 1);
    EXPECT_TRUE(isAt(match().tactics.reference.points[0], 0, -960));
    EXPECT_TRUE(isAt(match().tactics.reference.points[1], 0, -640));
}

TEST_F(Slots, theyAreLaidRoundWherePlayGoesOn)
{
    const Vector3& point = match().tactics.reference.points[1];
    build(PlayState::freeKick, {1000, 0, -1000});
    EXPECT_TRUE(isAt(point, 300, 280));
    build(PlayState::freeKick, {1000, 0, 1500});
    EXPECT_TRUE(isAt(point, 300, 1600));
    state.restartEnd = 1;
    build(PlayState::freeKick, {1000, 0, 1500});
    EXPECT_TRUE(isAt(point, 300, 220));
    EXPECT_EQ(match().tactics.attackingTeam, 0); // a loose ball in the others' half

    state.expected = {.receiver = playing(1, 15), .arrivalFrame = 50, .point = {-700, 0, 40}};
    build(PlayState::open, {0, 0, -100});
    EXPECT_TRUE(isAt(point, -700, 40));
    EXPECT_EQ(match().tactics.attackingTeam, 1);
}

TEST_F(Slots, thoseWhoseSlotsAreWherePlayIsRankFirst)
{
    build(PlayState::open, {400, 0, 300});
    const auto moveSlot = [](int position, Vector3 to)
    { match().slots.positions[0][playing(0, position).formationSlot] = to; };
    moveSlot(18, {300, 0, 310}); // a quarter nearer to the middle than the ball
    moveSlot(31, {0, 0, 500});   // in the middle, at the depth asked for
    PlayerRanking ranking = FORMATION_rankPlayers(0, 500);
    EXPECT_EQ(ranking.scoring, 2);
    EXPECT_EQ(ranking.scores[1], 0.5f);

    state.playState = PlayState::freeKick;
    ranking = FORMATION_rankPlayers(0, 500);
    EXPECT_EQ(ranking.scoring, 1);
    EXPECT_EQ(ranking.players[0], playing(0, 31));
    state.restartPlayer = playing(0, 31);
    EXPECT_EQ(FORMATION_rankPlayers(0, 500).scoring, 0);
}

TEST_F(Slots, aSideThatWaitsStaysOutOfTheFarThird)
{
    match().tactics.plans[1] = {.mentality = Mentality::attack, .defenceSetting = DefenceSetting::standOff};
    build(PlayState::stoppage, {0, 0, -1500});
    BALL_setPossessor(playing(0, 4), Touch::plain);
    FORMATION_buildSlots(PlayState::open, true);
    EXPECT_NEAR(slotOf(1, 4).z, 3200 - 864 - 3 * 240, 1);
    EXPECT_NEAR(slotOf(1, 29).z, -6400.0 / 6, 1);
}

TEST_F(Slots, restarts)
{
    build(PlayState::kickOff, {});
    const auto [taker, partner] = AI_pickTwoLowest(0);
    EXPECT_EQ(taker, playing(0, 29));
    EXPECT_EQ(partner, playing(0, 31));
    EXPECT_GT(MATCHMATH_planarLength(slotOf(1, 29)), PitchModel::kCentreCircleRadius);

    for (const float side : {-1.0f, 1.0f})
    {
        build(PlayState::cornerKick, {side * 2134, 0, 3172});
        EXPECT_GT(side * slotOf(0, 15).x, 1700); // the taker goes to the corner
        EXPECT_GT(side * slotOf(1, 19).x, 700);  // an opponent comes out to him
        EXPECT_EQ(FORMATION_slotTarget(playing(1, 19), PlayState::cornerKick), slotOf(1, 19));
    }

    for (const int end : {0, 1})
    {
        const Vector3 spot = match().pitch.penaltySpots[end];
        build(PlayState::penaltyKick, spot);
        int waiting = 0;
        for (const MatchPlayer& player : match().players)
            if (const Vector3 at = FORMATION_slotPosition(player); player.positionCode != 0)
            {
                EXPECT_FALSE(FIELD_isInAnyPenaltyArea(at));
                EXPECT_GT(FIELD_getDepth(end, at.z), PitchModel::kPenaltySpotDistance);
                EXPECT_GT(MATCHMATH_planarDistance(at, spot), PitchModel::kCentreCircleRadius);
                waiting += FIELD_getDepth(end, at.z) < 1200;
            }
        EXPECT_GE(waiting, 12);
    }

    state.clock.kind = PeriodKind::shootout;
    build(PlayState::stoppage, {});
    EXPECT_EQ(slotOf(1, 0), Vector3());
    EXPECT_EQ(slotOf(1, 3), FORMATION_slotGridPosition({}, playing(1, 3), Shape::defending) / 2);
}

TEST_F(Slots, extraTimeBeginsWithEverybodyInHisOwnHalf)
{
    for (const int period : {2, 3})
    {
        state.nextPeriod = period;
        BESIM_startHalf();
        for (const MatchPlayer& player : match().players)
        {
            const Vector3 at = PLAYER_getPosition(player);
            EXPECT_TRUE(FIELD_isInHalf(player.team->defendedEnd, at.z));
            EXPECT_TRUE(player.team->index == state.restartTeam || MATCHMATH_planarLength(at) > 480);
        }
    }
}

TEST_F(Slots, aNewFormationMovesAsFewAsItCan)
{
    const int before[] = {0, 31, 19, 7, 29, 3, 16, 4, 15, 6, 18},
              after[] = {0, 31, 19, 7, 29, 3, 10, 4, 15, 6, 12};
    for (std::size_t i = 0; i < std::size(before); i++)
        TEAMSHEET_get(0).players[i].position = before[i];
    TEAMSHEET_get(0).settings.formationId = 2; // 4_4_2D
    LINEUP_assignTeamToFormation(match().teams[0]);
    for (int i = 0; i < 11; i++)
        EXPECT_EQ(player(0, i).positionCode, after[i]);
}

TEST_F(Slots, aSideThatLosesPlayersPlaysASmallerFormation)
{
    MatchTeam& team = match().teams[1];
    for (const char* name : {"4_4_2 M1", "4_4_2 M2", "4_4_2 M3", "4_4_2 M4", "4_4_2 M4"})
    {
        LINEUP_removePlayer(team, *team.players[2]);
        EXPECT_EQ(FORMATION_current(1)->name.view(), name);
        build(PlayState::throwIn, {2150, 0, 0});
        expectRoomForAll(1, name);
        EXPECT_GT(slotOf(1, 0).z, 0);
    }
}
