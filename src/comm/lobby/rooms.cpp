// What a session does in the lobby's rooms: where one is, who else is there, and what people say.
#include "comm/lobby/polls.h"
#include "comm/service/tag_field.h"
#include "system/print.h"

namespace Comm
{

namespace
{

constexpr Failure<CreateRoomResult> kRoomFailures[] = {{tagCode("dupl"), CreateRoomResult::taken},
                                                       {tagCode("full"), CreateRoomResult::full},
                                                       {tagCode("filt"), CreateRoomResult::forbiddenName}};
constexpr Failure<MoveResult> kMoveFailures[] = {{tagCode("pass"), MoveResult::wrongPassword},
                                                 {tagCode("full"), MoveResult::full}};
constexpr Failure<SearchResult> kSearchFailures[] = {{tagCode("imst"), SearchResult::noSuchUser},
                                                     {tagCode("uusr"), SearchResult::noSuchUser},
                                                     {tagCode("iper"), SearchResult::noSuchUser}};

int compareNames(std::string_view a, std::string_view b)
{
    const auto order = std::lexicographical_compare_three_way(
        a.begin(), a.end(), b.begin(), b.end(),
        [](char x, char y)
        { return std::uint8_t(System::lowerCase(x)) <=> std::uint8_t(System::lowerCase(y)); });
    return order < 0 ? -1 : order > 0;
}

LobbyLine::Kind kindOf(const LobbyApi::Event& event)
{
    constexpr std::uint32_t kFromLobby = 1u << 1 | 1u << 13;
    if (event.status & kFromLobby || event.code == LobbyNotice::kBroadcast)
        return LobbyLine::Kind::announcement;
    const bool isPrivate = event.code == LobbyNotice::kPrivate;
    if (event.status & LobbyFlag::kOwn)
        return isPrivate ? LobbyLine::Kind::ownToOne : LobbyLine::Kind::own;
    return isPrivate ? LobbyLine::Kind::toThisPlayer : LobbyLine::Kind::room;
}

} // namespace

// ---- Lists

void CommLobby::openLists()
{
    // A list is sorted before its function is called.
    m_client->rooms().open([] {});
    m_client->rooms().sorted().setOrder([](const LobbyRoom& a, const LobbyRoom& b)
                                        { return compareNames(a.name, b.name); });
    m_client->users().open([] {});
    m_client->users().sorted().setOrder([](const LobbyUser& a, const LobbyUser& b)
                                        { return compareNames(a.name, b.name); });
    request(LobbyCommand::kSelectLists, "ROOMS=1 USERS=1 MESGS=1");
}

std::span<LobbyRoom* const> CommLobby::Rooms()
{
    return m_client ? m_client->rooms().sorted().visible() : std::span<LobbyRoom* const>();
}

std::span<LobbyUser* const> CommLobby::Users()
{
    return m_client ? m_client->users().sorted().visible() : std::span<LobbyUser* const>();
}

int CommLobby::FindUser(std::string_view name)
{
    const auto users = Users();
    const auto found = std::ranges::find_if(users, [&](const LobbyUser* user)
                                            { return compareNames(user->name, name) == 0; });
    return found == users.end() ? -1 : int(found - users.begin());
}

// ---- Rooms

bool CommLobby::CreateRoom(const NewRoom& room, int timeOut)
{
    if (!isFree())
        return false;
    std::array<char, 512> body{};
    TagFieldPutString(body, "NAME", room.name);
    TagFieldPutString(body, "PASS", room.password);
    TagFieldPutString(body, "DESC", "None");
    if (room.enterIfItExists)
        TagFieldPutInt(body, "IGNEXIST", 1);
    if (room.checkName)
        TagFieldPutInt(body, "NAMECHECK", 1);
    TagFieldPutInt(body, "CAP", room.places);
    m_wantedRoom = {room.name, room.password};
    return requestWithReply(LobbyCommand::kCreateRoom, body.data(), timeOut, LobbyState::roomSent);
}

CreateRoomResult CommLobby::CreateRoomPoll()
{
    return poll<CreateRoomResult>({LobbyState::roomSent, LobbyState::idle, LobbyState::idle, kRoomFailures},
                                  [this](std::string_view)
                                  {
                                      m_lastRoom = m_wantedRoom;
                                      Update(); // the lists follow the reply
                                  });
}

bool CommLobby::MoveToRoom(const std::string& name, const std::string& password, int timeOut)
{
    if (!isFree())
        return false;
    std::array<char, 512> body{};
    TagFieldPutString(body, "NAME", name);
    TagFieldPutString(body, "PASS", password);
    m_wantedRoom = {name, password};
    return requestWithReply(LobbyCommand::kMove, body.data(), timeOut, LobbyState::moveSent);
}

MoveResult CommLobby::MoveToRoomPoll()
{
    return poll<MoveResult>({LobbyState::moveSent, LobbyState::idle, LobbyState::idle, kMoveFailures},
                            [this](std::string_view) { m_lastRoom = m_wantedRoom; });
}

// ---- People

bool CommLobby::SearchUser(const std::string& persona, SearchKind kind, int timeOut)
{
    if (!isFree())
        return false;
    std::array<char, 256> body{};
    TagFieldPutString(body, "PERS", persona);
    m_foundUser = {};
    return requestWithReply(kind == SearchKind::online ? LobbyCommand::kFindOnline : LobbyCommand::kFindUser,
                            body.data(), timeOut, LobbyState::searchingUser);
}

SearchResult CommLobby::SearchUserPoll()
{
    const auto read = [this](std::string_view text)
    {
        struct Tags
        {
            std::string_view name, persona, address, figures;
        };
        const Tags tags = m_pendingCommand == LobbyCommand::kFindOnline
                              ? Tags{"M", "N", "A", "S"}
                              : Tags{"NAME", "PERS", "ADDR", "STAT"};
        constexpr std::size_t kNameSize = 32, kRoomSize = 20;
        LobbyUserRecord& user = m_foundUser.emplace();
        user.name = TagFieldGetString(TagFieldFind(text, tags.name), kNameSize);
        user.persona = TagFieldGetString(TagFieldFind(text, tags.persona), kNameSize, user.name);
        user.room = TagFieldGetString(TagFieldFind(text, "ROOM"), kRoomSize);
        user.address = TagFieldGetAddr(TagFieldFind(text, tags.address));
        user.readFigures(TagFieldFind(text, tags.figures));
        user.isOwn = KeyTableEqual()(user.persona, Persona());
    };
    return poll<SearchResult>(
        {LobbyState::searchingUser, LobbyState::idle, LobbyState::idle, kSearchFailures}, read);
}

void CommLobby::PeekRoom(const std::string& name)
{
    if (name == m_peekedRoom)
        return;
    constexpr std::size_t kNameLength = 19;
    m_peekedRoom = name.substr(0, kNameLength);
    std::array<char, 128> body{};
    TagFieldPutString(body, "NAME", name);
    request(LobbyCommand::kPeek, body.data());
}

bool CommLobby::ReportUser(const std::string& persona)
{
    std::array<char, 512> body{};
    productFields(body);
    TagFieldPutString(body, "PERS", persona);
    return isFree() && requestWithReply(LobbyCommand::kReport, body.data());
}

void LobbyUserRecord::readFigures(std::optional<std::string_view> text)
{
    constexpr std::size_t kTextSize = 128;
    const std::string numbers = TagFieldGetString(text, kTextSize);
    TagFieldGetStruct(numbers, std::as_writable_bytes(std::span(figures)), "l*");
    constexpr std::int32_t kMost = 10'000'000; // no record reaches it, and percentages don't overflow
    for (std::int32_t& number : figures)
        number = std::clamp(number, -kMost, kMost);
}

// ---- What people say

bool CommLobby::SendMessage(const std::string& text, const std::string& onlyTo)
{
    std::array<char, 3500> body{};
    if (TagFieldPutString(body, "TEXT", text) < 0)
        return false;
    if (!onlyTo.empty())
        TagFieldPutString(body, "PRIV", onlyTo);
    return request(LobbyCommand::kSay, body.data());
}

void CommLobby::receiveLine(const LobbyApi::Event& event)
{
    constexpr std::size_t kSenderSize = 64, kTextSize = 1024, kMostLines = 50;
    const TagValue written = TagFieldFind(event.text, "T");
    LobbyLine line{TagFieldGetLine(TagFieldFind(event.text, "N"), kSenderSize),
                   TagFieldGetLine(written, kTextSize), kindOf(event)};
    if (event.code == LobbyNotice::kPrivate && event.status & LobbyFlag::kChallenge)
    {
        if (event.status & LobbyFlag::kOwn)
            return;
        // As it was sent, so that nobody else's text can control a terminal.
        const std::string_view encoded = written.value_or("");
        PRINT_message("*** Callenge received *** %.*s\n", int(encoded.size()), encoded.data());
        return receiveChallengeText(line.sender, TagFieldGetString(written, kTextSize));
    }
    if (m_lines.size() == kMostLines)
        m_lines.pop_front();
    m_lines.push_back(std::move(line));
}

std::optional<LobbyLine> CommLobby::TakeMessage()
{
    if (m_lines.empty())
        return {};
    LobbyLine oldest = std::move(m_lines.front());
    m_lines.pop_front();
    return oldest;
}

const std::string& CommLobby::QuickMessage(int index) const
{
    return m_quickMessages[index >= 0 && index < kQuickMessages ? std::size_t(index) : 0].text;
}

void CommLobby::SetQuickMessage(int index, std::string_view text)
{
    constexpr std::size_t kLongestText = 29;
    if (index < 0 || index >= kQuickMessages)
        return;
    QuickMessageSlot& slot = m_quickMessages[index];
    slot.text = TagFieldGetString({}, kLongestText + 1, text); // cuts between two characters
    slot.changed = slot.changed || m_state != LobbyState::idle;
}

} // namespace Comm
