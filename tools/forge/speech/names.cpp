#include "forge/speech/names.h"

#include "forge/db/db_source.h"
#include "forge/text/lines.h"

#include <set>

namespace Forge
{

namespace
{

struct Rule
{
    std::string from, to; // "^" is the beginning and "$" the end of a word
};

struct NameRules
{
    std::map<int, std::string> languageOf;          // by team
    std::map<std::string, std::vector<Rule>> rules; // by language; "all" apply last
    std::map<std::string, std::string> exceptions;  // by name
};

NameRules readRules(const Place& place)
{
    NameRules rules;
    std::string language;
    const auto read = [&](const std::vector<std::string>& words)
    {
        if (words[0] == "language" && words.size() > 1)
        {
            language = words[1];
            for (std::size_t i = 2; i < words.size(); ++i)
                rules.languageOf[std::stoi(words[i])] = language;
        }
        else if (words[0] == "name")
        {
            // The name may have several words, and so may what is spoken.
            const auto equals = std::ranges::find(words, "=");
            const auto join = [](auto from, auto to)
            {
                std::string text;
                for (; from != to; ++from)
                    text += (text.empty() ? "" : " ") + *from;
                return text;
            };
            if (equals == words.end())
                throw Error("a name's line is \"name NAME = SPOKEN\"");
            rules.exceptions[join(words.begin() + 1, equals)] = join(equals + 1, words.end());
        }
        else if (words.size() <= 2 && !language.empty())
            rules.rules[language].push_back({words[0], words.size() == 2 ? words[1] : ""});
        else
            throw Error("a rule is \"LETTERS LETTERS\"");
    };
    forEachLine(place, "content/speech/names.txt", read);
    return rules;
}

// Replaces from the left; at each letter the first rule that fits counts.
std::string rewrite(const std::vector<Rule>& rules, const std::string& text)
{
    std::string result;
    for (std::size_t at = 0; at < text.size();)
    {
        const auto fits = [&](const Rule& rule)
        { return text.compare(at, rule.from.size(), rule.from) == 0; };
        if (const auto rule = std::ranges::find_if(rules, fits); rule != rules.end())
        {
            // The ends of a word stay, so that later rules find them.
            if (rule->from[0] == '^')
                result += '^';
            result += rule->to;
            if (rule->from.size() > 1 && rule->from.back() == '$')
                result += '$';
            at += rule->from.size();
        }
        else
            result += text[at++];
    }
    return result;
}

std::string lowerCase(const std::string& name)
{
    // Letters of two bytes whose small ones the rules name; the others come in small already.
    static const std::map<std::string, std::string> kSmall = {
        {"Á", "á"}, {"Å", "å"}, {"Ä", "ä"}, {"Ç", "ç"}, {"Č", "č"}, {"É", "é"}, {"Ł", "ł"},
        {"Ö", "ö"}, {"Ø", "ø"}, {"Ø", "ø"}, {"Ó", "ó"}, {"Ś", "ś"}, {"Ş", "ş"}, {"Š", "š"},
        {"Þ", "þ"}, {"Ú", "ú"}, {"Ü", "ü"}, {"Ž", "ž"}, {"Ż", "ż"}};
    std::string small;
    for (std::size_t i = 0; i < name.size(); ++i)
        if (const auto found = kSmall.find(name.substr(i, 2)); found != kSmall.end())
        {
            small += found->second;
            ++i;
        }
        else
            small += name[i] >= 'A' && name[i] <= 'Z' ? char(name[i] + 'a' - 'A') : name[i];
    return small;
}

std::string respell(const NameRules& rules, const std::string& name, const std::string& language)
{
    if (const auto exception = rules.exceptions.find(name); exception != rules.exceptions.end())
        return exception->second;
    std::string text = "^";
    for (const char c : lowerCase(name))
        text += c == ' ' || c == '-' ? "$ ^" : std::string(1, c);
    text += "$";
    for (const std::string& list : {language, std::string("all")})
        if (const auto found = rules.rules.find(list); found != rules.rules.end())
            text = rewrite(found->second, text);
    std::erase_if(text, [](char c) { return c == '^' || c == '$'; });
    if (!std::ranges::all_of(text, [](char c) { return (c >= 'a' && c <= 'z') || c == ' ' || c == '\''; }))
        throw Error("content/speech/names.txt has no rule for a letter of " + name + " (" + text + ")");
    return text;
}

} // namespace

namespace
{

class Table
{
public:
    Table(const Place& place, const std::vector<TableSchema>& schema, std::string_view name)
    {
        const std::string file = "content/db/main/" + std::string(name) + ".csv";
        Faults faults;
        m_records = readRows(*std::ranges::find(schema, name, &TableSchema::name),
                             {file, place.readText(file)}, faults);
        if (!faults.empty())
            throw Error(faults[0]);
    }
    std::uint32_t count() const { return m_records.count; }
    int number(std::uint32_t row, std::string_view column) const
    {
        return int(m_records.Cell(row, find(column)));
    }
    std::string text(std::uint32_t row, std::string_view column) const
    {
        return std::string(m_records.Text(row, find(column)));
    }

private:
    std::size_t find(std::string_view column) const
    {
        return std::size_t(std::ranges::find(m_records.columns, column, &DB::Column::name) -
                           m_records.columns.begin());
    }

    DB::Records m_records;
};

} // namespace

std::vector<PlayerToName> readPlayersToName(const Place& place)
{
    const std::string schemaFile = "content/db/schema.txt";
    Faults faults;
    const std::vector<TableSchema> schema = readSchema({schemaFile, place.readText(schemaFile)}, faults);
    const Table links(place, schema, "teamplayerlinks"), players(place, schema, "players");
    const NameRules rules = readRules(place);
    std::map<int, std::string> languageOf; // by player
    for (std::uint32_t row = 0; row < links.count(); ++row)
        if (const auto found = rules.languageOf.find(links.number(row, "teamid"));
            found != rules.languageOf.end())
            languageOf[links.number(row, "playerid")] = found->second;
    std::vector<PlayerToName> names;
    for (std::uint32_t row = 0; row < players.count(); ++row)
    {
        const int id = players.number(row, "playerid");
        std::string name = players.text(row, "pseudonym");
        if (name.empty())
            name = players.text(row, "surname");
        names.push_back({id, name, respell(rules, name, languageOf[id])});
    }
    std::ranges::sort(names, {}, &PlayerToName::id);
    return names;
}

} // namespace Forge
