// Games in the local network: the list, hosting, joining, and the room in which people wait for the start.

#include "comm/control.h"
#include "comm/lan_game.h"
#include "comm/linked_game.h"
#include "comm/net_version.h"
#include "comm/waiting_notice.h"
#include "db/texts.h"
#include "gui/screens/network/session.h"
#include "gui/screens/online/front_end_state.h"
#include "shell/requests/handlers.h"
#include "system/timer.h"

namespace GUI
{
namespace
{

// What the host tells all machines between two frames.
constexpr std::uint32_t kStartMarker = 0x20000;
constexpr std::uint32_t kRemovalMarker = 0x30000; // + the machine that has to go
constexpr std::uint32_t kMarkerKind = 0x7FFF0000;

enum class JoinStatus
{
    none,
    joined,
    refused
};

struct Room
{
    JoinStatus joinStatus = JoinStatus::none;
    std::optional<std::uint32_t> joinDeadline; // while this machine connects
    bool wasRemoved = false;
    std::optional<std::uint32_t> startDeadline; // after the host has started the game
};
Room s_room;

bool isPast(std::uint32_t ticks)
{
    return std::int32_t(TIMER_getticks() - ticks) > 0;
}

// Not any more once the game has started: a message from here would be taken for a part of its set-up.
bool isInRoom()
{
    return NETWORK_isOpen() && !COMM_isInLinkedGame();
}

// ---- The list

bool isFull(const LanGame& game)
{
    return game.machines >= kMachines;
}

bool isOtherVersion(const LanGame& game)
{
    return game.version != COMM_getNetVersion();
}

FeReply answerGames(const FeArgs&)
{
    constexpr TextId kFull{90001607}, kOtherVersion{90001608}, kMachinesText{90001609}, kJoin{90001614},
        kWhyFull{90001618}, kWhyOtherVersion{90001619};
    FeReply reply;
    if (!NETWORK_isOpen())
        return reply;
    int number = 0;
    for (const LanGame& game : LANGAME_list())
    {
        ++number;
        const bool full = isFull(game), other = isOtherVersion(game);
        FEREPLY_addPlainText(reply, "pc_game_name" + std::to_string(number), game.name);
        FEREPLY_addIndexedString(reply, "pc_game_token", number, game.address);
        FEREPLY_addIndexedInt(reply, "pc_game_player", number, game.machines);
        FEREPLY_addIndexedBool(reply, "pc_game_open", number, !full && !other);
        FEREPLY_addIndexedString(reply, "pc_game_state", number,
                                 other  ? DB::GetLocalizedText(kOtherVersion)
                                 : full ? DB::GetLocalizedText(kFull)
                                        : FEFMT_lang(kMachinesText, game.machines));
        FEREPLY_addIndexedString(reply, "pc_game_help", number,
                                 DB::GetLocalizedText(other  ? kWhyOtherVersion
                                                      : full ? kWhyFull
                                                             : kJoin));
    }
    FEREPLY_addInt(reply, "pc_game_num", number);
    return reply;
}

void hostGame(const FeArgs& arguments)
{
    if (!NETWORK_isOpen())
        return;
    s_room = {};
    NETWORK_setShownName("");
    LANGAME_host(FEARGS_getText(arguments, "pc_game_name"));
}

// The name may be left out: a machine hosts one game.
void joinGame(const FeArgs& arguments)
{
    constexpr std::uint32_t kPatience = 10 * TIMER_getfrequency();
    if (!NETWORK_isOpen())
        return;
    s_room = {.joinStatus = JoinStatus::refused};
    NETWORK_setShownName("");
    const std::string_view address = FEARGS_getText(arguments, "pc_game_token"),
                           name = FEARGS_getText(arguments, "pc_game_name");
    for (const LanGame& game : LANGAME_list())
        if (game.address == address && (name.empty() || game.name == name))
        {
            if (LANGAME_join(game.name, game.address) != LanJoin::begun)
                return;
            s_room = {.joinDeadline = TIMER_getticks() + kPatience};
            NETWORK_noteOther(Comm::kHostId, game.name); // a game is called after its host
            return;
        }
}

FeReply answerJoining(const FeArgs&)
{
    if (!NETWORK_isOpen())
        return {};
    if (s_room.joinDeadline && COMM_control(COMM_MSG_POLL))
    {
        NETWORK_enterRoom();
        s_room.joinStatus = JoinStatus::joined;
    }
    else if (s_room.joinDeadline && (isPast(*s_room.joinDeadline) || COMM_get().isTurnedAway()))
    {
        s_room.joinDeadline.reset();
        s_room.joinStatus = JoinStatus::refused;
        COMM_control(COMM_MSG_STOP);
    }
    return FEREPLY_withInt("status_pc_network_join", int(s_room.joinStatus));
}

// ---- The room

void leaveRoom()
{
    OLFE_forgetDisconnect();
    COMM_control(COMM_MSG_STOP);
    LANGAME_withdraw();
}

// Two who both host a game would wait for each other in vain, so the room names another game that could be
// joined.
std::string describeEmptyRoom()
{
    constexpr TextId kWaitingForOthers{90001626}, kOtherGame{90001636};
    for (const LanGame& game : LANGAME_list())
        if (!isFull(game) && !isOtherVersion(game))
            return FEFMT_lang(kOtherGame, std::string_view(game.name));
    return FEFMT_lang(kWaitingForOthers, COMM_getLocalAddress());
}

std::string describeRoom(std::span<const std::string> names, bool isHost)
{
    constexpr TextId kWaitingForHost{90001627}, kAllHere{90001635}, kJoining{90001617};
    if (isHost)
        return names.size() < 2 ? describeEmptyRoom() : std::string(DB::GetLocalizedText(kAllHere));
    return names.empty() ? std::string(DB::GetLocalizedText(kJoining)) // the host's list is on its way
                         : std::string(FEFMT_lang(kWaitingForHost, std::string_view(names[0])));
}

FeReply answerMachines(const FeArgs&)
{
    FeReply reply;
    if (!isInRoom())
        return reply;
    COMM_control(COMM_MSG_POLL);
    LANGAME_update();
    const bool isHost = COMM_control(COMM_MSG_ISHOST);
    const std::vector<LanMachine> machines = LANGAME_getMachines();
    std::vector<std::string> names(machines.size());
    std::ranges::transform(machines, names.begin(), &LanMachine::name);
    NETWORK_numberNames(names);
    int own = 0;
    for (int i = 0; i < int(machines.size()); ++i)
    {
        FEREPLY_addPlainText(reply, "pc_machine_name" + std::to_string(i + 1), names[i]);
        FEREPLY_addIndexedString(reply, "pc_machine_token", i + 1, machines[i].address);
        if (isHost ? i == 0
                   : i > 0 && machines[i].address == COMM_getLocalAddress() &&
                         machines[i].name == NETWORK_ownName())
        {
            own = i + 1;
            NETWORK_setShownName(names[i]); // by which the others know this machine
        }
        if (isHost ? i > 0 : i == 0) // a guest only has a link to the host
            NETWORK_noteOther(machines[i].number, names[i]);
    }
    FEREPLY_addInt(reply, "pc_machine_num", int(machines.size()));
    FEREPLY_addInt(reply, "own_machine", own);
    FEREPLY_addBool(reply, "room_host", isHost);
    FEREPLY_addPlainText(reply, "room_state", describeRoom(names, isHost));
    return reply;
}

// The host tells the machine to go; a guest may only remove itself.
void removeMachine(const FeArgs& arguments)
{
    const std::string_view token = FEARGS_getText(arguments, "pc_machine_token");
    if (!NETWORK_isOpen() || token.empty())
        return;
    if (!COMM_control(COMM_MSG_ISHOST))
    {
        if (token == COMM_getLocalAddress())
        {
            s_room.wasRemoved = true;
            leaveRoom();
        }
        return;
    }
    for (const LanMachine& machine : LANGAME_getMachines())
        if (machine.address == token && machine.number != Comm::kHostId)
        {
            COMM_control(COMM_MSG_SENDMARKER, nullptr, int(kRemovalMarker) + machine.number);
            return;
        }
}

// Takes what the host has said. Returns whether the game starts.
bool followMarkers()
{
    COMM_get().takeFrame(); // on the way to a frame the markers are found; in the room there is none
    while (const auto marker = std::uint32_t(COMM_control(COMM_MSG_PEEKMARKER)))
    {
        const bool isFromHost = COMM_get().markerSender() == Comm::kHostId;
        COMM_control(COMM_MSG_TAKEMARKER, nullptr, int(marker));
        if (!isFromHost)
            continue; // a guest can neither start the game nor send others away
        if ((marker & kMarkerKind) == kStartMarker)
            return true;
        if (marker == kRemovalMarker + std::uint32_t(COMM_control(COMM_MSG_GETMACHINEID)) &&
            !COMM_control(COMM_MSG_ISHOST))
        {
            constexpr TextId kRemoved{90001632};
            const std::vector<LanMachine> machines = LANGAME_getMachines();
            NETWORK_setEnd(FEFMT_lang(kRemoved, std::string_view(machines.empty() ? "" : machines[0].name)));
            s_room.wasRemoved = true;
            leaveRoom();
            return false;
        }
    }
    return false;
}

FeReply answerRemoved(const FeArgs&)
{
    return NETWORK_isOpen() ? FEREPLY_withInt("status_pc_network_ejected", s_room.wasRemoved) : FeReply();
}

void startGame(const FeArgs&)
{
    constexpr std::uint32_t kPatience = 10 * TIMER_getfrequency();
    if (!NETWORK_isOpen())
        return;
    s_room.startDeadline = TIMER_getticks() + kPatience;
    if (!COMM_control(COMM_MSG_ISHOST))
        return;
    LANGAME_withdraw();
    COMM_control(COMM_MSG_SENDMARKER, nullptr, int(kStartMarker));
}

FeReply answerStarted(const FeArgs&)
{
    if (!isInRoom())
        return {};
    if (followMarkers())
    {
        s_room.startDeadline.reset();
        LANGAME_withdraw();
        const bool started = PCNET_startGame();
        if (!started) // the link has ended, and so the room
        {
            const std::string reason = COMM_takeMessage();
            reason.empty() ? NETWORK_noteLoss() : NETWORK_setEnd(reason);
            s_room.wasRemoved = true;
        }
        return FEREPLY_withInt("status_pc_network_game_started", started);
    }
    if (s_room.startDeadline && isPast(*s_room.startDeadline))
        return FEREPLY_withInt("status_pc_network_game_started", 0);
    return {};
}

const DataHandler kGames("pc_data_network_games", answerGames);
const CommandHandler kInitiate("pc_game_network_initiate", hostGame);
const CommandHandler kJoin("pc_game_network_join", joinGame);
const DataHandler kJoining("pc_data_network_join", answerJoining);
const CommandHandler kLeave("pc_game_network_leave",
                            [](const FeArgs&)
                            {
                                if (NETWORK_isOpen())
                                    leaveRoom();
                            });
const DataHandler kMachineList("pc_data_network_machines", answerMachines);
const CommandHandler kRemove("pc_game_network_eject", removeMachine);
const DataHandler kRemoved("pc_data_network_ejected", answerRemoved);
const CommandHandler kStart("pc_game_network_game_start", startGame);
const DataHandler kStarted("pc_data_network_game_started", answerStarted);

} // namespace

void NETWORK_enterRoom()
{
    s_room = {};
    NETWORK_setShownName("");
    if (const std::vector<LanMachine> machines = LANGAME_getMachines(); !machines.empty())
        NETWORK_noteOther(Comm::kHostId, machines[0].name);
    OLFE_registerDisconnect("network/games");
}

} // namespace GUI
