// What the commentary says of kicks and what they lead to.

#include "ai/player/receive/touch.h"
#include "audio/commentary/passes.h"
#include "audio/commentary/tallies.h"
#include "audio/commentary_stage.h"
#include "match/ball/kick.h"
#include "match/ball/predict.h"
#include "match/flow/player_points.h"
#include "match/flow/tracker.h"

class CommentaryPlayTest : public CommentaryTest
{
protected:
    static constexpr int kFlight = 90; // frames

    // Team 0 attacks the goal at +z. Its opponents stand far from everything.
    CommentaryPlayTest()
    {
        match().teams[0].defendedEnd = 0;
        match().teams[1].defendedEnd = 1;
        state.playState = PlayState::open;
        for (int slot = 0; slot < MatchTeam::kPlayers; slot++)
            place(1, slot, 2000, 0);
    }
    void kick(MatchPlayer& kicker, Vector3 from, Vector3 to,
              std::uint32_t kind = std::uint32_t(KickKind::lofted))
    {
        ACTOR_of(kicker).setPosition(from);
        match().ball.position = from;
        match().ball.possessor = nullptr;
        BALL_kickWithCurl(to, kFlight, kicker, 0, {});
        BALL_predictPosition(2 * kFlight, Extend::yes);
        EVENT_post(GameEvent::kickMade, PlayEvent{.player = kicker, .subKind = int(kind)});
    }
    // Returns what is said first when the ball's flight is known.
    static std::string flightCall()
    {
        wait(40);
        const Calls calls = takeCalls();
        return calls.empty() ? "" : calls.front();
    }
};

TEST_F(CommentaryPlayTest, tellsWhereAClearanceComesFrom)
{
    struct Case
    {
        const char* name;
        int slot;
        Vector3 from, to;
        const char* call;
    };
    for (const Case& c : {Case{"off the line", 4, {100, 0, -3200}, {0, 0, -900}, "defending.clearedOffLine"},
                          {"from the box", 4, {400, 0, -2600}, {0, 0, -600}, "defending.clearedFromBox"},
                          {"beside the box", 4, {1500, 0, -2600}, {1500, 0, -500}, "defending.cleared"},
                          {"a short pass", 4, {400, 0, -2600}, {400, 0, -1500}, ""},
                          {"by the keeper", 0, {0, 0, -2700}, {0, 0, -500}, "goalkeeping.clears"}})
    {
        match().tracker.phase = PlayPhase::openPlay;
        match().points = {};
        kick(player(0, c.slot), c.from, c.to);
        EXPECT_EQ(flightCall(), c.call) << c.name;
        EXPECT_EQ(match().tracker.phase == PlayPhase::cleared, *c.call != 0) << c.name;
        EXPECT_EQ(match().points[0][player(0, 4).sheetIndex].attack, c.slot && *c.call ? 2 : 0) << c.name;
    }
    place(1, 5, 400, -2500);
    kick(player(0, 4), {400, 0, -2600}, {0, 0, -600});
    EXPECT_EQ(flightCall(), "") << "an opponent is close to the ball";
}

TEST_F(CommentaryPlayTest, followsHeadersToAndFro)
{
    const std::uint32_t header = std::uint32_t(KickKind::lofted) | kTouchInAir;
    kick(player(0, 5), {0, 0, 0}, {0, 0, 600}, header);
    EXPECT_EQ(flightCall(), "kick.headed");
    kick(player(0, 6), {0, 0, 500}, {0, 0, 1000}, header);
    EXPECT_EQ(flightCall(), "kick.headedOnAgain");
    kick(player(1, 6), {0, 0, 1000}, {0, 0, 400}, header);
    EXPECT_EQ(flightCall(), "kick.headedStraightBack");
    kick(player(0, 7), {0, 0, 2500}, {300, 0, 2600}, header);
    EXPECT_EQ(flightCall(), "") << "too short to have a direction";
    kick(player(0, 7), {0, 0, 2500}, {300, 0, 2600}, header | kTouchDivingHeader);
    EXPECT_EQ(takeCalls(), Calls{"kick.divingHeader"});
    kick(player(0, 7), {0, 0, 2500}, {300, 0, 3000},
         std::uint32_t(KickKind::shot) | kTouchInAir | kTouchVolley);
    EXPECT_EQ(takeCalls(), Calls{"kick.volley"});
}

TEST_F(CommentaryPlayTest, countsABlockedShotForTheShooter)
{
    const auto block = [&]
    {
        EVENT_post(GameEvent::deflected, PlayEvent{.player = player(1, 4)});
        return takeCalls();
    };
    place(1, 4, 0, 2600);
    kick(player(0, 9), {0, 0, 2000}, {1500, 0, 2800}, std::uint32_t(KickKind::shot));
    takeCalls();
    commentary().goal.team = 0;
    EXPECT_EQ(block(), Calls()) << "between a goal and the kick-off";
    EXPECT_EQ(commentary().kicks.lastKicker, player(0, 9));
    commentary().goal.team = kNeitherTeam;
    EXPECT_EQ(block(), Calls{"defending.shotBlocked"});
    EXPECT_EQ(COMMENTARY_getPlayerChances(player(0, 9)), 1);
    EXPECT_EQ(COMMENTARY_getTeamChances(1), 0);
    EXPECT_EQ(commentary().kicks.lastKicker, PlayerRef());
    EXPECT_EQ(commentary().kicks.previousKicker, player(0, 9));
    EXPECT_EQ(block(), Calls()) << "nobody has kicked the ball";
}

TEST_F(CommentaryPlayTest, tellsWhenAFreeKickHitsTheWall)
{
    const auto stopBy = [&](MatchPlayer& defender)
    {
        for (const int slot : {4, 5})
        {
            place(1, slot, 0, 2500);
            player(1, slot).task = Task::setPiecePhase;
        }
        kick(player(0, 9), {0, 0, 2000}, {1500, 0, 2800}, std::uint32_t(KickKind::shot));
        EVENT_post(GameEvent::freeKickDelivered, PlayEvent{.player = player(0, 9)});
        takeCalls();
        EVENT_post(GameEvent::ballGained, PlayEvent{.player = defender});
        EVENT_post(GameEvent::deflected, PlayEvent{.player = defender});
        return takeCalls();
    };
    place(1, 6, 0, 2900);
    EXPECT_EQ(stopBy(player(1, 4)), Calls{"defending.freeKickBlocked"});
    EXPECT_EQ(stopBy(player(1, 6)), Calls{"defending.shotBlocked"});
}

TEST_F(CommentaryPlayTest, tellsOfNewTacticsWhenTheBallHasLeftThePlayer)
{
    const auto change = [&](CommentaryCue cue, int lastKicker)
    {
        match().ball.possessor = nullptr;
        match().ball.lastKicker = player(lastKicker, 6);
        EVENT_post(GameEvent::commentaryCue, CueEvent{int(cue), player(0, 0)});
        return takeCalls();
    };
    setClock(kSecondHalf, 20);
    EXPECT_EQ(change(CommentaryCue::teamAttacks, 0), Calls{"tactics.attacks"});
    EXPECT_EQ(change(CommentaryCue::teamAttacks, 1), Calls()) << "he speaks of the side that had the ball";
    setClock(kSecondHalf, 42);
    EXPECT_EQ(change(CommentaryCue::teamAttacks, 0), Calls());
    EXPECT_EQ(change(CommentaryCue::teamHoldsLead, 0), Calls{"tactics.holdsLead"});
}

TEST_F(CommentaryPlayTest, tellsOfPassesByLengthAndPlace)
{
    const auto ground = std::uint32_t(KickKind::groundPass), lofted = std::uint32_t(KickKind::lofted);
    struct Case
    {
        const char* name;
        int passer, team, winner; // team 1 cuts the pass out
        Vector3 from, to;
        std::uint32_t kind;
        PlayPhase before;
        const char* call;
    };
    using enum PlayPhase;
    for (const Case& c :
         {Case{"short", 5, 0, 6, {0, 0, 0}, {0, 0, 60}, ground, openPlay, ""},
          {"long and forward", 5, 0, 6, {0, 0, -1000}, {0, 0, 900}, ground, openPlay, "pass.longForward"},
          {"forward", 5, 0, 6, {0, 0, -500}, {0, 0, 550}, ground, openPlay, "pass.forward"},
          {"to the other wing", 5, 0, 6, {-900, 0, 0}, {900, 0, 0}, ground, openPlay, "pass.switchOfPlay"},
          {"back", 5, 0, 0, {0, 0, -2000}, {0, 0, -3000}, ground, openPlay, "pass.backToKeeper"},
          {"upfield", 5, 0, 6, {0, 0, 0}, {0, 0, 2000}, lofted, openPlay, "pass.intoSpaceUpfield"},
          {"a corner", 5, 0, 6, {2100, 0, 3200}, {0, 0, 2900}, lofted, corner, "restart.cornerFindsMan"},
          {"the keeper", 0, 0, 6, {0, 0, -2900}, {0, 0, 0}, lofted, openPlay, "goalkeeping.findsManFarAway"},
          {"the keeper's roll", 0, 0, 6, {0, 0, -2900}, {0, 0, -1200}, ground, openPlay, ""},
          {"lost upfield", 5, 1, 6, {0, 0, -2000}, {500, 0, -1900}, ground, openPlay, "defending.wonUpfield"},
          {"a cross cut out", 5, 1, 6, {1500, 0, 2900}, {0, 0, 2900}, lofted, openPlay, ""},
          {"a throw-in cut out",
           5,
           1,
           6,
           {2100, 0, 0},
           {1700, 0, 0},
           ground,
           throwIn,
           "restart.throwInCutOut"}})
    {
        state.clock.frame += 1000;
        commentary().possession = {};
        for (int slot = 0; slot < MatchTeam::kPlayers; slot++)
            place(0, slot, -2000, -500);
        kick(player(0, c.passer), c.from, c.to, c.kind);
        place(c.team, c.winner, c.to.x, c.to.z);
        match().ball.position = c.to;
        match().ball.possessor = player(c.team, c.winner);
        match().tracker.previousPhase = c.before;
        takeCalls();
        wait(1);
        wait(1);
        Calls calls = takeCalls();
        std::erase_if(calls, [](const std::string& call) { return call == "playerName"; });
        EXPECT_EQ(calls.empty() ? "" : calls.front(), c.call) << c.name;
        place(c.team, c.winner, 2000, 0);
    }
}

TEST_F(CommentaryPlayTest, praisesAMoveOnce)
{
    // One pass after the other, until he has spoken of them, and as many again.
    Calls praise;
    for (int i = 0; i < 12; i++)
    {
        const int from = 5 + i % 2, to = 6 - i % 2;
        const float x = i % 2 ? 200.0f : -200.0f;
        state.clock.frame += 20;
        kick(player(0, from), {x, 0, 0}, {-x, 0, 0}, std::uint32_t(KickKind::groundPass));
        place(0, to, -x, 0);
        match().ball.possessor = player(0, to);
        wait(1);
        wait(1);
        for (const std::string& call : takeCalls())
            if (call != "playerName")
                praise.push_back(call);
    }
    EXPECT_EQ(praise, Calls{"pass.goodMove"});
}

TEST_F(CommentaryPlayTest, seesWhenAnOpponentIsBeaten)
{
    MatchPlayer& runner = player(0, 9);
    const auto moveAt = [&](float z)
    {
        state.clock.frame++;
        place(0, 9, 0, z);
        match().ball.position = {0, 0, z};
        return COMMENTARY_skillMoveKind(runner);
    };
    const auto beat = [&](int slot)
    {
        place(1, slot, 20, 2000);
        EXPECT_EQ(moveAt(1980), SkillMove::none) << "he runs at him";
        const SkillMove move = moveAt(2090);
        EXPECT_EQ(COMMENTARY_skillMoveKind(runner), move) << "the same in the same step";
        EXPECT_EQ(moveAt(2200), SkillMove::none) << "only once";
        return move;
    };
    for (int slot = 0; slot < MatchTeam::kPlayers; slot++)
        place(1, slot, 2000, 3000);
    EXPECT_EQ(beat(4), SkillMove::nobodyAhead);
}
