// The lobby's service: accepts clients, answers their requests and tells each what the others do.
//
// One thread serves everybody. Each pass of its loop reads what has arrived, writes the changes to the disk
// at once, and only then sends the answers.
#pragma once

#include "platform/event_queue.h"
#include "server/client.h"
#include "server/friends.h"
#include "server/matches.h"
#include "server/message.h"
#include "server/password_threads.h"
#include "server/ranking.h"
#include "server/rooms.h"
#include "server/store.h"
#include "server/web.h"

#include <functional>
#include <map>
#include <memory>
#include <unordered_map>

namespace Server
{

struct ServiceOptions
{
    std::uint16_t port = 10400;
    std::string folder;
    int people = 1000; // how many may be there at once
    // Seconds in which the second player of a match can report it. It must exceed the longest match, or else
    // a false report that is sent at the kick-off counts before the honest one can contradict it.
    int reportTime = 3 * 60 * 60;
    bool testing = false;
};

class Service
{
public:
    Service(const ServiceOptions& options, TlsIdentity identity, std::unique_ptr<Store> store);
    ~Service();

    bool listen(); // false if the port is taken

    // Serves until end() is called, and tells those who come in the next two seconds that the lobby closes.
    void run();
    static void end(); // also from a signal handler

private:
    static constexpr Milliseconds kTimeToLogIn = 30'000;

    struct Request // a message that wants an answer
    {
        TagCode command;
        std::string_view body;

        std::string text(std::string_view tag, std::size_t size) const
        {
            return TagFieldGetString(TagFieldFind(body, tag), size);
        }
        std::int32_t number(std::string_view tag) const { return TagFieldGetInt(TagFieldFind(body, tag)); }
    };
    struct Handler
    {
        Stage stage; // the client must have come so far
        void (Service::*handle)(Client& client, const Request& request);
    };
    static const std::map<TagCode, Handler> kHandlers;

    // The loop.
    void acceptClients();
    void addClient(std::uint64_t number, Socket accepted);
    void serve(Client& client); // reads and handles what has arrived
    void handle(Client& client);
    void serveLater(Client& client);
    void serveWaiting();
    void commitAndSend();
    void sendOutput(Client& client);
    void doRegularWork(); // once a second
    void sendPing(Client& client);
    void measurePing(Client& client);
    void endBannedSessions();
    void lose(Client& client); // leaves the lobby at once; the connection closes at the end of the pass
    void removeLost();

    // Answers.
    static void accept(Client& client, TagCode command) { client.send(Message(command).bytes()); }
    static void refuse(Client& client, TagCode command, TagCode reason)
    {
        client.send(Message(command, reason).bytes());
    }
    // For answers that take time: returns what has to be called with the result. Until then, no other request
    // of the client is read. If he has left meanwhile, `answer` is not called; but the work counts as one of
    // his address's connections until it is done, or else one machine could ask for any amount of it.
    template<class Result>
    std::function<void(Result)> later(Client& client, std::function<void(Client&, Result)> answer);
    // Answers later whether the password is that of the hash. A wrong one counts for the client's address,
    // also if he doesn't wait for the answer.
    void comparePassword(Client& client, const std::string& password, const std::string& hash,
                         std::function<void(Client&, bool matches)> answer);
    // Answers once all changes lie on the disk, or that they can't be written.
    void replyWhenStored(Client& client, const Message& answer);

    // Requests, by their commands.
    void redirect(Client& client, const Request& request);       // @dir
    void exchangeKeys(Client& client, const Request& request);   // skey
    void makeAccount(Client& client, const Request& request);    // acct
    void logIn(Client& client, const Request& request);          // auth
    void changePassword(Client& client, const Request& request); // edit
    void reportLost(Client& client, const Request& request);     // lost
    void choosePersona(Client& client, const Request& request);  // pers
    void makePersona(Client& client, const Request& request);    // cper
    void removePersona(Client& client, const Request& request);  // dper
    void selectLists(Client& client, const Request& request);    // sele
    void findUser(Client& client, const Request& request);       // user
    void findOnline(Client& client, const Request& request);     // onln
    void makeRoom(Client& client, const Request& request);       // room
    void enterRoom(Client& client, const Request& request);      // move
    void watchRoom(Client& client, const Request& request);      // peek
    void say(Client& client, const Request& request);            // mesg
    void reportAbuse(Client& client, const Request& request);    // rept
    void challenge(Client& client, const Request& request);      // chal
    void searchMatch(Client& client, const Request& request);    // quik
    void sendNews(Client& client, const Request& request);       // news
    void takeReport(Client& client, const Request& request);     // rank
    void sendRanking(Client& client, const Request& request);    // snap

    void welcome(Client& client, const Account& account, const std::string& language);
    std::string joinPersonas(std::int64_t account);
    void moveTo(Client& client, Room* room, TagCode command);
    void readRecord(Client& client);
    void showRecords(const std::vector<std::string>& players); // to those who see them, once stored
    Client* findClient(std::uint64_t number);
    Client* findPersona(std::string_view name); // among those in the lobby
    void enterLobby(Client& client, std::string_view persona);
    int countPeople() const; // those who have logged in
    bool isFull() const { return countPeople() >= m_options.people; }

    ServiceOptions m_options;
    TlsIdentity m_identity;
    std::unique_ptr<Store> m_store;
    Socket m_listener{SocketKind::stream}, m_datagrams{SocketKind::datagram};
    EventQueue m_events;
    std::unordered_map<std::uint64_t, std::unique_ptr<Client>> m_clients;
    std::uint64_t m_lastNumber;
    std::size_t m_mostConnections;
    std::vector<Client*> m_toSend;
    // Whose next request may have to be handled without news from the socket.
    std::vector<std::uint64_t> m_waiting;
    std::vector<std::function<void(bool stored)>> m_afterCommit;
    Milliseconds m_now = 0, m_nextRegularWork = 0;
    AddressLimits m_limits;
    Web m_web;
    Rooms m_rooms;
    Matches m_matches;
    Ranking m_ranking;
    Friends m_friends;
    std::unordered_map<std::string, Client*> m_personas; // by their names in lower case
    int m_lastUser = 0;
    bool m_anyLost = false;
    bool m_closing = false;
    PasswordThreads m_passwords; // ends before everything that it uses
};

template<class Result>
std::function<void(Result)> Service::later(Client& client, std::function<void(Client&, Result)> answer)
{
    client.isBusy = true;
    return [this, number = client.number, address = client.address, answer = std::move(answer)](Result result)
    {
        Client* const stillThere = findClient(number);
        if (!stillThere)
            return m_limits.disconnect(address); // which removeLost() has left to this moment
        stillThere->isBusy = false;
        answer(*stillThere, result);
        serveLater(*stillThere); // requests may have arrived meanwhile
    };
}

} // namespace Server
