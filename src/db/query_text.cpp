#include "db/query_text.h"

#include "db/database.h"
#include "system/number.h"

namespace DB
{

static constexpr std::size_t kMostFields = 32, kMostJoined = 4, kMostConditions = 8, kLongestName = 31;

static constexpr std::pair<std::string_view, Comparison> kOperators[] = {
    {"lt", Comparison::less},           {"gt", Comparison::greater}, {"le", Comparison::lessOrEqual},
    {"ge", Comparison::greaterOrEqual}, {"eq", Comparison::equal},   {"ne", Comparison::notEqual}};

std::int32_t ToInt(std::string_view text)
{
    return NUMBER_read<std::int32_t>(text).value_or(0);
}

static std::optional<Comparison> OperatorOf(std::string_view word)
{
    for (const auto& [name, comparison] : kOperators)
        if (name == word)
            return comparison;
    return std::nullopt;
}

static bool IsName(std::string_view word)
{
    static constexpr std::string_view kKeywords[] = {"select", "from", "join",   "outerjoin",
                                                     "where",  "and",  "sortby", "reversedsortby"};
    return !word.empty() && word.size() <= kLongestName && !OperatorOf(word) &&
           std::find(std::begin(kKeywords), std::end(kKeywords), word) == std::end(kKeywords);
}

namespace
{

// Splits the text into words. Rest() returns the part that was not taken yet.
class Words
{
public:
    explicit Words(std::string_view text) : m_rest(text) { SkipBlanks(); }

    std::string_view Next() const { return m_rest.substr(0, m_rest.find_first_of(kBlanks)); }
    std::string_view Rest() const { return m_rest; }
    std::string Take()
    {
        const std::string word(Next());
        m_rest.remove_prefix(word.size());
        SkipBlanks();
        return word;
    }
    bool TakeIf(std::string_view word) { return Next() == word && !Take().empty(); }
    bool TakeName(std::string& name)
    {
        const bool isName = IsName(Next());
        if (isName)
            name = Take();
        return isName;
    }
    bool TakeNames(std::vector<std::string>& names, std::size_t most)
    {
        for (std::string name; names.size() < most && TakeName(name);)
            names.push_back(name);
        return !names.empty();
    }

private:
    static constexpr std::string_view kBlanks = " \t\r\n\v\f";
    void SkipBlanks() { m_rest.remove_prefix(std::min(m_rest.find_first_not_of(kBlanks), m_rest.size())); }

    std::string_view m_rest;
};

} // namespace

static bool ReadConditions(Words& words, QueryText& query)
{
    do
    {
        QueryCondition condition;
        if (query.conditions.size() == kMostConditions || !words.TakeName(condition.field))
            return false;
        const std::optional<Comparison> comparison = OperatorOf(words.Next());
        if (!comparison)
            return false;
        words.Take();
        if (words.Next().empty())
            return false;
        query.conditions.push_back({condition.field, *comparison, ToInt(words.Take())});
    } while (words.TakeIf("and"));
    return true;
}

static bool ReadQuery(Words& words, QueryText& query)
{
    if (!words.TakeIf("select") || !words.TakeNames(query.fields, kMostFields) || !words.TakeIf("from") ||
        !words.TakeName(query.from))
        return false;
    if (words.TakeIf("join"))
        query.join = Join::inner;
    else if (words.TakeIf("outerjoin"))
        query.join = Join::outer;
    if (query.join && !words.TakeNames(query.joined, kMostJoined))
        return false;
    if (!words.TakeIf("where"))
        return true;
    if (!ReadConditions(words, query))
        return false;
    const bool reversed = words.TakeIf("reversedsortby");
    if (reversed)
        query.order = RowSet::Order::highestFirst;
    return !(reversed || words.TakeIf("sortby")) || words.TakeName(query.sortField);
}

QueryText ParseQuery(std::string_view text)
{
    QueryText query;
    Words words(text);
    if (!ReadQuery(words, query) || !words.Rest().empty())
        query.rest = words.Rest();
    return query;
}

RowSet RunQuery(const QueryText& query)
{
    if (query.rest || query.joined.size() > 3)
        return {};
    const Table* from = FindNamedEntry(query.from);
    // Tests for equality in the first table can use its key index; all others are checked row by row.
    Condition keys;
    RowTest test;
    for (const QueryCondition& condition : query.conditions)
        if (from && condition.comparison == Comparison::equal &&
            from->FindColumn(condition.field) != kNoColumn)
            keys.And(condition.field, condition.value);
        else
            test = AndTest(test, {condition.field, condition.comparison, condition.value});
    RowSet rows =
        RunQuery({query.join.value_or(Join::inner), Selection::Make(keys, query.from), query.joined}, test);
    if (!query.sortField.empty())
        rows.SortBy(query.order, query.sortField);
    return rows;
}

} // namespace DB
