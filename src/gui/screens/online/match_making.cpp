#include "gui/screens/online/match_making.h"

#include "comm/control.h"
#include "comm/net/md5.h"
#include "db/select.h"
#include "file/files.h"
#include "file/paths.h"
#include "input/sides.h"
#include "match/core/competition.h"
#include "match/core/periods.h"
#include "save/options.h"
#include "system/print.h"
#include "system/settings.h"
#include "system/text.h"

#include <charconv>
#include <sstream>

namespace
{

std::string resultPath()
{
    return APP_getsavefolder() + "/invitation.result";
}

// The lengths are those of UTF-16 texts.
std::string cut(std::string_view text, std::size_t longest)
{
    constexpr char16_t kFirstHalf = 0xD800, kSecondHalf = 0xDC00;
    std::u16string wide = System::VornString::toWide(text);
    wide.resize(std::min(wide.size(), longest));
    if (!wide.empty() && wide.back() >= kFirstHalf && wide.back() < kSecondHalf)
        wide.pop_back();
    return System::VornString::fromWide(wide);
}

// For the report, whose values stand between single quotes.
std::string withoutQuotes(std::string_view text)
{
    std::string clean(text);
    std::erase_if(clean, [](char c) { return c == '\'' || std::uint8_t(c) < ' '; });
    return clean;
}

std::int32_t toNumber(std::string_view text)
{
    std::int32_t value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

} // namespace

bool CFEBGameInterface::call(std::string_view name, std::string_view value, std::string& answer)
{
    using Record = MatchMakingRecord;
    Record& record = MM_record;
    const std::int32_t number = toNumber(value);
    const struct
    {
        std::string_view name;
        std::int32_t* number;
    } kNumbers[] = {{"SetTeamId", &record.teamId},         {"SetOpponentTeamId", &record.opponentTeamId},
                    {"SetQVSOGameType", &record.gameType}, {"SetGameEndType", &record.gameEndType},
                    {"SetHalfLength", &record.halfLength}, {"SetSkill", &record.skill}};
    const struct
    {
        std::string_view name;
        bool* flag;
    } kFlags[] = {{"SetOffsides", &record.offside},
                  {"SetInjuries", &record.injuries},
                  {"SetBookings", &record.bookings}};
    const struct
    {
        std::string_view name;
        std::string* text;
        std::size_t longest;
    } kTexts[] = {{"SetUserName", &record.localUserName, Record::kNameLength},
                  {"SetOpponentUserName", &record.peerUserName, Record::kNameLength},
                  {"SetMyPlayerId", &record.localPlayerId, Record::kIdLength},
                  {"SetOpponentPlayerId", &record.peerPlayerId, Record::kIdLength},
                  {"SetPeerIP", &record.peerAddress, Record::kAddressLength},
                  {"SetPeerLocalIP", &record.peerLocalAddress, Record::kAddressLength},
                  {"SetLKey", &record.LKey, Record::kKeyLength},
                  {"SetGKey", &record.GKey, Record::kKeyLength}};
    for (const auto& [known, target] : kNumbers)
        if (known == name)
            return *target = number, true;
    for (const auto& [known, flag] : kFlags)
        if (known == name)
            return *flag = number != 0, true;
    for (const auto& [known, text, longest] : kTexts)
        if (known == name)
            return *text = cut(value, longest), true;

    constexpr std::int32_t kTrue = -1; // as the leagues' pages write it
    if (name == "SetIsGameHost")
        record.isHost = number == kTrue;
    else if (name == "SetIsProPlay")
        record.isProPlay = number == 0 || number == 1 ? number == 1 : record.isProPlay;
    else if (name == "GetTeams")
        answer = MM_teamList();
    else if (name == "GetPlayerIP")
        answer = COMM_getLocalAddress();
    else if (name == "GetLanguageAsString")
        answer = VAR_format("OPTIONS/TEXT_LANGUAGE");
    else if (name == "GetInstallLanguageAsString")
        answer = VAR_exists("ISO_TYPE") ? VAR_format("ISO_TYPE") : "en_uk";
    else if (name == "GetMajorVersion")
        answer = std::to_string(VAR_getint("PATCH_VERSION"));
    else if (name == "Play")
        MM_status = MatchMakingStatus::invited;
    else
        return name == "GetUserDirectory" || name == "SetAudioCallback" || name == "Quit";
    return true;
}

std::string FEB_invitationPath()
{
    return APP_getsavefolder() + "/invitation.txt";
}

void FEB_write(std::string_view line)
{
    std::string text = FILE_readtext(resultPath()).value_or("");
    text.append(line).append("\n");
    FILE_save(resultPath(), text.data(), text.size());
}

bool FEB_run()
{
    constexpr std::size_t kMostLines = 100;
    MM_record = {};
    MM_status = MatchMakingStatus::nothing;
    FILE_save(resultPath(), "", 0); // the answers begin anew
    std::istringstream file(FILE_readtext(FEB_invitationPath()).value_or(""));
    CFEBGameInterface game;
    std::size_t count = 0;
    for (std::string line;
         MM_status == MatchMakingStatus::nothing && ++count <= kMostLines && std::getline(file, line);)
    {
        const std::size_t end = line.find_last_not_of(" \t\r") + 1, blank = std::min(line.find(' '), end);
        const std::string_view text = std::string_view(line).substr(0, end), name = text.substr(0, blank),
                               value = text.substr(std::min(blank + 1, text.size()));
        std::string answer;
        if (name.empty() || name.starts_with("//"))
            continue;
        if (!game.call(name, value, answer))
            FEB_write("unknown " + withoutQuotes(name));
        else if (name.starts_with("Get"))
            FEB_write(std::string(name) + ' ' + answer);
        if (name == "Quit")
            break;
    }
    PRINT_message("FEB_run: status %d\n", int(MM_status));
    return MM_status == MatchMakingStatus::invited;
}

// Values that a setting can't have are held to its range.
void MM_applyMatchOptions()
{
    const MatchMakingRecord& record = MM_record;
    constexpr std::int32_t kPowerUpSpeed = 24;
    const std::pair<std::string_view, std::int32_t> kOptions[] = {{"RANKED", 0},
                                                                  {"QVSO_GAME_TYPE", record.gameType},
                                                                  {"HALF_LENGTH", record.halfLength},
                                                                  {"HALF_LENGTH_RANKED", record.halfLength},
                                                                  {"DIFFICULTY_LEVEL", record.skill},
                                                                  {"POWERUPSPEED", kPowerUpSpeed},
                                                                  {"INJURIES", record.injuries},
                                                                  {"BOOKINGS", record.bookings},
                                                                  {"OFFSIDE", record.offside},
                                                                  {"FATIGUE", 1},
                                                                  {"GAME_SPEED", 1}};
    std::string text;
    for (const auto& [name, value] : kOptions)
        text.append(text.empty() ? "" : "&").append(name).append("=").append(std::to_string(value));
    VAR_setint("QUOR_MATCH_TYPE", int(MatchType::unknown));
    Options::Get().ApplyOptionsString(text);
    constexpr std::array kTieModes = {TieMode::goldenGoal, TieMode::silverGoal, TieMode::shootout};
    if (record.gameEndType >= 0 && record.gameEndType < std::ssize(kTieModes))
    {
        VAR_setint("QVSO_TIEMODE", int(kTieModes[record.gameEndType]));
        return;
    }
    FEB_write("unknown SetGameEndType " + std::to_string(record.gameEndType));
    MM_record.gameEndType = MatchMakingRecord::kUnknownEnd;
}

std::string MM_settingsDigest()
{
    const MatchMakingRecord& record = MM_record;
    std::string text;
    for (const int value : {record.hostTeam(), record.guestTeam(), record.halfLength, record.skill,
                            int(record.injuries), int(record.bookings)})
        text += std::to_string(value) + '-';
    Md5 digest;
    MD5_init(digest);
    MD5_update(digest, std::as_bytes(std::span(text)));
    return MD5_final(digest);
}

namespace
{

class Report
{
public:
    void add(const std::string& name, const std::string& value)
    {
        constexpr std::size_t kLongest = 499, kLongestField = 99;
        const std::string field = name + " '" + withoutQuotes(value) + "' ";
        if (field.size() <= kLongestField && m_text.size() + field.size() <= kLongest)
            m_text += field;
    }
    void add(const std::string& name, int value) { add(name, std::to_string(value)); }
    const std::string& text() const { return m_text; }

private:
    std::string m_text;
};

// Player 0 is the host, 1 the guest.
int sideOf(int player)
{
    return player == 0 ? MM_record.hostSide : 1 - MM_record.hostSide;
}

void addPlayer(Report& report, int player)
{
    const int side = sideOf(player);
    const MatchStatistics& statistics = match().statistics;
    const TeamStatistics& team = statistics.teams[side];
    int attempts = 0, yellow = 0, red = 0, own = 0;
    for (const PlayerStatistics& one : team.players)
        attempts += one.countedTackles;
    for (const BookingEntry& booking :
         std::span(statistics.bookings.entries).first(std::size_t(statistics.bookings.count)))
        if (booking.team == side)
            ++(booking.red ? red : yellow); // a second booking is listed as both
    for (const GoalEntry& goal :
         std::span(statistics.goals.entries).first(std::size_t(statistics.goals.count)))
        own += goal.team == side && goal.ownGoal;
    const std::pair<const char*, int> kFields[] = {{"score", team.goals},
                                                   {"SHT", team.shots},
                                                   {"PM", team.passesCompleted},
                                                   {"PA", team.passesAttempted},
                                                   {"CRN", team.corners},
                                                   {"OFF", team.offsides},
                                                   {"TOP", STATS_getPossessionPercent(side)},
                                                   {"TKA", attempts},
                                                   {"TKM", team.tackles},
                                                   {"FL", team.fouls},
                                                   {"YEL", yellow},
                                                   {"RED", red},
                                                   {"OWN", own}};
    for (const auto& [name, value] : kFields)
        report.add(name + std::to_string(player + 1), value);
}

} // namespace

void MM_noteSides()
{
    constexpr int kHost = 0, kGuest = 1; // machines
    const InputSide host = INPUTSYS_getcommonside(kHost), guest = INPUTSYS_getcommonside(kGuest);
    if (host != InputSide::none && guest != InputSide::none)
        MM_record.isSideShared = host == guest;
    if (host != InputSide::none)
        MM_record.hostSide = int(host);
    else if (guest != InputSide::none)
        MM_record.hostSide = 1 - int(guest);
}

std::string MM_resultText(std::optional<int> machineThatLeft)
{
    enum
    {
        played = 0,
        ended = 1, // before its time, by both
        abandoned = 2
    };
    MatchMakingRecord& record = MM_record;
    const bool isDecided = (match().state.clock.flags & kClockResultFinal) && !record.isSideShared;
    record.reportStatus = machineThatLeft ? abandoned : isDecided ? played : ended;
    Report report;
    report.add("status", record.reportStatus);
    if (machineThatLeft)
        report.add("discID", *machineThatLeft == 0 ? record.hostPlayer() : record.guestPlayer());
    for (const int player : {0, 1})
    {
        report.add("playerId" + std::to_string(player + 1),
                   player == 0 ? record.hostPlayer() : record.guestPlayer());
        if (record.reportStatus == played)
            addPlayer(report, player);
    }
    report.add("atime", MM_settingsDigest());
    return report.text();
}

void MM_sendTieMode()
{
    if (!MM_record.isHost || MM_record.isSideShared)
        return;
    const int period = match().state.clock.period;
    const auto tieMode = MATCH_getTieMode();
    const int code = period <= kSecondHalf                                              ? 1 + period
                     : period < kPeriodAfterExtraTime && tieMode == TieMode::silverGoal ? 3
                     : period < kPeriodAfterExtraTime && tieMode == TieMode::goldenGoal ? 4
                                                                                        : 5;
    const auto& teams = match().statistics.teams;
    FEB_write("score '" + withoutQuotes(MM_record.hostPlayer()) + "' " +
              std::to_string(teams[sideOf(0)].goals) + " '" + withoutQuotes(MM_record.guestPlayer()) + "' " +
              std::to_string(teams[sideOf(1)].goals) + ' ' + std::to_string(code));
}

std::string MM_teamList()
{
    constexpr std::int32_t kNationalSides = 78;
    const DB::RowSet2 rows =
        DB::Query2::Run({DB::Join::inner, {"leagueteamlinks", {"leagueid", kNationalSides}}, {"teams"}});
    std::vector<std::pair<std::string, int>> teams;
    for (std::size_t row = 0; row < rows.Count(); ++row)
        teams.emplace_back(rows.GetStringByName(row, "_teamname15"), rows.GetIntByName(row, "teamid"));
    std::ranges::sort(teams);
    std::string text;
    for (const auto& [name, id] : teams)
        text += (text.empty() ? "" : ";") + std::to_string(id) + ',' + name;
    return text;
}
