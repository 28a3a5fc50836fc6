#include "comm/lobby/news.h"

#include "comm/lobby/polls.h"
#include "comm/service/tag_field.h"

using Comm::NewsState;

bool System::CommLobbyNews::Request(int timeOut)
{
    if (m_state == NewsState::pending || !m_session.m_client)
        return false;
    std::array<char, 32> body{};
    TagFieldPutInt(body, "NAME", int(m_kind));
    const auto keep = [this, number = ++m_number](const LobbyApi::Event& event)
    {
        if (number != m_number || m_state != NewsState::pending)
            return;
        m_state =
            event.status == LobbyError::newsOfKind(int(m_kind)) ? NewsState::arrived : NewsState::failed;
        if (m_state == NewsState::arrived)
            m_text = event.text;
    };
    if (m_session.m_client->request(LobbyCommand::kNews, body.data(), keep) < 0)
        return false;
    m_state = NewsState::pending;
    m_deadline = Comm::deadlineAfter(timeOut);
    return true;
}

NewsState System::CommLobbyNews::Poll()
{
    if (m_state == NewsState::pending && Comm::hasPassed(m_deadline))
        m_state = NewsState::timedOut;
    return m_state;
}

int System::CommLobbyNews::LineCount() const
{
    return int(std::ranges::count(m_text, '\n'));
}

std::string System::CommLobbyNews::lineField(int line, std::string_view tag, std::size_t size) const
{
    std::string_view rest = m_text;
    for (; line > 0; --line)
        rest.remove_prefix(std::min(rest.find('\n'), rest.size() - 1) + 1);
    return TagFieldGetLine(TagFieldFind(rest.substr(0, rest.find('\n')), tag), size);
}
