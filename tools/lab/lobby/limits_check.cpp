// What clients do that they shouldn't: only they may suffer from it.

#include "lab/lobby/bystander.h"
#include "lab/lobby/check.h"
#include "lab/lobby/fake_service.h"
#include "lab/lobby/service.h"

#include <random>

namespace
{

using Lab::ask, Lab::Bystander, Lab::seconds;

// Addresses of this machine that the service takes for strangers' when it is tested.
constexpr std::uint32_t stranger(std::uint32_t number)
{
    return 0x7F010000 + number;
}

bool expect(bool condition, const char* what)
{
    if (!condition)
        std::printf("  %s\n", what);
    return condition;
}

bool breakConnectionLimit(std::uint16_t port)
{
    constexpr std::size_t kMost = 50;
    std::vector<Lab::BareClient> clients;
    for (std::size_t i = 0; i <= kMost; ++i)
        clients.emplace_back(port, stranger(1));
    const auto connected = std::ranges::count_if(clients, [](auto& client) { return client.isConnected(); });
    return expect(connected == kMost, "more or fewer than 50 connections were accepted from one address");
}

bool breakPasswordLimit(std::uint16_t port)
{
    Lab::BareClient owner(port), thief(port, stranger(2));
    bool good = owner.enterLobby("victim") && thief.greet();
    for (int i = 0; i < 5; ++i)
        good = ask(thief, "auth", "NAME=victim\nPASS=guess-" + std::to_string(i) + "\n") == "pass" && good;
    good =
        ask(thief, "auth", "NAME=victim\nPASS=" + thief.encipher("correct horse") + "\n") == "lock" && good;
    return expect(good, "the sixth password was tried");
}

bool breakAccountLimit(std::uint16_t port)
{
    Lab::BareClient client(port, stranger(3));
    bool good = client.greet();
    for (int i = 0; i <= 10; ++i)
    {
        const std::string status =
            ask(client, "acct", "NAME=many-" + std::to_string(i) + "\nPASS=correct horse\n");
        good = status == (i < 10 ? "0000" : "many") && good;
    }
    return expect(good, "more or fewer than ten accounts were made from one address");
}

bool breakMessageLimits(std::uint16_t port)
{
    Lab::BareClient speaker(port), listener(port);
    if (!speaker.enterLobby("speaker") || !listener.enterLobby("listener"))
        return false;
    ask(speaker, "move", "NAME=10_North\n");
    ask(listener, "move", "NAME=10_North\n");
    constexpr int kLines = 30;
    const double start = seconds();
    for (int i = 0; i < kLines; ++i)
        speaker.send("mesg", "TEXT=line\n");
    for (int i = 0; i < kLines; ++i)
        speaker.receive("mesg");
    const double taken = seconds() - start;
    THREAD_sleep(100);
    int heard = 0;
    while (const auto message = listener.receive(0))
        heard += message->command == "+msg";
    std::printf("  %d lines at once were read in %.1f s, and %d of them passed on\n", kLines, taken, heard);
    // Ten a second are read after the first ten; one a second is passed on after the first five.
    return expect(taken > 1.5 && heard >= 5 && heard <= 5 + int(taken) + 1,
                  "a limit for messages was broken");
}

// Gives the account a password that takes as long to compare as outside of tests, and returns it.
std::string setSlowPassword(const Lab::LobbyService& service, const std::string& account)
{
    const std::string answer = service.command({"password", account});
    return answer.substr(answer.rfind(' ') + 1, answer.size() - answer.rfind(' ') - 2);
}

// Whoever hangs up before his password was compared has tried it all the same.
bool hangUpBeforeAnswer(const Lab::LobbyService& service)
{
    Lab::BareClient owner(service.port()), thief(service.port(), stranger(4));
    bool good = owner.enterLobby("patient") && thief.greet();
    const std::string password = setSlowPassword(service, "patient");
    const std::string guess =
        Lab::wireMessage("skey", "", "MORE=1\n") + Lab::wireMessage("auth", "", "NAME=patient\nPASS=guess\n");
    for (int i = 0; i < 5; ++i)
    {
        Lab::BareClient client(service.port(), stranger(4));
        ask(client, "@dir", ""); // so the service is ready for what follows
        client.sendBytes(std::as_bytes(std::span(guess)));
        client.reset();
    }
    // On a busy machine, the service works on the guesses for a while.
    for (double used = -1; used != service.processorSeconds(); THREAD_sleep(500))
        used = service.processorSeconds();
    good = ask(thief, "auth", "NAME=patient\nPASS=" + password + "\n") == "lock" && good;
    return expect(good, "passwords of clients that had hung up were not counted");
}

// One address asks for more log-ins than the service can work on. Another one's comes next all the same.
bool crowdLogIns(const Lab::LobbyService& service)
{
    constexpr int kCrowd = 49;
    Lab::BareClient other(service.port(), stranger(6));
    bool good = Lab::BareClient(service.port()).enterLobby("crowded") &&
                Lab::BareClient(service.port()).enterLobby("alone") && other.greet();
    const std::string request = "NAME=crowded\nPASS=" + setSlowPassword(service, "crowded") + "\n";
    std::vector<Lab::BareClient> crowd;
    for (int i = 0; i < kCrowd; ++i)
        good = crowd.emplace_back(service.port(), stranger(5)).greet() && good;
    for (Lab::BareClient& client : crowd)
        client.send("auth", request);
    good = ask(other, "auth", "NAME=alone\nPASS=correct horse\n") == "0000" && good;
    const auto served =
        std::ranges::count_if(crowd, [](auto& client) { return client.receive(0).has_value(); });
    std::printf("  %d of %d log-ins from one address were answered before one from another\n", int(served),
                kCrowd);
    // Those on which the service's threads were at work already come before it, and some on a slow machine.
    const int threads = int(std::thread::hardware_concurrency()) / 2;
    return expect(good && served <= kCrowd / 2 + threads, "one address keeps others from logging in");
}

// Everybody hears of each new room, so that one player could keep the service busy with them.
bool breakRoomLimit(std::uint16_t port)
{
    Lab::BareClient maker(port);
    bool good = maker.enterLobby("maker");
    for (int i = 0; i <= 5; ++i)
        good = ask(maker, "room", "NAME=51_room-" + std::to_string(i) + "\n") == (i < 5 ? "0000" : "slow") &&
               good;
    return expect(good, "more or fewer than five rooms were made at once");
}

// Lets 45 people appear and disappear to somebody who reads nothing of it.
bool neverRead(std::uint16_t port)
{
    constexpr int kCrowd = 45;
    std::vector<std::unique_ptr<Lab::BareClient>> crowd;
    for (int i = 0; i < kCrowd; ++i)
    {
        crowd.push_back(std::make_unique<Lab::BareClient>(port));
        if (!crowd.back()->enterLobby("crowd-" + std::to_string(i)))
            return false;
        crowd.back()->send("move", "NAME=10_North\n");
    }
    Lab::BareClient deaf(port);
    if (!deaf.enterLobby("deaf"))
        return false;
    const double start = seconds();
    constexpr int kMostRequests = 10'000;
    int sent = 0;
    while (sent < kMostRequests && seconds() - start < 60 && deaf.canSend())
    {
        deaf.send("peek", sent % 2 ? "NAME=10_North\n" : "NAME=\n");
        ++sent;
        THREAD_sleep(100);
    }
    std::printf("  one who read nothing was left after %.0f s\n", seconds() - start);
    return expect(!deaf.canSend(), "one who reads nothing stays connected");
}

// Somebody who connects and never logs in.
class Idler
{
public:
    explicit Idler(std::uint16_t port) : m_client(port) { m_client.greet(); }

    bool isSentAway()
    {
        constexpr double kLongest = 33; // 30 s are allowed
        while (m_client.isConnected() && seconds() - m_start < kLongest)
            THREAD_sleep(100);
        return expect(!m_client.isConnected(), "one who never logs in stays connected");
    }

private:
    double m_start = seconds();
    Lab::BareClient m_client;
};

} // namespace

bool Lab::checkLobbyLimits(bool brief)
{
    LobbyService service;
    // Before the bystander comes: the owner's commands, which these two need, hold up everybody a little.
    bool good = hangUpBeforeAnswer(service);
    good = crowdLogIns(service) && good;
    Bystander bystander(service.port());
    good = breakConnectionLimit(service.port()) && good;
    good = breakPasswordLimit(service.port()) && good;
    good = breakAccountLimit(service.port()) && good;
    good = breakMessageLimits(service.port()) && good;
    good = breakRoomLimit(service.port()) && good;
    if (!brief)
    {
        Idler idler(service.port());
        good = neverRead(service.port()) && good;
        good = idler.isSentAway() && good;
    }
    return bystander.wasServed(brief) && good;
}

bool Lab::checkLobbyBadInput(bool brief)
{
    LobbyService service;
    Bystander bystander(service.port());
    std::minstd_rand random(7);
    bool good = true;

    // Lengths that no message has: the connection ends.
    for (const std::uint32_t length : {0u, 1u, 11u, 4097u, 40'000u, 0x7FFFFFFFu, 0x80000000u, 0xFFFFFFFFu})
    {
        BareClient client(service.port());
        std::string header = "skey";
        for (const std::uint32_t word : {0u, length})
            for (int shift = 24; shift >= 0; shift -= 8)
                header += char(word >> shift);
        client.sendBytes(std::as_bytes(std::span(header)));
        client.receive(500);
        good = expect(!client.isConnected(), "a message of an impossible length was accepted") && good;
    }

    // A message that arrives byte by byte is as good as any.
    BareClient slow(service.port());
    for (const char c : std::string("skey\0\0\0\0\0\0\0\x0Cskey\0\0\0\0\0\0\0\x0D\0", 25))
        slow.sendBytes(std::as_bytes(std::span(&c, 1)));
    good = expect(slow.receive("skey") && slow.receive("skey"), "single bytes were not put together") && good;

    // Noise in place of encryption, and known commands with texts of random lines.
    constexpr std::string_view kCommands[] = {"acct",
                                              "auth",
                                              "pers",
                                              "cper",
                                              "dper",
                                              "user",
                                              "news",
                                              "sele",
                                              "onln",
                                              "room",
                                              "move",
                                              "peek",
                                              "mesg",
                                              "rept",
                                              "chal",
                                              "quik",
                                              "edit",
                                              "skey",
                                              "lost",
                                              "~png",
                                              "addr",
                                              "@dir",
                                              "\xFF\xFF\xFF\xFF"};
    constexpr std::string_view kTags[] = {"NAME", "PASS", "PERS", "TEXT", "PRIV",
                                          "ATTR", "KIND", "CAP",  "USERS"};
    const int clients = brief ? 20 : 1000;
    for (int i = 0; i < clients; ++i)
    {
        std::string noise;
        for (int length = int(random() % 2000); length >= 0; --length)
            noise += char(random());
        Socket raw(SocketKind::stream);
        raw.connect({kLoopbackHost, service.port()});
        while (raw.connectResult() == 0)
            ;
        raw.send(std::as_bytes(std::span(noise)));

        BareClient client(service.port());
        if (i % 2)
            client.enterLobby("noise-" + std::to_string(i % 10));
        for (int message = 0; message < 10; ++message)
        {
            std::string text;
            for (int line = int(random() % 4); line >= 0; --line)
            {
                text += std::string(kTags[random() % std::size(kTags)]) + "=";
                for (int length = int(random() % 300); length >= 0; --length)
                    text += char(random());
                text += '\n';
            }
            client.send(kCommands[random() % std::size(kCommands)], text);
        }
        client.receive(0);
    }
    return bystander.wasServed(brief) && expect(service.end(), "the service has broken down") && good;
}
