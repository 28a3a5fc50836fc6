#include <filesystem>
#include <gtest/gtest.h>
#include <unistd.h>

int main(int count, char** words)
{
    testing::InitGoogleTest(&count, words);
    // Tests of how the program ends run in a process of their own: a mere fork could inherit a lock that one
    // of the game's threads holds, and wait for it forever.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    // A home of their own: settings that a player keeps would change what the tests see.
    const auto home = std::filesystem::temp_directory_path() / ("vorn-home-" + std::to_string(getpid()));
    setenv("XDG_DATA_HOME", home.c_str(), 1);
    // The sound system is started once for all tests, by whichever comes first.
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    const int result = RUN_ALL_TESTS();
    std::filesystem::remove_all(home);
    if (!GTEST_FLAG_GET(list_tests) && testing::UnitTest::GetInstance()->test_to_run_count() == 0)
    {
        std::fputs("No test fits --gtest_filter.\n", stderr);
        return 1;
    }
    return result;
}
