// The chat of linked machines, and the small texts that the network's movies keep.

#include "file/files.h"
#include "file/paths.h"
#include "gui/screens/network/chat.h"
#include "gui/screens/network/session.h"
#include "gui/screens/network/text_file.h"
#include "platform/devices.h"
#include "shell/requests/handlers.h"
#include "system/settings.h"

#include <gtest/gtest.h>

#include <filesystem>

using namespace GUI;

TEST(NetworkChat, wrapsAtBlanksAndKeepsTheLastRows)
{
    struct
    {
        std::string_view text;
        std::size_t rows, columns;
        std::string_view shown;
    } const kCases[] = {{"one two three", 5, 12, "A: one two\nthree"},
                        {"one two three", 1, 12, "three"},
                        {"aaaaaaaaaaaa", 5, 8, "A:\naaaaaaaa\naaaa"},
                        {"exactly 9", 5, 12, "A: exactly 9"},
                        {"äöüäöü", 9, 5, "A:\näöüäö\nü"}};
    for (const auto& [text, rows, columns, shown] : kCases)
    {
        ChatMessageList list;
        list.add({"A", std::string(text)});
        EXPECT_EQ(list.wrapped(rows, columns), shown);
    }
}

TEST(NetworkChat, forgetsTheOldestLine)
{
    ChatMessageList list;
    for (std::size_t i = 0; i <= ChatMessageList::kMostLines; ++i)
        list.add({"A", std::to_string(i)});
    EXPECT_EQ(list.count(), ChatMessageList::kMostLines);
    EXPECT_TRUE(list.wrapped(100, 20).starts_with("A: 1\n"));
}

TEST(NetworkChat, linesFromOthersAreChecked)
{
    const std::string longText(100, 'x');
    const auto line = ChatLine::unpack(ChatLine{"P 1", longText}.pack());
    ASSERT_TRUE(line);
    EXPECT_EQ(line->sender, "P 1");
    EXPECT_EQ(line->text, longText.substr(0, ChatLine::kLongestText));

    std::vector<std::byte> bytes = ChatLine{"P 1", "a\nb"}.pack();
    EXPECT_EQ(ChatLine::unpack(bytes)->text, "ab");
    std::ranges::fill(bytes, std::byte('x')); // nothing ends the texts
    EXPECT_EQ(ChatLine::unpack(bytes)->sender.size(), ChatLine::kLongestSender);
    EXPECT_FALSE(ChatLine::unpack(std::span(bytes).first(ChatLine::kLongestSender + 1)));
}

TEST(NetworkChat, enterSendsOneLineASecond)
{
    std::vector<std::string> sent;
    ChatEditBox box([&](const std::string& text) { sent.push_back(text); });
    const auto type = [&](std::string_view text, std::uint32_t time)
    {
        for (const char sign : text)
            EXPECT_TRUE(box.takeKey(char32_t(sign), time));
        EXPECT_TRUE(box.takeKey(kTypedEnter, time));
    };
    EXPECT_TRUE(box.takeKey(kTypedEnter, 0)); // nothing to send
    type("Hello", 10);
    type("again", 1000);
    EXPECT_EQ(box.text(), "again");
    EXPECT_EQ(box.lastSigns(3), "ain");
    EXPECT_TRUE(box.takeKey(kTypedBackspace, 1000));
    EXPECT_TRUE(box.takeKey(kTypedEnter, 1011));
    EXPECT_EQ(sent, (std::vector<std::string>{"Hello", "agai"}));
    EXPECT_FALSE(box.takeKey(kTypedEscape, 1011));
    for (const char32_t key : {U'f', U'ü', char32_t(kTypedBackspace), U'ü', U'r'})
        EXPECT_TRUE(box.takeKey(key, 1011));
    EXPECT_EQ(box.text(), "für");
    EXPECT_EQ(box.lastSigns(2), "ür");
    box.clear();
    for (std::size_t i = 0; i < ChatLine::kLongestText; ++i)
        EXPECT_TRUE(box.takeKey('x', 1011));
    EXPECT_FALSE(box.takeKey('x', 1011));
    EXPECT_TRUE(box.takeKey(kTypedBackspace, 1011));
    EXPECT_FALSE(box.takeKey(U'ü', 1011)); // it takes two bytes, and one is left
    EXPECT_FALSE(box.takeKey('x', 1011));
}

TEST(NetworkNames, whoeverComesLaterGetsANumber)
{
    std::vector<std::string> names = {"P 1", "P 1", "Ada", "P 1", "", ""};
    NETWORK_numberNames(names);
    EXPECT_EQ(names, (std::vector<std::string>{"P 1", "P 1 (2)", "Ada", "P 1 (3)", "", ""}));
}

class NetworkTexts : public testing::Test
{
protected:
    void SetUp() override
    {
        m_folder = std::filesystem::temp_directory_path() / "vorn-texts-XXXXXX";
        ASSERT_TRUE(mkdtemp(m_folder.data()));
        m_before = VAR_format("SAVE_FOLDER");
        VAR_setstring("SAVE_FOLDER", m_folder);
    }
    void TearDown() override
    {
        VAR_setstring("SAVE_FOLDER", m_before);
        std::filesystem::remove_all(m_folder);
    }

    std::string m_folder, m_before;
};

TEST_F(NetworkTexts, comeBackAsTheMovieWroteThem)
{
    KIVINTEGRATION_doCommand("pc_game_file", "pc_file_name=network.txt");
    EXPECT_EQ(KIVINTEGRATION_getData("pc_data_file_load"), "pc_load_status=1");
    EXPECT_EQ(KIVINTEGRATION_getData("pc_data_file_save?a=1&b=2"), "pc_save_status=1");
    EXPECT_EQ(KIVINTEGRATION_getData("pc_data_file_load"), "a=1&b=2&pc_load_status=1");

    const std::string path = m_folder + "/network.txt";
    std::string file = *FILE_readtext(path);
    file.back() ^= 1;
    ASSERT_TRUE(FILE_save(path, file.data(), file.size()));
    EXPECT_EQ(KIVINTEGRATION_getData("pc_data_file_load"), "pc_load_status=0");
    std::memset(file.data() + 4, 0xFF, 4); // a length that would wrap round
    ASSERT_TRUE(FILE_save(path, file.data(), file.size()));
    EXPECT_FALSE(PCFILE_load("network.txt"));
    ASSERT_TRUE(FILE_save(path, file.data(), 7));
    EXPECT_FALSE(PCFILE_load("network.txt"));
}

TEST_F(NetworkTexts, stayInTheSaveFolder)
{
    for (const std::string_view name : {"", "..", "../x", "user/profile0", "a\\b", "/tmp/x", "c:x", "a|b"})
    {
        EXPECT_FALSE(PCFILE_save(name, "x")) << name;
        EXPECT_FALSE(PCFILE_load(name)) << name;
    }
}
