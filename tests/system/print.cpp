#include "system/print.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

// The log file alone, in a folder of its own; what was said since the last look.
class Print : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        std::string folder = testing::TempDir() + "vorn-print-XXXXXX";
        ASSERT_TRUE(mkdtemp(folder.data()));
        s_folder = folder;
        setenv("XDG_DATA_HOME", folder.c_str(), 1);
        PRINT_selectdevices("file log");
        s_log.open(folder + "/Vorn/vorn.log");
        ASSERT_TRUE(s_log);
    }
    static void TearDownTestSuite()
    {
        PRINT_selectdevices("console");
        PRINT_selectchannels("general");
        std::filesystem::remove_all(s_folder);
    }
    static std::string said()
    {
        s_log.clear();
        return {std::istreambuf_iterator<char>(s_log), {}};
    }
    static inline std::string s_folder;
    static inline std::ifstream s_log;
};

TEST_F(Print, namesChooseTheChannels)
{
    struct
    {
        std::string_view names, unknown, heard;
    } const cases[] = {{"general", "", "c"},
                       {"file,3d,capture", "", "gjo"},
                       {"all", "", "abcdefghijklmno"},
                       {"none", "", ""},
                       {"real,flie,alert,x", "flie", "ab"}};
    for (const auto& [names, unknown, heard] : cases)
    {
        EXPECT_EQ(PRINT_selectchannels(names), unknown);
        for (int channel = 0; channel < int(PrintChannel::count); ++channel)
            PRINT_channelmessage(PrintChannel(channel), "%c", 'a' + channel);
        EXPECT_EQ(said(), heard) << names;
    }
}

TEST_F(Print, messagesOfManyThreadsStayWhole)
{
    PRINT_selectchannels("general");
    const auto line = [](int thread) { return std::string(std::size_t(400 * thread), char('0' + thread)); };
    {
        std::vector<std::jthread> threads;
        for (int thread = 1; thread <= 4; ++thread)
            threads.emplace_back(
                [=]
                {
                    for (int i = 0; i < 200; ++i)
                        PRINT_message("%s\n", line(thread).c_str());
                });
    }
    std::istringstream text(said());
    std::map<std::string, int> lines;
    for (std::string one; std::getline(text, one);)
        ++lines[one];
    EXPECT_EQ(lines,
              (std::map<std::string, int>{{line(1), 200}, {line(2), 200}, {line(3), 200}, {line(4), 200}}));
}
