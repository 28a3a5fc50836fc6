#include "ai/team/manager/manager.h"
#include "ai/team/formation/formation.h"
#include "ai/team/formation/formation_names.h"
#include "ai/team/formation/formation_pool.h"
#include "ai/team/levels.h"
#include "ai/team/messages.h"
#include "ai/team/tactics/state.h"
#include "lab/match/headless_match.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/control/control_state.h"
#include "match/control/handover.h"
#include "match/control/pad_actions.h"
#include "match/core/match.h"
#include "match/line_up/line_up.h"
#include "match/line_up/positions.h"
#include "match/line_up/sheet.h"
#include "match/line_up/substitutions.h"
#include "system/settings.h"

#include <gtest/gtest.h>

#include <set>

namespace
{

class Manager : public testing::Test
{
protected:
    Manager() { restart(); }
    void restart()
    {
        headless->start(1);
        TEAMSHEET_get(0).settings = {}; // 4-4-2 in its own style
        TEAMMGR_initTeam(0);
        TEAMMGR_reapplyFormation(0);
        match().state.clock.frame = 1;
    }
    // The manager decides while the ball is on its way out.
    static void reachMoment(float played, int lead)
    {
        match().state.clock.matchTime = int(played * 2 * float(match().state.periods[kFirstHalf].length));
        match().statistics.teams[0].goals = 3 + lead;
        match().statistics.teams[1].goals = 3;
        BALL_reset({2000, 0, 0}, KeepHolder::no);
        BALL_kickByFlightTime({2600, 0, 0}, 30, match().players[5], 0, kKickPass);
        BALL_predictPosition(60, Extend::yes);
    }
    static std::string formation() { return FORMATION_displayName(FORMATION_currentIndices()[0]); }

    std::unique_ptr<Lab::HeadlessMatch> headless = Lab::HeadlessMatch::enter({});
    TeamPlan& plan = match().tactics.plans[0];
};

TEST_F(Manager, ScoreAndTimeDecideMentalityFormationAndSubstitutions)
{
    const struct
    {
        float played;
        int lead;
        std::set<std::string> formations; // over many draws
        std::optional<SubstitutionReason> substitution;
    } cases[] = {{0.2f, -1, {"4_4_2N"}},
                 {0.5f, -1, {"4_4_2A"}},
                 {0.8f, -1, {"4_4_2A", "2_3_5N"}, SubstitutionReason::attacking},
                 {0.8f, -3, {"4_4_2A"}},
                 {0.8f, 1, {"4_4_2N"}},
                 {0.9f, 1, {"4_4_2D"}},
                 {0.9f, 3, {"4_4_2N"}},
                 {0.97f, 1, {"4_4_2D", "5_4_1N"}, SubstitutionReason::defensive},
                 {0.97f, 0, {"4_4_2N"}}};
    for (const auto& [played, lead, formations, substitution] : cases)
    {
        restart();
        reachMoment(played, lead);
        std::set<std::string> seen;
        for (int draw = 0; draw < 100; draw++)
        {
            plan.decidedFor.reset();
            TEAMMGR_update(0);
            seen.insert(formation());
        }
        EXPECT_EQ(seen, formations) << played << ' ' << lead;
        EXPECT_EQ(SUBST_getRemaining(0), substitution ? 2 : 3) << played << ' ' << lead;
        EXPECT_EQ(match().tactics.manager.lastReason, substitution.value_or(SubstitutionReason::likeForLike));
        for (const SwapRecord& change :
             match().substitutions.records | std::views::filter(&SwapRecord::inUse))
            EXPECT_EQ(LINEUP_groupOf(TEAMSHEET_findById(0, change.inId).preferredPosition),
                      lead < 0 ? PositionGroup::attack : PositionGroup::defence)
                << played << ' ' << lead;
    }
}

TEST_F(Manager, ADecisionHoldsUntilTheScoreOrThePhaseChanges)
{
    const auto formationsAt = [&](float played, int lead)
    {
        reachMoment(played, lead);
        std::set<std::string> seen;
        for (int step = 0; step < 100; step++)
        {
            TEAMMGR_update(0);
            seen.insert(formation());
        }
        return seen;
    };
    EXPECT_EQ(formationsAt(0.8f, -1).size(), 1u);
    EXPECT_EQ(formationsAt(0.97f, 1).size(), 1u);
    plan.mentality = Mentality::desperate;
    EXPECT_EQ(formationsAt(0.97f, 0),
              std::set<std::string>{"4_4_2A"}); // an equalizer does not end the attack
}

TEST_F(Manager, EverySidesFormationExistsInAllStylesAndAnUnknownOneChangesNothing)
{
    for (int id = 0; id < int(FORMATION_nameLists().full.size()); id++)
        for (const PlayStyle style : {PlayStyle::longBall, PlayStyle::own, PlayStyle::wings})
            for (const auto& [mentality, letter] :
                 {std::pair{Mentality::contain, 'D'}, {Mentality::normal, 'N'}, {Mentality::attack, 'A'}})
            {
                TEAMSHEET_get(0).settings.formationId = id;
                TEAMMGR_applyFormation(style, mentality, 0);
                EXPECT_EQ(formation().back(), letter) << id;
                EXPECT_EQ(formation().starts_with("Win_"), style == PlayStyle::wings) << id;
            }
    TEAMSHEET_get(0).settings.formationId = 999;
    for (const PlayStyle style : {PlayStyle::longBall, PlayStyle::own})
        TEAMMGR_applyFormation(style, Mentality::normal, 0);
    EXPECT_EQ(formation(), "Win_5A");
}

TEST_F(Manager, TheFirstLegAndAwayGoalsCountForTheLead)
{
    VAR_setint("OPTIONS/TIEMODE", 4);
    VAR_setint("OPTIONS/AWAY_GOAL_RULE", 1);
    reachMoment(0.5f, 1); // 4 to 3
    TEAMSHEET_get(1).firstLegGoals = 3;
    EXPECT_EQ(TEAMMGR_goalDifference(0), -2);
    TEAMSHEET_get(1).firstLegGoals = 1;
    EXPECT_EQ(TEAMMGR_goalDifference(0), -1);
    EXPECT_EQ(TEAMMGR_goalDifference(1), 1);
}

TEST_F(Manager, ASideThatIsBeingRoutedGetsAGreaterWeight)
{
    match().tactics.plans[1].strength = plan.strength;
    for (const auto& [lead, weight] : {std::pair{0, 0.25f}, {-3, 0.3125f}})
    {
        reachMoment(0.5f, lead);
        TEAMMGR_updateStrength(0);
        EXPECT_FLOAT_EQ(match().difficulty.weights[0], weight);
    }
}

class TacticsMenuOfPerson : public Manager
{
protected:
    TacticsMenuOfPerson()
    {
        constexpr std::int16_t keys = 3;
        match().state.playState = PlayState::open;
        CONTROL_assignController(0, 0);
        hold(PadAction::style, keys);
        hold(PadAction::L1, 1);
        hold(PadAction::R2, 1);
    }
    static void hold(PadAction action, int value)
    {
        MatchController& controller = match().controllers[0];
        controller.snapshots[controller.current].values[std::size_t(action)] = std::int16_t(value);
    }
    static void push(PadAction axis)
    {
        for (const int value : {1, 1, 1, 0}) // up, or to the right
        {
            hold(axis, value);
            TEAM_updateManagement();
        }
    }
};

TEST_F(TacticsMenuOfPerson, CountsEachPushOnceAndWritesToTheSheet)
{
    CONTROL_assignController(1, 0); // somebody else on the side, whose player comes first in the line-up
    CONTROL_transferControl(match().controllers[1], *match().teams[0].players[0]);
    for (const PadAction axis : {PadAction::stickY, PadAction::stickX, PadAction::stickY, PadAction::stickX,
                                 PadAction::stickY, PadAction::stickY})
        push(axis);
    EXPECT_EQ(formation(), "Win_4A");
    const TeamSettings& sheet = TEAMSHEET_get(0).settings;
    EXPECT_EQ(std::tie(sheet.attack, sheet.withoutBall, sheet.mentality),
              std::tuple(2, 1, SheetMentality::attacking));
    EXPECT_TRUE(AIMSG_hasMessage(AIMSG_playerSlot(match().teams[0].players[0]),
                                 match().teams[0].defendedEnd ? AiMessageType::tacticsMenu1
                                                              : AiMessageType::tacticsMenu2));
}

TEST_F(TacticsMenuOfPerson, ANewMentalityKeepsTheFormationAndANewStyleBringsItsOwn)
{
    constexpr int mixed = 0, longBall = 1, wingPlay = 2;
    TeamSettings& sheet = TEAMSHEET_get(0).settings;
    sheet.attack = wingPlay; // as most sides have it; the match begins in their own formation all the same
    TEAMMGR_initTeam(0);
    for (const auto& [attack, mentality, expected] : {std::tuple{wingPlay, SheetMentality::normal, "4_4_2N"},
                                                      {wingPlay, SheetMentality::attacking, "4_4_2A"},
                                                      {wingPlay, SheetMentality::normal, "4_4_2N"},
                                                      {longBall, SheetMentality::normal, "Lon_4N"},
                                                      {longBall, SheetMentality::defensive, "Lon_4D"},
                                                      {mixed, SheetMentality::defensive, "4_4_2D"}})
    {
        sheet.attack = attack;
        sheet.mentality = mentality;
        TEAM_updateManagement();
        EXPECT_EQ(formation(), expected);
    }
}

// There the same button and the stick choose and steer a receiver.
TEST_F(TacticsMenuOfPerson, IsShutForWhoeverIsInSniperMode)
{
    const PlayStyle before = match().tactics.plans[0].style;
    SniperState& sniper = match().control.sniper;
    sniper.active = true;
    sniper.owner = CONTROL_findControlledPlayer(0);
    push(PadAction::stickY);
    EXPECT_EQ(match().tactics.plans[0].style, before);
    hold(PadAction::L1, 0);
    sniper.owner = match().teams[1].players[5]; // an opponent's sniper mode opens no menu
    push(PadAction::stickY);
    EXPECT_EQ(match().tactics.plans[0].style, before);
    hold(PadAction::L1, 1); // and shuts none
    push(PadAction::stickY);
    EXPECT_NE(match().tactics.plans[0].style, before);
}

} // namespace
