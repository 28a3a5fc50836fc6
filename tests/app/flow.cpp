// Front end and match with rooms of the test's own.

#include "app/game.h"
#include "app/match.h"
#include "input/devices.h"
#include "lab/match/headless_match.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "shell/clock.h"
#include "shell/jobs.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/settings.h"

#include <gtest/gtest.h>

namespace
{

template<class... Places>
class Aside
{
public:
    Aside() { exchange(); }
    ~Aside() { exchange(); }

private:
    void exchange()
    {
        (ShellStep<Places>::exchange(std::get<std::vector<const ShellStep<Places>*>>(m_steps)), ...);
    }
    std::tuple<std::vector<const ShellStep<Places>*>...> m_steps;
};

class Flow : public testing::Test
{
    // Other tests leave a match behind that is over.
    void SetUp() override
    {
        match().state.clock.flags = 0;
        match().flow.screen = {};
    }

    const Aside<FrontEndEntry, FrontEndStep, FrontEndExit, MatchEntry, MatchStart, PeriodStart, MatchStep,
                PausedMatchStep, MatchEnd, Picture>
        m_game;
};

} // namespace

// What happens in a run of the whole program, a letter each. In the match, every step ends it for the next
// reason; in the front end, every step starts a match.
static std::string play(std::vector<ExitReason> reasons)
{
    TestDevices devices;
    std::string course;
    const auto note = [&](char letter) { return [&course, letter] { course += letter; }; };
    const ShellStep frontEnd(FrontEndEntry::menus, "test", note('F'));
    const ShellStep menu(FrontEndStep::menus, "test", [] { FE_inFrontEnd = false; });
    const ShellStep frontEndExit(FrontEndExit::menus, "test", note('f'));
    const ShellStep entry(MatchEntry::flow, "test", note('M'));
    const ShellStep start(MatchStart::sheets, "test", note('s'));
    const ShellStep period(PeriodStart::simulation, "test", note('p'));
    const ShellStep end(MatchEnd::events, "test", note('m'));
    auto reason = reasons.begin();
    const ShellStep step(MatchStep::period, "test", [&] { BE_exitReason = *reason++; });
    FE_quitRequested = false;
    BE_exitReason = ExitReason::none;
    GAME_main();
    EXPECT_EQ(reason, reasons.end());
    return course;
}

TEST_F(Flow, everyReasonLeadsWhereItShould)
{
    using enum ExitReason;
    EXPECT_EQ(play({quit}), "FfMspm");
    EXPECT_EQ(play({nextPeriod, matchOver, quit}), "FfMsppmFfMspm");
    EXPECT_EQ(play({playAgain, frontEnd, quit}), "FfMspspmFfMspm");
    VAR_setint("SKIP_FE", 1);
    EXPECT_EQ(play({matchOver, quit}), "FfMspmFfMspm");
    EXPECT_EQ(play({frontEnd}), "FfMspm");
    VAR_setint("SKIP_BE", 1);
    EXPECT_EQ(play({}), ""); // and does not hang
    VAR_setint("SKIP_FE", 0);
    VAR_setint("SKIP_BE", 0);
}

TEST_F(Flow, theSecondLegFollowsWithoutMenus)
{
    TestDevices devices;
    std::string course;
    const ShellStep menu(FrontEndStep::menus, "test",
                         [&]
                         {
                             course += 'F';
                             FE_inFrontEnd = false;
                         });
    const ShellStep match(MatchStep::period, "test",
                          [&]
                          {
                              const bool firstMatch = course == "F";
                              course += 'M';
                              VAR_setint("OPTIONS/LEG", firstMatch ? 0 : 1);
                              BE_exitReason = course == "FMMFM" ? ExitReason::quit : ExitReason::matchOver;
                          });
    VAR_setint("FRIENDLY_MODE", 4);
    FE_quitRequested = false;
    BE_exitReason = ExitReason::none;
    GAME_main();
    EXPECT_EQ(course, "FMMFM");
    EXPECT_EQ(VAR_getint("FRIENDLY_MODE"), 0);
}

TEST_F(Flow, closingTheWindowWhileAMatchLoadsEndsTheProgram)
{
    const ShellStep load(MatchEntry::loadFiles, "test", APP_quitGame);
    EXPECT_EQ(play({}), "FfMspm");
}

TEST_F(Flow, closingTheWindowOnAResultLeadsThroughTheMenusSoThatItCounts)
{
    TestDevices devices;
    std::string course;
    const ShellStep frontEnd(FrontEndEntry::results, "test",
                             [&] { course += BE_exitReason == ExitReason::matchOver ? 'R' : 'F'; });
    const ShellStep menu(FrontEndStep::menus, "test", [] { FE_inFrontEnd = false; });
    const ShellStep save(FrontEndExit::menus, "test", [&] { course += FE_quitRequested ? 's' : 'f'; });
    const ShellStep close(MatchStep::period, "test", APP_quitGame);
    // The end of a match leaves the flag set, also after one that was given up.
    const ShellStep end(MatchEnd::events, "test", [] { match().state.clock.flags |= kClockResultFinal; });
    const auto closeDuring = [&](std::uint32_t clockFlags, std::optional<MatchScreen> screen, int mode = 0)
    {
        const ShellStep start(MatchStart::simulation, "test",
                              [&]
                              {
                                  match().state.clock.flags = clockFlags;
                                  match().flow.screen = screen;
                              });
        course.clear();
        VAR_setint("FRIENDLY_MODE", mode);
        VAR_setint("OPTIONS/LEG", 0);
        FE_quitRequested = false;
        BE_exitReason = ExitReason::none;
        GAME_main();
        return course;
    };
    constexpr int kTwoLegs = 4;
    EXPECT_EQ(closeDuring(0, {}), "Ff");
    EXPECT_EQ(closeDuring(0, MatchScreen::pause), "Ff");
    EXPECT_EQ(closeDuring(0, MatchScreen::draw), "FfRs");
    EXPECT_EQ(closeDuring(kClockResultFinal, MatchScreen::fullTime), "FfRs");
    EXPECT_EQ(closeDuring(kClockResultFinal, MatchScreen::fullTime, kTwoLegs),
              "FfRs"); // no second leg begins
    VAR_setint("FRIENDLY_MODE", 0);
    FE_quitRequested = false;
}

// Whoever presses at the last whistle must not come to a menu that leaves the match, which counts as given
// up.
TEST(FullTime, noPauseOpensBetweenTheLastWhistleAndItsScreen)
{
    const auto game = Lab::HeadlessMatch::enter({"HALF_SECONDS=5"});
    ASSERT_TRUE(game);
    game->start(1);
    while (!game->isOver())
    {
        game->step();
        if (match().state.clock.flags & kClockResultFinal)
            EVENT_post(GameEvent::skipRequested);
        ASSERT_NE(match().flow.screen, MatchScreen::pause);
    }
    EXPECT_EQ(match().flow.screen, MatchScreen::fullTime);
}

TEST_F(Flow, aPauseStopsTheStepsButNotTheMenuThatEndsIt)
{
    TestDevices devices;
    int steps = 0, stepsInPause = 0, menuSteps = 0;
    const ShellStep step(MatchStep::simulation, "test",
                         [&]
                         {
                             ++steps;
                             stepsInPause += CLOCK_isPaused();
                             if (steps == 3)
                                 CLOCK_pause();
                             if (steps == 6)
                                 BE_exitReason = ExitReason::frontEnd;
                         });
    const ShellStep menu(PausedMatchStep::menus, "test",
                         [&]
                         {
                             devices.state.keys[28] = ++menuSteps == 5;
                             if (INPUTSYS_readpad(0) & Button::cross)
                                 CLOCK_resume();
                         });
    BE_enter();
    BE_run();
    BE_leave();
    EXPECT_EQ(steps, 6);
    EXPECT_EQ(stepsInPause, 0);
    EXPECT_EQ(menuSteps, 6);
}

TEST(Jobs, runInOrderAndOnlyTenWait)
{
    std::string order;
    bool accepted = true;
    const auto job = [&](char letter) { return [&order, letter] { order += letter; }; };
    FEJOBS_push(
        [&]
        {
            order += '0';
            FEJOBS_push(job('n'));
            FEJOBS_runAll(); // a job that shows its progress runs the menus, which come here again
            order += '1';
        });
    for (char letter = 'a'; letter < 'k'; ++letter)
        accepted = FEJOBS_push(job(letter));
    EXPECT_FALSE(accepted);
    FEJOBS_runAll();
    EXPECT_EQ(order, "01abcdefghin");
}
