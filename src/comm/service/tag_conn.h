// A client's connection to an online service: encrypted, made in the background and made again when it is
// needed. It exchanges the messages of tag_message.h. Main thread only: its owner calls update() all the
// time.
#pragma once

#include "comm/net/worker.h"
#include "comm/service/server_keys.h"
#include "comm/service/tag_message.h"
#include "platform/tls.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// How many messages a client takes from its service in one update. More may arrive as fast as they are read,
// and the game must go on meanwhile.
constexpr int kMostMessagesAtOnce = 1000;

struct TagMessage
{
    TagCode command = 0;
    TagCode status = 0;
    std::string text;
};

class TagConn
{
public:
    enum class State
    {
        created,
        connecting, // tries again until it succeeds or is closed
        connected,
        closed // connects again as soon as there is something to send
    };

    explicit TagConn(ServerKeys& keys) : m_keys(keys) {}

    // Returns 0, or -1 if there is a connection already. The name stands for the server in the list of keys:
    // what people call it, which may outlive its address. Without a name, it is the address.
    int connect(SocketAddress server, std::string_view name = {});
    void close();  // forgets what has not been sent
    void update(); // connects, sends and receives

    // Queues a message. Returns 0, or -1 if it is longer than a message may be.
    int send(TagCode command, TagCode status, std::string_view text);

    // Returns the oldest message that has arrived. Those with the command kTagNotice tell that the connection
    // has been made or lost.
    std::optional<TagMessage> receive();

    State state() const { return m_state; }
    SocketAddress serverAddress() const { return m_server; }
    const std::string& serverName() const { return m_name; } // "address:port", as the list of keys has it
    int descriptor() const; // for those who wait until something arrives; -1 unless connected
    SocketAddress localAddress() const { return m_local; } // once connected
    std::size_t unsentBytes() const { return m_output.size() - m_sent; }
    std::size_t missingBytes() const { return m_input.missing(); } // of the message that is being received

    // The key with which the server has answered; "" before. If it is not the one that is known, nothing has
    // been sent to the server: the connection is closed and what was to be sent is gone.
    const std::string& serverKey() const { return m_serverKey; }
    bool hasWrongKey() const { return m_wrongKey; }

private:
    void tryToConnect();
    void retryLater();
    void established();
    void drop(); // the connection has failed
    void sendSome();
    void receiveSome();
    void notify(TagCode status);

    ServerKeys& m_keys;
    SocketAddress m_server, m_local;
    std::string m_name, m_serverKey;
    bool m_wrongKey = false;
    State m_state = State::created;
    Socket m_socket; // until it is connected; then the stream has it
    TlsSocket m_stream;
    NetTick m_nextAttempt = 0;

    std::vector<std::byte> m_output;
    std::size_t m_sent = 0; // bytes of the output
    TagMessageReader m_input;
    std::optional<TagCode> m_notice; // comes before any message
};
