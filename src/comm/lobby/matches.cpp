// How a session comes to a match: by a challenge, or by the lobby's search for an opponent.
#include "comm/lobby/polls.h"
#include "comm/service/tag_field.h"
#include "system/print.h"
#include "system/settings.h"

namespace Comm
{

// ---- Messages between two games. The lobby passes them on unread.

static constexpr std::string_view kChallenges = "CHAL ";
// Of a match that the lobby has arranged. "CNCL" only takes back a challenge, and also comes when two players
// have challenged each other and are about to play.
static constexpr std::string_view kMatchCalledOff = "GONE";

void CommLobby::sendChallengeText(const std::string& to, std::string_view text)
{
    std::array<char, 1024> body{};
    TagFieldPutString(body, "PRIV", to);
    TagFieldPutString(body, "TEXT", text);
    TagFieldPutFlags(body, "ATTR", LobbyFlag::kChallenge);
    request(LobbyCommand::kSay, body.data());
}

void CommLobby::receiveChallengeText(const std::string& sender, std::string_view text)
{
    const KeyTableEqual isSame;
    // Of a match that the lobby has arranged, the news may be still to come, or wait to be taken.
    const bool isMatchOver = text.starts_with(kMatchCalledOff);
    const CommLobbyChallenge::State challenge = m_challenge.m_state;
    if (challenge != CommLobbyChallenge::State::none && isSame(sender, m_challenge.Challenger()) &&
        (text.starts_with("CNCL") || (isMatchOver && challenge == CommLobbyChallenge::State::accepted)))
        m_challenge.withdraw();
    if (isMatchOver && isSame(sender, m_match.opponent()))
        m_match.isCalledOff = true;
    if (isMatchOver && m_state == LobbyState::challengeAccepted && isSame(sender, m_challengeTarget))
    {
        withdrawMatch(true);
        m_state = LobbyState::challengeDeclined;
    }
    if (m_state == LobbyState::challengeSent && isSame(sender, m_challengeTarget))
    {
        if (text.starts_with("BLOC"))
            m_state = LobbyState::challengeBlocked;
        else if (text.starts_with("DECL"))
            m_state = LobbyState::challengeDeclined;
        else if (text.starts_with("ACPT"))
        {
            m_state = LobbyState::challengeAccepted;
            offerMatch(m_challengeTarget, true);
        }
    }
    if (!text.starts_with(kChallenges))
        return;
    const std::optional<LobbyMatchOptions> options =
        LobbyMatchOptions::parse(text.substr(kChallenges.size()));
    // Not by FindUser(): whoever enters may be challenged before the list of people has been put in order.
    const auto people = m_client->users().sorted().all();
    const bool isHere =
        std::ranges::any_of(people, [&](const LobbyUser* user) { return isSame(user->name, sender); });
    if (!options || !isHere)
        PRINT_message("CommLobby - a challenge is incomplete or comes from nobody in the room\n");
    else if (m_challenge.isHeld())
        sendChallengeText(sender, "BLOC");
    else
        m_challenge.arrive(sender, *options);
}

// ---- What the lobby must know to arrange a match

void CommLobby::offerMatch(const std::string& opponent, bool hosts)
{
    std::array<char, 256> body{};
    TagFieldPutString(body, "PERS", opponent);
    TagFieldPutInt(body, "HOST", hosts);
    if (m_tournament.isSet())
    {
        std::array<char, 48> numbers;
        std::snprintf(numbers.data(), numbers.size(), "%d,%d,%d", m_tournament.tournament, m_tournament.round,
                      m_tournament.game);
        TagFieldPutString(body, "P1", numbers.data());
    }
    request(LobbyCommand::kChallenge, body.data());
}

// Also gives up a match that has been arranged already.
void CommLobby::withdrawMatch(bool hosts)
{
    request(LobbyCommand::kChallenge, hosts ? "PERS=*\nHOST=1\n" : "PERS=*\nHOST=0\n");
    ReportNoMatch();
}

// ---- The player's own challenge

bool CommLobby::SendChallenge(const std::string& target)
{
    constexpr std::size_t kNameLength = 79;
    if (!isFree() || target.empty()) // what is said to nobody is said to the whole room
        return false;
    m_challengeTarget = target.substr(0, kNameLength);
    SendChallengeMsg(m_challengeTarget);
    m_state = LobbyState::challengeSent;
    return true;
}

void CommLobby::SendChallengeMsg(const std::string& target)
{
    const LobbyMatchOptions options = LobbyMatchOptions::ofGame(m_tournament);
    PRINT_message("========== CommLobby::SendChallengeMsg ===========\n");
    options.print();
    PRINT_message("========== CommLobby::SendChallengeMsg End ===========\n");
    // They become the player's own choice, even where they came from a default.
    for (const char* const name :
         {"OPTIONS/HALF_LENGTH", "OPTIONS/DIFFICULTY_LEVEL", "OPTIONS/BOOKINGS", "OPTIONS/OFFSIDE"})
        VAR_setint(name, VAR_getint(name));
    sendChallengeText(target, std::string(kChallenges) + options.text());
}

ChallengeResult CommLobby::GetChallengeState()
{
    if (!checkConnection())
        return ChallengeResult::disconnected;
    const LobbyState before = m_state;
    PRINT_message("GetChallengeState: %d\n", int(before));
    switch (before)
    {
    case LobbyState::challengeSent:
        return ChallengeResult::waiting;
    case LobbyState::challengeBlocked:
    case LobbyState::challengeDeclined:
        m_state = LobbyState::idle;
        return before == LobbyState::challengeBlocked ? ChallengeResult::blocked : ChallengeResult::declined;
    case LobbyState::challengeAccepted:
        if (CheckForPlayMessage())
            m_state = LobbyState::matchArranged;
        return ChallengeResult::accepted;
    case LobbyState::matchArranged:
        return ChallengeResult::matchArranged;
    default:
        return ChallengeResult::none;
    }
}

void CommLobby::CancelChallenge()
{
    switch (m_state)
    {
    case LobbyState::challengeSent:
        sendChallengeText(m_challengeTarget, "CNCL");
        break;
    case LobbyState::challengeAccepted:
    case LobbyState::matchArranged:
        withdrawMatch(true);
        break;
    case LobbyState::challengeBlocked:
    case LobbyState::challengeDeclined:
        break;
    default:
        return;
    }
    m_state = LobbyState::idle;
}

void CommLobby::RevokeChallenge()
{
    if (m_state == LobbyState::challengeAccepted || m_state == LobbyState::matchArranged)
        callOffMatchWith(m_challengeTarget);
    CancelChallenge();
}

void CommLobby::LeaveMatchOffer()
{
    if (m_state == LobbyState::challengeAccepted || m_state == LobbyState::matchArranged)
        CancelChallenge();
    else
        withdrawMatch(m_match.hosts);
}

void CommLobby::CallOffMatch()
{
    if (!m_match.opponent().empty())
        callOffMatchWith(m_match.opponent());
}

void CommLobby::callOffMatchWith(const std::string& opponent)
{
    sendChallengeText(opponent, kMatchCalledOff);
}

CommLobbyChallenge* CommLobby::HeldChallenge()
{
    return m_challenge.isHeld() ? &m_challenge : nullptr;
}

// ---- A search for any opponent

bool CommLobby::StartQuickMatch()
{
    if (!isFree())
        return false;
    refuseLateMatch();
    if (!request(LobbyCommand::kQuickMatch, "KIND=48\n"))
        return false;
    m_state = LobbyState::searchingMatch;
    return true;
}

void CommLobby::CancelQuickMatch()
{
    if (m_state != LobbyState::searchingMatch)
        return;
    m_state = LobbyState::idle;
    request(LobbyCommand::kQuickMatch, "KIND=*\n");
}

QuickMatchResult CommLobby::GetQuickMatchState()
{
    if (m_state != LobbyState::searchingMatch)
        return QuickMatchResult::none;
    if (!CheckForPlayMessage())
        return QuickMatchResult::searching;
    PRINT_message("GetQuickMatchState: ++++++++++++++++++++++++\n");
    m_match.ranked = true; // whatever the player's last challenge was about
    m_state = LobbyState::idle;
    return QuickMatchResult::matchArranged;
}

// ---- The arranged match

bool CommLobby::CheckForPlayMessage()
{
    const LobbyMatch* const arranged = m_client ? m_client->match() : nullptr;
    if (!arranged)
        return false;
    ReportNoMatch(); // the match before, if nothing has come of it
    m_match = {.ranked = VAR_getint("OPTIONS/RANKED") != 0,
               .hosts = KeyTableEqual()(Persona(), arranged->host),
               .when = arranged->when,
               .key = arranged->authority,
               .host = arranged->host,
               .client = arranged->opponent,
               .session = arranged->session,
               .opponentAddress = arranged->address,
               .login = m_login,
               .awaitsReport = true};
    PRINT_message("CheckForPlayMessage: host %s client %s self %s\n", m_match.host.c_str(),
                  m_match.client.c_str(), Persona().c_str());
    m_client->clearMatch();
    return true;
}

// The lobby may arrange a match at the moment in which this player takes back his search or his challenge.
void CommLobby::refuseLateMatch()
{
    const bool isAwaited = m_state == LobbyState::searchingMatch ||
                           m_state == LobbyState::challengeAccepted ||
                           m_challenge.m_state == CommLobbyChallenge::State::accepted;
    // A match that comes before the log-in would be reported to the lobby in which the player was last.
    if (isAwaited || m_state < LobbyState::idle || !m_client->match())
        return;
    const ArrangedMatch current = std::exchange(m_match, {}); // he may be on the way to another one
    CheckForPlayMessage();
    ReportNoMatch();
    m_match = current;
}

std::uint32_t CommLobby::FirewallLocate(const std::string& name, std::uint32_t otherwise)
{
    std::uint32_t known = otherwise;
    if (const int index = FindUser(name); index >= 0 && Users()[index]->address)
        known = Users()[index]->address;
    else if (KeyTableEqual()(name, m_match.opponent()) && m_match.opponentAddress)
        known = m_match.opponentAddress;
    const std::uint32_t local = m_locator ? m_locator->query(name, kLocatorName) : 0;
    if (!local)
        return known;
    PRINT_message("CommLobby::FirewallLocate - Using address 0x%x not 0x%x \n", local, known);
    return local;
}

} // namespace Comm
