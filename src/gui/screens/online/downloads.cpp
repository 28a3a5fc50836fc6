// What a lobby's owner offers beside matches: news, squads to download, and the rules of the house.

#include "comm/lobby/connection_check.h"
#include "comm/service/http_download.h"
#include "db/database.h"
#include "db/select.h"
#include "file/files.h"
#include "gui/screens/online/front_end_state.h"
#include "gui/screens/online/lobby_state.h"
#include "save/squads.h"
#include "shell/requests/handlers.h"
#include "system/print.h"
#include "system/settings.h"
#include "system/timer.h"

#include <map>
#include <set>

namespace GUI
{
namespace
{

using namespace Comm;
using News = System::CommLobbyNews;

constexpr int kStall = 1500; // ticks without progress

std::uint32_t inTicks(int ticks)
{
    return TIMER_getticks() + std::uint32_t(ticks);
}

std::unique_ptr<HttpDownload> s_download; // of squads or news: a screen shows one of them

std::unique_ptr<HttpDownload> startDownload(const std::string& url)
{
    const SocketAddress lobby = CommLobby::Get().ServerAddress();
    return HttpDownload::start(resolveLobbyUrl(url, lobby), lobby.host);
}

// ---- Squads

std::uint32_t s_listSince = 0;

FeReply listSquads()
{
    const News& rosters = *CommLobby::Get().News(News::Kind::rosters);
    FeReply reply;
    FEREPLY_addInt(reply, "roster_num", rosters.LineCount());
    for (int line = 0; line < rosters.LineCount(); ++line)
    {
        const std::string name = rosters.LineName(line), date = rosters.LineVersion(line);
        PRINT_message("roster_name <%d> : name '%s' date '%s' URL = '%s'\n", line + 1, name.c_str(),
                      date.c_str(), rosters.LineUrl(line).c_str());
        FEREPLY_addPlainText(reply, "roster_name" + std::to_string(line + 1), name);
        FEREPLY_addPlainText(reply, "roster_date" + std::to_string(line + 1), date);
    }
    FEREPLY_addInt(reply, "data_ol_roster", 1);
    FEREPLY_addInt(reply, "done", 1);
    return reply;
}

FeReply answerSquadList(const FeArgs&)
{
    constexpr int kShortestWait = 2 * TIMER_getfrequency();
    CommLobby& lobby = CommLobby::Get();
    if (onlineStage == OnlineStage::idle)
    {
        lobby.RequestRosters(kOnlinePatience);
        s_listSince = TIMER_getticks();
        onlineStage = OnlineStage::waiting;
        return {};
    }
    const NewsState state = lobby.RostersPoll();
    if (state == NewsState::pending ||
        (state == NewsState::arrived && int(TIMER_getticks() - s_listSince) <= kShortestWait))
        return {};
    onlineStage = OnlineStage::idle;
    switch (state)
    {
    case NewsState::arrived:
        return listSquads();
    case NewsState::timedOut:
        return ONLINE_replyTimeout();
    case NewsState::failed:
        return ONLINE_replyError("Error_GenericErrorP154");
    case NewsState::disconnected:
        return ONLINE_replyError("Error_ServerDisconnectP145");
    default:
        return {};
    }
}

// Whether every link joins a player and a team that there are, nobody plays for two sides, and no side has
// too few or too many players.
bool areSquadsComplete(const DB::Table& links)
{
    constexpr int kFewest = 16, kMost = 42;
    const std::size_t teamColumn = links.GetColumn("teamid"), playerColumn = links.GetColumn("playerid");
    std::map<int, int> sizes;
    const DB::RowSet1 teams = DB::Select(DB::Selection::AllRows("teams"));
    for (std::size_t row = 0; row < teams.Count(); ++row)
        sizes[teams.GetIntByName(row, "teamid")] = 0;
    std::set<int> free;
    const DB::RowSet1 people = DB::Select(DB::Selection::AllRows("players"));
    for (std::size_t row = 0; row < people.Count(); ++row)
        free.insert(people.GetIntByName(row, "playerid"));
    for (std::uint32_t row = 0; row < links.Count(); ++row)
    {
        const auto size = sizes.find(links.ReadIntColumn(row, teamColumn));
        if (size == sizes.end() || free.erase(links.ReadIntColumn(row, playerColumn)) == 0)
            return false;
        ++size->second;
    }
    return std::ranges::all_of(sizes, [](const auto& size)
                               { return size.second >= kFewest && size.second <= kMost; });
}

// They become the player's own, as if he had made all these transfers himself. Meanwhile the lobby plays with
// the game's squads.
bool installSquads(std::string_view body)
{
    constexpr const char* kSource = "the lobby's squads";
    const auto blob = std::as_bytes(std::span(body));
    DB::Table& links = DB::OpenTable("teamplayerlinks");
    DB::Table trial = links.Copy();
    if (!trial.LoadBlob(blob, kSource) || !areSquadsComplete(trial))
    {
        PRINT_message("data_81_60_status - %s don't fit this game\n", kSource);
        return false;
    }
    Quor::BringBackSquads();
    links.LoadBlob(blob, kSource);
    Quor::MarkSquadsChanged();
    Quor::KeepSquads();
    DB::ResetAllTables();
    return true;
}

enum class SquadStatus // as the scripts know it
{
    installed = 1,
    failed = 2,
    noNetwork = 3, // this machine has none
    timedOut = 4   // or not begun
};

std::uint32_t s_answerDeadline = 0, s_stallDeadline = 0;
int s_lastPercent = 0;

FeReply endSquads(SquadStatus status)
{
    s_download.reset();
    onlineStage = OnlineStage::idle;
    return FEREPLY_withInt("status_81_60", int(status));
}

FeReply answerSquadDownload(const FeArgs& arguments)
{
    if (onlineStage == OnlineStage::idle)
    {
        const News* const rosters = CommLobby::Get().News(News::Kind::rosters);
        const int index = FEARGS_getInt(arguments, "index");
        if (rosters && index >= 0 && index < rosters->LineCount())
            s_download = startDownload(rosters->LineUrl(index));
        if (!s_download)
            return FEREPLY_withInt("status_81_60", int(SquadStatus::timedOut));
        onlineStage = OnlineStage::waiting;
        s_answerDeadline = inTicks(kOnlinePatience);
        s_stallDeadline = inTicks(kStall);
        s_lastPercent = 0;
        return {};
    }
    const HttpDownload::State state = s_download ? s_download->poll() : HttpDownload::State::failed;
    if (state == HttpDownload::State::failed)
        return endSquads(SquadStatus::failed);
    const int percent = s_download->percent();
    if (percent > s_lastPercent)
    {
        s_lastPercent = percent;
        s_stallDeadline = inTicks(kStall);
    }
    if (s_download->isComplete())
        return endSquads(installSquads(s_download->body()) ? SquadStatus::installed : SquadStatus::failed);
    if (ONLINE_isPast(state == HttpDownload::State::waiting ? s_answerDeadline : s_stallDeadline))
        return endSquads(ConnectionCheck::hasDeviceFault() ? SquadStatus::noNetwork : SquadStatus::timedOut);
    FeReply reply;
    FEREPLY_addString(reply, "rosterPercent", std::to_string(percent) + " %");
    return reply;
}

void cancelSquads(const FeArgs&)
{
    s_download.reset();
    onlineStage = OnlineStage::idle;
}

// ---- News

enum class NewsStage
{
    idle,
    locating,
    downloading
};
NewsStage s_newsStage = NewsStage::idle;
std::uint32_t s_waitingDeadline = 0, s_receivingDeadline = 0;

FeReply endNews(FeReply reply)
{
    s_newsStage = NewsStage::idle;
    s_download.reset();
    return reply;
}

// The lobby tells where the news are, in the player's language if there are any.
FeReply locateNews(News& news)
{
    switch (news.Poll())
    {
    case NewsState::pending:
        return {};
    case NewsState::arrived:
    {
        constexpr std::size_t kLongestUrl = 255;
        constexpr int kAnswerTicks = 1000, kWholeTicks = 6000;
        s_download = startDownload(TagFieldGetString(TagFieldFind(news.Text(), "URL"), kLongestUrl + 1) +
                                   CommLobby::Get().LanguageSuffix());
        if (!s_download)
            return endNews(ONLINE_replyError("Error_GenericErrorP154"));
        s_newsStage = NewsStage::downloading;
        s_waitingDeadline = inTicks(kAnswerTicks);
        s_receivingDeadline = inTicks(kWholeTicks);
        return {};
    }
    case NewsState::timedOut:
        return endNews(ONLINE_replyTimeout());
    case NewsState::failed:
        return endNews(ONLINE_replyError("Error_GenericErrorP154"));
    default:
        return endNews(ONLINE_replyError("Error_ServerDisconnectP145"));
    }
}

FeReply downloadNews()
{
    const HttpDownload::State state = s_download ? s_download->poll() : HttpDownload::State::failed;
    if (state == HttpDownload::State::failed)
        return endNews(ONLINE_replyError("Error_GenericErrorP154"));
    if (s_download->isComplete())
    {
        FeReply reply;
        FEREPLY_addPlainText(reply, "theServerNews", s_download->body());
        FEREPLY_addInt(reply, "done", 1);
        FEREPLY_addInt(reply, "data_ol_server_news", 1);
        return endNews(std::move(reply));
    }
    const bool isLate =
        ONLINE_isPast(state == HttpDownload::State::waiting ? s_waitingDeadline : s_receivingDeadline);
    return isLate ? endNews(ONLINE_replyTimeout()) : FeReply();
}

FeReply answerNews(const FeArgs&)
{
    CommLobby& lobby = CommLobby::Get();
    News* const news =
        lobby.ConnectionPoll() == LobbyConnection::connected ? lobby.News(News::Kind::news) : nullptr;
    if (!news)
        return endNews(ONLINE_replyError("Error_ServerDisconnectP145"));
    if (s_newsStage == NewsStage::idle)
    {
        news->Request(kOnlinePatience);
        s_newsStage = NewsStage::locating;
    }
    return s_newsStage == NewsStage::locating ? locateNews(*news) : downloadNews();
}

void beginNews(const FeArgs&)
{
    endNews({});
    onlineStage = OnlineStage::waiting;
}

// ---- The rules of the house: a text file of the game, behind the three bytes that mark it as UTF-8

FeReply answerRules(const FeArgs& arguments)
{
    constexpr std::size_t kMark = 3;
    const std::string_view name = FEARGS_getText(arguments, "filename");
    FeReply reply;
    // Only a plain name: the movies of this game give no other.
    if (name.empty() || name.find_first_of("/\\|") != name.npos)
        return reply;
    const std::string path = VAR_format("FE_DIR").append(name);
    PRINT_message("loadTOS - trying to load %s\n", path.c_str());
    const std::optional<std::string> text = FILE_exists(path) ? FILE_readtext(path) : std::nullopt;
    if (!text)
        return reply;
    PRINT_message("Found the data - loading\n");
    FEREPLY_addPlainText(reply, "TOStext", std::string_view(*text).substr(std::min(kMark, text->size())));
    return reply;
}

const DataHandler kSquadList("data_ol_roster", answerSquadList);
const DataHandler kSquadDownload("data_81_60_status", answerSquadDownload);
const CommandHandler kCancelSquads("CancelRosterDownload", cancelSquads);
const CommandHandler kSquadScreen("game_ol_roster", [](const FeArgs&) {}); // the list is asked for by itself
const CommandHandler kBeginNews("game_ol_server_news", beginNews);
const DataHandler kNews("data_ol_server_news", answerNews);
const DataHandler kRules("loadTOS", answerRules);

} // namespace
} // namespace GUI
