// The service's answers to reports of matches, and to those who want to see the ranking.

#include "server/service.h"

namespace Server
{

void Service::takeReport(Client& client, const Request& request)
{
    constexpr std::size_t kKeySize = 64;
    constexpr int kMostGoals = 99;
    // A score of 250 counts as 99, one of -3 as 0.
    const auto goals = [&](std::string_view tag) { return std::clamp(request.number(tag), 0, kMostGoals); };
    const MatchReport report{.ranked = request.number("RANKED") != 0,
                             .goals = {goals("SCORE0"), goals("SCORE1")},
                             .left = {request.number("DISC0") != 0, request.number("DISC1") != 0}};
    const auto decided = m_ranking.report(client.account, request.text("AUTH", kKeySize), report);
    // The list is empty while the other player's report is awaited; showRecords() then does
    // nothing.
    if (decided)
        showRecords(*decided);
    // A report that can't be written is refused as such, so that the game sends it again later.
    replyWhenStored(client, Message(request.command, decided ? TagCode() : LobbyError::kNoSuchMatch));
}

void Service::showRecords(const std::vector<std::string>& players)
{
    // Captures a copy of the names, since the caller's list is gone when this runs. If `stored` is
    // false, nobody is shown anything.
    const auto show = [this, players](bool stored)
    {
        for (const std::string& player : players)
            if (Client* const online = stored ? findPersona(player) : nullptr)
            {
                // Must come first: updatePerson() sends the place and record that are filled in
                // here.
                readRecord(*online);
                m_rooms.updatePerson(*online);
            }
    };
    if (!players.empty())
        m_afterCommit.emplace_back(show);
}

void Service::readRecord(Client& client)
{
    const PlayerRecord* const record = m_ranking.find(client.persona);
    client.place = record ? record->place : 0;
    // An empty record makes personMessage() leave out place and record.
    client.record = record ? recordText(*record) : std::string();
}

void Service::sendRanking(Client& client, const Request& request)
{
    constexpr int kMostRows = 250, kFirstOrder = 8191;
    const int start = std::max(request.number("START"), 0);
    // Asked for before the reply, which tells how many rows follow: near the end of the ranking
    // there are fewer than requested.
    const auto rows = m_ranking.rows(request.number("INDEX"), std::size_t(start),
                                     std::size_t(std::clamp(request.number("RANGE"), 0, kMostRows)));
    client.send(Message(request.command)
                    .number("CHAN", request.number("CHAN"))
                    .number("RANGE", std::int32_t(rows.size()))
                    .bytes());
    // Falls from row to row and goes on across pages: rows 0 to 99 get 8191 to 8092, and a page
    // that starts at 100 begins with 8091.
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
