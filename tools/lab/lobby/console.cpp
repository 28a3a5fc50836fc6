#include "lab/lobby/console.h"

#include "comm/service/buddy_list.h"
#include "comm/service/http_download.h"
#include "comm/service/tag_field.h"
#include "gui/screens/online/kept_account.h"
#include "lab/lobby/visitor.h"

#include <charconv>
#include <map>
#include <ranges>
#include <termios.h>
#include <unistd.h>

namespace
{

// Lines from the terminal, without waiting for them.
class TypedLines
{
public:
    std::optional<std::string> next()
    {
        SocketWait wait{STDIN_FILENO};
        if (!m_ended && PLATFORM_waitForSockets({&wait, 1}, 0))
        {
            std::array<char, 1024> typed;
            const ssize_t count = read(STDIN_FILENO, typed.data(), typed.size());
            m_text.append(typed.data(), std::size_t(std::max<ssize_t>(count, 0)));
            m_ended = count <= 0;
        }
        const std::size_t end = m_text.find('\n');
        if (end == m_text.npos)
            return {};
        std::string line = m_text.substr(0, end);
        m_text.erase(0, end + 1);
        return line;
    }
    std::string wait()
    {
        for (;;)
        {
            if (const auto line = next())
                return *line;
            if (m_ended)
                return {};
            THREAD_sleep(10);
        }
    }
    bool hasEnded() const { return m_ended && m_text.find('\n') == m_text.npos; }

private:
    std::string m_text;
    bool m_ended = false;
};

// Asks for a password, which does not appear on the terminal.
std::string askPassword(TypedLines& typed, const char* question)
{
    std::printf("%s ", question);
    std::fflush(stdout);
    termios before{};
    const bool terminal = tcgetattr(STDIN_FILENO, &before) == 0;
    termios hidden = before;
    hidden.c_lflag &= ~tcflag_t(ECHO);
    if (terminal)
        tcsetattr(STDIN_FILENO, TCSAFLUSH, &hidden);
    const std::string password = typed.wait();
    if (terminal)
        tcsetattr(STDIN_FILENO, TCSAFLUSH, &before);
    std::printf("\n");
    return password;
}

// What others have typed must not control this terminal.
std::string harmless(std::string_view text)
{
    std::string shown;
    while (!text.empty())
    {
        const std::string_view before = text;
        const char32_t c = System::utf8Decode(text);
        const bool control = c < ' ' || (c >= 0x7F && c < 0xA0);
        shown += control ? std::string_view("?") : before.substr(0, before.size() - text.size());
    }
    return shown;
}

std::string field(std::string_view text, std::string_view tag)
{
    return harmless(TagFieldGetString(TagFieldFind(text, tag), 4096));
}

void showRooms(LobbyApi& lobby)
{
    for (const LobbyRoom* room : lobby.rooms().sorted().all())
        std::printf("  %-20s %d of %d%s\n", harmless(room->name).c_str(), room->people, room->places,
                    room->isOpen() ? "" : ", closed");
}

void showPeople(LobbyApi& lobby)
{
    std::printf("In %s:", harmless(lobby.roomName()).c_str());
    for (const LobbyUser* user : lobby.users().sorted().all())
        std::printf(" %s", harmless(user->name).c_str());
    std::printf("\n");
}

constexpr const char* kHelp = "Type a line to say it. /to NAME TEXT says it to one person, /rooms and "
                              "/people show lists, /room NAME goes "
                              "there.\n"
                              "/friend NAME and /block NAME change your lists, /forget NAME takes somebody "
                              "off both, /friends shows them.\n"
                              "/tell NAME TEXT also reaches somebody who is away. /news, /squads and /squads "
                              "NAME load them. /quit ends.\n";

// ---- Friends

using System::CommBuddyList;

std::string describe(const BuddyEntry& entry)
{
    const std::string name = harmless(entry.name);
    if (CommBuddyList::kindOf(entry) == CommBuddyList::Kind::blocked)
        return name + " is blocked";
    if (entry.show == 0)
        return name + " is away";
    return name + (entry.presence == "VORN:1"   ? " is in the lobby"
                   : entry.presence == "VORN:0" ? " is playing a match"
                                                : " is there");
}

class Friends
{
public:
    Friends()
    {
        m_list.onChat = [](std::string_view user, std::string_view, std::string_view body)
        { std::printf("%s tells you: %s\n", harmless(user).c_str(), harmless(body).c_str()); };
    }

    void update(const LobbyApi& lobby, const std::string& host, std::uint16_t port)
    {
        m_list.update();
        if (m_list.state() == CommBuddyList::State::loggedOut && !lobby.buddyKey().empty())
            m_list.logIn(
                host, port, lobby.persona(), lobby.buddyKey(),
                ServerKeys::ofOne(host + ':' + std::to_string(port), lobby.connection().serverKey()));
        if (m_list.state() == CommBuddyList::State::loggedIn && !std::exchange(m_isShown, true))
            m_list.showInLobby();
        if (m_list.takeRosterChanged())
            reportChanges();
        if (m_waits && m_list.addResult() != CommBuddyList::Answer::sent)
        {
            m_waits = false;
            if (m_list.addResult() == CommBuddyList::Answer::failed)
                std::printf("The lobby refuses. Is there somebody of that name?\n");
        }
    }

    void add(const std::string& name, CommBuddyList::Kind kind)
    {
        m_waits = m_list.add(name, kind);
        if (!m_waits)
            std::printf("%s is on your lists already, or this is no name.\n", name.c_str());
    }
    void forget(const std::string& name)
    {
        const BuddyEntry* const entry = m_list.find(name);
        if (!entry || !m_list.remove(name, CommBuddyList::kindOf(*entry)))
            std::printf("%s is on none of your lists.\n", name.c_str());
    }
    void tell(const std::string& name, const std::string& text)
    {
        if (!m_list.sendChat(name, "", text))
            std::printf("This was not sent: a message has 63 letters at most.\n");
    }
    void show()
    {
        for (const BuddyEntry* entry : m_list.roster())
            std::printf("  %s\n", describe(*entry).c_str());
    }

private:
    void reportChanges()
    {
        std::map<std::string, std::string> now;
        for (const BuddyEntry* entry : m_list.roster())
            now[entry->name] = describe(*entry);
        for (const auto& [name, text] : now)
            if (const auto before = m_reported.find(name);
                before == m_reported.end() || before->second != text)
                std::printf("%s.\n", text.c_str());
        m_reported = std::move(now);
    }

    CommBuddyList m_list;
    bool m_isShown = false, m_waits = false;
    std::map<std::string, std::string> m_reported; // what was printed of each
};

// ---- News and squads

class Downloads
{
public:
    void showNews(LobbyApi& lobby)
    {
        ask(lobby, 1,
            [this, &lobby](std::string_view text)
            {
                constexpr const char* kLanguage = "en";
                start(lobby, TagFieldGetString(TagFieldFind(text, "URL"), 256) + kLanguage, true);
            });
    }
    // Lists them, or loads the one of that name.
    void showSquads(LobbyApi& lobby, const std::string& wanted)
    {
        ask(lobby, 2,
            [this, &lobby, wanted](std::string_view text)
            {
                if (text.empty())
                    std::printf("The lobby offers no squads.\n");
                while (!text.empty())
                {
                    const std::string_view line = text.substr(0, text.find('\n'));
                    const auto value = [&](const char* tag)
                    { return TagFieldGetString(TagFieldFind(line, tag), 256); };
                    if (wanted.empty())
                        std::printf("  %s of %s\n", harmless(value("NAME")).c_str(),
                                    harmless(value("VERSION")).c_str());
                    else if (value("NAME") == wanted)
                        start(lobby, value("URL"), false);
                    text.remove_prefix(std::min(line.size() + 1, text.size()));
                }
            });
    }
    void update()
    {
        if (!m_download)
            return;
        if (m_download->poll() == HttpDownload::State::failed)
            std::printf("The download has failed.\n");
        else if (!m_download->isComplete())
            return;
        else if (m_isText)
            for (const auto line : std::views::split(m_download->body(), '\n'))
                std::printf("%s\n", harmless({line.begin(), line.end()}).c_str());
        else
            std::printf("%zu bytes have arrived.\n", m_download->body().size());
        m_download.reset();
    }

private:
    static void ask(LobbyApi& lobby, int kind, std::function<void(std::string_view)> take)
    {
        lobby.request(LobbyCommand::kNews, "NAME=" + std::to_string(kind) + "\n",
                      [take = std::move(take)](const LobbyApi::Event& event) { take(event.text); });
    }
    void start(const LobbyApi& lobby, const std::string& url, bool isText)
    {
        m_isText = isText;
        const SocketAddress server = lobby.connection().serverAddress();
        m_download = HttpDownload::start(resolveLobbyUrl(url, server), server.host);
    }

    std::unique_ptr<HttpDownload> m_download;
    bool m_isText = false;
};

struct Visit
{
    Lab::Visitor visitor;
    Friends friends;
    Downloads downloads;
};

// Returns false when the visit is to end.
bool obey(Visit& visit, const std::string& line)
{
    Lab::Visitor& visitor = visit.visitor;
    const std::size_t blank = std::min(line.find(' '), line.size());
    const std::string command = line.substr(0, blank), rest = line.substr(std::min(blank + 1, line.size()));
    const std::size_t end = std::min(rest.find(' '), rest.size());
    const std::string name = rest.substr(0, end), text = rest.substr(std::min(end + 1, rest.size()));
    if (command == "/quit")
        return false;
    if (command == "/rooms")
        showRooms(visitor.lobby());
    else if (command == "/people")
        showPeople(visitor.lobby());
    else if (command == "/room")
        visitor.move(rest);
    else if (command == "/to" && !text.empty())
        visitor.say(text, name);
    else if (command == "/friends")
        visit.friends.show();
    else if (command == "/friend" && !name.empty())
        visit.friends.add(name, CommBuddyList::Kind::isFriend);
    else if (command == "/block" && !name.empty())
        visit.friends.add(name, CommBuddyList::Kind::blocked);
    else if (command == "/forget" && !name.empty())
        visit.friends.forget(name);
    else if (command == "/tell" && !text.empty())
        visit.friends.tell(name, text);
    else if (command == "/news")
        visit.downloads.showNews(visitor.lobby());
    else if (command == "/squads")
        visit.downloads.showSquads(visitor.lobby(), name);
    else if (line.starts_with('/'))
        std::printf("%s", kHelp);
    else if (!line.empty())
        visitor.say(line);
    return true;
}

// Tells what happens, from now on.
void report(Lab::Visitor& visitor)
{
    visitor.lobby().onChat = [](const LobbyApi::Event& event)
    {
        if (!(event.status & LobbyFlag::kOwn)) // one's own line stands on the terminal
            std::printf("%s%s: %s\n", field(event.text, "N").c_str(),
                        event.code == LobbyNotice::kPrivate ? " (only to you)" : "",
                        field(event.text, "T").c_str());
    };
    visitor.lobby().onMessage = [&visitor, room = 0](const LobbyApi::Event& event) mutable
    {
        LobbyApi& lobby = visitor.lobby();
        if (room != lobby.roomId())
        {
            room = lobby.roomId();
            std::printf("You are in %s.\n", harmless(lobby.roomName()).c_str());
        }
        if (event.code != LobbyEvent::kUser)
            return;
        const LobbyUser* const known = lobby.users().find(TagFieldGetInt(TagFieldFind(event.text, "I")));
        const bool gone = !TagFieldFind(event.text, "N");
        if (gone && known)
            std::printf("%s goes.\n", harmless(known->name).c_str());
        else if (!gone && !known && !(TagFieldGetFlags(TagFieldFind(event.text, "F")) & LobbyFlag::kOwn))
            std::printf("%s is here.\n", field(event.text, "N").c_str());
    };
}

// "host" or "host:port"
std::pair<std::string, std::uint16_t> splitServer(const std::string& server)
{
    const std::size_t colon = std::min(server.rfind(':'), server.size());
    std::uint16_t port = kLobbyPort;
    if (colon < server.size())
        std::from_chars(server.data() + colon + 1, server.data() + server.size(), port);
    return {server.substr(0, colon), port};
}

// Lets the visitor in. A name without an account gets one if the password is typed again. Returns false, and
// says why, if the lobby stays closed.
bool enter(Lab::Visitor& visitor, const Lab::ConsoleVisit& visit, const std::string& password,
           TypedLines& typed)
{
    constexpr NetTick kMostTime = 15'000;
    const auto [host, port] = splitServer(visit.server);
    bool acceptsNewKey = visit.acceptNewKey;
    visitor.enter(host, port, false);
    for (NetTick start = NetNow(); !visitor.isInRoom(); THREAD_sleep(10))
    {
        visitor.update();
        if (const std::string& down = visitor.lobby().downText(); !down.empty())
            return std::printf("%s\n", harmless(down).c_str()) < 0;
        const TagCode problem = NetNow() - start > kMostTime ? LobbyApi::kTimeOut : visitor.problem();
        if (!problem)
            continue;
        if (problem == LobbyApi::kWrongKey && std::exchange(acceptsNewKey, false))
        {
            const TagConn& connection = visitor.lobby().connection();
            ACCOUNT_trustKey(connection.serverName(), connection.serverKey());
            visitor.enter(host, port, false);
            continue;
        }
        std::printf("%s\n", Lab::describeLobbyProblem(problem).c_str());
        if (problem == LobbyApi::kWrongKey)
            std::printf("Nothing was sent. Ask its owner whether its key is now %s; if so, start again with "
                        "--new-key.\n",
                        visitor.lobby().connection().serverKey().c_str());
        if (problem != LobbyError::kNoSuchAccount ||
            askPassword(typed, "Type the password again to make one, or nothing:") != password)
            return false;
        visitor.enter(host, port, true);
        start = NetNow();
    }
    std::printf("The lobby's key is %s.\n%s", visitor.lobby().connection().serverKey().c_str(), kHelp);
    return true;
}

} // namespace

int Lab::visitLobby(const ConsoleVisit& visit)
{
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    ServerKeys keys = ServerKeys::ofPlayer();
    TypedLines typed;
    const std::string password = askPassword(typed, "Password:");
    const auto [host, port] = splitServer(visit.server);
    Visit present{.visitor{visit.name, password, keys}};
    Visitor& visitor = present.visitor;
    report(visitor);
    if (!enter(visitor, visit, password, typed))
        return 1;
    for (; !typed.hasEnded(); THREAD_sleep(10))
    {
        visitor.update();
        present.friends.update(visitor.lobby(), host, port);
        present.downloads.update();
        if (const TagCode problem = visitor.problem())
            std::printf("%s\n", describeLobbyProblem(problem).c_str());
        visitor.clearProblem();
        if (visitor.lobby().state() == LobbyApi::State::ended)
            return 1;
        while (const auto line = typed.next())
            if (!obey(present, *line))
                return 0;
    }
    return 0;
}
