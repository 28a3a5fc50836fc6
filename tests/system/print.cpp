/*
 * Checks what reaches the log file for a choice of channels and from several threads at once. The
 * stream stays open for the whole suite and keeps its place, so a look at it returns just the text
 * added since the one before.
 */
#include "system/print.h"
#include "platform/folders.h"

#include <fstream>
#include <gtest/gtest.h>

// The log file alone; what was said since the last look.
class Print : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        PRINT_selectdevices("file log");
        s_log.open(PLATFORM_userDataFolder() + "/Vorn/vorn.log");
        ASSERT_TRUE(s_log);
    }
    static void TearDownTestSuite()
    {
        PRINT_selectdevices("console");
        PRINT_selectchannels("general");
    }
    static std::string said()
    {
        // The last look ended at the end of the file and left the stream in that state; uncleared,
        // it would read nothing more.
        s_log.clear();
        return {std::istreambuf_iterator<char>(s_log), {}};
    }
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
        // Channel 0 says a, channel 1 says b and so on: "gjo" means that channels 6, 9 and 14 were
        // open.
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
        // Leaving the block joins the threads, so the log is read after the last message.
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
    // A line torn or mixed with another would be a key of its own here.
    EXPECT_EQ(lines,
              (std::map<std::string, int>{{line(1), 200}, {line(2), 200}, {line(3), 200}, {line(4), 200}}));
}
