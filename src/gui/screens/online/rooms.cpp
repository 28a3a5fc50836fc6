// The lobby's rooms, the people in them, and what they say to each other.

#include "comm/net_version.h"
#include "db/texts.h"
#include "gui/screens/network/chat.h"
#include "gui/screens/network/session.h"
#include "gui/screens/online/front_end_state.h"
#include "gui/screens/online/lobby_state.h"
#include "shell/requests/handlers.h"
#include "system/print.h"
#include "system/settings.h"

namespace GUI
{
namespace
{

using namespace Comm;

// The names of rooms begin with their channel, from "1", a digit for the kind and "_".
constexpr int kChannels = 5;
constexpr std::size_t kPrefix = 3;
constexpr char kLobbysOwn = '0'; // the kind of rooms whose names are translated

bool s_requestFailed = false; // to enter or leave a room

struct RoomName
{
    int channel = -1; // from 0
    char kind = 0;
    std::string_view shown;
};

RoomName splitName(std::string_view name)
{
    if (name.size() < kPrefix || name[0] < '1' || name[0] >= '1' + kChannels)
        return {};
    return {name[0] - '1', name[1], name.substr(kPrefix)};
}

// "North_2" becomes "North 2" in the player's language.
std::string localize(const RoomName& name)
{
    constexpr struct
    {
        std::string_view base;
        TextId text;
    } kNames[] = {{"North", TextId{9747}},
                  {"South", TextId{9748}},
                  {"East", TextId{9749}},
                  {"West", TextId{9750}},
                  {"User", TextId{10566}}};
    if (name.kind != kLobbysOwn)
        return std::string(name.shown);
    const std::size_t end = name.shown.find_last_not_of("0123456789") + 1;
    const std::string_view number = name.shown.substr(end);
    std::string_view base = name.shown.substr(0, end);
    if (!number.empty() && base.ends_with('_'))
        base.remove_suffix(1);
    const auto found = std::ranges::find(kNames, base, &std::remove_cvref_t<decltype(kNames[0])>::base);
    std::string text =
        found == std::end(kNames) ? std::string(base) : std::string(DB::GetLocalizedText(found->text));
    return number.empty() ? text : text + ' ' + std::string(number);
}

std::string serverNameOf(const FeArgs& arguments, std::string_view separator = "_")
{
    return std::string(FEARGS_getText(arguments, "channel"))
        .append(FEARGS_getText(arguments, "room_type"))
        .append(separator)
        .append(FEARGS_getText(arguments, "room_name"));
}

void createRoom(const FeArgs& arguments)
{
    CommLobby::Get().CreateRoom({.name = "51_" + std::string(FEARGS_getText(arguments, "room_name")),
                                 .password = std::string(FEARGS_getText(arguments, "room_password"))},
                                kOnlinePatience);
}

void move(const std::string& room, const std::string& password, const char* failure)
{
    s_requestFailed = !CommLobby::Get().MoveToRoom(room, password, kOnlinePatience);
    if (s_requestFailed)
        PRINT_message("%s", failure);
}

void enterRoom(const FeArgs& arguments)
{
    move(serverNameOf(arguments), std::string(FEARGS_getText(arguments, "room_password")),
         "Could not Enter Room\n");
}

void leaveRoom(const FeArgs&)
{
    if (QvMessenger* const messenger = QvMessenger::Find())
        messenger->ReleaseChallenge();
    move({}, {}, "Could not Leave Room\n");
}

// ---- Lists

FeReply answerChannels(const FeArgs&)
{
    if (onlineStage != OnlineStage::idle)
        return {};
    std::array<int, kChannels> counts{};
    FeReply reply;
    for (const LobbyRoom* room : CommLobby::Get().Rooms())
    {
        const RoomName name = splitName(room->name);
        if (name.channel < 0)
            continue;
        const std::string prefix = "ch" + std::to_string(name.channel) + "roomname";
        FEREPLY_addIndexedString(reply, prefix, counts[name.channel]++, room->name);
    }
    for (int channel = 0; channel < kChannels; ++channel)
        FEREPLY_addInt(reply, "ch" + std::to_string(channel) + "numrooms", counts[channel]);
    FEREPLY_addInt(reply, "done", 1);
    return reply;
}

// Without a channel, the rooms of all of them.
FeReply answerRooms(const FeArgs& arguments)
{
    const int wanted = FEARGS_getInt(arguments, "channel") - 1;
    const std::string current = CommLobby::Get().CurrentRoom();
    int count = 0, own = 0;
    FeReply reply;
    for (const LobbyRoom* room : CommLobby::Get().Rooms())
    {
        const RoomName name = splitName(room->name);
        if (name.channel < 0 || (wanted >= 0 && name.channel != wanted))
            continue;
        ++count;
        FEREPLY_addIndexedInt(reply, "room_type", count, name.kind - '0');
        FEREPLY_addIndexedString(reply, "room_name", count, name.shown);
        FEREPLY_addIndexedString(reply, "room_name_loc", count, localize(name));
        FEREPLY_addIndexedInt(reply, "room_channel", count, name.channel + 1);
        FEREPLY_addIndexedInt(reply, "room_people", count, room->people);
        FEREPLY_addIndexedBool(reply, "room_closed", count, !room->isOpen());
        if (room->name == current)
            own = count;
    }
    FEREPLY_addInt(reply, "room_num", count);
    FEREPLY_addInt(reply, "room_own", own);
    FEREPLY_addInt(reply, "custom_room_num", 0);
    return reply;
}

int countPeopleIn(const std::string& room)
{
    CommLobby& lobby = CommLobby::Get();
    if (room != lobby.CurrentRoom())
        lobby.PeekRoom(room);
    return int(lobby.Users().size());
}

FeReply answerCount(const FeArgs& arguments)
{
    return FEREPLY_withInt("user_num", countPeopleIn(serverNameOf(arguments)));
}

FeReply answerCountByName(const FeArgs& arguments)
{
    if (onlineStage != OnlineStage::idle)
        return {};
    FeReply reply =
        FEREPLY_withInt("num_users", countPeopleIn(std::string(FEARGS_getText(arguments, "room"))));
    FEREPLY_addInt(reply, "done", 1);
    return reply;
}

struct Person
{
    std::string name;
    int ping = 0;
    const LobbyUser* user;
};

// A game of another version can't be played with.
bool canPlayWith(const LobbyUser& user)
{
    return user.extra.empty() || user.extra == COMM_getNetVersion();
}

LobbyUserRecord recordOf(const LobbyUser& user)
{
    LobbyUserRecord record;
    record.readFigures(user.statistics);
    return record;
}

int pingOf(const LobbyUser& user)
{
    constexpr int kUnknown = 1000;
    int ping = 0;
    bool isKnown = false;
    for (const char c : user.ping)
        if (c >= '0' && c <= '9')
        {
            ping = std::min(ping * 10 + (c - '0'), kUnknown);
            isKnown = true;
        }
    return isKnown ? ping : kUnknown;
}

// The nearest people first. The player himself stands where he wants to.
FeReply answerPeople(const FeArgs& arguments)
{
    std::vector<Person> people;
    for (const LobbyUser* user : CommLobby::Get().Users())
    {
        constexpr std::size_t kLongestName = 20;
        people.push_back({user->name.substr(0, kLongestName), pingOf(*user), user});
    }
    std::ranges::sort(people, [](const Person& a, const Person& b)
                      { return a.ping != b.ping ? a.ping < b.ping : a.name < b.name; });
    const auto own = std::ranges::find(people, FEARGS_getText(arguments, "userName"), &Person::name);
    const int count = int(people.size()), wanted = FEARGS_getInt(arguments, "userPosition");
    const int place = own == people.end() ? -1 : wanted > count ? count + 1 : wanted;
    FeReply reply;
    const auto add = [&](int number, const Person& person)
    {
        FEREPLY_addIndexedString(reply, "userName", number, person.name);
        FEREPLY_addIndexedInt(reply, "userPing", number, person.ping);
        const LobbyUserRecord record = recordOf(*person.user);
        const auto figure = [&](LobbyFigure which) { return std::to_string(record.figure(which)); };
        FEREPLY_addIndexedInt(reply, "userRank", number, person.user->rank);
        FEREPLY_addIndexedString(reply, "userRecord", number,
                                 figure(LobbyFigure::wins) + '-' + figure(LobbyFigure::draws) + '-' +
                                     figure(LobbyFigure::losses));
        FEREPLY_addIndexedBool(reply, "userCanPlay", number, canPlayWith(*person.user));
    };
    int number = 1;
    for (auto person = people.begin(); person != people.end(); ++person)
    {
        if (person == own)
            continue;
        if (number == place)
            ++number;
        add(number++, *person);
    }
    if (own != people.end())
        add(place, *own);
    FEREPLY_addInt(reply, "userPing0", 0);
    FEREPLY_addInt(reply, "totalUsers", count + 1);
    FEREPLY_addInt(reply, "done", 1);
    return reply;
}

FeReply answerRecord(const FeArgs& arguments)
{
    CommLobby& lobby = CommLobby::Get();
    const int index = lobby.FindUser(FEARGS_getText(arguments, "userName"));
    FeReply reply;
    if (index >= 0)
    {
        const LobbyUser& user = *lobby.Users()[index];
        FEREPLY_addString(reply, "userName", user.name);
        ONLINE_addRecord(reply, recordOf(user), user.rank);
        FEREPLY_addBool(reply, "userCanPlay", canPlayWith(user));
    }
    FEREPLY_addInt(reply, "done", 1);
    return reply;
}

// ---- Chat

bool isStatusLine(std::string_view text)
{
    constexpr std::string_view kWhole[] = {"has entered the room",
                                           "has created the room",
                                           "has left the room",
                                           "has disconnected from server",
                                           "is now the room host",
                                           "is now the assistant room host",
                                           "Disconnected due to inactivity",
                                           "Maximum connection time exceeded"};
    constexpr std::string_view kBeginnings[] = {"You have been kicked out of the room by ",
                                                "has been kicked out of the room by "};
    const auto isSame = [](std::string_view a, std::string_view b)
    { return std::ranges::equal(a, b, {}, System::lowerCase, System::lowerCase); };
    if (VAR_getint("SERVER_STATUS_MESSAGES"))
        return false;
    return std::ranges::any_of(kWhole, [&](std::string_view whole) { return isSame(text, whole); }) ||
           std::ranges::any_of(kBeginnings,
                               [&](std::string_view beginning)
                               {
                                   return isSame(text.substr(0, beginning.size()), beginning) &&
                                          text.substr(beginning.size()).find(' ') == text.npos;
                               });
}

bool isFromBlocked(const LobbyLine& line)
{
    return std::ranges::any_of(ONLINE_roster(),
                               [&](const RosterUser& user) {
                                   return user.kind == RosterUser::Kind::blocked && user.name == line.sender;
                               });
}

// Also shows the line in the open chat, unless the player has blocked its sender.
FeReply answerLine(const FeArgs&)
{
    constexpr std::size_t kLongestSender = 20, kLongestText = 63;
    const std::optional<LobbyLine> line = CommLobby::Get().TakeMessage();
    const bool isShown = line && !isStatusLine(line->text);
    FeReply reply;
    if (isShown)
    {
        FEREPLY_addIndexedString(reply, "userName", 1,
                                 TagFieldGetString({}, kLongestSender + 1, line->sender));
        FEREPLY_addPlainText(reply, "message1", TagFieldGetString({}, kLongestText + 1, line->text));
        if (!isFromBlocked(*line))
            CHAT_show({line->sender, line->text});
    }
    FEREPLY_addInt(reply, "messagesTotal", isShown);
    FEREPLY_addInt(reply, "done", 1);
    return reply;
}

void say(const FeArgs& arguments)
{
    CommLobby::Get().SendMessage(std::string(FEARGS_getText(arguments, "chat")),
                                 std::string(FEARGS_getText(arguments, "userName")));
}

// For those who have no keyboard. "say=3" says the third of them.
FeReply answerQuickMessages(const FeArgs& arguments)
{
    CommLobby& lobby = CommLobby::Get();
    if (const int chosen = FEARGS_getInt(arguments, "say"); chosen > 0 && chosen <= CommLobby::kQuickMessages)
        lobby.SendMessage(lobby.QuickMessage(chosen - 1));
    FeReply reply;
    for (int i = 0; i < CommLobby::kQuickMessages; ++i)
        FEREPLY_addPlainText(reply, "quick" + std::to_string(i + 1), lobby.QuickMessage(i));
    return reply;
}

// ---- What has become of a request

FeReply answerCreated(const FeArgs&)
{
    switch (CommLobby::Get().CreateRoomPoll())
    {
    case CreateRoomResult::none:
    case CreateRoomResult::pending:
        return {};
    case CreateRoomResult::done:
        return ONLINE_replyDone("status_create_room", "1");
    case CreateRoomResult::failed:
        return ONLINE_replyError("Error_GenericErrorP154");
    case CreateRoomResult::forbiddenName:
        return ONLINE_replyError("Error_InvalideNameP127");
    case CreateRoomResult::full:
        return ONLINE_replyError("Error_RoomFull");
    case CreateRoomResult::taken:
        return ONLINE_replyError("Error_RoomNameExistsP75f");
    case CreateRoomResult::timedOut:
        return ONLINE_replyTimeout();
    case CreateRoomResult::disconnected:
        return ONLINE_replyError("Error_ServerDisconnectP145");
    }
    return {};
}

FeReply answerMoved(const char* name, const char* notSent)
{
    if (s_requestFailed)
        return ONLINE_replyError(notSent);
    switch (CommLobby::Get().MoveToRoomPoll())
    {
    case MoveResult::none:
    case MoveResult::pending:
        return {};
    case MoveResult::done:
        return ONLINE_replyDone(name, "1");
    case MoveResult::wrongPassword:
        return ONLINE_replyError("Error_IncorrectPassword");
    case MoveResult::full:
        return ONLINE_replyError("Error_RoomFull");
    case MoveResult::failed:
        return ONLINE_replyError("Error_GenericErrorP154");
    case MoveResult::timedOut:
        return ONLINE_replyTimeout();
    case MoveResult::disconnected:
        return ONLINE_replyError("Error_ServerDisconnectP145");
    }
    return {};
}

const CommandHandler kCreate("game_ol_lobby_create_room", createRoom);
const CommandHandler kEnter("game_ol_lobby_enter_room", enterRoom);
const CommandHandler kLeave("game_ol_lobby_leave_room", leaveRoom);
const CommandHandler kSay("data_ol_lobby_game_chat", say);
const DataHandler kChannelList("data_ol_lobby", answerChannels);
const DataHandler kRooms("data_ol_lobby_rooms", answerRooms);
const DataHandler kCount("data_ol_lobby_user_num", answerCount);
const DataHandler kCountByName("data_ol_room_num_users", answerCountByName);
const DataHandler kPeople("data_ol_lobby_user_list", answerPeople);
const DataHandler kRecord("data_ol_lobby_user_stat", answerRecord);
const DataHandler kLine("data_ol_lobby_messages", answerLine);
const DataHandler kQuick("data_ol_quick_messages", answerQuickMessages);
const DataHandler kCreated("data_ol_lobby_create_room", answerCreated);
const DataHandler kEntered("data_ol_lobby_enter_room", [](const FeArgs&)
                           { return answerMoved("status_lobby_enter_room", "Error_GenericErrorP154"); });
const DataHandler kLeft("data_ol_lobby_leave_room", [](const FeArgs&)
                        { return answerMoved("status_lobby_leave_room", "Error_ServerDisconnectP145"); });

} // namespace
} // namespace GUI
