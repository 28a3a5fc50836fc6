#include "comm/service/tag_conn.h"

#include "lab/lobby/fake_service.h"
#include "platform/clock.h"

namespace
{

using Lab::FakeService, Lab::wireMessage;

struct TagConnection : testing::Test
{
    ServerKeys keys;
    TagConn connection{keys};
    FakeService service;

    bool waitFor(const auto& condition) { return service.serveUntil(connection, condition); }

    TagMessage next()
    {
        std::optional<TagMessage> message;
        EXPECT_TRUE(waitFor([&] { return (message = connection.receive()).has_value(); }));
        return message.value_or(TagMessage());
    }
};

TEST_F(TagConnection, sendsWhatWasQueuedOnceItIsMade)
{
    EXPECT_EQ(connection.connect(service.address()), 0);
    EXPECT_EQ(connection.send(tagCode("chat"), 0, "N=1"), 0);
    EXPECT_EQ(connection.connect(service.address()), -1);
    EXPECT_EQ(next().status, kTagConnected);
    EXPECT_TRUE(waitFor([&] { return service.heard.size() >= 16; }));
    EXPECT_EQ(service.heard, std::string("chat\0\0\0\0\0\0\0\x10N=1\0", 16));
    EXPECT_EQ(connection.serverKey(), service.identity.key());
    EXPECT_EQ(connection.send(tagCode("chat"), 0, std::string(40'000, 'x')), -1);

    // Byte by byte, and two at once
    const std::string answer = wireMessage("chat", "pass", "N=2");
    for (std::size_t i = 0; i < answer.size(); ++i)
    {
        service.say(std::string_view(answer).substr(i, 1));
        connection.update();
    }
    service.say(wireMessage("~png", "", "") + wireMessage("+who", "", "N=3"));
    const TagMessage first = next();
    EXPECT_EQ(first.command, tagCode("chat"));
    EXPECT_EQ(first.status, tagCode("pass"));
    EXPECT_EQ(first.text, "N=2");
    EXPECT_EQ(next().text, "");
    EXPECT_EQ(next().text, "N=3");

    // A lost connection comes back when it is needed.
    service.hangUp();
    EXPECT_EQ(next().status, kTagDisconnected);
    EXPECT_EQ(connection.state(), TagConn::State::closed);
    service.heard.clear();
    connection.send(tagCode("chat"), 0, "N=4");
    EXPECT_EQ(next().status, kTagConnected);
    EXPECT_TRUE(waitFor([&] { return service.heard == wireMessage("chat", "", "N=4"); }));

    service.say(std::string("chat\0\0\0\0\0\0\x9C\x40", 12)); // 40,000 bytes
    EXPECT_EQ(next().status, kTagDisconnected);
}

TEST_F(TagConnection, saysNothingToAnotherKey)
{
    connection.connect(service.address(), "Home");
    EXPECT_EQ(next().status, kTagConnected);
    connection.close();

    service.identity = TlsIdentity::temporary();
    connection.connect(service.address(), "home");
    connection.send(tagCode("auth"), 0, "PASS=secret");
    EXPECT_EQ(next().status, kTagDisconnected);
    EXPECT_TRUE(connection.hasWrongKey());
    EXPECT_EQ(connection.serverKey(), service.identity.key());
    EXPECT_EQ(connection.unsentBytes(), 0u);
    EXPECT_TRUE(waitFor([&] { return service.wasLeft; }));
    EXPECT_EQ(service.heard, "");

    keys.trust("HOME:" + std::to_string(service.address().port), service.identity.key());
    connection.connect(service.address(), "home");
    EXPECT_EQ(next().status, kTagConnected);
}

// In a process of its own, whose clock the test moves.
TEST_F(TagConnection, triesAgainAfterAWhile)
{
    const auto run = [&]
    {
        PLATFORM_simulateClock();
        FakeService late(FakeService::Start::later);
        connection.connect(late.address());
        const NetTick start = NetNow();
        for (; NetNow() - start < 900; THREAD_sleep(1))
            connection.update();
        late.listen(); // the next attempt comes 1 to 5.1 seconds after the first
        for (; connection.state() != TagConn::State::connected && NetNow() - start < 5200; THREAD_sleep(1))
        {
            connection.update();
            late.update();
        }
        const NetTick delay = NetNow() - start;
        std::exit(delay >= 1000 && delay < 5200 ? 0 : 1);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

} // namespace
