#include "gui/screens/online/kept_account.h"

#include "comm/service/pass_cipher.h"
#include "comm/service/server_keys.h"
#include "db/names.h"
#include "file/files.h"
#include "file/paths.h"
#include "system/text.h"

#include <random>
#include <sstream>
#include <vector>

namespace
{

// In place of an empty persona, and of a password that isn't known or that has blanks.
constexpr std::string_view kNothing = "-";
constexpr std::size_t kShortestName = 3, kLongestName = 16;

std::string fileName()
{
    return APP_getsavefolder() + "/lobby_accounts";
}

// A lobby may have sent the text, which must not become several words of the file.
bool isWord(std::string_view text)
{
    return !text.empty() && std::ranges::all_of(text, [](char c) { return std::uint8_t(c) > ' '; });
}

bool isSame(std::string_view a, std::string_view b)
{
    return std::ranges::equal(a, b, {}, System::lowerCase, System::lowerCase);
}

// Between a server and its lobby's key; neither can hold it.
constexpr char kKeyFollows = '/';

// A line for each: server and key, name, persona, password. The one that was used last comes last, and those
// with which nobody has been in the lobby yet come first.
std::vector<KeptAccount> loadAccounts()
{
    std::vector<KeptAccount> accounts;
    std::istringstream text(FILE_readtext(fileName()).value_or(""));
    for (KeptAccount account; text >> account.server >> account.name >> account.persona >> account.password;)
    {
        if (const std::size_t end = account.server.find(kKeyFollows); end != std::string::npos)
        {
            account.lobby = account.server.substr(end + 1);
            account.server.resize(end);
        }
        else
        {
            // An earlier version kept no keys. Until one is known, it is that of the lobby which answers
            // first.
            account.lobby = ServerKeys::ofPlayer().keyOf(account.server);
        }
        for (std::string* const word : {&account.persona, &account.password})
            if (*word == kNothing)
                word->clear();
        accounts.push_back(account);
    }
    return accounts;
}

bool saveAccounts(std::span<const KeptAccount> accounts)
{
    const auto wordOf = [](const std::string& text) { return isWord(text) ? text : std::string(kNothing); };
    std::string text;
    for (const KeptAccount& one : accounts)
    {
        text += one.server;
        if (!one.lobby.empty())
            text += kKeyFollows + one.lobby;
        text += ' ' + one.name + ' ' + wordOf(one.persona) + ' ' + wordOf(one.password) + '\n';
    }
    return FILE_save(fileName(), text.data(), text.size(), FileReaders::owner);
}

// Returns the one that was used last among those that fit.
template<class Fits>
std::optional<KeptAccount> findLast(const Fits& fits)
{
    std::optional<KeptAccount> last;
    for (const KeptAccount& account : loadAccounts())
        if (fits(account))
            last = account;
    return last;
}

std::vector<KeptAccount> loadOtherAccounts(std::string_view key, std::string_view name)
{
    std::vector<KeptAccount> accounts = loadAccounts();
    std::erase_if(accounts, [&](const KeptAccount& account)
                  { return account.lobby == key && isSame(account.name, name); });
    return accounts;
}

bool isUsed(const KeptAccount& account)
{
    return !account.persona.empty();
}

std::string randomDigits(int count)
{
    std::random_device device;
    std::string digits;
    for (int i = 0; i < count; ++i)
        digits += char('0' + std::uniform_int_distribution(0, 9)(device));
    return digits;
}

} // namespace

std::optional<KeptAccount> ACCOUNT_ofLobby(std::string_view key, std::string_view name)
{
    if (key.empty()) // no lobby has answered
        return {};
    return findLast([&](const KeptAccount& account)
                    { return account.lobby == key && (name.empty() || isSame(account.name, name)); });
}

bool ACCOUNT_keep(const KeptAccount& account)
{
    if (!isWord(account.lobby) || !isWord(account.server) || !isWord(account.name) ||
        !(account.persona.empty() || isWord(account.persona)))
        return false;
    std::vector<KeptAccount> accounts = loadOtherAccounts(account.lobby, account.name);
    accounts.insert(isUsed(account) ? accounts.end() : std::ranges::find_if(accounts, isUsed), account);
    return saveAccounts(accounts);
}

void ACCOUNT_forget(std::string_view key, std::string_view name)
{
    saveAccounts(loadOtherAccounts(key, name));
}

std::string ACCOUNT_trustKey(std::string_view server, std::string_view key)
{
    ServerKeys keys = ServerKeys::ofPlayer();
    const std::string formerKey = keys.keyOf(server);
    std::vector<KeptAccount> accounts = loadAccounts(), followers;
    const bool isOtherLobby = std::ranges::any_of(accounts, [&](const KeptAccount& account)
                                                  { return account.lobby == key && isUsed(account); });
    for (const KeptAccount& account : accounts)
        if (!isOtherLobby && !formerKey.empty() && account.lobby == formerKey)
            followers.emplace_back(account).lobby = key;
    accounts.insert(std::ranges::find_if(accounts, isUsed), followers.begin(), followers.end());
    // Save even if no account follows: this writes down the keys of accounts from earlier versions, which are
    // found by the address.
    if (!saveAccounts(accounts))
        return {};
    keys.trust(server, key);
    return isOtherLobby ? std::string() : formerKey;
}

std::optional<ExpectedAccount> ACCOUNT_expect(std::string_view server)
{
    const std::string key = ServerKeys::ofPlayer().keyOf(server);
    const std::optional<KeptAccount> account =
        key.empty() ? findLast([&](const KeptAccount& one) { return isSame(one.server, server); })
                    : ACCOUNT_ofLobby(key);
    return account ? std::optional(ExpectedAccount{account->name, !account->password.empty()}) : std::nullopt;
}

std::string ACCOUNT_lastServer()
{
    const std::vector<KeptAccount> accounts = loadAccounts();
    return accounts.empty() ? std::string() : accounts.back().server;
}

std::string ACCOUNT_makePassword()
{
    // People may have to type it at another machine, so nothing looks like something else.
    constexpr std::string_view kSigns = "abcdefghijkmnpqrstuvwxyz23456789";
    std::random_device device;
    std::string password;
    while (password.size() < kPasswordLength)
        password += kSigns[std::uniform_int_distribution<std::size_t>(0, kSigns.size() - 1)(device)];
    return password;
}

std::string ACCOUNT_makeName(std::string_view wanted)
{
    constexpr std::string_view kFirstProfile = "P 1";
    constexpr int kDigits = 4;
    std::string name;
    std::string_view rest = wanted;
    while (const char32_t character = System::utf8Decode(rest))
    {
        const char c = FE_plainLetter(character), lower = System::lowerCase(c);
        if ((lower >= 'a' && lower <= 'z') || (c >= '0' && c <= '9') || c == '-' || c == '_')
            name += c;
        else if (c == ' ')
            name += '_';
    }
    name.resize(std::min(name.size(), kLongestName));
    const bool isUsable = name.size() >= kShortestName && wanted != kFirstProfile;
    return isUsable ? name : "Player" + randomDigits(kDigits);
}

std::string ACCOUNT_makeOtherName(std::string_view taken)
{
    constexpr std::size_t kDigits = 3;
    return std::string(taken.substr(0, kLongestName - kDigits)) + randomDigits(kDigits);
}
