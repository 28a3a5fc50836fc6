// The service's answers to reports of matches, and to those who want to see the ranking.

#include "server/service.h"

namespace Server
{

void Service::takeReport(Client& client, const Request& request)
{
    constexpr std::size_t kKeySize = 64;
    constexpr int kMostGoals = 99;
    const auto goals = [&](std::string_view tag) { return std::clamp(request.number(tag), 0, kMostGoals); };
    const MatchReport report{.ranked = request.number("RANKED") != 0,
                             .goals = {goals("SCORE0"), goals("SCORE1")},
                             .left = {request.number("DISC0") != 0, request.number("DISC1") != 0}};
    const auto decided = m_ranking.report(client.account, request.text("AUTH", kKeySize), report);
    if (!decided)
        return refuse(client, request.command, LobbyError::kNoSuchMatch);
    showRecords(*decided);
    replyWhenStored(client, Message(request.command));
}

void Service::showRecords(const std::vector<std::string>& players)
{
    for (const std::string& player : players)
        if (Client* const online = findPersona(player))
        {
            readRecord(*online);
            m_rooms.updatePerson(*online);
        }
}

void Service::readRecord(Client& client)
{
    const PlayerRecord* const record = m_ranking.find(client.persona);
    client.place = record ? record->place : 0;
    client.record = record ? recordText(*record) : std::string();
}

void Service::sendRanking(Client& client, const Request& request)
{
    constexpr int kMostRows = 250, kFirstOrder = 8191;
    const int start = std::max(request.number("START"), 0);
    const auto rows = m_ranking.rows(request.number("INDEX"), std::size_t(start),
                                     std::size_t(std::clamp(request.number("RANGE"), 0, kMostRows)));
    client.send(Message(request.command)
                    .number("CHAN", request.number("CHAN"))
                    .number("RANGE", std::int32_t(rows.size()))
                    .bytes());
    int order = kFirstOrder - std::min(start, kFirstOrder);
    for (const PlayerRecord* row : rows)
        client.send(Message(LobbyEvent::kSnapshotRow)
                        .number("P", order--)
                        .number("R", row->place)
                        .text("N", row->name)
                        .text("S", recordText(*row))
                        .bytes());
}

} // namespace Server
