// Friends, blocked people, messages and the search for somebody.

#include "db/texts.h"
#include "gui/screens/online/front_end_state.h"
#include "gui/screens/online/lobby_state.h"
#include "shell/requests/handlers.h"
#include "system/print.h"

namespace GUI
{
namespace
{

using namespace Comm;
using Buddies = System::CommBuddyList;
using ChallengeState = CommLobbyChallenge::State;

// ---- Commands

template<Buddies::Kind kind>
void addUser(const FeArgs& arguments)
{
    if (Buddies* const buddies = ONLINE_buddies())
        buddies->add(FEARGS_getText(arguments, "user_name"), kind);
}

void blockUser(const FeArgs& arguments)
{
    addUser<Buddies::Kind::blocked>(arguments);
    QvMessenger& messenger = QvMessenger::Get();
    const CommLobbyChallenge* const challenge = messenger.GetChallenge();
    if (challenge && KeyTableEqual()(challenge->Challenger(), FEARGS_getText(arguments, "user_name")))
        messenger.ReleaseChallenge(); // which refuses it
}

template<Buddies::Kind kind>
void removeUser(const FeArgs& arguments)
{
    if (Buddies* const buddies = ONLINE_buddies())
        buddies->remove(FEARGS_getText(arguments, "user_name"), kind);
}

void sendMessage(const FeArgs& arguments)
{
    if (Buddies* const buddies = ONLINE_buddies())
        buddies->sendChat(FEARGS_getText(arguments, "user_name"), "",
                          FEARGS_getText(arguments, "message_text"));
}

void findUser(const FeArgs& arguments)
{
    CommLobby::Get().SearchUser(std::string(FEARGS_getText(arguments, "user_name")),
                                CommLobby::SearchKind::known, kOnlinePatience);
}

void reportUser(const FeArgs& arguments)
{
    CommLobby::Get().ReportUser(std::string(FEARGS_getText(arguments, "name")));
    onlineStage = OnlineStage::idle;
}

// ---- What has become of a request

FeReply answerResult(const char* name, Buddies::Answer (Buddies::*result)() const)
{
    const Buddies* const buddies = ONLINE_buddies();
    switch (buddies ? (buddies->*result)() : Buddies::Answer::none)
    {
    case Buddies::Answer::sent:
        return {};
    case Buddies::Answer::done:
        return ONLINE_replyDone(name, "1");
    case Buddies::Answer::none:
    case Buddies::Answer::failed:
        return ONLINE_replyDone(name, "0");
    }
    return {};
}

FeReply answerSearch(const FeArgs&)
{
    const CommLobby& lobby = CommLobby::Get();
    switch (CommLobby::Get().SearchUserPoll())
    {
    case SearchResult::none:
        return ONLINE_replyError("Error_GenericErrorP154");
    case SearchResult::pending:
        return {};
    case SearchResult::done:
    {
        if (!lobby.FoundUser() || lobby.FoundUser()->isOwn)
            return ONLINE_replyError("Error_UserNotFound");
        // Lists know people by their exact names, but a search finds them in any capitals.
        const LobbyUserRecord& found = *lobby.FoundUser();
        FeReply reply = ONLINE_replyDone("status_find_user", "1");
        FEREPLY_addString(reply, "found_user", found.persona);
        ONLINE_addRecord(reply, found, found.figure(LobbyFigure::place));
        return reply;
    }
    case SearchResult::noSuchUser:
    case SearchResult::failed:
        return ONLINE_replyError("Error_UserNotFound");
    case SearchResult::timedOut:
        return ONLINE_replyTimeout();
    case SearchResult::disconnected:
        return ONLINE_replyError("Error_ServerDisconnectP145");
    }
    return {};
}

// ---- Lists

FeReply answerMessages(const FeArgs& arguments)
{
    QvMessenger* const messenger = QvMessenger::Find();
    const QvBuddy* const user =
        ONLINE_buddies() && messenger ? messenger->FindUser(FEARGS_getText(arguments, "user_name")) : nullptr;
    if (!user)
        return {};
    FeReply reply;
    int count = 0;
    for (const std::string& message : user->messageList.messages)
        FEREPLY_addPlainText(reply, "message_text" + std::to_string(++count), message);
    FEREPLY_addInt(reply, "message_num", count);
    return reply;
}

FeReply answerWaiting(const FeArgs&)
{
    const QvMessenger* const messenger = QvMessenger::Find();
    return ONLINE_replyDone("isWaiting", messenger && messenger->CountMessages() > 0 ? "1" : "0");
}

FeReply answerCounts(const FeArgs&)
{
    const std::vector<RosterUser> roster = ONLINE_roster();
    const auto blocked = int(std::ranges::count(roster, RosterUser::Kind::blocked, &RosterUser::kind)),
               friends = int(std::ranges::count(roster, RosterUser::Kind::isFriend, &RosterUser::kind));
    FeReply reply;
    FEREPLY_addInt(reply, "buddy_num", friends + blocked);
    FEREPLY_addInt(reply, "block_num", blocked);
    return reply;
}

FeReply answerStatus(const FeArgs& arguments)
{
    if (FEARGS_getInt(arguments, "all") != 1)
        return {};
    const std::string_view name = FEARGS_getText(arguments, "userName");
    QvMessenger* const messenger = QvMessenger::Find();
    const CommLobbyChallenge* const challenge = messenger ? messenger->GetChallenge() : nullptr;
    const QvBuddy* const user = messenger ? messenger->FindUser(name) : nullptr;
    const std::vector<RosterUser> roster = ONLINE_roster();
    const auto known = std::ranges::find(roster, name, &RosterUser::name);
    const RosterUser::Kind kind = known == roster.end() ? RosterUser::Kind::other : known->kind;
    FeReply reply;
    FEREPLY_addBool(reply, "isChallenged", challenge && KeyTableEqual()(challenge->Challenger(), name));
    FEREPLY_addBool(reply, "hasMessage", user && !user->messageList.messages.empty());
    FEREPLY_addBool(reply, "onBuddyList", kind != RosterUser::Kind::other);
    FEREPLY_addBool(reply, "isBlocked", kind == RosterUser::Kind::blocked);
    return reply;
}

std::string describePresence(const std::string& name)
{
    constexpr TextId kOffline{10182}, kInLobby{10583}, kInMatch{10180};
    const BuddyEntry* const entry = ONLINE_buddies()->find(name);
    const std::string presence = entry ? entry->presence : std::string();
    PRINT_message("buddyPresense: '%s'\n", presence.c_str());
    const auto text = presence.empty()       ? std::optional(kOffline)
                      : presence == "VORN:1" ? std::optional(kInLobby)
                      : presence == "VORN:0" ? std::optional(kInMatch)
                                             : std::nullopt;
    return text ? FEFMT_lang(*text, std::string_view(name)) : System::VornString(presence);
}

FeReply answerMessenger(const FeArgs&)
{
    QvMessenger* const messenger = QvMessenger::Find();
    if (!ONLINE_buddies() || !messenger)
        return {};
    const std::vector<RosterUser> roster = ONLINE_roster();
    messenger->SyncWithRoster(roster);
    int friends = 0, blocked = 0, writers = 0;
    FeReply reply;
    for (const QvBuddy& user : messenger->Users())
    {
        const auto known = std::ranges::find(roster, user.name, &RosterUser::name);
        if (known != roster.end() && known->kind == RosterUser::Kind::blocked)
            FEREPLY_addIndexedString(reply, "block_name", ++blocked, user.name);
        else if (!user.temporary)
        {
            ++friends;
            FEREPLY_addIndexedString(reply, "buddy_name", friends, user.name);
            FEREPLY_addIndexedBool(reply, "buddy_online", friends, known != roster.end() && known->isOnline);
            FEREPLY_addPlainText(reply, "buddy_status" + std::to_string(friends),
                                 describePresence(user.name));
        }
        if (!user.messageList.messages.empty())
            FEREPLY_addIndexedString(reply, "message_name", ++writers, user.name);
    }
    const CommLobbyChallenge* const challenge = messenger->GetChallenge();
    if (challenge)
        FEREPLY_addIndexedString(reply, "challenge_name", 1, challenge->Challenger());
    FEREPLY_addInt(reply, "challenge_num", challenge ? 1 : 0);
    FEREPLY_addInt(reply, "buddy_num", friends);
    FEREPLY_addInt(reply, "block_num", blocked);
    FEREPLY_addInt(reply, "message_num", writers);
    return reply;
}

// ---- Notifications

bool s_messageNotify = false, s_challengeNotify = false;

// A challenge that is still to be answered, by somebody who is still there.
bool isChallengeOpen(QvMessenger& messenger, bool notify)
{
    CommLobbyChallenge* const challenge = messenger.GetChallenge();
    if (!challenge)
        return false;
    if (CommLobby::Get().FindUser(challenge->Challenger()) < 0)
    {
        messenger.ReleaseChallenge();
        return false;
    }
    switch (challenge->AcceptState())
    {
    case ChallengeState::arrived:
        messenger.newChallenge = true;
        return notify;
    case ChallengeState::seen:
    case ChallengeState::accepted:
    case ChallengeState::matchArranged:
        return notify;
    case ChallengeState::disconnected:
        return false;
    default:
        messenger.ReleaseChallenge();
        return false;
    }
}

void updateNotifications(QvMessenger& messenger)
{
    s_messageNotify = s_messageNotify || std::exchange(messenger.newMessage, false);
    if (CommLobbyChallenge* const challenge = messenger.GetChallenge();
        challenge && !messenger.newChallenge && challenge->AcceptState() == ChallengeState::arrived)
        messenger.newChallenge = true;
    s_challengeNotify = s_challengeNotify || std::exchange(messenger.newChallenge, false);
    s_messageNotify = s_messageNotify && messenger.CountMessages() > 0;
    s_challengeNotify = isChallengeOpen(messenger, s_challengeNotify);
}

FeReply answerNotifications(const FeArgs& arguments)
{
    const std::string_view action = FEARGS_getText(arguments, "action");
    QvMessenger* const messenger = QvMessenger::Find();
    FeReply reply;
    if (action == "clearMessage")
        s_messageNotify = false;
    else if (action == "clearChallenge")
        s_challengeNotify = false;
    else if (action == "get")
    {
        if (messenger)
            updateNotifications(*messenger);
        else
            s_messageNotify = s_challengeNotify = false;
        FEREPLY_addInt(reply, "messageNotify", s_messageNotify);
        FEREPLY_addInt(reply, "challengeNotify", s_challengeNotify);
    }
    FEREPLY_addInt(reply, "done", 1);
    return reply;
}

const CommandHandler kSend("game_ol_send_message", sendMessage);
const CommandHandler kAdd("game_ol_add_buddy", addUser<Buddies::Kind::isFriend>);
const CommandHandler kBlock("game_ol_block_buddy", blockUser);
const CommandHandler kRemove("game_ol_remove_buddy", removeUser<Buddies::Kind::isFriend>);
const CommandHandler kUnblock("game_ol_unblock_buddy", removeUser<Buddies::Kind::blocked>);
const CommandHandler kFind("game_ol_find_user", findUser);
const CommandHandler kReport("game_ol_abusereport", reportUser);

const DataHandler kAdded("data_ol_add_buddy",
                         [](const FeArgs&) { return answerResult("status_add_buddy", &Buddies::addResult); });
const DataHandler kBlocked("data_ol_block_buddy", [](const FeArgs&)
                           { return answerResult("status_block_buddy", &Buddies::addResult); });
const DataHandler kRemoved("data_ol_remove_buddy", [](const FeArgs&)
                           { return answerResult("status_remove_buddy", &Buddies::removeResult); });
const DataHandler kUnblocked("data_ol_unblock_buddy", [](const FeArgs&)
                             { return answerResult("status_unblock_buddy", &Buddies::removeResult); });
const DataHandler kSent("data_ol_send_message", [](const FeArgs&)
                        { return answerResult("status_send_message", &Buddies::sendResult); });
const DataHandler kFound("data_ol_find_user", answerSearch);
const DataHandler kMessages("data_ol_messages", answerMessages);
const DataHandler kWaiting("data_ol_messages_waiting", answerWaiting);
const DataHandler kCounts("data_get_buddy_num", answerCounts);
const DataHandler kStatus("get_buddy_status", answerStatus);
const DataHandler kNotifications("data_ol_lobby_notifications", answerNotifications);
const DataHandler kMessenger("data_ol_qvmessenger", answerMessenger);

} // namespace
} // namespace GUI
