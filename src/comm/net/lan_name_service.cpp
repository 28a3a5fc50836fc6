/*
 * Announces this program's names to the local network by broadcast and collects the names that
 * others announce. Callers edit m_registrations and search m_entries under m_lock; most sending
 * and all receiving is left to update(), which runs on the worker, passes arrived packets to
 * take(), drops expired entries and repeats announcements that are due. The program can hear its
 * own broadcasts as well, and isOwn() tells them apart by the number in the upper bits of the
 * instance.
 */
#include "comm/net/lan_name_service.h"

#include "comm/net/address.h"
#include "system/byte_order.h"
#include "system/print.h"
#include "system/text.h"

#include <random>

namespace
{

constexpr std::uint16_t kPort = 9999;
constexpr std::string_view kMark = "gQV", kQuery = "?";
constexpr std::size_t kMostEntries = 64; // a flood of announcements must not fill the memory
constexpr int kMostPacketsAtOnce = 100;
constexpr int kShortestLifetime = 2, kLongestLifetime = 250; // seconds
constexpr NetTick kUpdateInterval = 100;                     // ms, as are the next two
constexpr NetTick kFirstRepeat = 250; // until a new name is announced again, in case that the first is lost
constexpr int kLatestAnswer = 1000;   // after a query
constexpr std::uint32_t kLoopbackNetwork = 127;

// Never writes the last byte, and leaves the rest of the field as it was, so the field must be
// zeroed before.
template<std::size_t Size>
void fillField(char (&field)[Size], std::string_view text)
{
    text.copy(field, Size - 1);
}

// What arrives need not end in a zero, so the last byte is never read: a name without one stops at
// 31 characters.
template<std::size_t Size>
std::string readField(const char (&field)[Size])
{
    return std::string(field, strnlen(field, Size - 1));
}

bool matches(std::string_view text, std::string_view wanted)
{
    return std::ranges::equal(text, wanted, {}, System::lowerCase, System::lowerCase);
}

bool matchesIfWanted(std::string_view text, std::string_view wanted)
{
    return wanted.empty() || matches(text, wanted);
}

} // namespace

// An announcement, a withdrawal (without text) or a query (named "?") as it is broadcast.
struct LanNameService::Packet
{
    char mark[3];
    std::uint8_t lifetime; // seconds
    std::byte instance[4]; // big-endian
    char name[32], kind[32];
    char unused[32];
    char text[120];
};

struct LanNameService::Registration
{
    Packet packet;
    NetTick nextAnnouncement;
    bool withdrawn;
};

std::shared_ptr<LanNameService> LanNameService::share()
{
    static NetLock s_lock;
    // Weak, so that this doesn't keep the service alive; the lock lets threads that ask at the
    // same time get the same one.
    static std::weak_ptr<LanNameService> s_service;
    const std::lock_guard guard(s_lock);
    if (auto service = s_service.lock(); service && service->m_sock->isOpen()) // NET_shutdown closes it
        return service;
    NetSockPointer sock = NetSockCreate(SocketKind::datagram);
    if (!sock || sock->bind({0, kPort}, PortUse::shared) < 0)
    {
        PRINT_channelmessage(PrintChannel::connection, "LanNameService - port %d is taken\n", kPort);
        return nullptr;
    }
    const std::shared_ptr<LanNameService> service(new LanNameService(std::move(sock)));
    s_service = service;
    return service;
}

LanNameService::LanNameService(NetSockPointer sock)
    : m_sock(std::move(sock)), m_program(std::random_device()() >> 8)
{
    // 3 + 1 + 4 + 64 + 32 + 120 bytes. Nothing in it needs alignment, so there is no padding, and
    // the struct can go out as it stands.
    static_assert(sizeof(Packet) == 224);
    NetSockSetCallback(*m_sock, kUpdateInterval, [this] { update(); });
}

LanNameService::~LanNameService()
{
    const std::lock_guard guard(m_lock);
    for (Registration& registration : m_registrations)
    {
        // An empty text tells the others to forget the entry at once instead of when it expires.
        std::ranges::fill(registration.packet.text, 0);
        broadcast(registration.packet);
    }
    m_sock.reset(); // before the lock goes, which the callback tries
}

LanNameService::Result LanNameService::registerName(std::string_view name, std::string_view kind,
                                                    std::string_view text, int lifetime)
{
    if (name.empty())
        return withoutName;
    if (kind.empty())
        return withoutKind;
    if (name.size() > kLongestName || kind.size() > kLongestName || text.size() > kLongestText)
        return tooLong;

    const std::lock_guard guard(m_lock);
    const NetTick now = NetNow();
    auto found = std::ranges::find_if(
        m_registrations, [&](const Registration& one)
        { return matches(readField(one.packet.name), name) && matches(readField(one.packet.kind), kind); });
    const bool known = found != m_registrations.end();
    if (!known)
    {
        found = m_registrations.insert(found, Registration{});
        std::ranges::copy(kMark, found->packet.mark);
        found->packet.lifetime = std::uint8_t(std::clamp(lifetime, kShortestLifetime, kLongestLifetime));
        // With the program's number 0x123456, the third registration gets 0x12345602.
        BYTES_writeBig<std::uint32_t>(found->packet.instance, m_program << 8 | m_registrationCount++);
        fillField(found->packet.name, name);
        fillField(found->packet.kind, kind);
    }
    std::ranges::fill(found->packet.text, 0);
    fillField(found->packet.text, text);
    // Registering again cancels a withdrawal not yet sent, and a known name is due at once, so the
    // next update() sends its new text.
    found->withdrawn = false;
    found->nextAnnouncement = now;
    if (!known)
    {
        broadcast(found->packet);
        found->nextAnnouncement = now + kFirstRepeat;
    }
    return done;
}

// Only marks the first match; the next update() sends the withdrawal and erases it.
bool LanNameService::unregister(std::string_view name, std::string_view kind)
{
    const std::lock_guard guard(m_lock);
    for (Registration& one : m_registrations)
        if (!one.withdrawn && matchesIfWanted(readField(one.packet.name), name) &&
            matchesIfWanted(readField(one.packet.kind), kind))
            return one.withdrawn = true;
    return false;
}

std::optional<LanNameService::Match> LanNameService::find(std::string_view name, std::string_view kind)
{
    const std::lock_guard guard(m_lock);
    for (const Entry& entry : m_entries)
        if (!isOwn(entry) && matchesIfWanted(entry.name, name) && matchesIfWanted(entry.kind, kind))
        {
            const std::uint32_t ownAddress = NetAddrLocalFor(entry.address);
            // Each side compares its own address with the other's; the random numbers decide
            // between two programs at one address.
            return Match{entry.address, ownAddress,
                         std::pair(ownAddress, m_program) > std::pair(entry.address, entry.instance >> 8)};
        }
    return {};
}

std::vector<LanNameService::Item> LanNameService::list(std::string_view name, std::string_view protocols,
                                                       bool includeOwn)
{
    constexpr std::size_t kPrefix = 3; // letters, with a colon behind them
    const std::lock_guard guard(m_lock);
    std::vector<Item> items;
    for (const Entry& entry : m_entries)
    {
        // Unlike in find(), an empty name matches nothing here, since take() keeps no entries
        // without one.
        if (!matches(entry.name, name) || (isOwn(entry) && !includeOwn))
            continue;
        std::string_view rest = entry.text;
        while (!rest.empty())
        {
            std::string item(rest.substr(0, rest.find('\t')));
            // The last item has no tab behind it, so the length to remove is limited: of a final
            // "TCP:~1:1024" 11 characters go, not 12.
            rest.remove_prefix(std::min(item.size() + 1, rest.size()));
            const bool hasPrefix = item.size() > kPrefix + 1 && item[kPrefix] == ':';
            if (!protocols.empty() &&
                !(hasPrefix && protocols.find(item.substr(0, kPrefix)) != protocols.npos))
                continue;
            if (item.find("~2") != item.npos) // not for this list
                continue;
            // The receiver fills in the address it knows the sender by, so the announcer needn't
            // know which of its addresses leads here.
            if (const std::size_t place = item.find("~1"); place != item.npos)
                item.replace(place, 2, NetAddrText(entry.address));
            items.push_back({entry.kind, std::move(item)});
        }
    }
    return items;
}

// On the worker.
void LanNameService::update()
{
    // Only tries the lock, because the destructor holds it while it gives up the socket; a skipped
    // run is made up by the next.
    const std::unique_lock guard(m_lock, std::try_to_lock);
    if (!guard)
        return;
    const NetTick now = NetNow();
    if (m_queriesDue > 0)
    {
        --m_queriesDue;
        Packet query{};
        std::ranges::copy(kMark, query.mark);
        fillField(query.name, kQuery);
        broadcast(query);
    }

    for (int i = 0; i < kMostPacketsAtOnce; ++i)
    {
        Packet packet;
        SocketAddress sender;
        const int length = m_sock->receive(std::as_writable_bytes(std::span(&packet, 1)), &sender);
        if (length <= 0)
            break;
        // Other programs may use the port too, so anything of another size or without the mark is
        // passed over.
        if (length == sizeof packet && std::ranges::equal(packet.mark, kMark))
            take(packet, sender.host, now);
    }
    // Runs after reading, so that an entry renewed just now survives. The signed difference stays
    // right when the tick count wraps round.
    std::erase_if(m_entries, [&](const Entry& entry) { return std::int32_t(now - entry.expiry) >= 0; });

    for (Registration& one : m_registrations)
    {
        if (one.withdrawn)
            std::ranges::fill(one.packet.text, 0);
        else if (std::int32_t(now - one.nextAnnouncement) < 0)
            continue;
        broadcast(one.packet);
        // With a lifetime of 30 this is every 30 s, while take() lets the entry live for 2 * 30 +
        // 1 = 61 s.
        one.nextAnnouncement = now + one.packet.lifetime * 1000u;
    }
    std::erase_if(m_registrations, [](const Registration& one) { return one.withdrawn; });
}

void LanNameService::take(const Packet& packet, std::uint32_t sender, NetTick now)
{
    const Entry entry{BYTES_readBig<std::uint32_t>(packet.instance),
                      sender,
                      readField(packet.name),
                      readField(packet.kind),
                      readField(packet.text),
                      now + (2 * packet.lifetime + 1) * 1000u}; // one announcement may be lost
    // Answers aren't sent here: announcements more than a second away are moved up to one second
    // from now, so a burst of queries causes a single answer.
    if (entry.name == kQuery)
    {
        for (Registration& one : m_registrations)
            if (std::int32_t(one.nextAnnouncement - now) > kLatestAnswer)
                one.nextAnnouncement = now + kLatestAnswer;
        return;
    }
    if (entry.name.empty() || entry.kind.empty())
        return;

    // The instance counts too, so that two programs offering the same name and kind get an entry
    // each.
    const auto known = std::ranges::find_if(m_entries,
                                            [&](const Entry& one) {
                                                return one.instance == entry.instance &&
                                                       matches(one.name, entry.name) &&
                                                       matches(one.kind, entry.kind);
                                            });
    if (entry.text.empty())
    {
        if (known != m_entries.end())
            m_entries.erase(known);
    }
    else if (known == m_entries.end())
    {
        // A full table turns away new names but still renews those it has.
        if (m_entries.size() < kMostEntries)
            m_entries.push_back(entry);
    }
    else
    {
        // A program on this machine is heard on each interface; the address that others can reach counts.
        const std::uint32_t address = sender >> 24 == kLoopbackNetwork ? known->address : sender;
        *known = entry;
        known->address = address;
    }
}

void LanNameService::broadcast(const Packet& packet)
{
    // Without a router, nothing leads to 255.255.255.255. Each interface's own broadcast address always
    // works.
    for (const NetworkInterface& interface : PLATFORM_networkInterfaces())
        m_sock->sendTo(std::as_bytes(std::span(&packet, 1)), {interface.broadcast, kPort});
}
