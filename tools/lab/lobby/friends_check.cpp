// Friends, blocked people and messages, with the real service. What is said to it is written out by hand.

#include "comm/service/buddy_list.h"
#include "lab/lobby/bystander.h"
#include "lab/lobby/check.h"
#include "lab/lobby/service.h"
#include "system/text.h"

#include <map>

namespace
{

// In the lobby, and with a second connection to the friends' service.
struct Player
{
    // The lobby comes first, because its log-in yields the key that AUTH presents to the friends'
    // service. The answer to AUTH is left unread here, which is why the visits below begin by
    // expecting it.
    Player(std::uint16_t port, const std::string& name) : lobby(port), friends(port)
    {
        entered = lobby.enterLobby(name);
        friends.send("AUTH", "PROD=Vorn\nVERS=1.0\nPRES=vorn\nUSER=" + name +
                                 "/CSO\nLKEY=" + lobby.buddyKey() + "\n");
    }

    Lab::BareClient lobby, friends;
    // Whether the log-in to the lobby worked; converse() gives up at once if it didn't.
    bool entered;
};

// "ann >" sends, "ann <" must be the next message that she receives, in which "*" stands for anything.
struct Line
{
    // who is a name, a blank and the direction. The message has its command on the first line and
    // its fields after that.
    std::string_view who, message;
};

// The visits build on each other. This one ends with ben on ann's list, carl blocked by ben and
// one message waiting for ben, and the second visit expects to find just that. Messages that come
// unasked, such as a friend's new presence, need a line too, since the next one received has to
// match.
const Line kFirstVisit[] = {
    {"ann <", "AUTH 0000\n"},
    {"ben <", "AUTH 0000\n"},
    {"carl <", "AUTH 0000\n"},
    {"ann >", "RGET\nLRSC=CSO\nLIST=B\nPRES=Y\nID=1\n"},
    {"ann <", "RGET 0000\nID=1\nSIZE=0\n"},

    {"ben >", "PSET\nRSRC=CSO\nSHOW=CHAT\nSTAT=\"P%3dohtc\"\nPROD=\"VORN:1\"\n"},
    {"ben >", "RGET\nLRSC=CSO\nLIST=I\nPRES=Y\nID=1\n"}, // its answer tells that the line above has been read
    {"ben <", "RGET 0000\nID=1\nSIZE=0\n"},
    {"ann >", "RADD\nLRSC=CSO\nID=101\nLIST=B\nPRES=Y\nUSER=BEN\nGROUP=\n"},
    {"ann <", "PGET 0000\nUSER=ben\nSHOW=CHAT\nSTAT=P%3dohtc\nPROD=VORN%3a1\n"},
    {"ann <", "RADD 0000\nID=101\nFUSR=ben\n"},
    {"ann >", "RADD\nLRSC=CSO\nID=102\nLIST=B\nPRES=Y\nUSER=nobody\nGROUP=\n"},
    {"ann <", "RADD user\nID=102\n"},
    {"ann >", "RADD\nLRSC=CSO\nID=103\nLIST=B\nPRES=Y\nUSER=ann\nGROUP=\n"},
    {"ann <", "RADD user\nID=103\n"},
    {"ben >", "PSET\nRSRC=CSO\nSHOW=PASS\nPROD=\"VORN:0\"\n"},
    {"ann <", "PGET 0000\nUSER=ben\nSHOW=PASS\nPROD=VORN%3a0\n"},

    // The sender is who has logged in, whatever the message says.
    {"ann >", "SEND\nTYPE=C\nUSER=ben\nSUBJ=\nBODY=\"Hi%0aUSER%3dcarl\"\nSECS=86400\n"},
    {"ann <", "SEND 0000\n"},
    {"ben <", "RECV 0000\nUSER=ann@vorn/CSO\nTYPE=C\nSUBJ=\nBODY=Hi%0aUSER%3dcarl\n"},
    {"ann >", "SEND\nTYPE=C\nUSER=nobody\nSUBJ=\nBODY=Hi\nSECS=86400\n"},
    {"ann <", "SEND user\n"},

    // Ben looks away to those whom he has blocked, and hears nothing of them.
    {"carl >", "PADD\nLRSC=CSO\nUSER=ben\n"},
    {"carl <", "PGET 0000\nUSER=ben\nSHOW=PASS\nPROD=VORN%3a0\n"},
    {"ben >", "RADD\nLRSC=CSO\nID=101\nLIST=I\nUSER=carl\n"},
    {"ben <", "RADD 0000\nID=101\nFUSR=carl\n"},
    {"carl <", "PGET 0000\nUSER=ben\nSHOW=DISC\n"},
    {"carl >", "SEND\nTYPE=C\nUSER=ben\nSUBJ=\nBODY=Hi\nSECS=86400\n"},
    {"carl <", "SEND 0000\n"},
    {"ann >", "SEND\nTYPE=C\nUSER=ben\nSUBJ=\nBODY=Again\nSECS=86400\n"},
    {"ann <", "SEND 0000\n"},
    {"ben <", "RECV 0000\n*BODY=Again\n"},

    // Messages for somebody who is away
    {"ben >", "DISC\n"},
    {"ann <", "PGET 0000\nUSER=ben\nSHOW=DISC\n"},
    {"ann >", "SEND\nTYPE=C\nUSER=ben\nSUBJ=\nBODY=Lost\nSECS=0\n"},
    {"ann <", "SEND away\n"},
    {"ann >", "SEND\nTYPE=C\nUSER=ben\nSUBJ=\nBODY=\"Where are you?\"\nSECS=86400\n"},
    {"ann <", "SEND 0000\n"},
    {"carl >", "SEND\nTYPE=C\nUSER=ben\nSUBJ=\nBODY=Hi\nSECS=86400\n"},
    {"carl <", "SEND 0000\n"},
};

// Everybody comes back, to a service that has been started again.
const Line kSecondVisit[] = {
    {"ann <", "AUTH 0000\n"},
    {"ben <", "AUTH 0000\n"},
    {"ann >", "RGET\nLRSC=CSO\nLIST=B\nPRES=Y\nID=1\n"},
    {"ann <", "RGET 0000\nID=1\nSIZE=1\n"},
    {"ann <", "ROST 0000\nID=1\nUSER=ben\nGROUP=\n"},
    {"ann <", "PGET 0000\nUSER=ben\nSHOW=DISC\n"}, // he is there, but has said nothing of himself yet
    {"ben <", "RECV 0000\nUSER=ann@vorn/CSO\nTYPE=C\nSUBJ=\nBODY=\"Where are you?\"\n"},
    {"ben >", "RGET\nLRSC=CSO\nLIST=I\nPRES=Y\nID=2\n"},
    {"ben <", "RGET 0000\nID=2\nSIZE=1\n"},
    {"ben <", "ROST 0000\nID=2\nUSER=carl\nGROUP=\n"},
    {"ben >", "RDEL\nID=101\nLRSC=CSO\nLIST=I\nUSER=carl\n"},
    {"ben <", "RDEL 0000\nID=101\n"},
    {"ben >", "RGET\nLRSC=CSO\nLIST=I\nPRES=Y\nID=2\n"},
    {"ben <", "RGET 0000\nID=2\nSIZE=0\n"},
};

// The message that was delivered is not delivered again.
const Line kThirdVisit[] = {
    {"ben <", "AUTH 0000\n"},
    {"ben >", "RGET\nLRSC=CSO\nLIST=I\nPRES=Y\nID=2\n"},
    {"ben <", "RGET 0000\nID=2\nSIZE=0\n"},
};

// Plays the lines strictly in order and stops at the first answer that doesn't fit, as the lines
// after it would be out of step.
bool converse(std::uint16_t port, std::span<const Line> lines)
{
    // Players are built in place inside the map and never moved. The keys are views of string
    // literals, so they stay valid.
    std::map<std::string_view, Player> players;
    // All three log in on every visit, even where the lines mention only some of them.
    for (const char* const name : {"ann", "ben", "carl"})
        if (!players.try_emplace(name, port, name).first->second.entered)
            return false;
    for (const Line& line : lines)
    {
        const std::string_view name = line.who.substr(0, line.who.find(' '));
        Lab::BareClient& client = players.find(name)->second.friends;
        if (line.who.ends_with('>'))
        {
            // "DISC\n" becomes the command DISC with an empty text. A message to be sent must
            // contain a newline: without one, end + 1 would wrap round to 0 and the command would
            // be sent again as its own text.
            const std::size_t end = line.message.find('\n');
            client.send(line.message.substr(0, end), line.message.substr(end + 1));
            continue;
        }
        const auto answer = client.receive();
        // Silence is turned into a word that no expected line matches, so it is reported like a
        // wrong answer.
        const std::string received = answer ? answer->whole() : "nothing";
        if (System::matchesWildcard(line.message, received))
            continue;
        std::printf("  %s should read\n%s\nbut reads\n%s\n", std::string(name).c_str(),
                    std::string(line.message).c_str(), received.c_str());
        return false;
    }
    return true;
}

// A key that is wrong, and one that outlives its session in the lobby
bool checkKeys(std::uint16_t port)
{
    const auto logIn = [port](const std::string& user, const std::string& secret)
    {
        // Every attempt has a connection of its own, so a refusal can't affect the next one.
        Lab::BareClient client(port);
        return Lab::ask(client, "AUTH", "USER=" + user + "/CSO\n" + secret + "\n");
    };
    std::string key;
    {
        // The block ends this session before the key is tried, since the key has to outlive it.
        Lab::BareClient lobby(port);
        if (!lobby.enterLobby("dora"))
            return false;
        key = "LKEY=" + lobby.buddyKey();
    }
    // The order matters. Dora's key is tried again after ann's name was refused with it, which
    // shows that neither its first use nor the misuse has spent it. "nobody" must not have entered
    // the lobby in an earlier check, or the answer would not be "user".
    const bool good = logIn("dora", "LKEY=guess") == "auth" &&
                      logIn("dora", "PASS=correct horse") == "auth" && logIn("nobody", key) == "user" &&
                      logIn("dora", key) == "0000" && logIn("ann", key) == "auth" &&
                      logIn("dora", key) == "0000";
    if (!good)
        std::printf("  a wrong key was accepted, or a good one refused\n");
    return good;
}

// At most 20 messages wait for one person.
bool fillMailbox(std::uint16_t port)
{
    constexpr int kMost = 20;
    {
        // Entering the lobby once makes the name known. This person never logs in to the friends'
        // service, so the messages have to wait.
        Lab::BareClient absent(port);
        absent.enterLobby("absent");
    }
    int kept = 0;
    std::string last;
    for (int sender = 0; sender < 5; ++sender) // each may send five at once
    {
        Player player(port, "sender" + std::to_string(sender));
        for (int i = 0; i < 5; ++i)
        {
            last = Lab::ask(player.friends, "SEND", "TYPE=C\nUSER=absent\nSUBJ=\nBODY=Hi\nSECS=86400\n");
            kept += last == "0000";
        }
    }
    // Five senders with five messages each make 25 attempts, of which 20 may be kept. The last
    // status is checked as well, because the count alone would not show that the mailbox was the
    // reason for the refusals.
    if (kept != kMost || last != "full")
        std::printf("  %d messages were kept for one person\n", kept);
    return kept == kMost && last == "full";
}

// Makes so many people, and ann a friend of all. New connections have no limits to wait for.
bool makeFriends(std::uint16_t port, int count)
{
    constexpr int kPersonas = 4, kAtOnce = 8;
    // An account's own name is the first of its four people, so the inner loop starts at i + 1.
    // For a count of 30 the last account is friend28, which adds only friend29.
    for (int i = 0; i < count; i += kPersonas)
    {
        Lab::BareClient client(port);
        const std::string account = "friend" + std::to_string(i);
        bool good = client.greet() &&
                    Lab::ask(client, "acct", "NAME=" + account + "\nPASS=correct horse\n") == "0000" &&
                    Lab::ask(client, "auth", "NAME=" + account + "\nPASS=correct horse\n") == "0000";
        for (int j = i + 1; j < std::min(i + kPersonas, count); ++j)
            good = good && Lab::ask(client, "cper", "PERS=friend" + std::to_string(j) + "\n") == "0000";
        if (!good)
            return false;
    }
    Lab::BareClient lobby(port);
    if (!lobby.enterLobby("popular"))
        return false;
    for (int i = 0; i < count; i += kAtOnce)
    {
        // Eight requests go over each connection: 30 friends take four connections, the last with
        // six requests.
        Lab::BareClient client(port);
        bool good = Lab::ask(client, "AUTH", "USER=popular/CSO\nLKEY=" + lobby.buddyKey() + "\n") == "0000";
        for (int j = i; j < std::min(i + kAtOnce, count); ++j)
            good = good &&
                   Lab::ask(client, "RADD", "ID=1\nLIST=B\nUSER=friend" + std::to_string(j) + "\n") == "0000";
        if (!good)
            return false;
    }
    return true;
}

bool loadLongList(std::uint16_t port, bool brief)
{
    const int count = brief ? 30 : 500;
    // printf() returns the number of characters written, so the comparison turns the printed
    // message into false.
    if (!makeFriends(port, count))
        return std::printf("  the friends could not be made\n") < 0;
    Lab::BareClient lobby(port);
    lobby.enterLobby("popular");
    System::CommBuddyList list;
    const double start = Lab::seconds();
    double taken = 0;
    // The clock is already running, so the time covers connecting, logging in and receiving the
    // whole list.
    list.logIn("127.0.0.1", port, "popular", lobby.buddyKey(), ServerKeys());
    constexpr double kPatience = 10, kMost = 0.5;
    while (int(list.roster().size()) < count && taken < kPatience)
    {
        list.update();
        THREAD_sleep(1);
        taken = Lab::seconds() - start;
    }
    std::printf("  a list of %zu friends was there after %.2f s\n", list.roster().size(), taken);
    // If the loop ran out of patience, taken is at least 10 and fails either limit. The brief run
    // asks only that the list arrives.
    return taken < (brief ? kPatience : kMost);
}

} // namespace

bool Lab::checkLobbyFriends(bool brief)
{
    // One service carries all the checks, so names and lists made by one of them are still there
    // for the next.
    LobbyService service;
    bool good = converse(service.port(), kFirstVisit);
    for (const std::span<const Line> visit :
         {std::span<const Line>(kSecondVisit), std::span<const Line>(kThirdVisit)})
    {
        // Lists and waiting messages must survive this, as the next visit asks for them.
        service.kill();
        service.start();
        // The check stands to the left of good, here and below, so that it runs even after an
        // earlier one has failed.
        good = converse(service.port(), visit) && good;
    }
    good = checkKeys(service.port()) && good;
    good = fillMailbox(service.port()) && good;
    return loadLongList(service.port(), brief) && good;
}
