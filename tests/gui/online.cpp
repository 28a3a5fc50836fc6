// The lobby's screens without a lobby: the list of people and messages, the accounts that are kept, and
// invitations.

#include "comm/lobby/session.h"
#include "comm/service/messages.h"
#include "comm/service/server_keys.h"
#include "file/config.h"
#include "file/files.h"
#include "file/folder.h"
#include "gui/screens/online/kept_account.h"
#include "gui/screens/online/match_making.h"
#include "gui/screens/online/messenger.h"
#include "input/sides.h"
#include "match/core/match.h"
#include "shell/requests/handlers.h"
#include "system/settings.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

using namespace GUI;

namespace
{

using Kind = RosterUser::Kind;

std::vector<std::string> namesOf(const QvMessenger& messenger)
{
    std::vector<std::string> names;
    for (const QvBuddy& user : messenger.Users())
        names.push_back(user.name);
    return names;
}

} // namespace

TEST(Messenger, keepsOneMessageOfAStrangerAndFiveOfAFriend)
{
    QvMessenger messenger;
    const std::vector<RosterUser> roster = {{"friend", Kind::isFriend, true}};
    messenger.SyncWithRoster(roster);
    for (const std::string name : {"friend", "stranger"})
        for (int i = 1; i <= 6; ++i)
            messenger.OnChatMessage(name, std::to_string(i));
    EXPECT_TRUE(messenger.newMessage);
    EXPECT_EQ(messenger.FindUser("friend")->messageList.messages,
              (std::deque<std::string>{"2", "3", "4", "5", "6"}));
    EXPECT_EQ(messenger.FindUser("stranger")->messageList.messages, std::deque<std::string>{"6"});
    EXPECT_EQ(messenger.FindUser("Stranger"), nullptr);

    // Whoever is no friend any more keeps his newest message, and whoever has become one may write more.
    messenger.SyncWithRoster(
        std::vector<RosterUser>{{"friend", Kind::other, true}, {"stranger", Kind::isFriend, true}});
    EXPECT_EQ(messenger.FindUser("friend")->messageList.messages, std::deque<std::string>{"6"});
    EXPECT_EQ(messenger.FindUser("stranger")->messageList.limit, 5u);
    messenger.SyncWithRoster({});
    EXPECT_EQ(namesOf(messenger), std::vector<std::string>{"friend"});
}

TEST(Messenger, hasRoomForFiftyStrangersAndStillForFriends)
{
    QvMessenger messenger;
    for (std::size_t i = 0; i <= QvMessenger::kMostTemporaryUsers; ++i)
        messenger.OnChatMessage("stranger" + std::to_string(i), "Hello");
    EXPECT_EQ(messenger.Users().size(), QvMessenger::kMostTemporaryUsers);
    EXPECT_EQ(messenger.CountMessages(), QvMessenger::kMostMessages);
    messenger.SyncWithRoster(std::vector<RosterUser>{{"friend", Kind::isFriend, true}});
    messenger.OnChatMessage("friend", "There is no room for this.");
    messenger.OnChatMessage("stranger0", "But there is for this.");
    EXPECT_TRUE(messenger.FindUser("friend")->messageList.messages.empty());
    EXPECT_EQ(messenger.FindUser("stranger0")->messageList.messages.front(), "But there is for this.");
}

TEST(Messenger, showsWhoIsThereFirst)
{
    QvMessenger messenger;
    messenger.SyncWithRoster(std::vector<RosterUser>{
        {"anna", Kind::isFriend, false}, {"carl", Kind::isFriend, true}, {"bert", Kind::blocked, true}});
    EXPECT_EQ(namesOf(messenger), (std::vector<std::string>{"bert", "carl", "anna"}));
}

TEST(Invitation, holdsItsValuesToTheRangesOfTheirSettings)
{
    CONFIG_load({});
    const std::string folder = testing::TempDir() + "invitation";
    std::filesystem::create_directories(folder);
    VAR_setstring("SAVE_FOLDER", folder);
    std::ofstream(FEB_invitationPath())
        << "SetUserName " << std::string(30, 'a') << "\nSetIsGameHost 1\nSetHalfLength 9999\nSetSkill -9\n"
        << "SetInjuries 7\nSetQVSOGameType 2147483647\nSetGameEndType 5\nSetAnything 1\nPlay\nSetSkill 1\n";
    ASSERT_TRUE(FEB_run());
    EXPECT_EQ(MM_record.localUserName.size(), MatchMakingRecord::kNameLength);
    EXPECT_FALSE(MM_record.isHost); // only -1 says so
    EXPECT_EQ(MM_record.skill, -9); // "Play" ends the invitation

    VAR_setint("QVSO_TIEMODE", 3);
    MM_applyMatchOptions();
    const std::pair<const char*, int> kExpected[] = {{"OPTIONS/HALF_LENGTH", 45},
                                                     {"OPTIONS/DIFFICULTY_LEVEL", 0},
                                                     {"OPTIONS/INJURIES", 1},
                                                     {"OPTIONS/QVSO_GAME_TYPE", 99},
                                                     {"QVSO_TIEMODE", 3}};
    for (const auto& [setting, value] : kExpected)
        EXPECT_EQ(VAR_getint(setting), value) << setting;
    EXPECT_EQ(FILE_readtext(folder + "/invitation.result"),
              "unknown SetAnything\nunknown SetGameEndType 5\n");
    std::filesystem::remove_all(folder);
    MM_record = {};
    MM_status = MatchMakingStatus::nothing;
    CONFIG_load({});
}

TEST(Invitation, reportsEachPlayersOwnGoalsAfterAChangeOfSides)
{
    MM_record = {.localPlayerId = "id-ada", .peerPlayerId = "id-bob", .isHost = true};
    INPUTSYS_resetsides();
    INPUTSYS_assignside(0, InputSide::away, 0);
    INPUTSYS_assignside(1, InputSide::home, 0);
    MM_noteSides();
    INPUTSYS_resetsides(); // as when a machine has left
    MM_noteSides();
    match().statistics.teams[1].goals = 3;
    match().state.clock.flags |= kClockResultFinal;
    const std::string report = MM_resultText({});
    EXPECT_NE(report.find("playerId1 'id-ada' score1 '3'"), report.npos) << report;
    EXPECT_NE(report.find("playerId2 'id-bob' score2 '0'"), report.npos) << report;

    // Together against the computer
    INPUTSYS_assignside(0, InputSide::home, 0);
    INPUTSYS_assignside(1, InputSide::home, 0);
    MM_noteSides();
    EXPECT_TRUE(MM_resultText({}).starts_with("status '1' playerId1 'id-ada' playerId2 'id-bob' atime"));
    INPUTSYS_resetsides();
    MATCH_reset();
    MM_record = {};
}

TEST(Login, aMatchDoesNotBringBackTheFirstLobby)
{
    VAR_setcommandline({"COMM_LOBBY_SERVER=first", "COMM_LOBBY_PORT=5"});
    VAR_applycommandline();
    KIVINTEGRATION_doCommand("game_ol_login", "server=second");
    VAR_applycommandline(); // as every match does
    EXPECT_EQ(Comm::CommLobby::ServerName(), "second:10400");
    KIVINTEGRATION_doCommand("Logoff_p84", "");
    VAR_unset("COMM_LOBBY_SERVER");
}

TEST(Login, theLobbyIsNamedByThePortThatAnswersHoweverThePortIsWritten)
{
    for (const char* const port : {"5", "5.0", "65541"})
    {
        VAR_setcommandline({"COMM_LOBBY_SERVER=first", std::string("COMM_LOBBY_PORT=") + port});
        VAR_applycommandline();
        EXPECT_EQ(Comm::CommLobby::ServerName(), "first:5") << port;
    }
    VAR_setcommandline({});
    VAR_unset("COMM_LOBBY_SERVER");
    VAR_setint("COMM_LOBBY_PORT", kLobbyPort);
}

class KeptAccounts : public testing::Test
{
protected:
    KeptAccounts() { VAR_setstring("SAVE_FOLDER", m_folder.path("")); }
    ~KeptAccounts() override { VAR_unset("SAVE_FOLDER"); }
    static std::string passwordOf(std::string_view key, std::string_view name = {})
    {
        const std::optional<KeptAccount> account = ACCOUNT_ofLobby(key, name);
        return account ? account->password : "no account";
    }

    const TestFolder m_folder;
    const std::string m_file = m_folder.path("lobby_accounts");
};

TEST_F(KeptAccounts, belongToTheirLobby)
{
    const std::string password = ACCOUNT_makePassword();
    EXPECT_EQ(password.size(), 30u);
    EXPECT_NE(password, ACCOUNT_makePassword());
    ASSERT_TRUE(ACCOUNT_keep({"key", "lobby:10400", "ada", "ada2", password}));
    ASSERT_TRUE(
        ACCOUNT_keep({"other", "other:10400", "bob", "bob", "with blanks"})); // the file can't hold it
    EXPECT_EQ(passwordOf("other"), "");
    EXPECT_EQ(passwordOf("key"), password);
    EXPECT_EQ(ACCOUNT_ofLobby("key")->persona, "ada2");
    // Another account of the same lobby doesn't replace the first one.
    ASSERT_TRUE(ACCOUNT_keep({"key", "lobby:10400", "cy", "cy", "secret"}));
    EXPECT_EQ(passwordOf("key"), "secret");
    EXPECT_EQ(passwordOf("key", "Ada"), password);
    EXPECT_FALSE(ACCOUNT_keep({"evil", "evil:1", "eve", "eve x\nlobby:10400/key ada ada stolen", "x"}));
    EXPECT_FALSE(ACCOUNT_ofLobby("evil"));
    // Somebody who gave up before he was in the lobby doesn't take the place of the account in use.
    ASSERT_TRUE(ACCOUNT_keep({"key", "last:10400", "dan", "", "given-up"}));
    EXPECT_EQ(passwordOf("key"), "secret");
    EXPECT_EQ(ACCOUNT_lastServer(), "lobby:10400");
    EXPECT_EQ(passwordOf("key", "Dan"), "given-up");
    EXPECT_EQ(ACCOUNT_ofLobby("key", "Dan")->persona, "");
    ACCOUNT_forget("key", "Dan");
    EXPECT_FALSE(ACCOUNT_ofLobby("key", "Dan"));
    using std::filesystem::perms;
    EXPECT_EQ(std::filesystem::status(m_file).permissions(), perms::owner_read | perms::owner_write);

    // The lobby has moved, and another one answers at its old address.
    ServerKeys keys = ServerKeys::ofPlayer();
    keys.check("lobby:10400", "other");
    keys.check("new:10400", "key");
    EXPECT_EQ(ACCOUNT_expect("NEW:10400")->name, "cy");
    EXPECT_TRUE(ACCOUNT_expect("new:10400")->hasPassword);
    EXPECT_EQ(ACCOUNT_expect("LOBBY:10400")->name, "bob");
    EXPECT_FALSE(ACCOUNT_expect("unknown:10400"));
    EXPECT_EQ(keys.otherNameOf("New:10400", "key"), "");
    keys.check("192.168.1.20:10400", "key");
    EXPECT_EQ(keys.otherNameOf("192.168.1.20:10400", "key"), "new:10400");
    keys.check("rigged>1.2.3.4:10400", "key"); // another lobby has passed the player on,
    keys.check("rigged:10401", "key");         // and has named another port of its own
    EXPECT_EQ(keys.otherNameOf("rigged:10400", "key"), "new:10400");

    // It has a new key, which the player trusts. He knows the other lobby, so that one gets nothing.
    ASSERT_TRUE(ACCOUNT_keep({"fresh", "third:10400", "ada", "", "given-up"})); // he was never in
    ACCOUNT_trustKey("new:10400", "fresh");
    EXPECT_EQ(passwordOf("fresh"), "secret");
    EXPECT_EQ(passwordOf("fresh", "Ada"), password);
    ACCOUNT_trustKey("new:10400", "other");
    EXPECT_FALSE(ACCOUNT_ofLobby("other", "Ada"));
}

// They have no keys, only addresses.
TEST_F(KeptAccounts, ofAnEarlierVersionGoOn)
{
    ASSERT_TRUE(ACCOUNT_keep({"other", "other:10400", "bob", "bob", ""}));
    std::ofstream(m_file) << "late:10400 fay fay older\nlobby:10400 eve eve old\n";
    ServerKeys keys = ServerKeys::ofPlayer();
    keys.check("lobby:10400", "key");
    EXPECT_EQ(passwordOf("key"), "old");
    // If its lobby was never met, an account is that of the first one which answers.
    ASSERT_TRUE(ACCOUNT_keep({"other", "other:10400", "bob", "bob", ""}));
    EXPECT_EQ(ACCOUNT_expect("late:10400")->name, "fay");
    EXPECT_FALSE(ACCOUNT_ofLobby(""));
    keys.check("late:10400", "late");
    EXPECT_EQ(passwordOf("late"), "older");

    // The player trusts another lobby at the first one's address, which he knows already.
    std::ofstream(m_file) << "late:10400 fay fay older\nlobby:10400 eve eve old\n";
    ACCOUNT_trustKey("lobby:10400", "late");
    EXPECT_EQ(passwordOf("late"), "older");
    EXPECT_EQ(passwordOf("key"), "old");
}

TEST(KeptAccount, offersNamesThatALobbyTakes)
{
    EXPECT_EQ(ACCOUNT_makeName("Ada Lovelace"), "Ada_Lovelace");
    EXPECT_EQ(ACCOUNT_makeName("a&b=c"), "abc");
    EXPECT_EQ(ACCOUNT_makeName("Jürgen Özil"), "Jurgen_Ozil");
    for (const std::string_view unusable : {"P 1", "", "Ö1"})
        EXPECT_TRUE(ACCOUNT_makeName(unusable).starts_with("Player")) << unusable;
    EXPECT_EQ(ACCOUNT_makeOtherName("sixteen_letters_").size(), 16u);
}
