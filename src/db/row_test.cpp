#include "db/row_test.h"

#include "system/print.h"

namespace DB
{

RowTest::RowTest(std::string_view field, Comparison comparison, std::int32_t value)
    : m_parts{{Kind::compare, 1, std::string(field), comparison, value}}
{
}

RowTest RowTest::Join(Kind kind, const RowTest& a, const RowTest& b)
{
    RowTest joined;
    joined.m_parts.push_back({kind, 1 + a.m_parts.size() + b.m_parts.size(), {}, {}, 0});
    joined.m_parts.insert(joined.m_parts.end(), a.m_parts.begin(), a.m_parts.end());
    joined.m_parts.insert(joined.m_parts.end(), b.m_parts.begin(), b.m_parts.end());
    return joined;
}

RowTest AndTest(const RowTest& a, const RowTest& b)
{
    return a.m_parts.empty() ? b : b.m_parts.empty() ? a : RowTest::Join(RowTest::Kind::both, a, b);
}

RowTest OrTest(const RowTest& a, const RowTest& b)
{
    return a.m_parts.empty() || b.m_parts.empty() ? RowTest() : RowTest::Join(RowTest::Kind::either, a, b);
}

BoundRowTest::BoundRowTest(const RowTest& test, std::span<const Table* const> tables) : m_tables(tables)
{
    for (const RowTest::Part& part : test.m_parts)
    {
        std::optional<FieldPlace> place;
        if (part.kind == RowTest::Kind::compare && !(place = FindField(tables, part.field)))
        {
            PRINT_message("Attribute: %s not found\n", part.field.c_str());
            m_complete = false;
        }
        m_parts.push_back({part.kind, part.size, place.value_or(FieldPlace()), part.comparison, part.value});
    }
}

static bool Compare(std::int32_t a, Comparison comparison, std::int32_t b)
{
    switch (comparison)
    {
    case Comparison::equal:
        return a == b;
    case Comparison::notEqual:
        return a != b;
    case Comparison::less:
        return a < b;
    case Comparison::lessOrEqual:
        return a <= b;
    case Comparison::greater:
        return a > b;
    case Comparison::greaterOrEqual:
        return a >= b;
    }
    return false;
}

bool BoundRowTest::Accepts(const Part* part, const std::uint32_t* rows) const
{
    if (part->kind == RowTest::Kind::compare)
        return Compare(ReadInt(m_tables, rows, part->place), part->comparison, part->value);
    const Part *first = part + 1, *second = first + first->size;
    return part->kind == RowTest::Kind::both ? Accepts(first, rows) && Accepts(second, rows)
                                             : Accepts(first, rows) || Accepts(second, rows);
}

} // namespace DB
