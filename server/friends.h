// The friends' service: who has whom as a friend or has blocked him, what friends do just now, and short
// messages, which wait for those who are away. A friend's client logs in with the key that its persona got in
// the lobby, and stays while its player plays a match.
#pragma once

#include "comm/service/buddy_messages.h"
#include "server/client.h"
#include "server/message.h"
#include "server/store.h"

#include <functional>
#include <unordered_map>

namespace Server
{

class Friends
{
public:
    // The function sends an answer once all changes lie on the disk, or that they can't be written.
    using ReplyWhenStored = std::function<void(Client& client, const Message& success)>;
    Friends(Store& store, ReplyWhenStored replyWhenStored)
        : m_store(store), m_replyWhenStored(std::move(replyWhenStored))
    {
    }

    // The persona has entered the lobby with this key, or has left it. The key stays valid for two hours
    // more.
    void enterLobby(const std::string& persona, const std::string& key);
    void leaveLobby(const std::string& persona, Milliseconds now);
    void forget(const std::string& persona); // it was deleted

    void handle(Client& client, TagCode command, std::string_view text, Milliseconds now);
    void leave(Client& client); // the connection has ended
    void forgetOldKeys(Milliseconds now);

private:
    struct Key
    {
        std::string text;
        Milliseconds validUntil = 0; // 0 while the persona is in the lobby
    };
    struct Session
    {
        Client* client = nullptr;
        std::string persona, resource;
        std::string show, status, product; // what friends see; nothing before the client has told it
        std::vector<std::string> watched;  // people on no list
        std::int64_t newestDelivered = 0;  // of the waiting messages; 0 if none is on its way
    };

    void logIn(Client& client, std::string_view text, Milliseconds now);
    void deliverWaiting(Session& session);
    void sendList(Session& session, std::string_view request);
    void add(Session& session, std::string_view request);
    void remove(Session& session, std::string_view request);
    void watch(Session& session, const std::string& name, bool watches);
    void send(Session& session, std::string_view request, Milliseconds now);
    void setPresence(Session& session, std::string_view text);
    void tellPresence(const Session& session); // to all who may see it
    // Tells one client what another persona does. Those who have blocked him look as if they were away.
    void showPresence(const Session& viewer, std::string_view persona);

    Session* find(std::string_view persona);

    Store& m_store;
    const ReplyWhenStored m_replyWhenStored;
    std::unordered_map<std::string, Key> m_keys; // both by the personas' names in lower case
    std::unordered_map<std::string, Session> m_sessions;
};

} // namespace Server
