#include "comm/service/server_keys.h"

#include "file/files.h"
#include "file/paths.h"
#include "system/text.h"

static std::string inLowerCase(std::string_view server)
{
    std::string name(server);
    std::ranges::transform(name, name.begin(), System::lowerCase);
    return name;
}

ServerKeys ServerKeys::ofPlayer()
{
    return ServerKeys(APP_getsavefolder() + "/server_keys");
}

ServerKeys ServerKeys::ofOne(std::string_view server, std::string_view key)
{
    ServerKeys keys;
    keys.check(server, key);
    return keys;
}

// Another game on this machine may have written since.
void ServerKeys::load()
{
    if (m_file.empty())
        return;
    const std::string text = FILE_readtext(m_file).value_or("");
    m_keys.clear();
    for (std::string_view rest = text; !rest.empty();)
    {
        const std::string_view line = rest.substr(0, rest.find('\n'));
        const std::size_t blank = line.find(' ');
        if (blank != line.npos)
            m_keys.insert_or_assign(std::string(line.substr(0, blank)), line.substr(blank + 1));
        rest.remove_prefix(std::min(line.size() + 1, rest.size()));
    }
}

void ServerKeys::save() const
{
    if (m_file.empty())
        return;
    std::string text;
    for (const auto& [server, key] : m_keys)
        text += server + ' ' + key + '\n';
    FILE_save(m_file, text.data(), text.size());
}

ServerKeys::Match ServerKeys::check(std::string_view server, std::string_view key)
{
    load();
    const auto [known, isNew] = m_keys.try_emplace(inLowerCase(server), key);
    if (!isNew)
        return known->second == key ? Match::same : Match::changed;
    save();
    return Match::first;
}

void ServerKeys::trust(std::string_view server, std::string_view key)
{
    load();
    m_keys.insert_or_assign(inLowerCase(server), key);
    save();
}

std::string ServerKeys::keyOf(std::string_view server)
{
    load();
    const auto known = m_keys.find(inLowerCase(server));
    return known == m_keys.end() ? std::string() : known->second;
}

std::string ServerKeys::otherNameOf(std::string_view server, std::string_view key)
{
    load();
    const auto hostOf = [](std::string_view name) { return name.substr(0, name.rfind(':')); };
    const std::string name = inLowerCase(server);
    std::string other;
    for (const auto& [one, itsKey] : m_keys) // sorted, so that the names of hosts come last
        if (!key.empty() && itsKey == key && hostOf(one) != hostOf(name) && one.find(kPassedOn) == one.npos)
            other = one;
    return other;
}
