// What a session tells the lobby about a match that was played.
#include "comm/linked_game.h"
#include "comm/lobby/polls.h"
#include "comm/service/tag_field.h"
#include "system/print.h"
#include "system/settings.h"

namespace Comm
{

static void putSide(std::span<char> body, const OnlineMatchRecord::Side& side, const std::string& name,
                    int number)
{
    const std::string suffix = std::to_string(number);
    const auto put = [&](const char* tag, int value) { TagFieldPutInt(body, tag + suffix, value); };
    TagFieldPutString(body, "NAME" + suffix, name);
    put("TEAM", side.team);
    put("SCORE", side.score);
    put("SHOTS", side.shots);
    put("PASSING", side.passing);
    put("CORNERS", side.corners);
    put("OFFSIDES", side.offsides);
    put("PENALTYKICKS", side.penaltyKicks);
    put("GOLDENGOALS", side.goldenGoals);
    put("POSSESSIONS", side.possession);
    put("TACLES", side.tackles);
    put("FOULS", side.fouls);
    put("YELLOWCARDS", side.yellowCards);
    put("REDCARDS", side.redCards);
    put("DISC", side.left);
    put("WEIGHT", 0);
}

std::string CommLobby::describeMatch(const OnlineMatchRecord& record, int hostsMachine) const
{
    const OnlineMatchRecord::Side &host = record.sides[hostsMachine],
                                  &client = record.sides[1 - hostsMachine];
    std::array<char, 1024> body{};
    const auto put = [&](const char* tag, std::int64_t value)
    { TagFieldPutInt(body, tag, std::int32_t(value)); };
    TagFieldPutDate(body, "WHEN", m_match.when);
    TagFieldPutString(body, "REPT", m_match.self());
    TagFieldPutString(body, "AUTH", m_match.key);
    put("DISC", host.left || client.left);
    put("CHEAT", 0);
    put("RANKED", m_match.ranked);
    putSide(body, host, m_match.host, 0);
    putSide(body, client, m_match.client, 1);
    put("SKIL", record.skill);
    put("FRAMERATE", record.frameRate);
    const LinkStatus link = COMM_get().links().figures();
    put("PING", link.latency);
    put("LATENCY", link.latency);
    put("BPS", link.bytesPerSecond);
    put("PPS", link.packetsPerSecond);
    put("RPS", link.wireBytesPerSecond);
    put("GAMETIME", record.gameTime);
    if (m_tournament.isSet())
    {
        put("TID", m_tournament.tournament);
        put("ROUND", m_tournament.round);
        put("GAMEID", m_tournament.game);
    }
    put("OOS", COMM_get().isOutOfSync());
    TagFieldPutString(body, "TEXT_LANG", VAR_format("OPTIONS/TEXT_LANGUAGE"));
    TagFieldPutString(body, "REGION", VAR_format("REGION_CODE"));
    return body.data();
}

bool CommLobby::HasReports() const
{
    return std::ranges::find(m_reports, m_login, &MatchReport::login) != m_reports.end();
}

void CommLobby::SetMatchPlayed(const OnlineMatchRecord& record, int hostsMachine)
{
    m_playedMatch = {.login = m_match.login, .text = describeMatch(record, hostsMachine)};
    m_match.awaitsReport = false;
    m_tournament = {};
}

void CommLobby::ReportNoMatch()
{
    if (!std::exchange(m_match.awaitsReport, false))
        return;
    m_match.ranked = false; // and then it counts for neither, whatever the opponent reports
    m_reports.push_back({.login = m_match.login, .text = describeMatch({}, 0)});
    deliver(m_reports.back());
}

void CommLobby::SendGameStatsToServer()
{
    if (!m_playedMatch)
    {
        PRINT_message("CommLobby::SendGameStatsToServer: No Stats will be reported as there is no game\n");
        return;
    }
    m_reports.push_back(*std::exchange(m_playedMatch, std::nullopt));
    m_wasReportRefused = false;
    deliver(m_reports.back());
}

// A report stays on the list until the lobby has answered, so it outlives a lost connection.
void CommLobby::deliver(MatchReport& report)
{
    // Somebody else may have logged in since, or this player at another lobby.
    if (m_state < LobbyState::idle || report.login != m_login)
        return;
    // A lobby that knows the report from before refuses it, too.
    const bool isRepeated = std::exchange(report.mayBeStored, true);
    const auto takeAnswer = [this, isRepeated, text = report.text](const LobbyApi::Event& event)
    {
        const auto answered = std::ranges::find(m_reports, text, &MatchReport::text);
        if (answered == m_reports.end())
            return;
        if (event.status == LobbyError::kNotStored)
        {
            answered->mayBeStored = false;
            return;
        }
        m_wasReportRefused |= event.status == LobbyError::kNoSuchMatch && !isRepeated;
        m_reports.erase(answered);
    };
    if (m_client->request(LobbyCommand::kRank, report.text, takeAnswer) >= 0)
        PRINT_message("CommLobby::SendGameStatsToServer: Stats has been submitted to the server: %s\n",
                      TagMessageWithoutSecrets(report.text).c_str());
}

} // namespace Comm
