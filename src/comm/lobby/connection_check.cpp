#include "comm/lobby/connection_check.h"

#include "comm/lobby/session.h"
#include "comm/service/lobby_idle.h"
#include "comm/service/tag_field.h"

Comm::ConnectionCheck& Comm::ConnectionCheck::get()
{
    static ConnectionCheck check;
    return check;
}

Comm::NewsState Comm::ConnectionCheck::readSettings(CommLobby& session)
{
    System::CommLobbyNews* const news = session.News(System::CommLobbyNews::Kind::settings);
    const NewsState state = news ? news->Poll() : NewsState::none;
    if (state != NewsState::arrived)
        return state;
    const auto read = [&](int& time, std::string_view key, int otherwise)
    { time = TagFieldGetInt(TagFieldFind(news->Text(), key), otherwise); };
    read(peerConnectTime, "COMM_PEER_INIT_CONNECT_TIMEOUT", 2500);
    read(longestWait, "COMM_DISCONNECT_DETECT_MAX_WAIT_TIME", 5000);
    read(longestWaitForOther, "COMM_DISCONNECT_DETECT_MAX_EE_WAIT_TIME", 60'000);
    read(longestInactivity, "COMM_DISCONNECT_DETECT_MAX_INACTIVITY_TIME", 1500);
    read(longestHostLookup, "COMM_DISCONNECT_DETECT_MAX_HOST_LOOKUP_TIME", 5000);
    read(firstPingTime, "COMM_DISCONNECT_DETECT_FIRST_PING_TIMEOUT", 5000);
    read(secondPingDelay, "COMM_DISCONNECT_DETECT_DELAY_BEFORE_SECOND_PING", 2000);
    read(secondPingTime, "COMM_DISCONNECT_DETECT_SECOND_PING_TIMEOUT", 5000);
    read(resetDelay, "COMM_DISCONNECT_DETECT_DELAY_BEFORE_FULL_RESET", 3000);
    return state;
}

bool Comm::ConnectionCheck::hasDeviceFault()
{
    constexpr std::int32_t kModem = 1, kDialUp = 1 << 1, kCable = 1 << 2;
    constexpr auto kNoTone = std::int32_t(tagCode("-ton"));
    const std::int32_t type = LobbyNetStatus(tagCode("type"));
    if (type == kModem)
        return true;
    if (type & kCable)
        return LobbyNetStatus(tagCode("plug")) != 1;
    return type & kDialUp && LobbyNetStatus(tagCode("conn")) == kNoTone;
}
