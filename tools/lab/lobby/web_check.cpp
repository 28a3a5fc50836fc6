// Plain HTTP: the game's client with answers that are written out by hand, and the real service with requests
// that are.

#include "comm/service/http_download.h"
#include "lab/lobby/bystander.h"
#include "lab/lobby/check.h"
#include "lab/lobby/service.h"
#include "system/text.h"

#include <fstream>
#include <thread>

namespace
{

using State = HttpClient::State;

bool expect(std::string_view what, std::string_view found, std::string_view expected)
{
    if (System::matchesWildcard(expected, found))
        return true;
    std::printf("  %s: expected\n%s\nbut got\n%s\n", std::string(what).c_str(), std::string(expected).c_str(),
                std::string(found).c_str());
    return false;
}

// A web server that says what it is told, whatever it hears.
class Server
{
public:
    Server()
    {
        m_listener.bind({kLoopbackHost, 0});
        m_listener.listen(5);
    }

    std::string url(std::string_view path = "/x") const
    {
        return "http://127.0.0.1:" + std::to_string(m_listener.localAddress().port) + std::string(path);
    }

    void update()
    {
        if (Socket accepted = m_listener.accept(); accepted.isOpen())
        {
            m_stream = std::move(accepted);
            ++connections;
        }
        std::array<char, 4096> buffer;
        int count = 0;
        while (m_stream.isOpen() && (count = m_stream.receive(std::as_writable_bytes(std::span(buffer)))) > 0)
            heard.append(buffer.data(), std::size_t(count));
    }
    // Returns the number of bytes that the line takes at present.
    std::size_t say(std::string_view text)
    {
        return std::size_t(std::max(m_stream.send(std::as_bytes(std::span(text))), 0));
    }
    void hangUp() { m_stream = Socket(); }
    bool isConnected() const { return m_stream.isOpen(); }

    std::string heard;
    int connections = 0;

private:
    Socket m_listener{SocketKind::stream};
    Socket m_stream;
};

const char* nameOf(State state)
{
    constexpr const char* kNames[] = {"created",       "resolving",   "connecting", "sending", "waiting",
                                      "readingHeader", "readingBody", "done",       "failed"};
    return kNames[int(state)];
}

// What the server says, piece by piece, and the states through which the client goes. "|" parts the pieces.
struct Answer
{
    const char* what;
    HttpClient::Mode mode;
    std::string said;
    bool hangsUp;
    const char* states;
    const char* body; // with the answer's code
};

const Answer kAnswers[] = {
    {"a document in pieces", HttpClient::Mode::get, "H|TTP/1.0 200 OK\r\ncontent-length: 5\r|\n\r\nab|cde",
     false, "waiting readingHeader readingBody done", "200 abcde"},
    {"a document without a length", HttpClient::Mode::get, "HTTP/1.0 200 OK\r\n\r\nab|c", true,
     "waiting readingBody done", "200 abc"},
    {"only the header", HttpClient::Mode::head, "HTTP/1.0 200 OK\r\nContent-Length: 5\r\n\r\n", false,
     "waiting done", "200 "},
    {"the header with the body", HttpClient::Mode::withHeader,
     "HTTP/1.0 404 No\r\nContent-Length: 2\r\n\r\nab", false, "waiting done",
     "404 HTTP/1.0 404 No\r\nContent-Length: 2\r\n\r\nab"},
    {"the beginning of a long text", HttpClient::Mode::beginning,
     "HTTP/1.0 200 OK\r\nContent-Length: 4000\r\n\r\n" + std::string(4000, 'x'), false, "waiting *done",
     "200 xxx*x"},
    {"no HTTP", HttpClient::Mode::get, "FTP/1.0 200 OK\r\n\r\n", false, "waiting failed", "0 "},
    {"a header without an end", HttpClient::Mode::get, "HTTP/1.0 200 OK\r\nA: " + std::string(2048, 'x'),
     false, "waiting failed", "0 "},
    {"a length that is none", HttpClient::Mode::get, "HTTP/1.0 200 OK\r\nContent-Length: -1\r\n\r\nab", false,
     "waiting failed", "* "},
    {"a length beyond all bounds", HttpClient::Mode::get,
     "HTTP/1.0 200 OK\r\nContent-Length: 18446744073709551615\r\n\r\nab", false, "waiting failed", "* "},
    {"a length that is too great", HttpClient::Mode::get, "HTTP/1.0 200 OK\r\nContent-Length: 5\r\n\r\nab",
     true, "waiting readingBody failed", "200 *"},
    {"a length that is too small", HttpClient::Mode::get, "HTTP/1.0 200 OK\r\nContent-Length: 2\r\n\r\nabc",
     false, "waiting done", "200 ab"},
};

bool checkAnswer(const Answer& answer)
{
    Server server;
    HttpClient client;
    std::string states, body;
    const auto follow = [&](int milliseconds)
    {
        for (int i = 0; i < milliseconds && !client.isDone() && !client.hasFailed(); ++i, THREAD_sleep(1))
        {
            server.update();
            client.update();
            if (const std::string state = nameOf(client.state());
                client.state() >= State::waiting && !states.ends_with(state))
                states += (states.empty() ? "" : " ") + state;
        }
    };
    client.get(server.url(), answer.mode);
    while (server.heard.find("\r\n\r\n") == server.heard.npos)
        follow(1);
    follow(2);
    for (std::string_view rest = answer.said; !rest.empty();)
    {
        const std::string_view piece = rest.substr(0, rest.find('|'));
        server.say(piece);
        rest.remove_prefix(std::min(piece.size() + 1, rest.size()));
        follow(20);
    }
    if (answer.hangsUp)
        server.hangUp();
    follow(1000);
    std::array<char, 4096> piece;
    for (int count = 0; (count = client.read(std::as_writable_bytes(std::span(piece)))) > 0;)
        body.append(piece.data(), std::size_t(count));
    return expect(answer.what, states, answer.states) &&
           expect(answer.what, std::to_string(client.code()) + ' ' + body, answer.body);
}

// Three tries for each request, and one connection for several
bool checkConnections()
{
    Server server;
    HttpClient client;
    const auto follow = [&](auto until)
    {
        for (int i = 0; i < 5000 && !until(); ++i, THREAD_sleep(1))
        {
            server.update();
            client.update();
        }
        return until();
    };
    client.get(server.url());
    while (!client.hasFailed())
    {
        follow([&] { return !server.heard.empty() || client.hasFailed(); });
        server.heard.clear();
        server.hangUp();
    }
    bool good = expect("tries", std::to_string(server.connections), "3");
    for (int i = 0; i < 2; ++i)
    {
        client.get(server.url("/" + std::to_string(i)));
        follow([&] { return server.heard.ends_with("\r\n\r\n"); });
        good = expect("a request", std::exchange(server.heard, {}),
                      std::string("GET /") + std::to_string(i) + " HTTP/1.0\r\nAccept: */*\r\n" +
                          (i == 0 ? "" : "Connection: Keep-Alive\r\n") +
                          "Content-Length: 0\r\nUser-Agent: Custom/1.0\r\n\r\n") &&
               good;
        server.say("HTTP/1.0 200 OK\r\nContent-Length: 1\r\n\r\nx");
        follow([&] { return client.isDone(); });
    }
    good = expect("connections for two requests", std::to_string(server.connections - 3), "1") && good;
    const std::pair<const char*, int> kAddresses[] = {
        {"http:/x", -2}, {"ftp://x/", -1}, {"http://", -1}, {"http://x:0/", -1}, {"http://x/a\r\nb", -1}};
    for (const auto& [url, result] : kAddresses)
        good = expect(url, std::to_string(client.get(url)), std::to_string(result)) && good;
    // A lobby may only name a page on this machine if it is here, too.
    for (const auto& [lobby, result] :
         {std::pair("5.5.5.5", "refused"), {"192.168.1.5", "refused"}, {"127.0.0.1", "asked"}})
    {
        const auto download = HttpDownload::start(server.url(), NetAddrFromText(lobby));
        const bool isRefused = download->poll() == HttpDownload::State::failed;
        good = expect(lobby, isRefused ? "refused" : "asked", result) && good;
    }
    return good;
}

// The line takes what it can, stops for a while, and goes on.
bool checkStoppingLine(std::size_t length, bool isAccepted)
{
    Server server;
    std::string text = "HTTP/1.0 200 OK\r\nContent-Length: " + std::to_string(length) + "\r\n\r\n";
    const std::size_t header = text.size();
    for (std::size_t i = 0; i < length; ++i)
        text += char('a' + i * i % 26);
    const auto download = HttpDownload::start(server.url());
    constexpr std::size_t kPieces = 20;
    const std::size_t piece = text.size() / kPieces + 1;
    HttpDownload::State state = HttpDownload::State::waiting;
    std::size_t sent = 0;
    int lastPercent = 0;
    for (int i = 0; i < 10'000 && state != HttpDownload::State::failed && !download->isComplete(); ++i)
    {
        server.update();
        if (!server.heard.empty() && i % 10 == 0)
            sent += server.say(std::string_view(text).substr(sent, piece));
        state = download->poll();
        if (download->percent() < lastPercent)
            return false;
        lastPercent = download->percent();
        THREAD_sleep(1);
    }
    const bool isWhole =
        download->isComplete() && lastPercent == 100 && download->body() == text.substr(header);
    if (isAccepted ? isWhole : state == HttpDownload::State::failed && download->body().empty())
        return true;
    return std::printf("  a download of %zu bytes %s\n", length,
                       isAccepted ? "did not arrive whole" : "was not refused") < 0;
}

// ---- The real service

// Sends a request and returns the answer, up to the end of its body.
std::string ask(std::uint16_t port, const std::string& request)
{
    Socket socket(SocketKind::stream);
    socket.connect({kLoopbackHost, port});
    while (socket.connectResult() == 0)
        THREAD_sleep(1);
    socket.send(std::as_bytes(std::span(request)));
    std::string answer;
    const double start = Lab::seconds();
    std::array<char, 4096> buffer;
    while (Lab::seconds() - start < 5)
    {
        const int count = socket.receive(std::as_writable_bytes(std::span(buffer)));
        if (count < 0)
            return answer.empty() ? "closed" : answer;
        answer.append(buffer.data(), std::size_t(count));
        SocketWait wait{socket.descriptor()};
        if (count == 0)
            PLATFORM_waitForSockets({&wait, 1}, 100);
    }
    return answer.empty() ? "nothing" : answer;
}

std::string get(std::uint16_t port, const std::string& path)
{
    return ask(port, "GET " + path + " HTTP/1.0\r\n\r\n");
}

bool checkPaths(const Lab::LobbyService& service)
{
    std::ofstream(service.folder() / "news.en") << "News";
    std::ofstream(service.folder() / "squads" / "a.db") << "Squads";
    std::ofstream(service.folder() / "secret") << "secret";
    std::ofstream(service.folder() / "squads" / ".hidden") << "secret";
    std::ofstream(service.folder() / "squads" / "long.db") << std::string(500'000, 'x');
    const std::string nul("/squads/a.db\0", 13);
    const std::pair<std::string, const char*> kPaths[] = {{"/news.en", "HTTP/1.1 200 *\r\n\r\nNews"},
                                                          {"/news.fi", "HTTP/1.1 200 *\r\n\r\nNews"},
                                                          {"/squads/a.db", "HTTP/1.1 200 *\r\n\r\nSquads"},
                                                          {"/squads/b.db", "HTTP/1.1 404 *"},
                                                          {"/squads/long.db", "HTTP/1.1 404 *"},
                                                          {"/squads/.hidden", "HTTP/1.1 404 *"},
                                                          {"/squads/../secret", "HTTP/1.1 404 *"},
                                                          {"/squads/%2e%2e/secret", "HTTP/1.1 404 *"},
                                                          {"/squads//a.db", "HTTP/1.1 404 *"},
                                                          {"/squads/", "HTTP/1.1 404 *"},
                                                          {nul, "HTTP/1.1 404 *"},
                                                          {"/news.en/../secret", "HTTP/1.1 404 *"},
                                                          {"/news.", "HTTP/1.1 404 *"},
                                                          {"/secret", "HTTP/1.1 404 *"},
                                                          {"/lobby.sqlite", "HTTP/1.1 404 *"}};
    bool good = true;
    for (const auto& [path, answer] : kPaths)
        good = expect(path, get(service.port(), path), answer) && good;
    good = expect("a header without an end",
                  ask(service.port(), "GET / HTTP/1.0\r\nA: " + std::string(5000, 'x')), "closed") &&
           good;
    good =
        expect("a request with a body",
               ask(service.port(), "GET /news.en HTTP/1.1\r\nContent-Length: 9\r\n\r\n"), "HTTP/1.1 400 *") &&
        good;
    return good;
}

// Two players at one address, who differ by the address of their machines
bool checkAddresses(const Lab::LobbyService& service)
{
    const auto question = [](const std::string& machine, const std::string& key = "KEY")
    {
        return "GET /getPeerAddress?myIP=" + machine +
               "&myPort=3658&version=1.0 HTTP/1.1\r\nCookie: sessionID=" + key +
               "-3658\r\nConnection: close\r\nHost: 127.0.0.1\r\n\r\n";
    };
    const auto show = [&](const std::string& tag)
    {
        const std::string text = "sourceIP=10.0.0.1\r\nsourcePort=3658\r\ntag=" + tag + "\r\nsendCount=0\r\n";
        Socket(SocketKind::datagram).sendTo(std::as_bytes(std::span(text)), {kLoopbackHost, service.port()});
    };
    const auto tagOf = [](const std::string& answer) { return answer.substr(answer.find("tag-1=") + 6, 16); };
    const std::string first = ask(service.port(), question("10.0.0.1"));
    const std::string second = ask(service.port(), question("10.0.0.2"));
    bool good =
        expect("the first answer", first,
               "*\r\n\r\nstatus=probe\ntargetIP-1=127.0.0.1\ntargetPort-1=" + std::to_string(service.port()) +
                   "\ntag-1=????????????????\nsendCount-1=3\nsourcePort-1=3658\n");
    show("aaaaaaaaaaaaaaaa"); // a key that belongs to nobody
    good = expect("an answer after a foreign tag", ask(service.port(), question("10.0.0.1")),
                  "*status=probe\n*") &&
           good;
    show(tagOf(first));
    show(tagOf(second));
    good = expect("what the first is told", ask(service.port(), question("10.0.0.1")),
                  "*\r\n\r\nstatus=success\npeerIP=10.0.0.2\npeerPort=3658\n") &&
           good;
    good = expect("what the second is told", ask(service.port(), question("10.0.0.2")),
                  "*\r\n\r\nstatus=success\npeerIP=10.0.0.1\npeerPort=3658\n") &&
           good;
    good = expect("what a third is told", ask(service.port(), question("10.0.0.3")), "*status=failure\n") &&
           good;
    std::string last;
    for (int meeting = 0; meeting < 100; ++meeting)
        last = ask(service.port(), question("10.0.0.1", "FLOOD" + std::to_string(meeting)));
    return expect("what somebody is told who wants to meet everybody", last, "*status=failure\n") && good;
}

// A hundred people load 30 KB each at the same time, while somebody talks to the service.
bool checkLoad(const Lab::LobbyService& service, bool brief)
{
    constexpr int kDownloads = 100, kSize = 30'000;
    constexpr double kNoticeable = 0.05;
    std::ofstream(service.folder() / "squads" / "load.db") << std::string(kSize, 'x');
    Lab::Bystander bystander(service.port());
    THREAD_sleep(500);
    const std::string url = "http://127.0.0.1:" + std::to_string(service.port()) + "/squads/load.db";
    int complete = 0;
    for (int round = 0; round < (brief ? 1 : 20); ++round)
    {
        std::vector<std::unique_ptr<HttpDownload>> downloads;
        for (int i = 0; i < kDownloads; ++i)
            downloads.push_back(HttpDownload::start(url));
        for (int i = 0; i < 5000 && !downloads.empty(); ++i, THREAD_sleep(1))
            complete += int(std::erase_if(downloads,
                                          [](const auto& download)
                                          {
                                              download->poll();
                                              return download->isComplete();
                                          }));
    }
    const int expected = kDownloads * (brief ? 1 : 20);
    const bool allComplete = expect("complete downloads", std::to_string(complete), std::to_string(expected));
    return bystander.wasServed(brief, kNoticeable) && allComplete;
}

} // namespace

bool Lab::checkLobbyWebClient(bool)
{
    bool good = checkConnections();
    for (const Answer& answer : kAnswers)
        good = checkAnswer(answer) && good;
    for (const auto& [length, isAccepted] :
         {std::pair(std::size_t(1), true), {kLongestDownload, true}, {kLongestDownload + 1, false}})
        good = checkStoppingLine(length, isAccepted) && good;
    return good;
}

bool Lab::checkLobbyWeb(bool brief)
{
    const LobbyService service;
    bool good = checkPaths(service);
    good = checkAddresses(service) && good;
    return checkLoad(service, brief) && good;
}
