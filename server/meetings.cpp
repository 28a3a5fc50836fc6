/*
 * Keeps up to two players for each match key and works out the address at which one reaches the
 * other. Players ask answer() again and again: it first has them send datagrams, takeDatagram()
 * finds the player by the tag in these and notes their sender, and once both players are known,
 * answer() gives each the other's address. m_tags leads from a tag to the key of its meeting, so
 * it must change together with m_meetings.
 */
#include "server/meetings.h"

#include "comm/net/address.h"
#include "server/random_text.h"

#include <algorithm>

namespace Server
{

static constexpr Milliseconds kSecond = 1000;
// Routers forget a port over which nothing more comes, some after 20 s.
static constexpr Milliseconds kValid = 10 * kSecond;

std::optional<std::string> Meetings::answer(const AddressQuestion& question, Milliseconds now)
{
    constexpr std::size_t kTagLength = 16;
    static const std::string kFailure = "status=failure\n";
    // The limits apply to new keys only, so that the second player still gets in when the service
    // is full.
    if (!m_meetings.contains(question.key) && !mayBegin(question.from))
        return kFailure;
    Meeting& meeting = m_meetings[question.key];
    meeting.lastQuestion = now;
    std::vector<Player>& players = meeting.players;
    // Two players behind one router have the same `from`; their own addresses tell them apart.
    auto player = std::ranges::find_if(
        players, [&](const Player& one)
        { return one.question.from == question.from && one.question.own == question.own; });
    if (player == players.end())
    {
        if (players.size() == 2)
            return kFailure;
        // Inserting may move the vector's storage, so the iterator is taken anew.
        player = players.insert(player, Player{.question = question, .tag = randomText(kTagLength)});
        m_tags[player->tag] = question.key;
    }

    if (player->knownUntil <= now)
    {
        if (player->datagramsDue > now)
            return {};
        constexpr int kMostAttempts = 3;
        // Asked at 0, 1000 and 2000 ms without a datagram, a player gets the assumed port at 3000,
        // valid until 13000. After that it is assumed again at once, since only a datagram sets
        // `attempts` back.
        if (player->attempts < kMostAttempts)
            return askForDatagrams(*player, now);
        // If the player's datagrams don't arrive, his own port is assumed, since most routers keep it.
        player->sender = {question.from, question.own.port};
        player->knownUntil = now + kValid;
    }
    const auto other = std::ranges::find_if(players, [&](const Player& one) { return &one != &*player; });
    if (other == players.end() || other->knownUntil <= now)
        return {};
    const SocketAddress address = addressOf(*other, *player);
    return "status=success\npeerIP=" + NetAddrText(address.host) +
           "\npeerPort=" + std::to_string(address.port) + "\n";
}

bool Meetings::mayBegin(std::uint32_t from) const
{
    constexpr std::size_t kMost = 10'000;
    constexpr int kMostOfAddress = 100; // so that nobody alone takes up all places
    // front() needs a player in each meeting: answer() adds one right after it has made the
    // meeting.
    return m_meetings.size() < kMost &&
           std::ranges::count_if(m_meetings, [&](const auto& entry)
                                 { return entry.second.players.front().question.from == from; }) <
               kMostOfAddress;
}

std::string Meetings::askForDatagrams(Player& player, Milliseconds now) const
{
    ++player.attempts;
    player.datagramsDue = now + kSecond;
    return "status=probe\ntargetIP-1=" + NetAddrText(player.question.asked) +
           "\ntargetPort-1=" + std::to_string(m_port) + "\ntag-1=" + player.tag +
           "\nsendCount-1=3\nsourcePort-1=" + std::to_string(player.question.own.port) + "\n";
}

void Meetings::takeDatagram(SocketAddress from, std::string_view text, Milliseconds now)
{
    constexpr std::string_view kTag = "\r\ntag=";
    const std::size_t start = text.find(kTag);
    if (start == text.npos)
        return;
    text.remove_prefix(start + kTag.size());
    // The tag ends at the next '\r' or, without one, with the text.
    const auto key = m_tags.find(std::string(text.substr(0, text.find('\r'))));
    if (key == m_tags.end())
        return;
    for (Player& player : m_meetings[key->second].players)
        if (player.tag == key->first)
        {
            player.sender = from;
            player.knownUntil = now + kValid;
            player.attempts = 0;
        }
}

SocketAddress Meetings::addressOf(const Player& player, const Player& seenBy)
{
    const AddressQuestion& question = player.question;
    if (question.from == seenBy.question.from) // behind one router
        return question.own;
    if (!NetAddrIsPrivate(question.from))
        return player.sender;
    // He is at home with the service. Others from there reach him directly, and strangers by the address
    // under which they have found the service: it is that of his router, too.
    return NetAddrIsPrivate(seenBy.question.from) ? question.own
                                                  : SocketAddress{seenBy.question.asked, question.own.port};
}

void Meetings::forgetOld(Milliseconds now)
{
    constexpr Milliseconds kPatience = 120 * kSecond;
    // The tags must go with their meeting. With one left behind, takeDatagram() would create an
    // empty meeting through operator[], and mayBegin() would call front() on no players.
    std::erase_if(m_meetings,
                  [&](const auto& entry)
                  {
                      const bool isOld = now > entry.second.lastQuestion + kPatience;
                      for (const Player& player : entry.second.players)
                          if (isOld)
                              m_tags.erase(player.tag);
                      return isOld;
                  });
}

} // namespace Server
