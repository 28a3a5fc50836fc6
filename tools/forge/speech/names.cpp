#include "forge/speech/names.h"

#include "forge/db/db_source.h"
#include "forge/speech/pronunciation.h"
#include "forge/speech/speaker.h"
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

struct Language
{
    std::vector<Rule> rules;
    std::optional<Stress> stress; // of names that are spelt as they sound; English ones are read as words
};

struct NameRules
{
    std::map<int, std::string> languageOf; // by team
    std::map<std::string, Language> languages;
    std::map<std::string, std::string> exceptions; // by name
    std::map<int, std::string> sides;              // by team
};

constexpr std::string_view kEnglish = "english";

Stress stressNamed(std::string_view name)
{
    constexpr std::string_view kNames[] = {"first", "third_last", "second_last", "last"};
    const auto* const found = std::ranges::find(kNames, name);
    if (found == std::end(kNames))
        throw Error("the stress is \"first\", \"third_last\", \"second_last\" or \"last\"");
    return Stress(found - kNames);
}

NameRules readRules(const Place& place)
{
    NameRules rules;
    std::string language;
    const auto read = [&](const std::vector<std::string>& words)
    {
        if (words[0] == "language" && words.size() > 1)
        {
            language = words[1];
            if (language != kEnglish)
                rules.languages[language].stress = stressNamed(words.size() > 2 ? words[2] : "");
            for (std::size_t i = 3; i < words.size(); ++i)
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
        else if (words[0] == "side" && words.size() > 2)
            for (std::size_t i = 2; i < words.size(); ++i)
                rules.sides[std::stoi(words[1])] += (i > 2 ? " " : "") + words[i];
        else if (words.size() <= 2 && !language.empty())
            rules.languages[language].rules.push_back({words[0], words.size() == 2 ? words[1] : ""});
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

// Puts "^" and "$" around each word.
std::string markWords(const std::string& name)
{
    std::string text = "^";
    for (const char c : lowerCase(name))
        text += c == ' ' || c == '-' ? "$ ^" : std::string(1, c);
    return text + "$";
}

std::string respell(const NameRules& rules, const std::string& name, const std::string& languageName)
{
    if (const auto exception = rules.exceptions.find(name); exception != rules.exceptions.end())
        return exception->second;
    const Language& language =
        rules.languages.at(languageName.empty() ? std::string(kEnglish) : languageName);
    std::string text = rewrite(language.rules, markWords(name));
    std::erase_if(text, [](char c) { return c == '^' || c == '$'; });
    if (!language.stress)
    {
        if (!std::ranges::all_of(text,
                                 [](char c) { return (c >= 'a' && c <= 'z') || c == ' ' || c == '\''; }))
            throw Error("content/speech/names.txt has no rule for a letter of " + name + " (" + text + ")");
        return text;
    }
    std::string phonemes;
    for (const std::string& word : splitWords(text))
        phonemes += kPhonemesFollow + phonemesOf(word, *language.stress);
    return phonemes;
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

std::vector<NameToSpeak> readPlayersToName(const Place& place)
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
    std::vector<NameToSpeak> names;
    for (std::uint32_t row = 0; row < players.count(); ++row)
    {
        const int id = players.number(row, "playerid");
        std::string name = players.text(row, "pseudonym");
        if (name.empty())
            name = players.text(row, "surname");
        names.push_back({id, name, respell(rules, name, languageOf[id])});
    }
    std::ranges::sort(names, {}, &NameToSpeak::id);
    return names;
}

std::vector<NameToSpeak> readSidesToName(const Place& place)
{
    const std::string schemaFile = "content/db/schema.txt";
    Faults faults;
    const std::vector<TableSchema> schema = readSchema({schemaFile, place.readText(schemaFile)}, faults);
    const Table teams(place, schema, "teams");
    const NameRules rules = readRules(place);
    std::vector<NameToSpeak> names;
    for (std::uint32_t row = 0; row < teams.count(); ++row)
    {
        const int id = teams.number(row, "teamid");
        const auto side = rules.sides.find(id);
        if (side == rules.sides.end())
            throw Error("content/speech/names.txt needs a line \"side " + std::to_string(id) + " NAME\"");
        names.push_back({id, side->second, side->second});
    }
    std::ranges::sort(names, {}, &NameToSpeak::id);
    return names;
}

} // namespace Forge
