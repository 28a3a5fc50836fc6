#include "comm/service/http_download.h"

#include "comm/service/lobby_idle.h"

std::string resolveLobbyUrl(std::string_view url, SocketAddress lobby)
{
    std::string whole;
    if (url.starts_with('/'))
        whole = "http://" + NetAddrText(lobby.host) + ':' + std::to_string(lobby.port);
    return whole.append(url);
}

std::unique_ptr<HttpDownload> HttpDownload::start(std::string_view url, std::uint32_t lobby,
                                                  std::size_t longest)
{
    std::unique_ptr<HttpDownload> download(new HttpDownload(longest));
    download->m_client.askOnBehalfOf(lobby);
    return download->m_client.get(url) == 0 ? std::move(download) : nullptr;
}

HttpDownload::State HttpDownload::poll()
{
    LobbyIdleRun(NetNow());
    m_client.update();
    if (m_state == State::waiting && m_client.hasHeader())
    {
        constexpr int kFound = 200;
        const auto length = m_client.bodyLength();
        if (m_client.code() != kFound || length > m_longest) // the text would be an error's, or too long
            m_state = State::failed;
        else if (length > 0u)
        {
            m_state = State::receiving;
            m_total = *length;
        }
        else if (m_client.isDone()) // an empty document
            m_state = State::failed;
    }
    while (m_state == State::receiving && !isComplete())
    {
        std::array<char, kBuffer> piece;
        const int count = m_client.read(std::as_writable_bytes(std::span(piece)));
        if (count == 0)
            break;
        if (count < 0)
            m_state = State::failed;
        else
            m_body.append(piece.data(), std::size_t(count));
    }
    if (m_client.hasFailed() && !isComplete())
        m_state = State::failed;
    return m_state;
}
