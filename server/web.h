// Plain HTTP on the lobby's port: downloads, and the address of the opponent for two players who want to
// meet.
//
// All new connections come here, since their first byte tells whether they are encrypted. Those belong to
// players in the lobby and are handed back.
#pragma once

#include "server/documents.h"
#include "server/limits.h"
#include "server/meetings.h"

namespace Server
{

class Web
{
public:
    Web(std::string folder, std::uint16_t port, AddressLimits& limits)
        : m_documents(std::move(folder)), m_meetings(port), m_limits(limits)
    {
    }

    void accept(std::uint64_t number, Socket accepted, Milliseconds now);
    // To be called when something has happened on the connection. Returns an open socket once for a
    // connection that is encrypted: from then on it belongs to the caller.
    Socket serve(std::uint64_t number, Milliseconds now);
    void takeDatagrams(Socket& socket, Milliseconds now); // by which players show their ports
    void doRegularWork(Milliseconds now);                 // once a second

    std::size_t connections() const { return m_visitors.size(); }

private:
    struct Visitor
    {
        Socket socket;
        std::uint32_t address;
        Milliseconds lastProgress;
        bool speaksHttp = false;
        int requests = 0;
        std::string received;

        // The answer on its way, or the question on which it depends.
        std::optional<AddressQuestion> question;
        std::string header;
        std::shared_ptr<const std::string> content;
        std::size_t sent = 0; // bytes of both
        bool closes = false;  // the connection, after this answer
    };

    bool exchange(Visitor& visitor, Milliseconds now); // false when the connection has ended
    bool sendSome(Visitor& visitor, Milliseconds now);
    void handle(Visitor& visitor, std::string_view request);
    static std::optional<AddressQuestion> readQuestion(const Visitor& visitor, std::string_view path,
                                                       std::string_view request);
    static void answer(Visitor& visitor, std::string_view status, std::shared_ptr<const std::string> content);
    void answerQuestions(Milliseconds now);
    void remove(std::unordered_map<std::uint64_t, Visitor>::iterator visitor);

    Documents m_documents;
    Meetings m_meetings;
    AddressLimits& m_limits;
    std::unordered_map<std::uint64_t, Visitor> m_visitors;
};

} // namespace Server
