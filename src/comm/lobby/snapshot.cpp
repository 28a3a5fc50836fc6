/*
 * Asks the lobby for part of a channel's ranking and reads the rows from the client's list for
 * that channel. Request forgets the count announced earlier and sends the command; the answer
 * fills in m_rows, which IsReady compares with the rows that are there. Count and Entry work on
 * whatever the list shows, even before that.
 */
#include "comm/lobby/snapshot.h"

#include "comm/lobby/session.h"
#include "comm/service/tag_field.h"

namespace Comm
{

bool LobbySnapshot::Request(RankingColumn column, int start, int rows)
{
    m_rows = {};
    if (!m_session.m_client)
        return false;
    LobbyRankings& list = m_session.m_client->snapshot(m_channel);
    list.open([] {}); // it is sorted before this is called
    list.sorted().setOrder([](const LobbyRanking& a, const LobbyRanking& b) { return b.place - a.place; });
    std::array<char, 128> body{};
    TagFieldPutInt(body, "INDEX", int(column));
    TagFieldPutInt(body, "CHAN", m_channel);
    TagFieldPutInt(body, "START", start);
    TagFieldPutInt(body, "RANGE", rows);
    const auto note = [this, number = ++m_number](const LobbyApi::Event& event)
    {
        // The answer to an older request is ignored: once request 2 has begun, number 1 no longer
        // matches. A failed request announces 0 rows.
        if (number == m_number)
            m_rows = event.status == 0 ? TagFieldGetInt(TagFieldFind(event.text, "RANGE")) : 0;
    };
    return m_session.m_client->request(LobbyCommand::kSnapshot, body.data(), note) >= 0;
}

int LobbySnapshot::Count()
{
    return m_session.m_client ? int(m_session.m_client->snapshot(m_channel).sorted().visible().size()) : 0;
}

bool LobbySnapshot::IsReady()
{
    return m_rows && Count() == *m_rows;
}

std::optional<LobbyUserRecord> LobbySnapshot::Entry(int index)
{
    // This also guards m_client below, as Count() is 0 without one.
    if (index < 0 || index >= Count())
        return {};
    const LobbyRanking& row = *m_session.m_client->snapshot(m_channel).sorted().visible()[index];
    LobbyUserRecord user{.name = row.name, .persona = row.name, .first = row.place, .second = row.rank};
    user.readFigures(row.statistics);
    user.isOwn = KeyTableEqual()(user.persona, m_session.Persona());
    return user;
}

} // namespace Comm
