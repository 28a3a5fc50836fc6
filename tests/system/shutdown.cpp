/*
 * Ends processes by a plain exit, by errors on this or another thread, by hanging and by full
 * lists, and compares the exit code and the whole output. A case in kEndings is run after first
 * has been put on the shutdown list. The list is worked from its latest entry back, so first
 * speaks last, and where it is missing the list was not finished.
 */
#include "system/shutdown.h"

#include "system/periodic.h"
#include "system/print.h"
#include "system/timer.h"

#include <gtest/gtest.h>
#include <unistd.h>

static void first()
{
    PRINT_message("first\n");
}
static void second()
{
    PRINT_message("second\n");
}
static void reports()
{
    ERROR_report("in the list\n");
}
static void reportElsewhere()
{
    // Let go, because a std::thread destroyed while still joinable would end the process by
    // std::terminate.
    std::thread([] { ERROR_report("elsewhere\n"); }).detach();
}
static void waitsForAnother()
{
    reportElsewhere();
    TIMER_wait(100); // the other may come late on a busy machine, and waits for 2 s itself
    PRINT_message("waited\n");
}

// Each number gives a function of its own; adding the same one again would not fill the list.
template<int>
static void many()
{
}
template<int... N>
static void addTasks(std::integer_sequence<int, N...>)
{
    (SYNCTASK_add(many<N>, 0, 0), ...);
}
template<int... N>
static void addEnds(std::integer_sequence<int, N...>)
{
    (SHUTDOWN_add(many<N>), ...);
}

struct Ending
{
    const char* name;
    void (*run)(); // never returns
    int code;
    std::string output;
};
static const Ending kEndings[] = {
    {"Quit",
     []
     {
         SHUTDOWN_add(second);
         SHUTDOWN_add(reports);
         // A second place would let it speak before second.
         SHUTDOWN_add(first); // keeps its place
         SHUTDOWN_remove(reports);
         std::printf("rest of a line, ");
         SHUTDOWN_exit(0);
     },
     0, "rest of a line, second\nfirst\n"},
    {"Error",
     []
     {
         SHUTDOWN_add(second);
         ERROR_setposition("ball.cpp", 7);
         ERROR_report("BALL_reset - %d balls\n", 2);
     },
     1, "ERROR: BALL_reset - 2 balls\nFILE ball.cpp LINE 7\nsecond\nfirst\n"},
    {"ErrorIsHeardOnSilentChannels",
     []
     {
         PRINT_selectchannels("none");
         PRINT_selectdevices("none");
         // The text is cut to 511 characters, which loses its line end, yet the output has one.
         // The message of first is heard as well, although all channels were closed.
         ERROR_report("%s\n", std::string(600, 'x').c_str());
     },
     1, "ERROR: " + std::string(511, 'x') + "\nfirst\n"},
    {"ErrorInTheList",
     []
     {
         // Runs after second and raises an error while the list is being worked: the code turns
         // from 0 into 1, and the list goes on with first instead of starting again.
         SHUTDOWN_add(reports);
         SHUTDOWN_add(second);
         SHUTDOWN_exit(0);
     },
     1, "second\nERROR: in the list\nfirst\n"},
    {"ErrorOfAnotherThread",
     []
     {
         reportElsewhere();
         TIMER_wait(1000);
     },
     1, "ERROR: elsewhere\nfirst\n"},
    {"ErrorOfAnotherThreadDuringTheList",
     []
     {
         // The error comes while this callback waits. It changes the code to 1, but the callback
         // still finishes and first follows.
         SHUTDOWN_add(waitsForAnother);
         SHUTDOWN_exit(0);
     },
     1, "ERROR: elsewhere\nwaited\nfirst\n"},
    {"MainThreadIsStuck",
     []
     {
         // The main thread then sleeps outside TIMER_wait and can't take over the ending, so the
         // reporting thread gives up on it and first is not run.
         reportElsewhere();
         std::this_thread::sleep_for(std::chrono::seconds(20));
     },
     1, "ERROR: elsewhere\nSHUTDOWN_exit - the main thread does not answer\n"},
    {"ErrorWhileACallbackWaitsForEver",
     []
     {
         // Here the main thread itself hangs in the list, ahead of first, and the process must
         // still end.
         SHUTDOWN_add([] { std::this_thread::sleep_for(std::chrono::seconds(20)); });
         ERROR_report("under a lock\n");
     },
     1, "ERROR: under a lock\nSHUTDOWN_exit - the main thread does not answer\n"},
    {"TooManyTasks", [] { addTasks(std::make_integer_sequence<int, 17>()); }, 1,
     "ERROR: SYNCTASK_add - LIST FULL\nfirst\n"},
    {"TooManyEnds", [] { addEnds(std::make_integer_sequence<int, 64>()); }, 1,
     "ERROR: SHUTDOWN_add - LIST FULL\nfirst\n"},
};

class Shutdown : public testing::TestWithParam<Ending>
{
};

// Each in a process of its own, its standard output joined to the errors, where the test sees it. The process
// begins anew: one that is forked from this lacks the threads of other tests.
TEST_P(Shutdown, ends)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto run = []
    {
        dup2(STDERR_FILENO, STDOUT_FILENO);
        SHUTDOWN_add(first);
        GetParam().run();
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(GetParam().code), testing::Eq(GetParam().output));
}

INSTANTIATE_TEST_SUITE_P(, Shutdown, testing::ValuesIn(kEndings),
                         [](const auto& ending) { return ending.param.name; });
