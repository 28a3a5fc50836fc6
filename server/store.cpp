#include "server/store.h"

#include "system/print.h"

#include <chrono>
#include <filesystem>
#include <map>
#include <sqlite3.h>

namespace Server
{

namespace
{

// Each leads from one version of the database to the next, the first from an empty one. Those that stand here
// never change: new ones are added behind them.
constexpr const char* kSchemaSteps[] = {R"(
    CREATE TABLE account(
        id INTEGER PRIMARY KEY,
        name TEXT NOT NULL UNIQUE COLLATE NOCASE,
        password TEXT NOT NULL,
        banned INTEGER NOT NULL DEFAULT 0);
    CREATE TABLE persona(
        id INTEGER PRIMARY KEY,
        name TEXT NOT NULL UNIQUE COLLATE NOCASE,
        account INTEGER NOT NULL REFERENCES account(id));
    CREATE INDEX persona_account ON persona(account);
    CREATE TABLE request(
        kind INTEGER NOT NULL,
        about TEXT NOT NULL COLLATE NOCASE,
        sender TEXT NOT NULL,
        times INTEGER NOT NULL,
        last INTEGER NOT NULL,
        PRIMARY KEY(kind, about)) WITHOUT ROWID;
)",
                                        R"(
    CREATE TABLE listed(
        owner INTEGER NOT NULL REFERENCES persona(id) ON DELETE CASCADE,
        list INTEGER NOT NULL,
        other INTEGER NOT NULL REFERENCES persona(id) ON DELETE CASCADE,
        PRIMARY KEY(owner, list, other)) WITHOUT ROWID;
    CREATE INDEX listed_other ON listed(other);
    CREATE TABLE waiting(
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        receiver INTEGER NOT NULL REFERENCES persona(id) ON DELETE CASCADE,
        message TEXT NOT NULL,
        until INTEGER NOT NULL);
    CREATE INDEX waiting_receiver ON waiting(receiver);
)",
                                        R"(
    CREATE TABLE match(
        id INTEGER PRIMARY KEY,
        key TEXT NOT NULL UNIQUE,
        arranged INTEGER NOT NULL,
        host INTEGER NOT NULL REFERENCES persona(id) ON DELETE CASCADE,
        guest INTEGER NOT NULL REFERENCES persona(id) ON DELETE CASCADE);
    CREATE INDEX match_host ON match(host);
    CREATE INDEX match_guest ON match(guest);
    CREATE TABLE report(
        match INTEGER NOT NULL REFERENCES match(id) ON DELETE CASCADE,
        by_guest INTEGER NOT NULL,
        time INTEGER NOT NULL,
        ranked INTEGER NOT NULL,
        host_goals INTEGER NOT NULL,
        guest_goals INTEGER NOT NULL,
        host_left INTEGER NOT NULL,
        guest_left INTEGER NOT NULL,
        PRIMARY KEY(match, by_guest)) WITHOUT ROWID;
    CREATE TABLE record(
        persona INTEGER PRIMARY KEY REFERENCES persona(id) ON DELETE CASCADE,
        points INTEGER NOT NULL,
        matches INTEGER NOT NULL,
        wins INTEGER NOT NULL,
        losses INTEGER NOT NULL,
        draws INTEGER NOT NULL,
        disconnects INTEGER NOT NULL,
        streak INTEGER NOT NULL,
        streak_kind INTEGER NOT NULL,
        unbeaten INTEGER NOT NULL,
        opponents_places INTEGER NOT NULL,
        goals_for INTEGER NOT NULL,
        goals_against INTEGER NOT NULL);
)"};

} // namespace

class Store::Database
{
public:
    ~Database()
    {
        for (const auto& [text, statement] : m_statements)
            sqlite3_finalize(statement);
        sqlite3_close(m_database);
    }

    // Returns false, and prints why, if the file can't be used.
    bool open(const std::string& file)
    {
        // Another process may hold the file for a moment: an owner's command, or the service itself.
        constexpr int kPatience = 2000; // milliseconds
        const bool opened = sqlite3_open(file.c_str(), &m_database) == SQLITE_OK;
        setPatience(kPatience);
        // With a write-ahead log, readers and the writer don't wait for each other. FULL: a commit lies on
        // the disk.
        if (opened &&
            execute("PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA foreign_keys = ON") &&
            prepareSchema())
            return true;
        PRINT_message("Cannot use %s: %s\n", file.c_str(), sqlite3_errmsg(m_database));
        return false;
    }

    void setPatience(int milliseconds) { sqlite3_busy_timeout(m_database, milliseconds); }

    bool execute(const char* statements)
    {
        return sqlite3_exec(m_database, statements, nullptr, nullptr, nullptr) == SQLITE_OK;
    }

    // Runs a statement whose "?" stand for the values. `row` is called for each row of the result.
    template<class... Values>
    bool query(const char* text, const std::function<void(sqlite3_stmt*)>& row, const Values&... values)
    {
        sqlite3_stmt*& statement = m_statements[text];
        if (!statement && sqlite3_prepare_v2(m_database, text, -1, &statement, nullptr) != SQLITE_OK)
            return fail();
        [[maybe_unused]] int number = 0; // of the value; there may be none
        (bind(statement, ++number, values), ...);
        int result = sqlite3_step(statement);
        for (; result == SQLITE_ROW; result = sqlite3_step(statement))
            if (row)
                row(statement);
        sqlite3_reset(statement);
        sqlite3_clear_bindings(statement);
        return result == SQLITE_DONE || fail();
    }

    // A change, which belongs to the transaction that commit() ends.
    template<class... Values>
    void change(const char* text, const Values&... values)
    {
        if (!m_changing)
        {
            m_changing = true;
            m_failed = !execute("BEGIN IMMEDIATE") && !fail();
        }
        if (!m_failed)
            m_failed = !query(text, nullptr, values...);
    }

    bool commit()
    {
        if (!m_changing)
            return true;
        m_changing = false;
        if (!m_failed && (execute("COMMIT") || fail()))
            return true;
        execute("ROLLBACK");
        return false;
    }

    int changedRows() const { return sqlite3_changes(m_database); }

    std::int64_t number(const char* text)
    {
        std::int64_t result = 0;
        query(text, [&](sqlite3_stmt* row) { result = sqlite3_column_int64(row, 0); });
        return result;
    }

private:
    bool prepareSchema()
    {
        const std::int64_t version = number("PRAGMA user_version");
        constexpr std::int64_t kVersion = std::size(kSchemaSteps);
        if (version > kVersion)
            PRINT_message("The database was written by a newer version of this program.\n");
        for (std::int64_t step = version; step < kVersion; ++step)
            if (const std::string mark = "PRAGMA user_version = " + std::to_string(step + 1);
                !execute("BEGIN") || !execute(kSchemaSteps[step]) || !execute(mark.c_str()) ||
                !execute("COMMIT"))
                return false;
        return version <= kVersion;
    }

    // Prints the last error. Returns false.
    bool fail()
    {
        PRINT_message("The database reports: %s\n", sqlite3_errmsg(m_database));
        return false;
    }

    static void bind(sqlite3_stmt* statement, int number, std::string_view text)
    {
        sqlite3_bind_text(statement, number, text.data(), int(text.size()), SQLITE_TRANSIENT);
    }
    static void bind(sqlite3_stmt* statement, int number, std::int64_t value)
    {
        sqlite3_bind_int64(statement, number, value);
    }

    sqlite3* m_database = nullptr;
    std::map<const char*, sqlite3_stmt*> m_statements; // by the address of their texts, which are literals
    bool m_changing = false, m_failed = false;
};

namespace
{

std::string textOf(sqlite3_stmt* row, int column)
{
    const auto* const text = reinterpret_cast<const char*>(sqlite3_column_text(row, column));
    return text ? text : "";
}

std::int64_t secondsNow() // since 1970
{
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return std::chrono::duration_cast<std::chrono::seconds>(now).count();
}

Account accountOf(sqlite3_stmt* row)
{
    return {sqlite3_column_int64(row, 0), textOf(row, 1), textOf(row, 2), sqlite3_column_int(row, 3) != 0};
}

} // namespace

Store::Store(std::unique_ptr<Database> database) : m_database(std::move(database)) {}
Store::~Store() = default;

std::unique_ptr<Store> Store::open(const std::string& folder)
{
    auto database = std::make_unique<Database>();
    const std::string file = folder + "/" + kStoreFile;
    // A new file is private from the start (main.cpp), but earlier versions may have let others read theirs.
    // SQLite gives the same permissions to the files beside it.
    namespace fs = std::filesystem;
    std::error_code error; // some file systems know no permissions
    fs::permissions(file, fs::perms::owner_read | fs::perms::owner_write, error);
    if (!database->open(file))
        return nullptr;
    auto store = std::unique_ptr<Store>(new Store(std::move(database)));
    store->wasChangedElsewhere();
    return store;
}

void Store::setPatience(int milliseconds)
{
    m_database->setPatience(milliseconds);
}

std::optional<Account> Store::findAccount(std::string_view name)
{
    std::optional<Account> found;
    m_database->query(
        "SELECT id, name, password, banned FROM account WHERE name = ?",
        [&](sqlite3_stmt* row) { found = accountOf(row); }, name);
    return found;
}

std::optional<Account> Store::findOwner(std::string_view persona)
{
    std::optional<Account> found;
    m_database->query(
        "SELECT account.id, account.name, password, banned FROM account "
        "JOIN persona ON persona.account = account.id WHERE persona.name = ?",
        [&](sqlite3_stmt* row) { found = accountOf(row); }, persona);
    return found;
}

std::optional<std::string> Store::findPersona(std::string_view name)
{
    std::optional<std::string> found;
    m_database->query(
        "SELECT name FROM persona WHERE name = ?", [&](sqlite3_stmt* row) { found = textOf(row, 0); }, name);
    return found;
}

std::vector<std::string> Store::personas(std::int64_t account)
{
    std::vector<std::string> names;
    m_database->query(
        "SELECT name FROM persona WHERE account = ? ORDER BY id",
        [&](sqlite3_stmt* row) { names.push_back(textOf(row, 0)); }, account);
    return names;
}

bool Store::isTaken(std::string_view name, std::int64_t account)
{
    bool taken = false;
    // Accounts count too: one keeps its name for itself, even after it has deleted that persona.
    m_database->query(
        "SELECT 1 FROM persona WHERE name = ?1 "
        "UNION SELECT 1 FROM account WHERE name = ?1 AND id != ?2",
        [&](sqlite3_stmt*) { taken = true; }, name, account);
    return taken;
}

void Store::addAccount(std::string_view name, std::string_view passwordHash)
{
    m_database->change("INSERT INTO account(name, password) VALUES(?, ?)", name, passwordHash);
    m_database->change("INSERT INTO persona(name, account) SELECT name, id FROM account WHERE name = ?",
                       name);
}

void Store::addPersona(std::int64_t account, std::string_view name)
{
    m_database->change("INSERT INTO persona(name, account) VALUES(?, ?)", name, account);
}

bool Store::removePersona(std::int64_t account, std::string_view name)
{
    m_database->change("DELETE FROM persona WHERE name = ? AND account = ?", name, account);
    if (m_database->changedRows() == 0)
        return false;
    // Reports about the account, from a persona that was deleted before, become one with these. A persona
    // with the account's own name needs no change: nobody else can take that name.
    const std::int64_t abuse = std::int64_t(RequestKind::abuse);
    m_database->change("INSERT INTO request SELECT kind, account.name, sender, times, last "
                       "FROM request JOIN account ON account.id = ? AND account.name != about "
                       "WHERE kind = ? AND about = ? "
                       "ON CONFLICT DO UPDATE SET times = times + excluded.times, "
                       "sender = iif(excluded.last < last, sender, excluded.sender), "
                       "last = max(last, excluded.last)",
                       account, abuse, name);
    m_database->change("DELETE FROM request WHERE kind = ? AND about = ? "
                       "AND about != (SELECT name FROM account WHERE id = ?)",
                       abuse, name, account);
    return true;
}

void Store::setPassword(std::int64_t account, std::string_view passwordHash)
{
    m_database->change("UPDATE account SET password = ? WHERE id = ?", passwordHash, account);
    m_database->change(
        "DELETE FROM request WHERE kind = ? AND about = (SELECT name FROM account WHERE id = ?)",
        std::int64_t(RequestKind::lostPassword), account);
}

void Store::setBanned(std::int64_t account, bool banned)
{
    m_database->change("UPDATE account SET banned = ? WHERE id = ?", std::int64_t(banned), account);
    m_database->change(
        "DELETE FROM request WHERE kind = ?1 AND about IN "
        "(SELECT name FROM persona WHERE account = ?2 UNION SELECT name FROM account WHERE id = ?2)",
        std::int64_t(RequestKind::abuse), account);
}

void Store::addRequest(RequestKind kind, std::string_view about, std::string_view from)
{
    m_database->change(
        "INSERT INTO request(kind, about, sender, times, last) VALUES(?, ?, ?, 1, ?) "
        "ON CONFLICT DO UPDATE SET sender = excluded.sender, times = times + 1, last = excluded.last",
        std::int64_t(kind), about, from, secondsNow());
}

std::vector<OwnerRequest> Store::requests()
{
    std::vector<OwnerRequest> found;
    m_database->query("SELECT kind, about, sender, times, last FROM request ORDER BY last DESC",
                      [&](sqlite3_stmt* row)
                      {
                          found.push_back({RequestKind(sqlite3_column_int(row, 0)), textOf(row, 1),
                                           textOf(row, 2), sqlite3_column_int(row, 3),
                                           sqlite3_column_int64(row, 4)});
                      });
    return found;
}

// ---- Friends

std::vector<std::string> Store::listed(std::string_view persona, FriendList list)
{
    std::vector<std::string> names;
    m_database->query(
        "SELECT other.name FROM listed JOIN persona AS owner ON owner.id = listed.owner "
        "JOIN persona AS other ON other.id = listed.other WHERE owner.name = ? AND list = ? "
        "ORDER BY other.name",
        [&](sqlite3_stmt* row) { names.push_back(textOf(row, 0)); }, persona, std::int64_t(list));
    return names;
}

std::vector<std::string> Store::whoLists(std::string_view persona, FriendList list)
{
    std::vector<std::string> names;
    m_database->query(
        "SELECT owner.name FROM listed JOIN persona AS other ON other.id = listed.other "
        "JOIN persona AS owner ON owner.id = listed.owner WHERE other.name = ? AND list = ?",
        [&](sqlite3_stmt* row) { names.push_back(textOf(row, 0)); }, persona, std::int64_t(list));
    return names;
}

bool Store::isListed(std::string_view persona, FriendList list, std::string_view other)
{
    bool found = false;
    m_database->query(
        "SELECT 1 FROM listed WHERE owner = (SELECT id FROM persona WHERE name = ?) AND list = ? "
        "AND other = (SELECT id FROM persona WHERE name = ?)",
        [&](sqlite3_stmt*) { found = true; }, persona, std::int64_t(list), other);
    return found;
}

void Store::addListed(std::string_view persona, FriendList list, std::string_view other)
{
    m_database->change("INSERT OR IGNORE INTO listed(owner, list, other) SELECT owner.id, ?, other.id "
                       "FROM persona AS owner, persona AS other WHERE owner.name = ? AND other.name = ?",
                       std::int64_t(list), persona, other);
}

void Store::removeListed(std::string_view persona, FriendList list, std::string_view other)
{
    m_database->change(
        "DELETE FROM listed WHERE owner = (SELECT id FROM persona WHERE name = ?) AND list = ? "
        "AND other = (SELECT id FROM persona WHERE name = ?)",
        persona, std::int64_t(list), other);
}

std::vector<WaitingMessage> Store::waitingMessages(std::string_view receiver)
{
    std::vector<WaitingMessage> found;
    m_database->query(
        "SELECT waiting.id, message FROM waiting JOIN persona ON persona.id = receiver "
        "WHERE name = ? AND until > ? ORDER BY waiting.id",
        [&](sqlite3_stmt* row) {
            found.push_back({sqlite3_column_int64(row, 0), textOf(row, 1)});
        },
        receiver, secondsNow());
    return found;
}

void Store::addWaitingMessage(std::string_view receiver, std::string_view message, int seconds)
{
    m_database->change("DELETE FROM waiting WHERE until <= ?", secondsNow());
    m_database->change("INSERT INTO waiting(receiver, message, until) "
                       "SELECT id, ?, ? FROM persona WHERE name = ?",
                       message, secondsNow() + seconds, receiver);
}

void Store::removeWaitingMessages(std::string_view receiver, std::int64_t newest)
{
    m_database->change(
        "DELETE FROM waiting WHERE receiver = (SELECT id FROM persona WHERE name = ?) AND id <= ?", receiver,
        newest);
}

bool Store::commit()
{
    return m_database->commit();
}

bool Store::wasChangedElsewhere()
{
    const std::int64_t version = m_database->number("PRAGMA data_version");
    const bool changed = version != m_version;
    m_version = version;
    return changed;
}

// ---- Matches and the ranking

void Store::addMatch(std::string_view key, std::string_view host, std::string_view guest)
{
    constexpr std::int64_t kDay = 24 * 60 * 60;
    m_database->change("DELETE FROM match WHERE arranged < ? AND id NOT IN (SELECT match FROM report)",
                       secondsNow() - kDay);
    m_database->change("INSERT INTO match(key, arranged, host, guest) SELECT ?, ?, host.id, guest.id "
                       "FROM persona AS host, persona AS guest WHERE host.name = ? AND guest.name = ?",
                       key, secondsNow(), host, guest);
}

bool Store::addReport(std::int64_t account, std::string_view key, const MatchReport& report)
{
    m_database->change(
        "INSERT OR IGNORE INTO report SELECT match.id, persona.id = match.guest, ?, ?, ?, ?, ?, ? "
        "FROM match JOIN persona ON persona.id IN (match.host, match.guest) "
        "WHERE match.key = ? AND persona.account = ?",
        secondsNow(), std::int64_t(report.ranked), std::int64_t(report.goals[0]),
        std::int64_t(report.goals[1]), std::int64_t(report.left[0]), std::int64_t(report.left[1]), key,
        account);
    return m_database->changedRows() > 0;
}

// A row for each report: the match's number, both names, and the report.
static void addReportedMatch(std::vector<ReportedMatch>& matches, sqlite3_stmt* row)
{
    const std::int64_t id = sqlite3_column_int64(row, 0);
    if (matches.empty() || matches.back().id != id)
        matches.push_back({id, {textOf(row, 1), textOf(row, 2)}, {}});
    const auto number = [&](int column) { return sqlite3_column_int(row, column); };
    matches.back().reports[number(3) != 0] = {
        .ranked = number(4) != 0, .goals = {number(5), number(6)}, .left = {number(7) != 0, number(8) != 0}};
}

std::vector<ReportedMatch> Store::reportedMatches(std::string_view key, std::int64_t before)
{
    std::vector<ReportedMatch> found;
    m_database->query(
        "SELECT match.id, host.name, guest.name, by_guest, ranked, host_goals, guest_goals, "
        "host_left, guest_left FROM match JOIN report ON report.match = match.id "
        "JOIN persona AS host ON host.id = match.host "
        "JOIN persona AS guest ON guest.id = match.guest "
        "WHERE match.key = ? OR match.id IN (SELECT match FROM report WHERE time <= ?) "
        "ORDER BY match.id",
        [&](sqlite3_stmt* row) { addReportedMatch(found, row); }, key, before);
    return found;
}

std::optional<ReportedMatch> Store::findMatch(std::string_view key)
{
    const std::vector<ReportedMatch> found = reportedMatches(key, 0);
    return found.empty() ? std::nullopt : std::optional(found.front());
}

std::vector<ReportedMatch> Store::matchesReportedBefore(int seconds)
{
    return reportedMatches({}, secondsNow() - seconds);
}

void Store::removeMatch(std::int64_t id)
{
    m_database->change("DELETE FROM match WHERE id = ?", id);
}

std::vector<PlayerRecord> Store::records()
{
    std::vector<PlayerRecord> found;
    m_database->query("SELECT name, points, matches, wins, losses, draws, disconnects, streak, streak_kind, "
                      "unbeaten, opponents_places, goals_for, goals_against "
                      "FROM record JOIN persona ON persona.id = persona ORDER BY persona",
                      [&](sqlite3_stmt* row)
                      {
                          int column = 0;
                          const auto next = [&] { return sqlite3_column_int(row, ++column); };
                          found.push_back({.name = textOf(row, 0),
                                           .points = next(),
                                           .matches = next(),
                                           .wins = next(),
                                           .losses = next(),
                                           .draws = next(),
                                           .disconnects = next(),
                                           .streak = next(),
                                           .streakKind = next(),
                                           .unbeaten = next(),
                                           .opponentsPlaces = next(),
                                           .goalsFor = next(),
                                           .goalsAgainst = next()});
                      });
    return found;
}

void Store::saveRecord(const PlayerRecord& record)
{
    const auto number = [](int value) { return std::int64_t(value); };
    m_database->change("INSERT OR REPLACE INTO record "
                       "SELECT id, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ? FROM persona WHERE name = ?",
                       number(record.points), number(record.matches), number(record.wins),
                       number(record.losses), number(record.draws), number(record.disconnects),
                       number(record.streak), number(record.streakKind), number(record.unbeaten),
                       number(record.opponentsPlaces), number(record.goalsFor), number(record.goalsAgainst),
                       record.name);
}

} // namespace Server
