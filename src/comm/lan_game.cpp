#include "comm/lan_game.h"

#include "comm/control.h"
#include "comm/linked_game.h"
#include "comm/net/address.h"
#include "comm/net/lan_name_service.h"
#include "comm/net_version.h"
#include "system/byte_order.h"
#include "system/print.h"
#include "system/text.h"
#include "system/timer.h"

namespace
{

constexpr std::string_view kGameClass = "VORN";
// A registration's text has the address and the version.
constexpr std::string_view kVersionKey = "VER:", kProtocols = "TCP\tUDP\tSER\tVER";
constexpr std::size_t kLongestGameName = 16; // so that the advertisement fits into a registration's kind

// The description of a machine in a packet. Each guest sends its own, and the host sends those of all.
struct MachineEntry
{
    char name[32]; // ends with a 0
    std::byte address[4];
};
static_assert(sizeof(MachineEntry) == 36);

struct LanState
{
    std::string ownName;
    std::shared_ptr<LanNameService> service;                   // held while games are listed or hosted
    std::string gameName;                                      // that this machine hosts; empty for none
    std::string advertisement;                                 // with which it is registered
    std::array<std::optional<MachineEntry>, kMachines> guests; // by their numbers; on the host
    std::vector<MachineEntry> all;                             // as the host tells; on a guest
    std::uint32_t lastSent = 0;
};
LanState s_lan;

// Creates the name service if it is missing, or if its network was shut down in the meantime; then all
// registrations are made again.
bool openService()
{
    NET_startup();
    const std::shared_ptr<LanNameService> service = LanNameService::share();
    if (service != s_lan.service)
        s_lan.advertisement.clear();
    s_lan.service = service;
    return service != nullptr;
}

// ---- Advertisements: ";G:Name;N:2;P:3658;"

std::string advertise(std::string_view name, int machines)
{
    return ";G:" + std::string(name) + ";N:" + std::to_string(machines) +
           ";P:" + std::to_string(SysComm::kPort) + ";";
}

std::string valueOf(std::string_view text, std::string_view key)
{
    const std::size_t place = text.find(key);
    if (place == text.npos)
        return {};
    text.remove_prefix(place + key.size());
    return std::string(text.substr(0, text.find_first_of(";:")));
}

void unregisterGame()
{
    if (s_lan.service && !s_lan.advertisement.empty())
        s_lan.service->unregister(kGameClass, s_lan.advertisement);
    s_lan.advertisement.clear();
}

// Keeps the number of machines right that others read in the list.
void refreshRegistration()
{
    // Seconds; the game of a host that fails stays in the lists for twice as long.
    constexpr int kLifetime = 10;
    if (s_lan.gameName.empty() || !openService())
        return;
    const std::string advertisement = advertise(s_lan.gameName, COMM_get().countOthers() + 1);
    if (advertisement == s_lan.advertisement)
        return;
    unregisterGame();
    if (s_lan.service->registerName(kGameClass, advertisement,
                                    "UDP:~1:0\t" + std::string(kVersionKey) + COMM_getNetVersion(),
                                    kLifetime) == LanNameService::done)
        s_lan.advertisement = advertisement;
    PRINT_message("COMM - the network's list of games has %s\n", advertisement.c_str());
}

// ---- The machines of a game

MachineEntry ownEntry()
{
    MachineEntry entry;
    System::copyUtf8(entry.name, s_lan.ownName);
    BYTES_writeLittle<std::uint32_t>(entry.address, std::uint32_t(COMM_control(COMM_MSG_GETLOCALADDRESS)));
    return entry;
}

std::vector<MachineEntry> knownMachines()
{
    if (!COMM_control(COMM_MSG_ISHOST))
        return s_lan.all;
    std::vector<MachineEntry> machines{ownEntry()};
    for (const std::optional<MachineEntry>& guest : s_lan.guests)
        if (guest)
            machines.push_back(*guest);
    return machines;
}

void takeEntries(const Comm::INFO& message)
{
    std::vector<MachineEntry> entries(
        std::min(message.data.size() / sizeof(MachineEntry), std::size_t(kMachines)));
    if (entries.empty() || message.data.size() % sizeof(MachineEntry) != 0)
        return;
    std::memcpy(entries.data(), message.data.data(), entries.size() * sizeof(MachineEntry));
    for (MachineEntry& entry : entries)
        entry.name[sizeof entry.name - 1] = '\0';
    if (COMM_control(COMM_MSG_ISHOST))
        s_lan.guests[message.sender] = entries[0];
    else
        s_lan.all = std::move(entries);
}

void sendEntries()
{
    if (int(TIMER_getticks() - s_lan.lastSent) < TIMER_getfrequency())
        return;
    s_lan.lastSent = TIMER_getticks();
    const bool isHost = COMM_control(COMM_MSG_ISHOST);
    if (isHost)
    {
        const std::string version = COMM_getNetVersion();
        COMM_get().sendData(std::as_bytes(std::span(version)));
    }
    const std::vector<MachineEntry> entries = isHost ? knownMachines() : std::vector{ownEntry()};
    COMM_get().sendData(std::as_bytes(std::span(entries)));
}

// Guests who come by address haven't read the host's version in the list of games, so it goes before the
// entries. It is shorter than any of them.
bool isVersion(const Comm::INFO& message)
{
    return !message.data.empty() && message.data.size() < sizeof(MachineEntry);
}

void connect(bool asHost, std::string_view address)
{
    s_lan.guests = {};
    s_lan.all.clear();
    s_lan.lastSent = TIMER_getticks() - TIMER_getfrequency();
    COMM_control(COMM_MSG_STOP);
    COMM_control(COMM_MSG_SETMODE, nullptr, int(Comm::Mode::clientServer));
    COMM_control(COMM_MSG_START);
    COMM_control(COMM_MSG_SETCREATOR, nullptr, asHost);
    COMM_get().links().expectSeveral(asHost);
    COMM_setRemoteAddress(address);
    COMMNETW_ConnectIP();
}

} // namespace

// ---- Games

void LANGAME_host(std::string_view name)
{
    unregisterGame();
    std::array<char, kLongestGameName + 1> field;
    System::copyUtf8(field, name);
    s_lan.gameName = field.data();
    std::ranges::replace_if(
        s_lan.gameName, [](char c) { return c == ';' || c == ':'; }, ' ');
    connect(true, {});
    refreshRegistration();
    PRINT_message("Set up new game\n");
}

void LANGAME_withdraw()
{
    unregisterGame();
    s_lan.gameName.clear();
    s_lan.service.reset();
}

std::vector<LanGame> LANGAME_list()
{
    constexpr std::size_t kMostGames = 16;
    std::vector<LanGame> games;
    if (!openService())
        return games;
    LanGame* game = nullptr;
    for (const LanNameService::Item& item : s_lan.service->list(kGameClass, kProtocols))
    {
        if (item.text.starts_with(kVersionKey))
        {
            if (game)
                game->version = item.text.substr(kVersionKey.size());
            continue;
        }
        game = nullptr;
        const std::string name = valueOf(item.kind, "G:"), address = valueOf(item.text, "UDP:");
        if (name.empty() || !NetAddrFromText(address))
            continue;
        // While the number of machines changes, a game is announced with both.
        const auto known = std::ranges::find_if(games, [&](const LanGame& one)
                                                { return one.name == name && one.address == address; });
        if (known == games.end() && games.size() == kMostGames)
            break;
        game = known == games.end() ? &games.emplace_back() : &*known;
        *game = {name, std::atoi(valueOf(item.kind, "N:").c_str()), address, {}};
    }
    return games;
}

LanJoin LANGAME_join(std::string_view name, std::string_view address)
{
    const std::vector<LanGame> games = LANGAME_list();
    const auto game = std::ranges::find_if(games, [&](const LanGame& one)
                                           { return one.name == name && one.address == address; });
    if (game == games.end())
        return LanJoin::notFound;
    if (game->machines >= kMachines)
        return LanJoin::full;
    if (game->version != COMM_getNetVersion())
        return LanJoin::otherVersion;
    unregisterGame();
    s_lan.gameName.clear();
    connect(false, address);
    PRINT_message("Joining game\n");
    return LanJoin::begun;
}

// ---- The machines of a game

void LANGAME_setMachineName(std::string_view name)
{
    s_lan.ownName = name;
}

void LANGAME_update()
{
    for (int machine = 0; machine < kMachines; ++machine)
        if (!COMM_control(COMM_MSG_ISPRESENT, nullptr, machine))
            s_lan.guests[machine].reset();
    refreshRegistration();
    sendEntries();
    if (const std::optional<Comm::INFO> message = COMM_get().takeData())
        takeEntries(*message);
}

LanRoom LANGAME_hearRoom()
{
    const std::optional<Comm::INFO> message = COMM_get().takeData();
    if (!message)
        return LanRoom::unknown;
    if (isVersion(*message))
    {
        const std::string own = COMM_getNetVersion();
        return std::ranges::equal(message->data, std::as_bytes(std::span(own))) ? LanRoom::unknown
                                                                                : LanRoom::otherVersion;
    }
    s_lan.all.clear();
    takeEntries(*message);
    return s_lan.all.empty() ? LanRoom::unknown : LanRoom::open;
}

std::vector<LanMachine> LANGAME_getMachines()
{
    std::vector<LanMachine> machines;
    const auto add = [&](const MachineEntry& entry, int number)
    {
        if (entry.name[0])
            machines.push_back(
                {entry.name, NetAddrText(BYTES_readLittle<std::uint32_t>(entry.address)), number});
    };
    if (!COMM_control(COMM_MSG_ISHOST))
    {
        for (const MachineEntry& entry : s_lan.all)
            add(entry, Comm::kHostId);
        return machines;
    }
    add(ownEntry(), Comm::kHostId);
    for (int number = 0; number < kMachines; ++number)
        if (const std::optional<MachineEntry>& guest = s_lan.guests[number])
            add(*guest, number);
    return machines;
}
