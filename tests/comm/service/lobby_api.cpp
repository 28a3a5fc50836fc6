/*
 * Drives a LobbyApi against a fake service on the loopback address and checks what the client
 * sends and what it then knows. The fixture's enter goes through the directory answer, a second
 * connection and the key exchange, and has to come before say. Service and client advance inside
 * waitFor. What the client sends collects in service.heard, which hear compares as a whole and
 * empties, so bytes left there by a test make its next hear fail.
 */
#include "comm/service/lobby_api.h"

#include "comm/service/pass_cipher.h"
#include "comm/service/tag_field.h"
#include "lab/lobby/fake_service.h"
#include "platform/clock.h"

namespace
{

using Lab::FakeService, Lab::wireMessage;

struct Lobby : testing::Test
{
    ServerKeys keys;
    FakeService service;
    std::string log, events;
    // Stands last among the members, so the lobby is destroyed before the log that its callback
    // writes to.
    LobbyApi lobby{"1.0", keys, [this](std::string_view text) { log += text; }};

    bool waitFor(const auto& condition) { return service.serveUntil(lobby, condition); }

    // Waits for exactly this message.
    void hear(std::string_view command, std::string_view text)
    {
        const std::string expected = wireMessage(command, "", text);
        EXPECT_TRUE(waitFor([&] { return service.heard.size() >= expected.size(); }));
        EXPECT_EQ(service.heard, expected);
        service.heard.clear();
    }
    // Says it, and waits until the client has read it.
    void say(std::string_view command, std::string_view text, std::string_view status = {})
    {
        // The ~png goes behind the message, and its answer proves that the message has been read.
        // As hear accepts nothing else, a message that draws a reply of its own can't be sent this
        // way.
        service.say(wireMessage(command, status, text) + wireMessage("~png", "", ""));
        hear("~png", "");
    }

    void enter()
    {
        lobby.connect("127.0.0.1", service.address().port,
                      [this](const LobbyApi::Event&) { events += "ready "; });
        lobby.onConnection = [this](const LobbyApi::Event& event)
        { events += tagCodeText(event.code) + ' '; };
        hear("@dir", "VERS=1.0\n");
        service.say(wireMessage("@dir", "", "DIRECT=1\nSESS=7\nMASK=abc\n"));
        // The port in the first message varies, so the total size isn't fixed. The wait asks for
        // more than 40 bytes, and the key message is then searched for.
        EXPECT_TRUE(waitFor([&] { return service.connections == 2 && service.heard.size() > 40; }));
        const std::size_t end =
            service.heard.find(wireMessage("skey", "", "SKEY=$566f726e206c6f626279\nMORE=1\n"));
        // A failed ASSERT leaves just enter, and the calling test goes on.
        ASSERT_NE(end, std::string::npos);
        EXPECT_TRUE(service.heard.starts_with("addr"));
        EXPECT_NE(service.heard.find("ADDR=127.0.0.1\nPORT="), std::string::npos);
        service.heard.clear();
        service.say(wireMessage("skey", "", "SKEY=$000102030405060708090a0b0c0d0e0f\n"));
        EXPECT_TRUE(waitFor([&] { return lobby.state() == LobbyApi::State::connected; }));
        EXPECT_EQ(events, "ready conn ");
        EXPECT_EQ(lobby.takeChange(), LobbyApi::kReady);
        EXPECT_EQ(lobby.takeChange(), 0u);
    }
};

TEST_F(Lobby, logsInWithoutShowingThePassword)
{
    EXPECT_EQ(lobby.request(LobbyCommand::kLogIn, "NAME=Ann"), -1); // offline
    enter();
    // The escapes stand for two bytes outside ASCII, and such a password is refused.
    EXPECT_EQ(lobby.request(LobbyCommand::kLogIn, "NAME=Ann\nPASS=p%c3%a4ssword\n"), -1);
    std::string answer;
    EXPECT_GT(lobby.request(LobbyCommand::kLogIn, "NAME=Ann\nPASS=secret12\n",
                            [&](const LobbyApi::Event& event) { answer = event.text; }),
              0);
    EXPECT_TRUE(waitFor([&] { return !service.heard.empty(); }));
    const std::string text = service.heard.substr(12);
    EXPECT_TRUE(text.starts_with("NAME=Ann\nVERS=1.0\nPASS="));
    // The same bytes 0 to 15 that enter sent as SKEY, so the test can undo the cipher.
    std::array<std::byte, 16> key;
    for (std::size_t i = 0; i < key.size(); ++i)
        key[i] = std::byte(i);
    const std::string sent = TagFieldGetString(TagFieldFind(text, "PASS"), 100);
    EXPECT_EQ(sent.size(), 31u);
    EXPECT_EQ(PassCipherDecode(sent.substr(1), key), "secret12");
    EXPECT_EQ(log.find("secret12"), std::string::npos);
    EXPECT_NE(log.find("PASS=***"), std::string::npos);
    service.heard.clear();

    say("auth", "NAME=Ann\nADDR=1.2.3.4\n");
    EXPECT_EQ(answer, "NAME=Ann\nADDR=1.2.3.4\n");
    EXPECT_EQ(lobby.state(), LobbyApi::State::loggedIn);
    EXPECT_EQ(lobby.userName(), "Ann");
    EXPECT_TRUE(lobby.isBehindRouter());

    // Sent without say, since a connection that ends here wouldn't answer the ~png.
    service.say(wireMessage("auth", "auth", ""));
    EXPECT_TRUE(waitFor([&] { return lobby.state() == LobbyApi::State::ended; }));
    EXPECT_EQ(events, "ready conn disc ");
}

TEST_F(Lobby, keepsListsOfRoomsAndPeople)
{
    enter();
    int roomChanges = 0;
    lobby.rooms().open([&] { ++roomChanges; });
    lobby.users().open();
    lobby.rooms().sorted().setOrder([](const LobbyRoom& a, const LobbyRoom& b)
                                    { return a.name.compare(b.name); });
    const auto rooms = [&]
    {
        std::string text;
        lobby.rooms().sorted().refresh();
        for (const LobbyRoom* room : lobby.rooms().sorted().visible())
            text += room->name + ' ' + std::to_string(room->people) + ' ' + room->ping + ", ";
        return text;
    };
    // T is the number of people and P the ping from the service, shown with a tilde. A room
    // without P shows dashes.
    say("+rom", "I=2\nN=11_South\nT=3\nP=40\n");
    say("+rom", "I=1\nN=10_North\nT=5\nF=P\n");
    say("+rom", "I=-1\nN=Nowhere\n");
    EXPECT_GE(roomChanges, 1);
    EXPECT_EQ(rooms(), "10_North 5 ---, 11_South 3 ~40ms, ");
    EXPECT_FALSE(lobby.rooms().find(1)->isOpen());

    lobby.request(LobbyCommand::kMove, "NAME=10_North\n");
    // Also empties service.heard, without which the hear inside the next say would fail.
    hear("move", "NAME=10_North\n");
    say("move", "IDENT=1\nNAME=10_North\nCOUNT=6\nFLAGS=P\nLIDENT=0\nLCOUNT=0\n");
    EXPECT_EQ(lobby.roomName(), "10_North");
    say("+usr", "I=7\nN=Ann\nF=U\nT=6\n");
    say("+usr", "I=8\nN=Bo\nA=1.2.3.4\nP=123456789\nT=7\n");
    EXPECT_EQ(lobby.flags(), LobbyFlag::kOwn);
    EXPECT_EQ(lobby.users().find(8)->ping, "~9999ms");
    // A measured round trip stays, and the own room's number comes from its people.
    lobby.rooms().find(2)->ping = "12ms";
    say("+rom", "I=2\nN=11_South\nT=4\nP=50\n");
    // Room 1 is the own room, so its 50 is passed over and the 7 from Bo's entry stays. Room 2
    // takes 9, and the unknown room 77 adds nothing to the list.
    say("+pop", "Z=1/50,2/9,77/1\n");
    EXPECT_EQ(rooms(), "10_North 7 ---, 11_South 9 12ms, ");
    // A known number without a name removes the entry, and T lowers the room from 7 people to 6.
    say("+usr", "I=8\nT=6\n");
    EXPECT_EQ(lobby.users().sorted().all().size(), 1u);
    say("+rom", "I=2\n");
    EXPECT_EQ(rooms(), "10_North 6 ---, ");

    std::string chat;
    lobby.onChat = [&](const LobbyApi::Event& event) { chat += tagCodeText(event.code) + ' '; };
    say("+msg", "N=Bo\nT=hi\nF=\n");
    say("+msg", "N=Bo\nT=hi\nF=B\n");
    // P outweighs B: with both flags the message counts as private.
    say("+msg", "N=Bo\nT=hi\nF=BP3\n");
    EXPECT_EQ(chat, "chat cast priv ");

    EXPECT_EQ(lobby.match(), nullptr);
    say("+ses", "SELF=Ann\nHOST=Ann\nOPPO=Bo\nADDR=1.2.3.4\nSEED=5\nWHEN=2024.2.29 12:34:56\n");
    ASSERT_NE(lobby.match(), nullptr);
    // The last part is WHEN in seconds since 1970, read as UTC: 1709210096 is 65e079f0 in
    // hexadecimal.
    EXPECT_EQ(lobby.match()->session, "Ann-Bo-65e079f0");
    say("+who", "N=Ann\nF=\nRI=0\n");
    EXPECT_EQ(lobby.roomId(), 0);
    EXPECT_TRUE(lobby.users().sorted().all().empty());
}

TEST_F(Lobby, takesSnapshotsAndRankings)
{
    enter();
    lobby.snapshot(5).open();
    lobby.rankings().open();
    // No snapshot has been asked for yet, so this row is dropped. Rows name no channel themselves;
    // the later snap reply assigns the one after it to channel 5.
    say("+snp", "P=1\nN=Early\n");
    lobby.request(LobbyCommand::kSnapshot, "INDEX=0\nCHAN=5\nSTART=0\nRANGE=1\n");
    hear("snap", "INDEX=0\nCHAN=5\nSTART=0\nRANGE=1\n");
    say("snap", "CHAN=5\nRANGE=1\n");
    say("+snp", "P=1\nR=3\nN=Ann\n");
    ASSERT_EQ(lobby.snapshot(5).sorted().all().size(), 1u);
    EXPECT_EQ(lobby.snapshot(5).find("ann")->rank, 3);

    say("+rnk", "A=1\nN=Ann\n");
    say("+rnk", "A=2\nN=Bo\n");
    say("+rnk", "A=0\nN=Ann\n");
    EXPECT_EQ(lobby.rankings().sorted().all().size(), 1u);
    say("+rnk", "D=-2\n");
    EXPECT_EQ(lobby.rankings().sorted().all().size(), 0u);
}

TEST_F(Lobby, tellsWhyItCannotBeEntered)
{
    lobby.connect("127.0.0.1", service.address().port);
    hear("@dir", "VERS=1.0\n");
    service.say(wireMessage("@dir", "", "DOWN=\"Back at nine\"\n"));
    EXPECT_TRUE(waitFor([&] { return lobby.takeChange() == LobbyApi::kDown; }));
    EXPECT_EQ(lobby.downText(), "Back at nine");

    TagCode reason = 0;
    lobby.onConnection = [&](const LobbyApi::Event& event) { reason = event.status; };
    // With an identity that the client's keys don't match, the connection must end before any
    // message is sent.
    service.identity = TlsIdentity::temporary();
    service.heard.clear();
    lobby.connect("127.0.0.1", service.address().port);
    EXPECT_TRUE(waitFor([&] { return lobby.takeChange() == LobbyApi::kEnded; }));
    EXPECT_EQ(reason, LobbyApi::kWrongKey);
    EXPECT_EQ(service.heard, "");

    lobby.connect("1.2.3.400", 1);
    EXPECT_TRUE(waitFor([&] { return lobby.takeChange() == LobbyApi::kEnded; }));
    EXPECT_EQ(reason, LobbyApi::kNoSuchHost);
}

// In a process of its own, whose clock the test moves.
TEST_F(Lobby, bearsAGameThatStandsStillButNoSilentService)
{
    // EXPECT_EXIT runs this in a child process, whose failed checks don't reach the parent, so
    // HasFailure goes into the exit code.
    const auto run = [&]
    {
        PLATFORM_simulateClock();
        enter();
        const auto pass = [&](int seconds)
        {
            PLATFORM_passTime(std::uint64_t(seconds) * 1'000'000'000);
            lobby.update();
            return lobby.state() == LobbyApi::State::ended;
        };
        bool good = !pass(70); // in one piece
        // Fourteen steps of 4 seconds make 56, which must be borne; the fifteenth reaches 60 and
        // must end the connection. The 70 seconds before can't count in full, or it would be over
        // already.
        for (int second = 0; second < 56; second += 4)
            good = good && !pass(4);
        std::exit(good && pass(4) && !HasFailure() ? 0 : 1);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

} // namespace
