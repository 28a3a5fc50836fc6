// The client of the friends' service, with every message that it knows. The service's part is written out by
// hand.

#include "comm/service/buddy_api.h"
#include "comm/service/buddy_list.h"
#include "lab/lobby/check.h"
#include "lab/lobby/fake_service.h"

#include <cstdio>

namespace
{

using Lab::wireMessage;

// Both ends of one connection, driven from the same loop. The helpers take what they compare out
// of events and heard, so each check starts from nothing, and good stays false once a comparison
// has failed.
struct Stage
{
    // Must stand before the client, which is constructed with it.
    ServerKeys keys;
    Lab::FakeService service;
    BuddyApi client{"Vorn", "1.0", keys};
    std::string events; // what the callbacks were told since the last look
    bool good = true;

    // Writes an event as its code, then status, name and text where there are any, and a closing
    // bar, as in "addu -2 ben|". The callback holds a pointer to this Stage, which therefore has
    // to outlive its use.
    BuddyApi::Callback teller()
    {
        return [this](const BuddyApi::Event& event)
        {
            events += tagCodeText(event.code);
            // A status above 9 is a code of letters packed into a number, as in "auth auth"; small
            // and negative ones are written as numbers, and 0 is left out.
            if (event.status)
                events += ' ' + (event.status > 9 ? tagCodeText(TagCode(event.status))
                                                  : std::to_string(event.status));
            if (event.entry)
                events += ' ' + event.entry->name;
            if (!event.text.empty() && (event.code == tagCode("chat") || event.code == tagCode("admn")))
                events += ' ' + std::string(event.text);
            events += '|';
        };
    }

    // Neither end moves unless it is updated here. The condition is asked before each round and
    // once more at the end, so it must not change anything.
    template<class Condition>
    bool waitFor(Condition condition, int milliseconds = 5000)
    {
        for (int i = 0; i < milliseconds && !condition(); ++i, THREAD_sleep(1))
        {
            client.update();
            service.update();
        }
        return condition();
    }

    void expect(std::string_view what, std::string_view found, std::string_view expected)
    {
        if (found == expected)
            return;
        const auto shown = [](std::string_view text)
        {
            std::string copy(text);
            // A message on the wire contains zero bytes, at which %s would stop.
            std::ranges::replace(copy, '\0', '.');
            return copy;
        };
        std::printf("  %s should be\n%s\nbut is\n%s\n", std::string(what).c_str(), shown(expected).c_str(),
                    shown(found).c_str());
        good = false;
    }
    void told(std::string_view expected)
    {
        // Waits only for as many characters as are expected. A surplus event that comes later
        // turns up in the next comparison, and an empty expectation would not wait at all.
        waitFor([&] { return events.size() >= expected.size(); });
        expect("what the game is told", std::exchange(events, {}), expected);
    }
    void hears(std::string_view command, std::string_view text)
    {
        // The comparison covers the whole message, with its header, its length and the closing
        // zero.
        const std::string expected = wireMessage(command, "", text);
        waitFor([&] { return service.heard.size() >= expected.size(); });
        expect("what the service hears", std::exchange(service.heard, {}), expected);
    }
    // Returns when the client has read it.
    void says(std::string_view command, std::string_view text, std::string_view status = {})
    {
        // The client answers a PING with the same text and reads in order, so the echo proves that
        // it has read the message in front. Anything still in heard would spoil the comparison, so
        // requests have to be taken out with hears() first.
        service.say(wireMessage(command, status, text) + wireMessage("PING", "", "A=1\n"));
        hears("PING", "A=1\n");
    }

    // The log-in text has three forms here: "ann:$key" sends a name and LKEY, "ann:secret" a name
    // and PASS, and "key" alone an LKEY with an empty name.
    void connect(std::string_view login, std::string_view expected, int seconds = 10)
    {
        client.disconnect();
        // The service holds one connection at a time. It must have noticed the end of the old one
        // before the records are cleared, or remains of that one could be taken for the new one's.
        waitFor([&] { return service.connections == 0 || service.wasLeft; });
        events.clear();
        service.heard.clear();
        client.setProduct("vorn", tagCode("ohtc"), "de en", false);
        client.connect("127.0.0.1", service.address().port, seconds, login, "/CSO", teller());
        hears("AUTH", "PROD=Vorn\nVERS=1.0\nPRES=vorn\n" + std::string(expected));
        told("conn 1|conn 5|");
    }
    void logIn()
    {
        connect("ann:$key", "USER=ann/CSO\nLKEY=key\n");
        says("AUTH", "");
        told("auth|");
    }
};

void checkLogIns(Stage& stage)
{
    stage.connect("key", "USER=/CSO\nLKEY=key\n");
    stage.connect("ann:secret", "USER=ann/CSO\nPASS=secret\n");
    stage.events.clear();
    // Sent without the PING of says(), so that the client gets nothing but the refusal.
    stage.service.say(wireMessage("AUTH", "auth", ""));
    stage.told("auth auth|conn 6|conn|");
    stage.client.connect("1.2.3", 1, 1, "key", "/CSO", stage.teller());
    stage.told("conn 1|conn 2|");
    // The service stays silent after AUTH. The limit of one second runs out well within the time
    // that told() waits.
    stage.connect("key", "USER=/CSO\nLKEY=key\n", 1);
    stage.told("conn 3|"); // the client reports that nobody has answered
}

void checkLists(Stage& stage)
{
    BuddyApi& client = stage.client;
    client.fetchRoster(stage.teller());
    const std::string second = wireMessage("RGET", "", "LRSC=CSO\nLIST=I\nPRES=Y\nID=2\n");
    // One call sends two requests, friends as ID 1 and blocked people as ID 2. Waiting for the end
    // of the second allows both to be compared as one text.
    stage.waitFor([&] { return stage.service.heard.ends_with(second); });
    stage.expect("the request for the lists", std::exchange(stage.service.heard, {}),
                 wireMessage("RGET", "", "LRSC=CSO\nLIST=B\nPRES=Y\nID=1\n") + second);
    stage.says("RGET", "ID=1\nSIZE=2\n");
    stage.says("ROST", "ID=1\nUSER=ben@vorn/CSO\nGROUP=team\n");
    stage.says("ROST", "ID=1\nUSER=b.en\n"); // no name of this lobby
    // What the first list has caused is not compared; only the events from the second list on are.
    stage.events.clear();
    stage.says("RGET", "ID=2\nSIZE=1\n");
    stage.says("ROST", "ID=2\nUSER=carl\n");
    stage.told("rend|rost|");

    stage.says("PGET", "USER=ben/CSO\nSHOW=CHAT\nPROD=\"VORN:1\"\n");
    stage.told("rost|");
    const BuddyEntry* const ben = client.find("BEN");
    // The presence "VORN:1" is followed by the number 1 for CHAT, hence "VORN:11". The pointer is
    // used again below, so the next message has to change this same entry.
    stage.expect("Ben's presence", ben ? ben->presence + std::to_string(ben->show) : "", "VORN:11");
    stage.says("PGET", "USER=ben\nSHOW=XA\nSTAT=\"P%3dohtc%0aen%3dfootball%0ade%3dFussball%0a\"\n");
    stage.told("rost|");
    // The status decodes to lines for P, en and de. German wins although it comes last, because
    // connect() named the languages as "de en".
    stage.expect("Ben's presence", ben ? ben->language + ben->presence : "", "deFussball");

    // Requests that carry an ID count up from 101. Those for emil below carry none and use up no
    // number, so the removal of carl is 103.
    client.add({.name = "dora", .flags = BuddyEntry::kFriend}, stage.teller(), 10);
    stage.hears("RADD", "LRSC=CSO\nID=101\nLIST=B\nPRES=Y\nUSER=dora\nGROUP=\n");
    stage.events.clear();
    stage.says("RADD", "ID=101\nFUSR=Dora\n");
    stage.told("addu Dora|rost|");
    // Ben is a friend already, so the refusal must take back the blocking and leave the
    // friendship.
    client.add({.name = "ben", .flags = BuddyEntry::kBlocked}, stage.teller(), 10);
    stage.hears("RADD", "LRSC=CSO\nID=102\nLIST=I\nUSER=ben\n");
    stage.events.clear();
    stage.says("RADD", "ID=102\n", "disk");
    stage.told("addu -2 ben|rost|");
    stage.expect("Ben, whom the service has not blocked", std::to_string(ben->flags), "4"); // still a friend

    client.add({.name = "emil", .flags = BuddyEntry::kPresenceOnly | BuddyEntry::kWatched}, {}, 0);
    stage.hears("PADD", "USER=emil\n");
    client.remove({.name = "emil", .flags = BuddyEntry::kPresenceOnly | BuddyEntry::kWatched}, {}, 0);
    stage.hears("PDEL", "LRSC=CSO\nUSER=emil\n");
    client.remove({.name = "carl", .flags = BuddyEntry::kBlocked}, stage.teller(), 10);
    stage.hears("RDEL", "ID=103\nLRSC=CSO\nLIST=I\nUSER=carl\n");
    stage.events.clear();
    stage.says("RDEL", "ID=103\n");
    stage.told("delu|");
    stage.expect("a name that can't be sent",
                 std::to_string(client.add({.name = "a/b", .flags = BuddyEntry::kFriend}, {}, 0)), "-3");
}

void checkMessages(Stage& stage)
{
    BuddyApi& client = stage.client;
    client.onMessage = stage.teller();
    stage.says("RECV", "USER=ben@vorn/CSO\nTYPE=C\nBODY=Hi\n");
    // The sender's full address arrives split up: the name stays in USER, while domain and
    // resource are appended as DOMN and RSRC.
    stage.told("chat USER=ben\nTYPE=C\nBODY=Hi\nDOMN=vorn\nRSRC=CSO\n|");
    stage.says("ADMN", "BODY=Closing\n");
    stage.told("admn BODY=Closing\n|");
    // The longest body that may be sent: 63 characters pass below, while one more is refused with
    // -3.
    const std::string longest(63, 'x');
    stage.expect("a message of 64 bytes", std::to_string(client.send("BODY=" + longest + "x\n", {}, 0)),
                 "-3");
    client.send("USER=ben\nSUBJ=\nBODY=" + longest + "\n", stage.teller(), 10);
    stage.hears("SEND", "USER=ben\nSUBJ=\nBODY=" + longest + "\n");
    stage.says("SEND", "", "full");
    stage.told("send -2|");

    // Nothing is sent until setPresence(), which puts everything into one PSET. The P in its STAT
    // comes from the product that connect() has set.
    client.clearPresence();
    client.setPresenceProduct("VORN:1");
    client.setPresenceStatus("football", "en");
    client.setPresence("CSO", 1, 0);
    stage.hears("PSET", "RSRC=CSO\nSHOW=CHAT\nSTAT=en%3dfootball%0aP%3dohtc%0a\nPROD=VORN%3a1\n");

    // A request that nobody answers ends the connection.
    client.send("USER=ben\nBODY=Hi\n", stage.teller(), 1);
    stage.told("conn 6|send -4|");

    // One that was given up by logging out leaves the next connection alone.
    constexpr int kLongerThanDeadline = 1200; // milliseconds
    // The unanswered request has ended the connection, so a new one is needed.
    stage.logIn();
    client.send("USER=ben\nBODY=Hi\n", stage.teller(), 1);
    stage.logIn();
    // Outlasts the one-second deadline of the abandoned request. told() can't be used, since it
    // would not wait for an empty text.
    stage.waitFor([&] { return !stage.events.empty(); }, kLongerThanDeadline);
    stage.expect("what the game is told", stage.events, "");
}

// The game's list of friends, with answers that take their time
void checkWaiting(Stage& stage)
{
    using System::CommBuddyList;
    // This list is a client of its own, so it needs its own waitFor(); the one in Stage would
    // update the wrong client.
    CommBuddyList list;
    const auto waitFor = [&](auto condition)
    {
        for (int i = 0; i < 5000 && !condition(); ++i, THREAD_sleep(1))
        {
            list.update();
            stage.service.update();
        }
        return condition();
    };
    std::string& heard = stage.service.heard;
    heard.clear();
    // The arguments are worked out before the call, so a step's requests are made even if an
    // earlier step has failed.
    const auto step = [&](const char* what, bool done)
    {
        if (!done)
            std::printf("  the list of friends: %s\n", what);
        stage.good = stage.good && done;
    };
    const auto logIn = [&](std::string_view status)
    {
        list.logIn("127.0.0.1", stage.service.address().port, "ann", "key", ServerKeys());
        waitFor([&] { return heard.find("LKEY=key\n") != heard.npos; });
        heard.clear();
        stage.service.say(wireMessage("AUTH", status, ""));
        return waitFor([&] { return list.state() != CommBuddyList::State::loggingIn; });
    };
    step("a refused key is no lost connection",
         logIn("auth") && list.state() == CommBuddyList::State::refused);
    step("log-in", logIn("") && list.state() == CommBuddyList::State::loggedIn);
    // The result has to be "sent" both right after the call and once the service has the request,
    // until the answer below settles it.
    step("adding a friend waits for the answer",
         list.add("ben", CommBuddyList::Kind::isFriend) && list.addResult() == CommBuddyList::Answer::sent &&
             waitFor([&] { return heard.find("USER=ben\n") != heard.npos; }) &&
             list.addResult() == CommBuddyList::Answer::sent);
    stage.service.say(wireMessage("RADD", "user", "ID=101\n"));
    // The refused name must not be left on the list.
    step("the answer was no",
         waitFor([&] { return list.addResult() == CommBuddyList::Answer::failed; }) && !list.find("ben"));
    step("a message waits for the answer",
         list.sendChat("ben", "", "Hi") && waitFor([&] { return heard.find("BODY=Hi\n") != heard.npos; }) &&
             list.sendResult() == CommBuddyList::Answer::sent);
    stage.service.say(wireMessage("SEND", "full", ""));
    step("the message was refused",
         waitFor([&] { return list.sendResult() == CommBuddyList::Answer::failed; }));
    // Somebody who has written may become a friend; one who is blocked may not.
    step("a stranger becomes a friend", list.add("carl", CommBuddyList::Kind::other) &&
                                            list.add("carl", CommBuddyList::Kind::isFriend) &&
                                            !list.add("carl", CommBuddyList::Kind::isFriend));
}

} // namespace

bool Lab::checkLobbyFriendsClient(bool)
{
    Stage stage;
    checkLogIns(stage);
    // The checks of the log-in end without one, and the lists and messages need a client that is
    // logged in.
    stage.logIn();
    checkLists(stage);
    checkMessages(stage);
    checkWaiting(stage);
    return stage.good;
}
